#include "plugins/fmt3dmf/mf3d/text_form.h"

#include <algorithm>
#include <charconv>

#include "plugins/fmt3dmf/mf3d/object_types.h"
#include "plugins/fmt3dmf/mf3d/text_scanning.h"

namespace {

// Calls the function with each bit that is set, the lowest first.
template <typename Function>
void ForEachFlag(uint32_t flags, Function function) {
    for (; flags; flags &= flags - 1) function(flags & (0 - flags));
}

class TextReader final : public MF3DReader {
  public:
    TextReader(std::string_view text, uint64_t position) : text(text), rest(text.substr(position)) {
        MF3DSkipSpace(rest);
    }
    using MF3DReader::Value;

    void Integer(uint64_t& value, size_t, bool) override {
        const std::optional<int64_t> number = MF3DScanInteger(rest);
        Require(number.has_value(), kMF3DMalformed);
        value = uint64_t(*number);
    }
    void Value(float& value) override { value = MF3DScanReal(rest); }
    void Value(MF3DString& string) override { string = MF3DScanString(rest); }
    void Value(MF3DLocation& location) override { location.label = MF3DScanLocationName(rest); }
    void TypeCode(MF3DType& type) override { type = MF3DFindTypeByName(MF3DScanTypeName(rest)); }
    void Raw(MF3DArray<uint8_t>& bytes, uint64_t count) override { MF3DScanHex(rest, count, bytes); }
    void Enumeration(uint32_t& value, MF3DKeywords keywords) override {
        const std::optional<int64_t> number = MF3DScanInteger(rest, true);
        value = number ? uint32_t(*number) : MF3DValueForKeyword(keywords, MF3DScanKeyword(rest));
        MF3DKeywordForValue(keywords, value);
    }
    void FlagSet(uint32_t& value, MF3DKeywords keywords) override {
        if (const std::optional<int64_t> number = MF3DScanInteger(rest, true)) {
            value = uint32_t(*number);
            return ForEachFlag(value, [&](uint32_t flag) { MF3DKeywordForValue(keywords, flag); });
        }
        value = 0;
        do value |= MF3DValueForKeyword(keywords, MF3DScanKeyword(rest));
        while (MF3DScan(rest, '|'));
    }
    void Verbatim(MF3DArray<uint8_t>& body) override {
        const char* first = rest.data();
        MF3DSkipParenthesized(rest);
        body.assign(first, rest.data());
    }
    bool IsBodyFinished() const override { return rest.starts_with(')'); }

    MF3DHead BeginObject() override {
        if (rest.empty()) throw MF3DFailure{std::exchange(bodies, {}).empty() ? kMF3DNoMoreObjects : kMF3DMalformed};
        MF3DHead head{.position = Position()};
        std::string_view body = std::exchange(rest, text.substr(text.size()));  // a failure ends the file
        MF3DSkipLabel(body);
        head.name = MF3DScanTypeName(body);
        head.type = MF3DFindTypeByName(head.name);
        MF3DScanOpenParen(body);
        bodies.push_back(rest = body);
        return head;
    }
    void EndObject() override {
        Require(MF3DScan(rest, ')'), kMF3DMalformed);
        bodies.pop_back();
    }
    void SkipObject() override {
        rest = bodies.back();
        bodies.pop_back();
        if (ResultOf([&] { MF3DSkipParenthesized(rest); })) return;  // it is at the end then
        MF3DScan(rest, ')');
    }
    size_t OpenBodies() const override { return bodies.size(); }
    uint64_t Position() const override { return text.size() - rest.size(); }
    std::unique_ptr<MF3DReader> ReaderAt(uint64_t position) const override {
        return std::make_unique<TextReader>(text, position);
    }

  private:
    const std::string_view text;
    std::string_view rest;
    std::vector<std::string_view> bodies;  // the text from the beginning of each open one
};

class TextWriter final : public MF3DWriter {
  public:
    explicit TextWriter(MF3DStorageOps& storage) : storage(storage) {}
    using MF3DWriter::Value;

