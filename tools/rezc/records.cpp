#include "tools/rezc/records.h"

#include "macshim/resources/resfile_format.h"
#include "tavex/fileformat/display_names.h"
#include "tavex/scene/geometry/geometry_record.h"
#include "tavex/scene/geometry/obj_reader.h"
#include "tools/rezc/pictures.h"

namespace rezc {

namespace {

constexpr int kSubMenuKey = 0x1B, kAlertStages = 0x5555;
constexpr int kButtonItem = 4, kTextItem = 8, kEditItem = 16, kIconItem = 32, kUserItem = 0, kDisabled = 128;

std::string CheckedText(const std::string& text, const Line& line) {
    if (text.size() > 255) line.Fail("a text of more than 255 characters");
    return text;
}

}  // namespace

void ResourceSet::Add(uint32_t type, int id, const Line& from, std::vector<uint8_t> data, const std::string& name) {
    if (id < -32768 || id > 32767) from.Fail("a resource number of more than 16 bits");
    if (!entries.emplace(std::pair{type, id}, Entry{std::move(data), name}).second)
        from.Fail("the resource " + std::to_string(id) + " is there already");
}

struct Compilers {
    // menubar 1: 1 2 3
    static void MenuBar(ResourceSet& set, const Line& line) {
        Bytes bytes;
        bytes.Short(int(line.Count()) - 2);
        for (size_t i = 2; i < line.Count(); ++i) bytes.Short(line.Number(i));
        set.Add('MBAR', line.Number(1), line, std::move(bytes.data));
    }

    // menu 2 "File" { "New" cmd 2 key N }
    static void Menu(ResourceSet& set, const Line& line) {
        const int id = line.Number(1);
        Bytes bytes;
        bytes.Short(id).Short(0).Short(0).Long(0).Long(0xFFFFFFFF).PString(CheckedText(line.Text(2), line));
        for (const Line& item : line.block) {
            const bool separator = !item.words[0].quoted && item.Plain(0) == "-";
            std::string text = separator ? "-" : item.Text(0);
            if (text.empty()) item.Fail("a menu item without a text");
            if (const int command = item.NumberAfter("cmd", 0)) {
                const auto [known, fresh] = set.commands.emplace(command, text);
                if (!fresh)
                    item.Fail("command " + std::to_string(command) + " stands at " + known->second + " already");
                text += "#" + std::to_string(command);
            }
            const int sub = item.NumberAfter("sub", 0);
            if (sub > 255) item.Fail("the number of a sub-menu must fit into a byte");
            const std::string key = item.TextAfter("key");
            bytes.PString(CheckedText(text, item)).Byte(0);
            bytes.Byte(sub ? kSubMenuKey : key.empty() ? 0 : key[0]).Byte(sub).Byte(0);
        }
        bytes.Byte(0);
        set.Add('MENU', id, line, std::move(bytes.data));
    }

    // strings 1031 { 1 "..." }   * fill "~%n" puts a text into the unused places below the last one
    static void Strings(ResourceSet& set, const Line& line) {
        const int id = line.Number(1);
        std::map<int, std::string>& items = set.lists[id];
        std::string fill;
        for (const Line& item : line.block) {
            if (item.Plain(0) == "*") {
                fill = item.TextAfter("fill");
                continue;
            }
            const int first = item.Number(0);
            for (size_t i = 1; i < item.Count() && item.words[i].quoted; ++i)
                if (!items.emplace(first + int(i) - 1, CheckedText(item.Text(i), item)).second)
                    item.Fail("item " + std::to_string(first + int(i) - 1) + " is there already");
        }
        if (fill.empty() || items.empty()) return;
        const size_t number = fill.find("%n");
        for (int i = 1; i < items.rbegin()->first; ++i)
            items.emplace(i, number == std::string::npos
                                 ? fill
                                 : fill.substr(0, number) + std::to_string(i) + fill.substr(number + 2));
    }

    // names: the lists of the names that come with the program
    static void Names(ResourceSet& set, const Line& line) {
        for (const auto* names : {&BuiltinNames(), &MaterialNames(), &StandardNames()})
            for (const BuiltinName& name : *names) set.lists[name.list].emplace(name.item, name.internalName);
    }

    // same 1032 43 44 from 2032
    static void Same(ResourceSet& set, const Line& line) {
        const int from = line.NumberAfter("from", 0);
        for (size_t i = 2; i < line.Count() && line.Plain(i) != "from"; ++i) {
            const auto& source = set.lists[from];
            const auto item = source.find(line.Number(i));
            if (item == source.end()) line.Fail("list " + std::to_string(from) + " lacks item " + line.Plain(i));
            set.lists[line.Number(1)][item->first] = item->second;
        }
    }

    // string 150 "Export as:"
    static void String(ResourceSet& set, const Line& line) {
        set.Add('STR ', line.Number(1), line, Bytes().PString(CheckedText(line.Text(2), line)).data);
    }

    // error -108 "There is not enough memory."
    static void Error(ResourceSet& set, const Line& line) {
        set.Add('Estr', line.Number(1), line, Bytes().PString(CheckedText(line.Text(2), line)).data);
    }

