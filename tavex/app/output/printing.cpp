#include "tavex/app/output/printing.h"

#include "classlib/application.h"
#include "classlib/failure.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/session.h"
#include "macshim/toolboxui/print_name.h"
#include "platform/files.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/dialogs/print_check_dialog.h"
#include "tavex/ui/support/centred_alerts.h"

namespace {

constexpr int16_t kNoPrintingAlert = 250;

// The printing system is open only while something is asked of it.
class PrintingSystem {
  public:
    PrintingSystem() {
        PrOpen();
        MSH_SystemValue(1, kSettingPrintMessages, 0);  // FailPrintError tells more
    }
    ~PrintingSystem() { PrClose(); }
    PrintingSystem(const PrintingSystem&) = delete;
};

// A cancelled job is no failure.
void FailPrintError() {
    const int16_t error = PrError();
    if (error == ioErr)
        return void(ShowWarningText("The pages could not be written. " + host::WhyNotWritten(host::GetLastError())));
    if (error && error != iPrAbort) Failure(error, 0);
}

}  // namespace

TUIPrinter::~TUIPrinter() {
    if (record) DisposeHandle(Handle(record));
}

THPrint TUIPrinter::GetPrintRecord() {
    if (!record) {
        record = THPrint(NewHandleClear(sizeof(TPrint)));
        FailNil(record);
        PrintDefault(record);
    }
    PrValidate(record);
    return record;
}

void TUIPrinter::GetPageInfo(int16_t& width, int16_t& height) {
    const PrintingSystem open;
    const Rect page = (*GetPrintRecord())->prInfo.rPage;
    width = page.right - page.left, height = page.bottom - page.top;
}

void TUIPrinter::SetUniformGrid(int16_t rows, int16_t columns) {
    int16_t width = 0, height = 0;
    GetPageInfo(width, height);
    grid.SetUniform(rows, columns, width, height);
}

bool TUIPrinter::DoPageSetup() {
    const PrintingSystem open;
    if (PrError()) return StopAlertCentered(kNoPrintingAlert), false;
    const bool changed = PrStlDialog(GetPrintRecord());
    FailPrintError();
    if (changed) grid.ClearPagination();
    return changed;
}

void TUIPrinter::DoPrint() {
    const PrintingSystem open;
    if (PrError()) return void(StopAlertCentered(kNoPrintingAlert));
    TPrJob& job = (*GetPrintRecord())->prJob;
    job.iFstPage = job.iLstPage = owner->FirstPrintPage();
    job.iCopies = 1;
    if (gTavex->document) ProposePrintName(SetPathExtension(gTavex->document->FileName(), ""));
    if (!PrJobDialog(record)) return FailPrintError();
    int16_t first = job.iFstPage, last = job.iLstPage;
    owner->SetPrintRange(first, last);
    if (last > first && !AskForSeveralPages(first, last)) return;
    SetWatchCursor();
    PrintPageRange(first, last);
}

bool TUIPrinter::AskForSeveralPages(int16_t& first, int16_t& last) const {
    CCPrintVerify question;
    question.Init(gApplication, last - first + 1);
    const int32_t answer = question.RunModal();
    if (answer != CCPrintVerify::kPrintAll) first = last = owner->FirstPrintPage();
    return answer != CCPrintVerify::kCancel;
}

void TUIPrinter::PrintPageRange(int16_t first, int16_t last) {
    AtEnd finish([this] { owner->DonePrinting(); });
    const Restoring printing(gPrinting, true);
    owner->SetPrintRange(first, last);
    if (grid.Rows() * grid.Columns() < last) owner->Paginate();
    if (!grid.IsPaginated()) return;

    (*record)->prJob.iFstPage = 1, (*record)->prJob.iLstPage = int16_t(last - first + 1);
    TPPrPort port = PrOpenDoc(record, nullptr, nullptr);
    if (!port) return FailPrintError();
    for (int16_t page = first; page <= last && !PrError(); ++page) {
        PrOpenPage(port, nullptr);
        if (!PrError()) owner->PrintPage(page);
        PrClosePage(port);
    }
    PrCloseDoc(port);
    FailPrintError();
}
