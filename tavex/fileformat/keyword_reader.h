// Reads scene files and library items. They are text: a keyword with its arguments, and for many keywords a block of
// further keywords between braces. Every kind of block has a constant table of its keywords. What no table knows is
// passed over and noted with its line.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstring>
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "platform/short_names.h"
#include "tavex/base/math_types.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/object_ref.h"
#include "tavex/scene/universe/same_thing.h"

class actor;
class CUniverse;
class figure;

class SceneReader {
  public:
    explicit SceneReader(CUniverse* scene) : scene(scene) {}
    SceneReader(const SceneReader&) = delete;

    // A path as scenes name files. False after a message.
    bool OpenSceneFile(std::string_view path);
    void OpenText(std::string text, std::string name);

    // ---- Behind a keyword. Line breaks are white space like any other.

    std::string_view Word();                              // empty at the end of the file
    std::string_view RestOfLine(bool joinsLines = true);  // without white space at its ends; valid until the next call
    // The same without quotes. A reference to the program's string lists gives their text.
    std::string ReadValueLine();
    // A name as users see it. In quotes it is their own, also where the program has the same word for something.
    std::string ReadShownName();
    // The file that a value line names. Older versions wrote colon paths in Macintosh letters: the disk tells.
    std::string ReadFilePath();
    // The name of a figure. Older versions wrote it, and no other name, in Macintosh letters and never in quotes.
    std::string ReadFigureName();

    // Numbers, or what consists of them. Unless all of them are there nothing changes, and they stay unread.
    template <typename Value>
    bool Read(Value& value);
    template <typename First, typename... Rest>
    requires(sizeof...(Rest) > 0) bool Read(First& first, Rest&... rest) {
        First value = first;
        if (!Read(value) || !Read(rest...)) return false;
        first = value;
        return true;
    }

    // A number beyond the range becomes its nearer end.
    template <typename Number>
    bool ReadWithin(Number& value, std::type_identity_t<Number> least, std::type_identity_t<Number> greatest) {
        if (!Read(value)) return false;
        if (value < least || value > greatest) Note("a number is out of range");
        value = std::clamp(value, least, greatest);
        return true;
    }

    // ---- Blocks: EnterBlock, then NextKeyword until it is empty.

    bool StartsWithBlock();
    bool EnterBlock();  // false, after a message, when no block follows
    // Passes over comments and blocks without a keyword, and goes through included files as if they stood here.
    std::string_view NextKeyword();
    std::string_view WordBehindComments();  // which may be a brace
    void PassOver(std::string_view unknownKeyword);
    void SkipBlock();
    std::string_view SkippedBlock();  // its text, valid while the file is being read
    // Reads what stands behind a keyword at the beginning of the next block, which then is still to be read.
    void ReadAhead(std::string_view keyword, const std::function<void()>& read);
    // The text of the next block as it stands, and the line on which it begins.
    std::string_view BlockText(int* firstLine);

    // ---- Telling the user. Notes are shown together when the file has been read, each warning once.

    void Note(std::string_view what);
    void NoteMissing(int16_t message, std::string_view path);  // a file that the scene names
    void Warn(const std::string& text);

    CUniverse* const scene;

    // ---- What the file has named so far, for its later blocks. Actors by kind: see actor_blocks.cpp.

    struct NamedEntry {
        ObjectRef<actor> object;
        int source = 0;  // the number of the file, or of the include, that it stands in
    };
    static constexpr int kActorKinds = 10;
    std::array<std::unordered_map<std::string, NamedEntry>, kActorKinds> actors;
    std::unordered_map<std::string, Vector3> vertices;
    std::unordered_map<std::string, Matrix4> matrices;
    std::unordered_set<const actor*> newActors;  // made by this read: they take every channel of the file
    std::unordered_set<const actor*> adrift;     // what hung on something that this scene hasn't got
    std::optional<KnownThing> carrier;           // which the next block tells of, beside the name
    int SourceNumber() const { return sources.back().number; }
    const std::string& FileName() const { return sources.front().name; }

    bool isWholeScene = false;               // as the program saves it: with all of its settings
    std::vector<ObjectRef<figure>> figures;  // whose blocks have been read
    std::vector<std::pair<ObjectRef<actor>, std::string>> strayParts;  // without their mesh, and the note about it
    std::vector<std::function<void()>> afterwards;                     // what has to wait for the end of the file
    std::unordered_map<std::string, std::string> images;               // where each is; the user is asked once
    std::unordered_map<const void*, host::ShortNames> materialNames;   // as the records of each owner have them
    FrameRange keyedFrames;                                            // whose old keys give way to those of the file
    std::vector<std::string> notes;
    bool isCutShort = false;  // a file ended inside a block, or goes on behind its last one

