// A printer: a page of pixels that becomes a page of a PDF file.
#pragma once

#include <string>

#include "platform/files.h"
#include "platform/gdi/objects.h"
#include "platform/printers.h"

typedef struct _cairo_surface cairo_surface_t;

namespace host {

class Printer {
  public:
    Printer(SIZE paper, const RECT& printable);
    ~Printer() { Abort(); }

    bool Start(const std::string& path);
    bool StartPage();
    bool EndPage(int copies);
    bool Finish();  // false: the file could not be written, and nothing is left of it
    void Abort();

    Bitmap* Page() const { return page.get(); }
    int Capability(int index) const;

  private:
    bool IsFine() const;

    SIZE paper;
    RECT printable;
    Use<Bitmap> page;  // without pixels until the first page starts
    cairo_surface_t* file = nullptr;
    std::optional<FileReplacement> replacement;
};

// Another default printer, whose driver answers escapes. Only tests plug one in.
using EscapeProcedure = int (*)(PrinterEscape escape, int size, const void* in, void* out);
void PlugPrinter(const PrinterKind& printer, EscapeProcedure driver);  // null: the one that writes PDF files

}  // namespace host