    void Integer(uint64_t& value, size_t, bool isSigned) override {
        if (isSigned)
            Require(std::in_range<int32_t>(int64_t(value)), kMF3DSignedTooLarge);
        else
            Require(std::in_range<uint32_t>(value), kMF3DUnsignedTooLarge);
        Number(int64_t(value));
    }
    void Value(float& value) override {
        constexpr int kDigits = 7;
        Require(std::isfinite(value), kMF3DCannotFormat);
        Number(value, std::chars_format::general, kDigits);
    }
    void Value(MF3DString& string) override {
        MF3DPrint("\"");
        MF3DWriteEscaped(string);
        MF3DPrint("\" ");
    }
    void Value(MF3DLocation& location) override { MF3DPrint(location.label, "> "); }
    void TocLocation(MF3DLocation& location) override {
        tocLabel = location.label.empty() ? "toc" : location.label.c_str();
        MF3DPrint(tocLabel, "> ");
    }
    void TypeCode(MF3DType& type) override {
        const std::string_view name = MF3DFindTypeByCode(type).name;
        name.empty() ? Number(int32_t(type)) : MF3DPrint(name, " ");
    }
    void Raw(MF3DArray<uint8_t>& bytes, uint64_t count) override {
        constexpr size_t kBytesInLine = 16;
        constexpr std::string_view kDigits = "0123456789ABCDEF";
        Require(count == bytes.size(), kMF3DMalformed);
        for (size_t i = 0; i < count; ++i) {
            if (i % kBytesInLine == 0) NewLine(), MF3DPrint("0x");
            MF3DPrint(kDigits.substr(bytes[i] >> 4, 1), kDigits.substr(bytes[i] & 15, 1));
        }
        NewLine();
    }
    void Enumeration(uint32_t& value, MF3DKeywords keywords) override {
        MF3DPrint(MF3DKeywordForValue(keywords, value), " ");
    }
    void FlagSet(uint32_t& value, MF3DKeywords keywords) override {
        if (!value) return Enumeration(value, keywords);
        std::string_view separator;
        ForEachFlag(value, [&](uint32_t flag) {
            MF3DPrint(std::exchange(separator, "| "), MF3DKeywordForValue(keywords, flag), " ");
        });
    }
    void Verbatim(MF3DArray<uint8_t>& body) override {
        NewLine();
        storage.Write(body.data(), body.size());
    }

    void NewLine() override {
        constexpr size_t kDeepestIndent = 127;
        static const std::string line = '\n' + std::string(kDeepestIndent, '\t');
        MF3DPrint(std::string_view(line).substr(0, 1 + level));
    }
    void Heading(std::string_view heading) override {
        MF3DPrint("# ", heading);
        NewLine();
    }
    void IndexComment(size_t index) override {
        MF3DPrint("#");
        Number(index);
        NewLine();
    }

    MF3DLocation Label(uint32_t referenceID, std::string_view name) override {
        const std::string label = name.empty() ? "MF3DLabel_" + std::to_string(referenceID) : std::string(name);
        PutLabel(label);
        return {.label = MF3DString(label)};
    }
    void BeginObject(MF3DType type) override {
        TypeCode(type);
        MF3DPrint("( ");
        ++level;
    }
    void EndObject() override {
        Require(level > 0, kMF3DNoOpenObject);
        --level;
        MF3DPrint(") ");
    }
    void PatchTocLocation() override { PutLabel(tocLabel); }

  private:
    template <typename... Text>
    void MF3DPrint(const Text&... texts) {
        for (const std::string_view text : {std::string_view(texts)...}) storage.Write(text.data(), text.size());
    }
    template <typename... Arguments>
    void Number(Arguments... arguments) {
        char digits[32];
        char* end = std::to_chars(digits, digits + sizeof digits - 1, arguments...).ptr;
        *end++ = ' ';
        MF3DPrint(std::string_view(digits, end));
    }
    void MF3DWriteEscaped(std::string_view string) {
        for (const char& c : string) {
            const size_t escape = kEscapedCharacters.find(c);
            if (escape != string.npos || c == '"' || c == '\'' || c == '\\') MF3DPrint("\\");
            storage.Write(escape != string.npos ? &kEscapeLetters[escape] : &c, 1);
        }
    }
    void PutLabel(std::string_view label) {
        MF3DPrint(label, ": ");
        NewLine();
    }

    MF3DStorageOps& storage;
    size_t level = 0;  // of parentheses
    std::string tocLabel = "toc";
};

}  // namespace

std::unique_ptr<MF3DReader> NewTextReader(std::string_view text) {
    return std::make_unique<TextReader>(text, 0);
}

std::unique_ptr<MF3DWriter> NewTextWriter(MF3DStorageOps& storage) {
    return std::make_unique<TextWriter>(storage);
}
