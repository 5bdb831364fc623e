// Prints the pages of a document through the Toolbox. What a page shows is the document's affair.
#pragma once

#include "classlib/document.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/output/page_grid.h"

class TUIPrinter : public CPrinter {
  public:
    explicit TUIPrinter(CDocument* owner) : owner(owner) {}
    ~TUIPrinter() override;

    bool DoPageSetup() override;
    void DoPrint() override;  // proposes the page that the document shows
    void SetUniformGrid(int16_t rows, int16_t columns) override;
    void GetPageInfo(int16_t& width, int16_t& height) override;
    LongRect PageRect(int16_t page) const override { return grid.PageRect(page); }

    PageGrid grid;  // of the open pages; page set-up clears it, and the document makes it anew

  private:
    THPrint GetPrintRecord();
    bool AskForSeveralPages(int16_t& first, int16_t& last) const;  // false: cancelled
    void PrintPageRange(int16_t first, int16_t last);

    CDocument* owner;
    THPrint record = nullptr;
};
