// Prints the pages of a document through the Toolbox. What a page shows is the document's affair.
#pragma once

#include "classlib/document.h"
#include "macshim/toolboxui/toolboxui.h"

class TUIPrinter : public CPrinter {
  public:
    explicit TUIPrinter(CDocument* owner) : owner(owner) {}
    ~TUIPrinter() override;

    bool DoPageSetup() override;
    void DoPrint() override;  // proposes the document's first and last page
    void SetUniformGrid(int16_t rows, int16_t columns) override { pageCount = int16_t(rows * columns); }
    void GetPageInfo(int16_t& width, int16_t& height) override;

  private:
    THPrint Record();
    void PrintPageRange(int16_t first, int16_t last);

    CDocument* owner;
    THPrint record = nullptr;
    int16_t pageCount = 0;
};
