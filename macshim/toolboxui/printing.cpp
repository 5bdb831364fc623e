// The Printing Manager. The one printer writes PDF files, 300 dots an inch.
#include "macshim/quickdraw/options.h"
#include "macshim/toolboxui/internal.h"
#include "macshim/toolboxui/print_name.h"
#include "macshim/utilities/system.h"
#include "platform/paths.h"
#include "platform/printers.h"

namespace {

constexpr int kDots = 300, kMargin = kDots / 4;  // an inch; a quarter of it stays white all around
constexpr int16_t kVersion = 3, kWriteError = -36, kMostCopies = 99;

struct Paper {
    const char* name;
    int16_t width, height;  // dots, upright
};
constexpr Paper kPapers[] = {{"A4", 2480, 3508}, {"Letter", 2550, 3300}, {"A3", 3508, 4961}, {"Legal", 2550, 4200}};

int timesOpen = 0;
int16_t lastError = noErr;
host::DWORD hostError = 0;  // that was behind it
std::string outputPath;     // Windows path
struct {
    TPPrPort port = nullptr;
    bool own = false, pageOpen = false;
    int copies = 1;
    GrafPtr before = nullptr;
} job;

// The corner of the printable area is (0, 0).
void SetPaper(TPrint& record, const Paper& paper, bool landscape) {
    const int16_t width = landscape ? paper.height : paper.width, height = landscape ? paper.width : paper.height;
    record.landscape = landscape;
    record.prInfo = {0, kDots, kDots, {0, 0, int16_t(height - 2 * kMargin), int16_t(width - 2 * kMargin)}};
    record.rPaper = {-kMargin, -kMargin, int16_t(height - kMargin), int16_t(width - kMargin)};
}

int PaperOf(const TPrint& record) {
    const int width = std::min(Width(record.rPaper), Height(record.rPaper)),
              height = std::max(Width(record.rPaper), Height(record.rPaper));
    for (size_t i = 0; i < std::size(kPapers); ++i) {
        if (kPapers[i].width == width && kPapers[i].height == height) return int(i);
    }
    return -1;
}

// What the printer can do besides drawing. The one that writes PDF files answers nothing.
void AskDriver(PrintingState& state) {
    const int passThrough = host::PASSTHROUGH;
    char technology[32] = {};
    host::POINT scaling;
    host::Escape(state.dc, host::GETTECHNOLOGY, 0, nullptr, technology);
    host::Escape(state.dc, host::GETSCALINGFACTOR, 0, nullptr, &scaling);
    state.takesPostScript =
        host::Escape(state.dc, host::QUERYESCSUPPORT, sizeof passThrough, &passThrough, nullptr) > 0 ||
        std::strcmp(technology, "PostScript") == 0;
    state.hasOneInk = !state.takesPostScript && host::GetDeviceCaps(state.dc, host::NUMCOLORS) <= 2;
    state.drawingDot = 1 << std::clamp(scaling.x, 0, 8);
}

void ShowOnly(GrafPtr port, const Rect& part) {
    RectRgn(port->visRgn, &part);
    MSH_ClipRgnChange(port);
}

}  // namespace

void PrOpen() {
    if (!timesOpen++) lastError = noErr;
}
void PrClose() {
    timesOpen = std::max(0, timesOpen - 1);
}
int16_t PrError() {
    if (lastError) host::SetLastError(hostError);
    return lastError;
}
void PrSetError(int16_t error) {
    hostError = host::GetLastError();
    lastError = *toolboxGlobals.PrintErr = error;
}

void PrintDefault(THPrint record) {
    TPrint& print = **record;
    print = TPrint();
    print.iPrVersion = kVersion;
    SetPaper(print, kPapers[IsMetric() ? 0 : 1], false);
}

Boolean PrValidate(THPrint record) {
    TPrint& print = **record;
    if (print.iPrVersion != kVersion || PaperOf(print) < 0) {
        PrintDefault(record);
        return true;
    }
    const TPrJob before = print.prJob;
    print.prJob.iFstPage = std::max<int16_t>(print.prJob.iFstPage, 1);
    print.prJob.iLstPage = std::max(print.prJob.iLstPage, print.prJob.iFstPage);
    print.prJob.iCopies = std::clamp(print.prJob.iCopies, int16_t(1), kMostCopies);
    return before.iFstPage != print.prJob.iFstPage || before.iLstPage != print.prJob.iLstPage ||
           before.iCopies != print.prJob.iCopies;
}

// ---- Dialogs ------------------------------------------------------------------------------------------------------

Boolean PrStlDialog(THPrint record) {
    PrValidate(record);
    std::vector<std::string> papers;
    for (const Paper& paper : kPapers) papers.push_back(paper.name);
    std::vector<host::DialogItem> items = {
        {.kind = host::DialogItem::Choice, .label = "Paper", .choices = papers, .value = PaperOf(**record)},
        {.kind = host::DialogItem::Choice,
         .label = "Orientation",
         .choices = {"Upright", "Across"},
         .value = (*record)->landscape},
    };
    if (host::RunDialog("Print Setup", items, {"OK", "Cancel"}) != 0) return false;
    SetPaper(**record, kPapers[size_t(items[0].value)], items[1].value);
    return true;
}

