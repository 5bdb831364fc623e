// The finished resource files, read as the programs read them.
#include "classlib/failure.h"
#include "classlib/geometry.h"
#include "classlib/pictures.h"
#include "classlib/view_loader.h"
#include "classlib/window.h"
#include "macshim/resources/resfile_format.h"
#include "macshim/toolboxui/appearance.h"
#include "macshim/toolboxui/testing/program.h"
#include "platform/paths.h"
#include "platform/testing/picture.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/base/text_lines_and_paths.h"

namespace {

struct Resources : ProgramTest {
    Resources() : file(OpenResFile(PString(host::WindowsPath(DIST_FOLDER "/TAVEX.RSR")))) {
        EXPECT_GT(file, 0);
        SetResLoad(true);
    }
    ~Resources() override { CloseResFile(file); }

    const int16_t file;
};

// All pictures on the panel's colour, in the order of their numbers; large ones are cut.
TEST_F(Resources, PicturesDrawWithTheirAlpha) {
    constexpr int kCell = 40, kColumns = 24, kWidth = kColumns * kCell, kHeight = 1500;
    const Rect sheet{0, 0, kHeight, kWidth};
    GWorldPtr world = nullptr;
    ASSERT_EQ(NewGWorld(&world, 32, &sheet, nullptr, nullptr, 0), noErr);
    SetGWorld(world, nullptr);
    const RGBColor panel{0x3333, 0x3333, 0x3333};
    RGBForeColor(&panel);
    PaintRect(&sheet);

    int h = 0, v = 0, rowHeight = kCell;
    for (int16_t i = 1; i <= Count1Resources('PICT'); ++i) {
        int16_t id = 0;
        ResType type = 0;
        Str255 name;
        GetResInfo(Get1IndResource('PICT', i), &id, &type, name);
        const InterfacePicture picture = LoadInterfacePicture(id);
        ASSERT_TRUE(picture) << id;
        const int width = (std::min(picture.width, 160) + kCell) / kCell * kCell;
        if (h + width > kWidth) h = 0, v += std::exchange(rowHeight, kCell);
        const Rect clip{ToShort(v), ToShort(h), ToShort(v + 100), ToShort(h + width - 4)};
        ClipRect(&clip);
        DrawInterfacePicture(picture, h + 4, v + 4);
        h += width;
        rowHeight = std::max(rowHeight, std::min(picture.height, 92) + 8);
    }
    const host::PixelBlock pixels = GetWorldPixels(world);
    const auto* top = static_cast<const uint32_t*>(pixels.topRow);
    host::testing::SavePicture("interface_pictures", top, kWidth, kHeight, pixels.rowBytes / 4);

    // The small ones as buttons show them: at rest, pressed, chosen.
    ClipRect(&sheet);
    PaintRect(&sheet);
    h = v = 4;
    for (int16_t i = 1; i <= Count1Resources('PICT'); ++i) {
        int16_t id = 0;
        ResType type = 0;
        Str255 name;
        GetResInfo(Get1IndResource('PICT', i), &id, &type, name);
        const InterfacePicture picture = LoadInterfacePicture(id);
        if (std::max(picture.width, picture.height) > 30) continue;
        for (const ButtonGround ground : {ButtonGround::None, ButtonGround::Pressed, ButtonGround::Chosen}) {
            const Rect button{ToShort(v), ToShort(h), ToShort(v + 30), ToShort(h + 30)};
            ClipRect(&button);
            RGBBackColor(&panel);
            DrawButtonGround(&button, ground);
            DrawInterfacePicture(picture, h + (30 - picture.width) / 2, v + (30 - picture.height) / 2);
            h += 32;
        }
        h += 10;
        if (h + 100 > kWidth) h = 4, v += 34;
    }
    host::testing::SavePicture("interface_states", top, kWidth, kHeight, pixels.rowBytes / 4);

    const InterfacePicture move = LoadInterfacePicture(156);
    EXPECT_EQ(move.pixels[0], 0u) << "nothing in the corner";
    const uint32_t cross = move.pixels[12 * 24 + 12];
    EXPECT_EQ(cross & 0xFFFFFF, 0xE2E2E2u);
    EXPECT_GT(cross >> 24, 0xE0u);
    SetGWorld(nullptr, nullptr);
    DisposeGWorld(world);
}

// A mistake in a source is told with its file and line, and nothing is written.
TEST(ResourceCompiler, TellsWhereASourceIsWrong) {
    const struct {
        const char *source, *problem;
    } cases[] = {
        {"menu 1 \"A\" {\n\"x\" cmd 5\n\"y\" cmd 5\n}", "bad.txt:3: command 5 stands at x already"},
        {"string 1 \"a\"\nstring 1 \"b\"", "bad.txt:2: the resource 1 is there already"},
        {"string 1 \"\u4e2d\"", "lacks a character"},
        {"string 1 \"a", "bad.txt:1: a text without its closing quote"},
        {"strings 5 {\n1 \"a\"", "a block is not closed"},
        {"alert 5 300x100 {\ntext \"a\"\n}", "an alert without a button"},
        {"view A 1 window CWindow float 10x10 auto {\n2 CPane 0,0 1x1\n}", "bad.txt:2: items have to stand in order"},
        {"view A 1 window CWindow float 10x10 auto {\n1 CPane colour 1 0,0 1x1\n}", "unknown property colour"},
        {"cursor 5 1,1 {\n#\n}", "it has to have 16 rows"},
        {"picture 5 art/none.svg", "none.svg"},
        {"same 5 1 from 6", "list 6 lacks item 1"},
    };
    const host::TemporaryFolder folder;
    const std::string output = folder.Host("out.rsr"), problems = folder.Host("problems");
    for (const auto& each : cases) {
        folder.Write("bad.txt", each.source);
        const std::string command = "'" REZC "' build " + folder.Host() + " -o " + output + " 2> " + problems;
        EXPECT_NE(std::system(command.c_str()), 0) << each.source;
        std::ifstream in(problems);
        EXPECT_THAT((std::string{std::istreambuf_iterator<char>(in), {}}), testing::HasSubstr(each.problem));
        EXPECT_FALSE(std::filesystem::exists(output));
    }
}

// Stands for panes that belong to the program.
struct Outline : CPane {
    void Draw(const Rect&) override {
        const Rect frame = ToRect(GetFrame());
        FrameRect(&frame);
    }
};

// "1-3 8" holds 1, 2, 3 and 8; a number may be negative.
std::vector<int> Numbers(std::istream& words) {
    std::vector<int> numbers;
    for (std::string word; words >> word;) {
        const size_t dash = word.find('-', 1);
        const int first = std::stoi(word), last = dash == std::string::npos ? first : std::stoi(word.substr(dash + 1));
        for (int i = first; i <= last; ++i) numbers.push_back(i);
    }
    return numbers;
}

std::string Item(int list, int item) {
    return GetIndexedString(int16_t(list), int16_t(item));
}

// The kinds of the arguments that a format takes: "sd" for "%s %d".
std::string Arguments(const std::string& format) {
    std::string kinds;
    for (size_t at = format.find('%'); at != std::string::npos; at = format.find('%', at + 2)) kinds += format[at + 1];
    return kinds;
}

struct View {
    int number = 0;
    size_t panes = 0;
};
std::optional<View> FindView(const std::string& name) {
    const Handle data = Get1NamedResource('CVue', PString(name));
    if (!data) return {};
    const std::string source(*data, size_t(GetHandleSize(data)));
    return View{std::stoi(source.substr(2)), size_t(std::count(source.begin(), source.end(), '\n')) - 1};
}

// What the code relies on: numbers, items, arguments of formats.
TEST_F(Resources, HoldWhatTheProgramAsksFor) {
    static const std::map<std::string, ResType> kTypes = {
        {"menu", 'MENU'},   {"menubar", 'MBAR'}, {"window", 'WIND'}, {"geometry", 'ACTR'}, {"smallicons", 'SICN'},
        {"string", 'STR '}, {"dialog", 'DLOG'},  {"cursor", 'CURS'}, {"picture", 'PICT'},  {"icon", 'ICON'}};
    std::ifstream needs(SOURCE_FOLDER "/need/tavex.need");
    ASSERT_TRUE(needs);
    for (std::string line; std::getline(needs, line);) {
        std::istringstream words(line);
        std::string kind;
        if (!(words >> kind) || kind == "//") continue;
        if (const auto type = kTypes.find(kind); type != kTypes.end()) {
            for (const int id : Numbers(words))
                EXPECT_TRUE(Get1Resource(type->second, int16_t(id))) << kind << " " << id;
        } else if (kind == "strings") {
            const std::vector<int> numbers = Numbers(words);
            for (size_t i = 1; i < numbers.size(); ++i)
                EXPECT_NE(Item(numbers[0], numbers[i]), "") << "list " << numbers[0] << " item " << numbers[i];
        } else if (kind == "format") {
            int list = 0, item = 0;
            std::string kinds;
            words >> list >> item >> kinds;
            EXPECT_EQ(Arguments(Item(list, item)), kinds) << "list " << list << " item " << item;
        } else if (kind == "alert") {
            int id = 0, buttons = 0;
            words >> id >> buttons;
            const Handle alert = Get1Resource('ALRT', int16_t(id));
            ASSERT_TRUE(alert) << line;
            int16_t items = 0;
            memcpy(&items, *alert + 8, 2);
            const Handle list = Get1Resource('DITL', items);
            ASSERT_TRUE(list) << line;
            int16_t last = 0;
            memcpy(&last, *list, 2);
            EXPECT_EQ(last, buttons) << line << ": buttons, then the text";
        } else if (kind == "view") {
            std::string name;
            int number = 0;
            size_t panes = 0;
            words >> name >> number >> panes;
            const std::optional<View> view = FindView(name);
            ASSERT_TRUE(view) << line;
            EXPECT_EQ(view->number, number) << line;
            EXPECT_EQ(view->panes, panes) << line;
        } else {
            ADD_FAILURE() << "unknown need: " << line;
        }
    }
    for (const int item : {43, 44, 65, 66}) EXPECT_EQ(Item(1032, item), Item(2032, item)) << "both lists are read";
}

// Changing everything to what it is and saving must leave every resource as it was.
TEST_F(Resources, SurviveBeingSaved) {
    const auto resourcesOf = [](const std::string& path) {
        std::ifstream in(path, std::ios::binary);
        const std::vector<uint8_t> bytes{std::istreambuf_iterator<char>(in), {}};
        const auto header = resfile::ReadHeader(std::span(bytes).first(256), bytes.size());
        const auto map = resfile::ReadMap(std::span(bytes).subspan(header->mapOffset, header->mapLength));
        std::map<std::pair<uint32_t, int>, std::vector<uint8_t>> all;
        for (const resfile::Resource& each : map->resources) {
            const uint8_t* at = &bytes[resfile::kDataOffset + each.offset];
            const size_t length = size_t(at[0]) << 24 | size_t(at[1]) << 16 | size_t(at[2]) << 8 | at[3];
            all[{each.type, each.id}] = {at + 4, at + 4 + length};
        }
        return all;
    };
    const host::TemporaryFolder folder;
    const std::string copy = folder.Host("copy.rsr");
    std::filesystem::copy_file(DIST_FOLDER "/TAVEX.RSR", copy);
    const int16_t opened = OpenResFile(PString(folder.Windows("copy.rsr")));
    ASSERT_GT(opened, 0);
    for (int16_t t = 1; t <= Count1Types(); ++t) {
        ResType type = 0;
        Get1IndType(&type, t);
        // Loading marks alerts and menus, and geometry has a reader of its own.
        if (type == 'ALRT' || type == 'MENU' || type == 'ACTR') continue;
        for (int16_t i = 1; i <= Count1Resources(type); ++i) ChangedResource(Get1IndResource(type, i));
    }
    CloseResFile(opened);
    const auto before = resourcesOf(DIST_FOLDER "/TAVEX.RSR"), after = resourcesOf(copy);
    EXPECT_EQ(before.size(), after.size());
    for (const auto& [key, data] : before) {
        const auto found = after.find(key);
        ASSERT_NE(found, after.end()) << key.second;
        EXPECT_TRUE(found->second == data) << std::hex << key.first << std::dec << " " << key.second;
    }
}

std::vector<std::string> Fields(const std::string& line) {
    std::vector<std::string> fields;
    std::istringstream in(line);
    for (std::string field; std::getline(in, field, '\t');) fields.push_back(field);
    return fields;
}

// Rows of pictures on one large one.
struct Sheet {
    static constexpr int kWidth = 1900, kHeight = 4200, kPart = kWidth * kHeight / 3;
    std::vector<uint32_t> pixels = std::vector<uint32_t>(size_t(kWidth) * kHeight, 0x808080);
    int left = 0, top = 0, rowHeight = 0;

