// A document: a director whose window shows a file's contents, with the commands that save, close and print it.
#pragma once

#include "classlib/director.h"

class CDataFile;
struct SFReply;

// What a document needs of its printer; the program brings one.
class CPrinter : public CObject {
  public:
    virtual bool DoPageSetup() = 0;
    virtual void DoPrint() = 0;
    virtual void SetUniformGrid(int16_t rows, int16_t columns) = 0;
    virtual void GetPageInfo(int16_t& width, int16_t& height) = 0;
    virtual LongRect PageRect(int16_t page) const = 0;  // the part of the view that the page shows
};

class CDocument : public CDirector {
  public:
    ~CDocument() override;
    virtual void Init(CDirectorOwner* supervisor, bool printable);
    virtual std::unique_ptr<CPrinter> MakePrinter() { return nullptr; }

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void UpdateMenus() override;

    virtual bool Save() { return false; }
    virtual bool SaveAs();
    virtual bool PickFileName(SFReply& reply) { return false; }
    virtual bool SaveFileAs(SFReply& reply) { return false; }
    virtual void OpenDocumentFile(SFReply& reply) {}
    virtual void Revert() {}

    virtual int16_t FirstPrintPage() const { return 1; }           // the one to print when nothing else is asked for
    virtual int16_t SetPrintRange(int16_t& first, int16_t& last);  // how many pages
    virtual void Paginate();
    virtual void PrintPage(int16_t page);
    virtual void DonePrinting();

    CPane* mainPane = nullptr;
    std::unique_ptr<CDataFile> file;  // none: untitled
    std::unique_ptr<CPrinter> printer;
    bool dirty = false;
    bool printable = false;
    int16_t firstPage = 1;
    int16_t lastPage = 1;
};