    // alert 138 340x110 { text "^0"  buttons "Yes" "No" }
    static void Alert(ResourceSet& set, const Line& line) {
        const int id = line.Number(1), items = line.NumberAfter("items", id);
        const auto [width, height] = line.Pair(2, 'x');
        std::string text;
        std::vector<std::string> buttons;
        for (const Line& item : line.block) {
            if (item.Plain(0) == "text") text = CheckedText(item.Text(1), item);
            if (item.Plain(0) == "buttons")
                for (size_t i = 1; i < item.Count(); ++i) buttons.push_back(CheckedText(item.Text(i), item));
        }
        if (buttons.empty()) line.Fail("an alert without a button");
        Bytes list;
        list.Short(int(buttons.size()));
        for (size_t i = 0; i < buttons.size(); ++i)
            Item(list, kButtonItem, width - 100 - 96 * int(i), height - 36, 84, 24, buttons[i]);
        Item(list, kTextItem | kDisabled, 64, 12, width - 80, height - 56, text);
        set.Add('DITL', items, line, std::move(list.data));
        set.Add('ALRT', id, line, Bytes().Rect(100, 100, width, height).Short(items).Short(kAlertStages).data);
    }

    static void Item(Bytes& list, int type, int left, int top, int width, int height, const std::string& text) {
        list.Long(0).Rect(left, top, width, height).Byte(type).PString(text).Even();
    }

    // dialog 136 300x90 { 1 button "Cancel" 12,58 80x20 }
    static void Dialog(ResourceSet& set, const Line& line) {
        const int id = line.Number(1), items = line.NumberAfter("items", id);
        const auto [width, height] = line.Pair(2, 'x');
        static const std::map<std::string, int> kTypes = {
            {"button", kButtonItem}, {"check", 5},        {"radio", 6},        {"text", kTextItem | kDisabled},
            {"edit", kEditItem},     {"icon", kIconItem}, {"user", kUserItem}, {"picture", 64}};
        Bytes list;
        list.Short(int(line.block.size()) - 1);
        int expected = 1;
        for (const Line& item : line.block) {
            if (item.Number(0) != expected++) item.Fail("items have to stand in order");
            const auto type = kTypes.find(item.Plain(1));
            if (type == kTypes.end()) item.Fail("unknown item " + item.Plain(1));
            const bool hasText = item.Count() > 2 && item.words[2].quoted;
            const auto [left, top] = item.Pair(hasText ? 3 : 2, ',');
            const auto [w, h] = item.Pair(hasText ? 4 : 3, 'x');
            if (type->second == kIconItem || type->second == 64)
                list.Long(0)
                    .Rect(left, top, w, h)
                    .Byte(type->second | kDisabled)
                    .Byte(2)
                    .Short(item.NumberAfter("id", 0));
            else
                Item(list, type->second, left, top, w, h, hasText ? CheckedText(item.Text(2), item) : "");
        }
        set.Add('DITL', items, line, std::move(list.data));
        set.Add('DLOG', id, line,
                Bytes()
                    .Rect(100, 100, width, height)
                    .Short(1)
                    .Short(0)
                    .Short(0)
                    .Long(0)
                    .Short(items)
                    .PString(line.TextAfter("title"))
                    .data);
    }

    // window 502 640x480 definition 8 close title "Tavex"
    static void Window(ResourceSet& set, const Line& line) {
        const auto [width, height] = line.Pair(2, 'x');
        const bool close = line.Has("close"), visible = line.Has("visible");
        set.Add('WIND', line.Number(1), line,
                Bytes()
                    .Rect(40, 60, width, height)
                    .Short(line.NumberAfter("definition", 0))
                    .Byte(visible)
                    .Byte(0)
                    .Byte(close)
                    .Byte(0)
                    .Short(0)
                    .Long(0)
                    .PString(line.TextAfter("title"))
                    .data);
    }

    // cursor 143 7,7 { ..#o.. }  icon 1 { ... }
    static void Pixels(const Line& line, int rows, int size, std::vector<uint32_t>& black,
                       std::vector<uint32_t>& opaque) {
        if (int(line.block.size()) != rows) line.Fail("it has to have " + std::to_string(rows) + " rows");
        for (const Line& row : line.block) {
            const std::string& dots = row.Plain(0);
            if (int(dots.size()) != size) row.Fail("a row has to have " + std::to_string(size) + " points");
            uint32_t b = 0, o = 0;
            for (char dot : dots) {
                b = b << 1 | (dot == '#');
                o = o << 1 | (dot != '.');
            }
            black.push_back(b);
            opaque.push_back(o);
        }
    }
    static void Cursor(ResourceSet& set, const Line& line) {
        const auto [h, v] = line.Pair(2, ',');
        std::vector<uint32_t> black, opaque;
        Pixels(line, 16, 16, black, opaque);
        Bytes bytes;
        for (uint32_t row : black) bytes.Short(int(row));
        for (uint32_t row : opaque) bytes.Short(int(row));
        set.Add('CURS', line.Number(1), line, std::move(bytes.Short(v).Short(h).data));
    }
    static void Icon(ResourceSet& set, const Line& line) {
        std::vector<uint32_t> black, opaque;
        Pixels(line, 32, 32, black, opaque);
        Bytes bytes;
        for (uint32_t row : black) bytes.Long(row);
        set.Add('ICON', line.Number(1), line, std::move(bytes.data));
    }

