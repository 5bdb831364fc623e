#include "platform/gdi/print.h"

#include <cairo-pdf.h>

#include <cmath>
#include <cstring>

#include "platform/gdi/context.h"
#include "platform/paths.h"

namespace host {
namespace {

constexpr int kDotsPerInch = 300;
constexpr double kPointsPerDot = 72.0 / kDotsPerInch;

// The last error tells why it is not.
bool IsSuccess(cairo_status_t status) {
    if (status == CAIRO_STATUS_WRITE_ERROR) SetLastError(ERROR_DISK_FULL);  // the file could be made
    if (status == CAIRO_STATUS_NO_MEMORY) SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return status == CAIRO_STATUS_SUCCESS;
}

}  // namespace

Printer::Printer(SIZE paper, const RECT& printable) : paper(paper), printable(printable) {
    auto* empty = new Bitmap;
    page = Use<Bitmap>(empty);
    ReleaseObject(empty);
}

bool Printer::IsFine() const {
    return file && IsSuccess(cairo_surface_status(file));
}

bool Printer::Start(const std::string& path) {
    if (file) return false;
    const std::string fresh = replacement.emplace().Begin(path);
    if (fresh.empty()) return false;
    file = cairo_pdf_surface_create(HostPath(fresh).c_str(), paper.cx * kPointsPerDot, paper.cy * kPointsPerDot);
    if (IsFine()) return true;
    Abort();
    return false;
}

bool Printer::StartPage() {
    if (!IsFine()) return false;
    const int width = printable.right - printable.left, height = printable.bottom - printable.top;
    if (!page->memory) {
        Bitmap* fresh = MakeBitmap(width, height, 32, 32, false);
        if (!fresh) return false;
        page->memory = std::move(fresh->memory), page->surface = fresh->surface;
        ReleaseObject(fresh);
    }
    std::memset(page->memory.get(), 0xFF, size_t(page->surface.rowBytes) * size_t(height));
    return true;
}

bool Printer::EndPage(int copies) {
    if (!IsFine() || !page->memory) return false;
    const Surface& pixels = page->surface;
    cairo_surface_t* image = cairo_image_surface_create_for_data(pixels.top, CAIRO_FORMAT_RGB24, pixels.width,
                                                                 pixels.height, int(pixels.rowBytes));
    cairo_t* drawing = cairo_create(file);
    cairo_scale(drawing, kPointsPerDot, kPointsPerDot);
    cairo_set_source_surface(drawing, image, printable.left, printable.top);
    for (int copy = 0; copy < copies; ++copy) {
        cairo_paint(drawing);
        cairo_show_page(drawing);
    }
    const bool drawn = IsSuccess(cairo_status(drawing));
    cairo_destroy(drawing);
    cairo_surface_destroy(image);
    return drawn && IsFine();
}

bool Printer::Finish() {
    if (!file) return false;
    cairo_surface_finish(file);
    const bool written = IsFine() && replacement->Commit();
    Abort();
    return written;
}

void Printer::Abort() {
    if (!file) return;
    cairo_surface_destroy(std::exchange(file, nullptr));
    replacement.reset();
}

int Printer::Capability(int index) const {
    const int width = printable.right - printable.left, height = printable.bottom - printable.top;
    const auto millimetres = [](int dots) { return int(std::lround(dots * 25.4 / kDotsPerInch)); };
    switch (index) {
        case HORZSIZE: return millimetres(width);
        case VERTSIZE: return millimetres(height);
        case HORZRES: return width;
        case VERTRES: return height;
        case LOGPIXELSX:
        case LOGPIXELSY: return kDotsPerInch;
        case NUMCOLORS: return DefaultPrinter().colours;
        default: return GetDeviceCaps(nullptr, index);
    }
}

HDC CreatePrinterDC(SIZE paper, RECT printable) {
    if (paper.cx <= 0 || paper.cy <= 0 || printable.left >= printable.right || printable.top >= printable.bottom)
        return nullptr;
    HDC dc = CreateCompatibleDC(nullptr);
    dc->printer = std::make_shared<Printer>(paper, printable);
    dc->state.bitmap = Use<Bitmap>(dc->printer->Page());
    dc->state.smoothText = DefaultPrinter().colours > 2;
    return dc;
}

bool StartDoc(HDC dc, const char* windowsPath) {
    return dc && dc->printer && windowsPath && dc->printer->Start(windowsPath);
}

bool StartPage(HDC dc) {
    if (!dc || !dc->printer || !dc->printer->StartPage()) return false;
    dc->ClipChanged();
    return true;
}

bool EndPage(HDC dc, int copies) {
    return dc && dc->printer && dc->printer->EndPage(copies);
}

bool EndDoc(HDC dc) {
    return dc && dc->printer && dc->printer->Finish();
}

void AbortDoc(HDC dc) {
    if (dc && dc->printer) dc->printer->Abort();
}

// ---- Drivers -------------------------------------------------------------------------------------------------------

namespace {
PrinterKind defaultPrinter;
EscapeProcedure pluggedDriver = nullptr;
}  // namespace

PrinterKind DefaultPrinter() {
    return defaultPrinter;
}

int Escape(HDC dc, PrinterEscape escape, int size, const void* in, void* out) {
    return dc && dc->printer && pluggedDriver ? pluggedDriver(escape, size, in, out) : 0;
}

void PlugPrinter(const PrinterKind& printer, EscapeProcedure driver) {
    defaultPrinter = driver ? printer : PrinterKind();
    pluggedDriver = driver;
}

}  // namespace host