static std::string proposedName = "Untitled";
void ProposePrintName(const std::string& name) {
    proposedName = name;
}

Boolean PrJobDialog(THPrint record) {
    PrValidate(record);
    TPrJob& pages = (*record)->prJob;
    constexpr int kMostPages = 9999;
    std::vector<host::DialogItem> items = {
        {.kind = host::DialogItem::Number,
         .label = "From page",
         .value = pages.iFstPage,
         .minimum = 1,
         .maximum = kMostPages},
        {.kind = host::DialogItem::Number,
         .label = "To page",
         .value = pages.iLstPage,
         .minimum = 1,
         .maximum = kMostPages},
        {.kind = host::DialogItem::Number,
         .label = "Copies",
         .value = pages.iCopies,
         .minimum = 1,
         .maximum = kMostCopies},
    };
    if (host::RunDialog("Print", items, {"Print...", "Cancel"}) != 0) return false;
    host::FileDialog file{
        .title = "Print to PDF File", .name = proposedName + ".pdf", .folder = host::CurrentDirectory()};
    file.filters = {{"PDF file (*.pdf)", {"pdf"}}};
    if (!host::AskForFileToSave(file)) return false;
    outputPath = file.path;
    pages.iFstPage = int16_t(items[0].value);
    pages.iLstPage = int16_t(std::max(items[0].value, items[1].value));
    pages.iCopies = int16_t(items[2].value);
    return true;
}

// ---- A print job --------------------------------------------------------------------------------------------------

TPPrPort PrOpenDoc(THPrint record, TPPrPort port, Ptr) {
    PrValidate(record);
    const TPrint& print = **record;
    const host::SIZE paper{Width(print.rPaper), Height(print.rPaper)};
    const host::RECT printable{kMargin, kMargin, paper.cx - kMargin, paper.cy - kMargin};
    const host::HDC dc = host::CreatePrinterDC(paper, printable);
    if (outputPath.empty()) outputPath = host::FullPath("Untitled.pdf");
    if (!dc || !host::StartDoc(dc, outputPath.c_str())) {
        if (dc) host::DeleteDC(dc);
        PrSetError(kWriteError);
        if (MSH_SystemValue(0, kSettingPrintMessages, 0)) {
            host::MessageBoxA(session.frameWindow, "Unable to start print job", "Print File", host::MB_ICONERROR);
        }
        return nullptr;
    }
    GetPort(&job.before);
    job.own = !port;
    job.port = port ? port : new TPrPort;
    job.copies = print.prJob.iCopies;
    printingState = {.dc = dc,
                     .page = print.prInfo.rPage,
                     .printable = {0, 0, Width(print.prInfo.rPage), Height(print.prInfo.rPage)}};
    AskDriver(printingState);
    OpenPortForHDC(job.port, dc);
    RecordOf(job.port)->prints = true;
    if (printingState.hasOneInk) RecordOf(job.port)->depth = 1;
    job.port->portRect = print.prInfo.rPage;
    RectRgn(job.port->visRgn, &job.port->portRect);
    MSH_PortRectChange();
    MSH_ClipRgnChange(job.port);
    return job.port;
}

void PrOpenPage(TPPrPort port, const Rect*) {
    if (!port || port != job.port || lastError) return;
    SetPort(port);
    job.pageOpen = host::StartPage(printingState.dc);
    MSH_ClipRgnChange(port);
    if (!job.pageOpen) PrSetError(memFullErr);
}

void PrClosePage(TPPrPort port) {
    if (!port || port != job.port || !std::exchange(job.pageOpen, false)) return;
    if (!host::EndPage(printingState.dc, job.copies) && !lastError) PrSetError(kWriteError);
}

Boolean MSH_PrOpenPageBand(TPPrPort port, Rect* band) {
    if (!port || port != job.port) return false;
    const bool isFirst = !job.pageOpen;
    if (isFirst) PrOpenPage(port, nullptr);
    if (!job.pageOpen || lastError) return false;

    host::RECT dots;
    const bool inBands =
        HasOption(kOptionBandedPrinting) && host::Escape(printingState.dc, host::NEXTBAND, 0, nullptr, &dots) > 0;
    if (inBands ? dots.left < dots.right && dots.top < dots.bottom : isFirst) {
        *band = inBands ? ToRect(MapRectToLocal(dots)) : port->portRect;
        ShowOnly(port, *band);
        return true;
    }
    ShowOnly(port, port->portRect);
    PrClosePage(port);
    return false;
}

void PrCloseDoc(TPPrPort port) {
    if (!port || port != job.port) return;
    PrClosePage(port);
    const host::HDC dc = printingState.dc;
    if (lastError) {
        host::AbortDoc(dc);  // cancelled or failed: no half file stays behind
    } else if (!host::EndDoc(dc)) {
        PrSetError(kWriteError);
    }
    CloseCPort(port);
    printingState = {};
    host::DeleteDC(dc);
    if (job.own) delete port;
    SetPort(job.before);
    job = {};
    outputPath.clear();
}

void PrPicFile(THPrint, TPPrPort, Ptr, Ptr, void*) {}  // pages are written as they are drawn
