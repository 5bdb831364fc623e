#include "tavex/app/printing.h"

#include "classlib/application.h"
#include "classlib/failure.h"
#include "macshim/memory/memory_manager.h"
#include "tavex/app/centred_alerts.h"
#include "tavex/scene/globals.h"

namespace {

constexpr int16_t kNoPrintingAlert = 250;

// The printing system is open only while something is asked of it.
class PrintingSystem {
  public:
    PrintingSystem() { PrOpen(); }
    ~PrintingSystem() { PrClose(); }
    PrintingSystem(const PrintingSystem&) = delete;
};

// A cancelled job is no failure.
void FailPrintError() {
    const int16_t error = PrError();
    if (error && error != iPrAbort) Failure(error, 0);
}

}  // namespace

TUIPrinter::~TUIPrinter() {
    if (record) DisposeHandle(Handle(record));
}

THPrint TUIPrinter::Record() {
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
    const Rect page = (*Record())->prInfo.rPage;
    width = page.right - page.left, height = page.bottom - page.top;
}

bool TUIPrinter::DoPageSetup() {
    const PrintingSystem open;
    if (PrError()) return StopAlertCentered(kNoPrintingAlert), false;
    const bool changed = PrStlDialog(Record());
    FailPrintError();
    if (changed) pageCount = 0;
    return changed;
}

void TUIPrinter::DoPrint() {
    const PrintingSystem open;
    if (PrError()) return void(StopAlertCentered(kNoPrintingAlert));
    TPrJob& job = (*Record())->prJob;
    job.iFstPage = owner->firstPage, job.iLstPage = owner->lastPage;
    {
        const Restoring quiet(gBatchUpdate, true);
        if (!PrJobDialog(record)) return FailPrintError();
    }
    SetWatchCursor();
    PrintPageRange(job.iFstPage, job.iLstPage);
}

void TUIPrinter::PrintPageRange(int16_t first, int16_t last) {
    AtEnd finish([this] { owner->DonePrinting(); });
    const Restoring printing(gPrinting, true);
    owner->SetPrintRange(first, last);
    if (!pageCount) owner->Paginate();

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
