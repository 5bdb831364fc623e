// mkguide GUIDE.md GUIDE.pdf: sets the user guide on A4 pages, with bookmarks for its chapters.
#include <cairo-pdf.h>

#include <climits>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <utility>

#include "tools/mkguide/markdown.h"

namespace mkguide {

namespace {

// In points.
constexpr double kPageWidth = 595, kPageHeight = 842, kMargin = 64, kRight = kPageWidth - kMargin;
constexpr double kTextSize = 10.5, kHeadingSize = 16, kTitleSize = 26, kLeading = 1.45;
constexpr double kItemIndent = 16, kRowIndent = 150, kTallestPicture = 300;

using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;

void Check(const Surface& surface, const std::string& file) {
    if (const cairo_status_t status = cairo_surface_status(surface.get()))
        throw std::runtime_error(file + ": " + cairo_status_to_string(status));
}

class Pages {
  public:
    Pages(const std::string& file, std::filesystem::path pictures)
        : file(file),
          pictures(std::move(pictures)),
          pdf(cairo_pdf_surface_create(file.c_str(), kPageWidth, kPageHeight), cairo_surface_destroy) {
        // The same text gives the same bytes.
        cairo_pdf_surface_set_metadata(pdf.get(), CAIRO_PDF_METADATA_CREATE_DATE, "2000-01-01T00:00:00Z");
    }
    ~Pages() { cairo_destroy(pen); }

    void Set(const Block& block) {
        const bool listed = block.kind == Block::Item || block.kind == Block::Row;
        if (!listed && std::exchange(inList, false) && y > kMargin) y += kTextSize / 4;
        switch (block.kind) {
            case Block::Title: SetHeading(block.text, kTitleSize); break;
            case Block::Heading: SetHeading(block.text, kHeadingSize); break;
            case Block::Paragraph: SetLabelled(block, 0); break;
            case Block::Item: SetLabelled(block, kItemIndent); break;
            case Block::Row: SetLabelled(block, kRowIndent); break;
            case Block::Picture: return SetPicture(pictures / block.file);
        }
        inList = listed;
        y += kTextSize / (listed ? 4 : 2);
    }

    void Finish() {
        EndPage();
        if (y > kMargin) EndPage();  // a picture that had to wait
        cairo_surface_finish(pdf.get());
        Check(pdf, file);
    }

  private:
    void Choose(Face face, double size) {
        cairo_select_font_face(pen, face == Face::Code ? "Liberation Mono" : "Liberation Sans",
                               face == Face::Italic ? CAIRO_FONT_SLANT_ITALIC : CAIRO_FONT_SLANT_NORMAL,
                               face == Face::Bold ? CAIRO_FONT_WEIGHT_BOLD : CAIRO_FONT_WEIGHT_NORMAL);
        cairo_set_font_size(pen, size);
    }

    void EndPage() {
        Choose(Face::Plain, kTextSize - 2);
        cairo_move_to(pen, kPageWidth / 2, kPageHeight - kMargin / 2);
        cairo_show_text(pen, std::to_string(page++).c_str());
        cairo_show_page(pen);
        y = kMargin;
        for (const std::string& picture : std::exchange(waitingPictures, {})) SetPicture(picture);
    }

    // Calls place(word, x, line) for each.
    template <typename Place>
    void LayOut(const Text& text, double left, double size, Place place) {
        double x = left;
        int line = 0;
        for (const Word& word : text) {
            Choose(word.face, size);
            cairo_text_extents_t extents;
            cairo_text_extents(pen, word.text.c_str(), &extents);
            if (word.followsBlank && x > left) x += size * 0.28;
            if (word.followsBlank && x + extents.x_advance > kRight) x = left, ++line;
            place(word, x, line);
            x += extents.x_advance;
        }
    }

