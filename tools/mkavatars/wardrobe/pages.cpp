#include "tools/mkavatars/wardrobe/pages.h"

#include "tools/mkavatars/kit/drawing.h"
#include "tools/mkavatars/kit/jobs.h"
#include "tools/mkavatars/screen/flat_models.h"
#include "tools/mkcontent/text.h"

namespace {

// In pixels.
constexpr int kPageWidth = 384, kPageHeight = 640, kCell = 128, kGap = 2, kLabel = 20;
constexpr int kColumns = kPageWidth / kCell, kCells = kColumns * (kPageHeight / kCell);

const std::string kUsualHair = "hair";  // an outfit

Picture OnBackdrop(const Sitter& sitter, const Shot& shot, int width, int height) {
    Picture picture(width * kTexelsPerPixel, height * kTexelsPerPixel, Texel{ColourOf("424242")});
    picture.Lay(Photograph(sitter, shot, picture.width, picture.height));
    return picture;
}

Shot ShotOf(const Statement& page) {
    const size_t view = page.Find("view");
    return {{0, page.Number(view + 1), page.NumberOf("ahead", 0)},
            page.Number(view + 2),
            page.NumberOf("yaw", 0),
            page.NumberOf("pitch", 0)};
}

struct Page {
    std::string file;  // without its extension
    const Statement* heading;
    std::vector<const Block*> groups;  // each with a view of its own
};

std::vector<Page> PagesOf(const Collection& collection) {
    std::vector<Page> pages;
    for (const Block* block : collection.BlocksOf("page")) {
        const std::string file =
            "Collections\\" + collection.figure.name + "\\" + block->heading.Word(1) + "\\" + block->heading.Word(2);
        if (pages.empty() || pages.back().file != file) pages.push_back({file, &block->heading});
        pages.back().groups.push_back(block);
    }
    return pages;
}

struct Cell {
    const Statement *group, *line;
    std::string saveFile;
};

void WriteCell(const Collection& collection, const Cell& cell, const DataFolder& data) {
    Outfit lines = {*cell.line};
    // A build is told as the difference from the body's own.
    if (cell.line->Is("build"))
        std::ranges::copy_if(collection.OutfitOf({}), std::back_inserter(lines),
                             [](const Statement& line) { return line.Is("build"); });
    data.WriteText(cell.saveFile, kSaveFileHeading + ("NoClear,Nothing\n" + collection.LinesOf(lines)));
}

void WritePage(const Collection& collection, const Page& page, const std::vector<Cell>& cells, const std::string& style,
               const DataFolder& data) {
    constexpr int kInner = kCell - 2 * kGap;
    Picture picture(kPageWidth * kTexelsPerPixel, kPageHeight * kTexelsPerPixel, Texel{ColourOf("222222")});
    std::string drawing = style + page.heading->drawing;
    std::string text = Format("[TYPE]\nPAGE\n[ZAZEZA]\nsize,%d,%d\nicon,%s.tga\n", kPageWidth, kPageHeight,
                              page.heading->Word(2).c_str());
    int number = 0;
    for (const Cell& cell : cells) {
        if (number == kCells) cell.line->Fail("the page is full");
        const int left = number % kColumns * kCell, top = number / kColumns * kCell;
        Outfit outfit = collection.OutfitOf({kUsualHair, cell.group->WordOf("in")});
        outfit.push_back(*cell.line);
        picture.Lay(OnBackdrop(collection.Dressed(outfit), ShotOf(*cell.group), kInner, kInner - kLabel),
                    (left + kGap) * kTexelsPerPixel, (top + kGap) * kTexelsPerPixel);
        const std::string label =
            cell.line->Has("label") ? cell.line->WordOf("label") : collection.PackageOf(*cell.line).title;
        drawing += Format(
            R"(<g transform="translate(%d %d) "><use href="#cell"/><text class="middle label" x="64" y="120">%s</text></g>)",
            left, top, label.c_str());
        text += Format("zone,%d,%d,%d,%d,%d,%s\n", ++number, left, top, kCell, kCell, cell.saveFile.c_str());
        WriteCell(collection, cell, data);
    }
    picture.Lay(Draw(drawing, {0, 0, kPageWidth, kPageHeight}, picture.width, picture.height));
    data.Write(page.file + ".tga", picture);
    data.WriteText(page.file + ".brz", text);
}

// The nth cell whose file has that stem.
Statement CellOf(const Collection& collection, const std::string& stem, size_t number) {
    for (const Block* block : collection.BlocksOf("page"))
        if (block->heading.WordOf("files") == stem) return block->lines.at(number - 1);
    throw std::runtime_error("no page has the files " + stem);
}

}  // namespace

