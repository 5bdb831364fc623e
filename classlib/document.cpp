#include "classlib/document.h"

#include "classlib/application.h"
#include "classlib/files.h"
#include "macshim/toolbox.h"

CDocument::~CDocument() = default;

void CDocument::Init(CDirectorOwner* chief, bool canPrint) {
    CDirector::Init(chief);
    printable = canPrint;
    if (printable) printer = MakePrinter();
}

void CDocument::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdSave: Save(); return;
        case cmdSaveAs: SaveAs(); return;
        case cmdRevert: return Revert();
        case cmdPageSetup:
            if (printer) printer->DoPageSetup();
            return;
        case cmdPrint:
            if (printer) printer->DoPrint();
            return;
        default: return CDirector::DoCommand(command, extra);
    }
}

void CDocument::UpdateMenus() {
    CDirector::UpdateMenus();
    gBartender->Enable(cmdSaveAs);
    if (dirty)
        for (int32_t command : {cmdSave, cmdRevert}) gBartender->Enable(command);
    if (printable)
        for (int32_t command : {cmdPageSetup, cmdPrint}) gBartender->Enable(command);
}

bool CDocument::SaveAs() {
    SFReply reply;
    if (!PickFileName(reply) || !reply.good) return false;
    SetWatchCursor();
    return SaveFileAs(reply);
}

int16_t CDocument::SetPrintRange(int16_t& first, int16_t& last) {
    firstPage = first;
    lastPage = last;
    return last - first + 1;
}

void CDocument::Paginate() {
    if (printer) printer->SetUniformGrid(lastPage, 1);
}

void CDocument::PrintPage(int16_t page) {
    if (!mainPane || !printer) return;
    int16_t width = 0, height = 0;
    printer->GetPageInfo(width, height);
    mainPane->PrintPage(page, width, height, printer.get());
}

void CDocument::DonePrinting() {
    ForceNextPrepare();
    if (mainPane) mainPane->Refresh();
}