  private:
    struct Source {
        std::string text;
        std::string name;
        bool isFromMac = false;
        int number = 0;
        size_t at = 0;
        int depth = 0;  // blocks that are open
        size_t countedAt = 0;
        int line = 1;                  // at countedAt
        ResourceFileRef resourceFile;  // to go back to
    };

    bool ReadNumber(int32_t& value);
    bool ReadNumber(float& value);
    bool ReadNumber(double& value);
    bool ReadNumber(bool& value);
    void SkipWhite();
    void PassRestOfBlock();
    void Include();
    int Line();

    std::deque<Source> sources;  // the file, and what is being included
    int sourceCount = 0;
    std::string joinedLine;
    int notedLine = 0;
    std::vector<std::string> warnings;
};

template <typename Value>
bool SceneReader::Read(Value& value) {
    if constexpr (std::is_arithmetic_v<Value>) {
        Value read = value;
        if (!ReadNumber(read)) return false;
        value = read;
    } else {
        static_assert(std::is_trivially_copyable_v<Value> && sizeof(Value) % sizeof(float) == 0, "made of floats");
        float numbers[sizeof(Value) / sizeof(float)];
        for (float& number : numbers)
            if (!ReadNumber(number)) return false;
        std::memcpy(&value, numbers, sizeof value);
    }
    return true;
}

// ---- Tables of keywords ----

template <typename Object>
using KeywordCallback = void (*)(SceneReader& in, Object& object);

template <typename Object>
struct KeywordEntry {
    std::string_view keyword;
    KeywordCallback<Object> read;
};

// What may stand in one kind of block.
template <typename Object, size_t count>
struct CKeywordTable {
    std::array<KeywordEntry<Object>, count> entries;

    const KeywordEntry<Object>* FindKeyword(std::string_view word) const {
        const auto found = std::ranges::find(entries, word, &KeywordEntry<Object>::keyword);
        return found == entries.end() ? nullptr : &*found;
    }
    // False when the word is not of this table; what follows it is unread then.
    bool Read(SceneReader& in, std::string_view word, Object& object) const {
        const KeywordEntry<Object>* entry = FindKeyword(word);
        if (entry) entry->read(in, object);
        return entry;
    }
};

template <typename Object, size_t count>
consteval CKeywordTable<Object, count> KeywordTable(KeywordEntry<Object> (&&entries)[count]) {
    return {std::to_array(std::move(entries))};
}

// A source that keeps its table to itself gives a function in its place.
template <typename Object, typename Table>
bool ReadKeyword(SceneReader& in, std::string_view word, Object& object, const Table& table) {
    if constexpr (std::is_invocable_v<Table, SceneReader&, std::string_view, Object&>) {
        return table(in, word, object);
    } else {
        return table.Read(in, word, object);
    }
}

// Reads a block with the keywords of one or more tables. The object may be of a class derived from that of a table.
template <typename Object, typename... Tables>
void ReadBlock(SceneReader& in, Object& object, const Tables&... tables) {
    if (!in.EnterBlock()) return;
    for (std::string_view word = in.NextKeyword(); !word.empty(); word = in.NextKeyword())
        if (!(ReadKeyword(in, word, object, tables) || ...)) in.PassOver(word);
}

// For keywords that only store what follows them: {"origin", Store<&actor::origin>}.
template <typename Member>
struct MemberType;
template <typename Object, typename Value>
struct MemberType<Value Object::*> {
    using ObjectType = Object;
    using ValueType = Value;
};
template <auto member>
using ObjectOf = typename MemberType<decltype(member)>::ObjectType;

template <auto member>
void Store(SceneReader& in, ObjectOf<member>& object) {
    in.Read(object.*member);
}
template <auto member, int32_t least, int32_t greatest>
void StoreWithin(SceneReader& in, ObjectOf<member>& object) {
    in.ReadWithin(object.*member, least, greatest);
}
// For keywords that only one kind of object has: {"pt", Only<curveProp, ReadControlPoint>}. Others pass over them.
template <typename Kind, void (*read)(SceneReader& in, Kind& object), typename Object>
void Only(SceneReader& in, Object& object) {
    if (auto* kind = dynamic_cast<Kind*>(&object)) return read(in, *kind);
    for (float number = 0; in.Read(number);) {
    }
}
// For keywords that mean nothing any more.
template <int count, typename Object>
void Ignore(SceneReader& in, Object&) {
    float number = 0;
    for (int i = 0; i < count; ++i) in.Read(number);
}
// The same for a call: {"on", Pass<float, &CChannel::SetMin>}.
template <typename Value, auto setter, typename Object>
void Pass(SceneReader& in, Object& object) {
    Value value = {};
    if (in.Read(value)) (object.*setter)(value);
}