    // Leaves y at the top of its last line.
    void SetText(const Text& text, double left, double size, int linesOnPage = INT_MAX) {
        int lastLine = 0;
        LayOut(text, left, size, [&](const Word& word, double x, int line) {
            if (line != lastLine) y += size * kLeading;
            if (line != lastLine && line == linesOnPage) EndPage(), Choose(word.face, size);
            lastLine = line;
            cairo_move_to(pen, x, y + size);
            cairo_show_text(pen, word.text.c_str());
        });
    }

    int Room() const { return int((kPageHeight - kMargin - y) / (kTextSize * kLeading)); }

    // How many lines of a paragraph go on this page: none stands alone at its foot or at the top of the next.
    int LinesOnPage(int lines) const {
        if (Room() >= lines) return lines;
        const int set = std::min(Room(), lines - 2);
        return set < 2 ? 0 : set;
    }

    void SetLabelled(const Block& block, double indent) {
        int lines = 1;
        LayOut(block.text, kMargin + indent, kTextSize, [&](const Word&, double, int line) { lines = line + 1; });
        const bool announcesList = block.text.back().text.ends_with(':');  // which begins on the same page
        if (!LinesOnPage(lines) || (announcesList && Room() < lines + 4)) EndPage();
        const int linesOnPage = LinesOnPage(lines);
        SetText(block.label, kMargin, kTextSize);
        SetText(block.text, kMargin + indent, kTextSize, linesOnPage);
        y += kTextSize * kLeading;
    }

    void SetHeading(Text text, double size) {
        if (y + 8.5 * size > kPageHeight - kMargin) EndPage();  // never alone at the foot of a page
        if (y > kMargin) y += kTextSize;
        std::string title;
        for (Word& word : text) word.face = Face::Bold, title += (word.followsBlank ? " " : "") + word.text;
        const std::string target = "page=" + std::to_string(page) + " pos=[0 " + std::to_string(int(y)) + "]";
        cairo_pdf_surface_add_outline(pdf.get(), CAIRO_PDF_OUTLINE_ROOT, title.c_str(), target.c_str(), {});
        cairo_set_source_rgb(pen, 0.08, 0.42, 0.49);
        SetText(text, kMargin, size);
        cairo_set_source_rgb(pen, 0, 0, 0);
        y += size * kLeading;
    }

    // One that has no room left opens the next page, and the text goes on before it.
    void SetPicture(const std::string& path) {
        const Surface picture(cairo_image_surface_create_from_png(path.c_str()), cairo_surface_destroy);
        Check(picture, path);
        const double width = cairo_image_surface_get_width(picture.get()),
                     height = cairo_image_surface_get_height(picture.get());
        const double scale = std::min((kRight - kMargin) / width, kTallestPicture / height);
        if (y + height * scale > kPageHeight - kMargin) return waitingPictures.push_back(path);
        cairo_save(pen);
        cairo_translate(pen, (kPageWidth - width * scale) / 2, y);
        cairo_scale(pen, scale, scale);
        cairo_set_source_surface(pen, picture.get(), 0, 0);
        cairo_paint(pen);
        cairo_restore(pen);
        y += height * scale + 1.5 * kTextSize;
    }

    const std::string file;
    const std::filesystem::path pictures;
    const Surface pdf;
    cairo_t* const pen = cairo_create(pdf.get());
    double y = kMargin;
    int page = 1;
    bool inList = false;  // whose entries stand closer together
    std::vector<std::string> waitingPictures;
};

}  // namespace

}  // namespace mkguide

int main(int count, char** arguments) {
    if (count != 3) return std::cerr << "mkguide GUIDE.md GUIDE.pdf\n", 2;
    try {
        std::ifstream source(arguments[1]);
        if (!source) throw std::runtime_error(std::string(arguments[1]) + ": cannot be read");
        mkguide::Pages pages(arguments[2], std::filesystem::path(arguments[1]).parent_path());
        for (const mkguide::Block& block : mkguide::ReadMarkdown(source)) pages.Set(block);
        pages.Finish();
    } catch (const std::exception& problem) {
        return std::cerr << problem.what() << "\n", 1;
    }
}