    void Add(const host::HostPicture& screen, const Rect& part) {
        const int width = part.right - part.left, height = part.bottom - part.top;
        if (left + width > kWidth) left = 0, top += std::exchange(rowHeight, 0) + 8;
        for (int y = 0; y < height && top + y < kHeight; ++y)
            for (int x = 0; x < width; ++x)
                pixels[size_t(top + y) * kWidth + size_t(left + x)] =
                    screen.pixels[size_t(part.top + y) * size_t(screen.width) + size_t(part.left + x)];
        left += width + 8;
        rowHeight = std::max(rowHeight, height);
    }
};

TEST_F(Resources, EveryViewBuildsAndDraws) {
    RegisterViewClasses();
    static std::set<std::string> classNames;  // the registry keeps views of them
    Sheet sheet;
    const int16_t count = Count1Resources('CVue');
    for (int16_t i = 1; i <= count; ++i) {
        Handle data = Get1IndResource('CVue', i);
        int16_t id = 0;
        ResType type = 0;
        Str255 name;
        GetResInfo(data, &id, &type, name);
        const std::string source(*data, size_t(GetHandleSize(data)));
        std::istringstream lines(source);
        std::string line;
        std::getline(lines, line);
        const std::string& windowClass = *classNames.insert(Fields(line).at(3)).first;
        if (!FindClass(windowClass)) AttachFactory<CWindow>(windowClass);
        while (std::getline(lines, line)) {
            const std::string& className = *classNames.insert(Fields(line).at(1)).first;
            if (!FindClass(className)) AttachFactory<Outline>(className);
        }
        const std::string title(TextOf(name));
        try {
            const std::unique_ptr<CWindow> window = BuildView(source, nullptr);
            window->Move(40, 60);
            window->Show();
            EventRecord event;
            while (WaitNextEvent(updateMask, &event, 0, nullptr)) window->Update();
            const Rect bounds = window->GetBounds();
            sheet.Add(host::HostScreen(), bounds);
        } catch (const CException& problem) {
            ADD_FAILURE() << title << ": error " << problem.code;
        }
    }
    for (int part = 0; part < 3; ++part)
        host::testing::SavePicture("views_" + std::to_string(part + 1), &sheet.pixels[size_t(part) * Sheet::kPart],
                                   Sheet::kWidth, Sheet::kHeight / 3, Sheet::kWidth);
}

}  // namespace
