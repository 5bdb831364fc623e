// The finished resource files, read as the programs read them.
#include "classlib/failure.h"
#include "classlib/geometry.h"
#include "classlib/pictures.h"
#include "classlib/view_loader.h"
#include "classlib/window.h"
#include "macshim/toolboxui/testing/program.h"
#include "platform/paths.h"
#include "platform/testing/picture.h"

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

    const InterfacePicture move = LoadInterfacePicture(156);
    EXPECT_EQ(move.pixels[0], 0u) << "nothing in the corner";
    const uint32_t cross = move.pixels[12 * 24 + 12];
    EXPECT_EQ(cross & 0xFFFFFF, 0xE2E2E2u);
    EXPECT_GT(cross >> 24, 0xE0u);
    SetGWorld(nullptr, nullptr);
    DisposeGWorld(world);
}

// Stands for panes that belong to the program.
struct Outline : CPane {
    void Draw(const Rect&) override {
        const Rect frame = ToRect(GetFrame());
        FrameRect(&frame);
    }
};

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