void WritePages(const Collection& collection, const std::string& style, const DataFolder& data) {
    const std::vector<Page> pages = PagesOf(collection);
    std::vector<std::vector<Cell>> cells;
    std::map<std::string, int> counts;
    for (const Page& page : pages) {
        cells.emplace_back();
        for (const Block* group : page.groups) {
            for (const Statement& line : group->lines) {
                const std::string stem = group->heading.WordOf("files", line.Word(1));
                cells.back().push_back(
                    {&group->heading, &line,
                     Format("%s\\%s%d.SAV", collection.figure.name.c_str(), stem.c_str(), ++counts[stem])});
            }
        }
    }
    InParallel(pages.size(), [&](size_t i) { WritePage(collection, pages[i], cells[i], style, data); });
}

void WritePortrait(const Collection& collection, const DataFolder& data) {
    constexpr Shot kLikeFaceTexture = {{0, 170.2, 0}, 28.2};
    Sitter sitter = collection.Dressed(collection.OutfitOf({kUsualHair, "portrait"}));
    sitter.weights.clear();
    data.Write("Portraits\\" + collection.figure.name + ".tga", OnBackdrop(sitter, kLikeFaceTexture, 256, 256));
}

std::map<std::string, Picture> IntroPhotos(const Collection& woman, const Collection& man) {
    constexpr int kTileWidth = 120, kTileHeight = 96;
    constexpr size_t kSkins[] = {1, 3, 5}, kHairs[] = {1, 5, 9};  // the cells that the scene file names
    constexpr Shot kBust = {{0, 152, 0}, 72, -12}, kHead = {{0, 166, 0}, 46, -15}, kWhole = {{0, 122, 0}, 130, -12};
    std::map<std::string, Picture> photos;
    for (const Collection* body : {&woman, &man}) {
        photos[body->figure.name] = OnBackdrop(body->Dressed(body->OutfitOf({kUsualHair, "look1"})), kBust, 184, 200);
        const auto addHalf = [&](const char* row, size_t i, const Outfit& outfit, const Shot& shot) {
            Picture& tile = photos
                                .try_emplace(Format("%s%zu", row, i + 1), kTileWidth * kTexelsPerPixel,
                                             kTileHeight * kTexelsPerPixel)
                                .first->second;
            tile.Lay(OnBackdrop(body->Dressed(outfit), shot, kTileWidth / 2, kTileHeight),
                     body == &man ? tile.width / 2 : 0);
        };
        for (size_t i = 0; i < 3; ++i) {
            Outfit outfit = body->OutfitOf({kUsualHair, "look1"});
            outfit.push_back(CellOf(*body, "skin", kSkins[i]));
            addHalf("skin", i, outfit, kHead);
            outfit.back() = CellOf(*body, "hair", kHairs[i]);
            addHalf("hair", i, outfit, kHead);
            addHalf("look", i, body->OutfitOf({kUsualHair, Format("look%zu", i + 1)}), kWhole);
        }
    }
    return photos;
}

Picture ContactSheet(const Collection& collection, const std::vector<std::string>& outfits) {
    constexpr int kWidth = 300, kHeight = 700;
    const Sitter sitter = collection.Dressed(collection.OutfitOf(outfits));
    Picture sheet(6 * kWidth, kHeight, Texel{ColourOf("505052")});
    int left = 0;
    for (const double yaw : {0, -40, -90, 180})
        sheet.Lay(Photograph(sitter, {.yaw = yaw}, kWidth, kHeight), kWidth * left++);
    int place = 0;
    for (const double yaw : {0, -35, -90, 150}) {
        sheet.Lay(Photograph(sitter, {{0, 166, 2}, 40, yaw}, kWidth, kHeight / 2), kWidth * (left + place % 2),
                  kHeight / 2 * (place / 2));
        ++place;
    }
    return sheet;
}