    // picture 156 21003 art/tool-move.svg
    static void Picture(ResourceSet& set, const Line& line) {
        size_t at = 1;
        while (at < line.Count() && std::isdigit(uint8_t(line.Plain(at)[0]))) ++at;
        Image image = RenderDrawing(set.folder / line.Plain(at), line);
        for (uint32_t& pixel : image.pixels) {
            if (line.Has("mask")) pixel = OnWhite(pixel);
            if (line.Has("flipped")) pixel ^= 0xFF000000;
        }
        const std::vector<uint8_t> data = PictureOf(image);
        for (size_t i = 1; i < at; ++i) set.Add('PICT', line.Number(i), line, data);
    }
    static uint32_t OnWhite(uint32_t pixel) {
        const uint32_t alpha = pixel >> 24, grey = 255 - (255 - (pixel & 255)) * alpha / 255;
        return 0xFF000000 | grey * 0x010101;
    }

    // geometry 7 geometry/lightInfinite.obj
    static void Geometry(ResourceSet& set, const Line& line) {
        const std::filesystem::path path = set.folder / line.Plain(2);
        const std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(path.c_str(), "rb"), fclose);
        if (!file) line.Fail(path.string() + " cannot be opened");
        std::string problem;
        GeometryRecord record{path.stem().string(), GeomMeshPtr(ReadObjStream(file.get(), {}, &problem))};
        if (!record.mesh) line.Fail(path.string() + ": " + problem);
        std::vector<uint8_t> data = WriteGeometryRecords({&record, 1});
        SwapGeometryRecords(data, false);
        set.Add('ACTR', line.Number(1), line, std::move(data), record.name);
    }

    // smallicons 200 { 16 rows for each }
    static void SmallIcons(ResourceSet& set, const Line& line) {
        if (line.block.empty() || line.block.size() % 16) line.Fail("each icon has to have 16 rows");
        std::vector<uint32_t> black, opaque;
        Pixels(line, int(line.block.size()), 16, black, opaque);
        Bytes bytes;
        for (uint32_t row : black) bytes.Short(int(row));
        set.Add('SICN', line.Number(1), line, std::move(bytes.data));
    }

    // paper 30303 3 195 6x6 2x2
    static void Paper(ResourceSet& set, const Line& line) {
        std::vector<PaperGrain> grains;
        for (size_t i = 4; i < line.Count(); ++i) {
            const auto [width, height] = line.Pair(i, 'x');
            if (width < 1 || height < 1) line.Fail("a grain has to be a point or larger");
            grains.push_back({width, height});
        }
        const Image paper = MakePaper(uint32_t(line.Number(2)), line.Number(3), grains);
        set.Add('PICT', line.Number(1), line, PictureOf(paper));
    }
};

void ResourceSet::Compile(const Line& record) {
    using Compiler = void (*)(ResourceSet&, const Line&);
    static const std::map<std::string, Compiler> kCompilers = {
        {"menubar", Compilers::MenuBar}, {"menu", Compilers::Menu},         {"strings", Compilers::Strings},
        {"names", Compilers::Names},     {"same", Compilers::Same},         {"string", Compilers::String},
        {"alert", Compilers::Alert},     {"dialog", Compilers::Dialog},     {"window", Compilers::Window},
        {"cursor", Compilers::Cursor},   {"icon", Compilers::Icon},         {"picture", Compilers::Picture},
        {"paper", Compilers::Paper},     {"geometry", Compilers::Geometry}, {"smallicons", Compilers::SmallIcons},
        {"error", Compilers::Error}};
    if (record.Plain(0) == "view") return CompileView(record);
    const auto compiler = kCompilers.find(record.Plain(0));
    if (compiler == kCompilers.end()) record.Fail("unknown record " + record.Plain(0));
    compiler->second(*this, record);
}

std::vector<uint8_t> ResourceSet::File() const {
    std::vector<Entry> texts;
    texts.reserve(lists.size());
    std::vector<resfile::Item> items;
    uint32_t place = 0;
    for (const auto& [key, entry] : entries)
        items.push_back({key.first, int16_t(key.second), 0,
                         entry.name.empty() ? std::nullopt : std::optional(entry.name), entry.data, place++, 0});
    for (const auto& [id, list] : lists) {
        if (list.empty()) continue;
        Bytes bytes;
        bytes.Short(list.rbegin()->first);
        for (int i = 1; i <= list.rbegin()->first; ++i) {
            const auto item = list.find(i);
            bytes.PString(item == list.end() ? "" : item->second);
        }
        texts.push_back({std::move(bytes.data), {}});
        items.push_back({'STR#', int16_t(id), 0, std::nullopt, texts.back().data, place++, 0});
    }
    const auto file = resfile::Write(items);
    if (!file) throw SourceError("more resources than a file can hold");
    return *file;
}

}  // namespace rezc
