#include "plugins/fmt3dmf/mf3d/storage.h"

#include "plugins/kit/binary_file.h"

namespace {

class FileStorage final : public MF3DStorageOps {
  public:
    explicit FileStorage(const MF3DFileSpec& spec) : isForWriting(spec.isForWriting) {
        Require(isForWriting ? file.Create(spec.path) : file.Open(spec.path), kMF3DCannotOpen);
    }

    void Read(void* bytes, size_t count) override {
        if (!count) return;
        const ReadResult result = ReadBytes(&file, bytes, Narrowed(count));
        Require(result != ReadResult::AtEnd, kMF3DEndOfFile);
        Require(result == ReadResult::Done, kMF3DCannotRead);
    }
    void Write(const void* bytes, size_t count) override {
        Narrowed(GetPosition() + count);
        PutBytes(&file, bytes, int32_t(count));
    }
    uint64_t GetPosition() const override { return uint64_t(isForWriting ? TellWrite(&file) : TellRead(&file)); }
    void SetPosition(uint64_t position) override { (isForWriting ? SeekWrite : SeekRead)(&file, Narrowed(position)); }
    uint64_t Length() const override { return uint64_t(file.length); }
    void Close() override { Require(!isForWriting || file.Commit(), kMF3DCannotWrite); }

  private:
    static int32_t Narrowed(uint64_t position) {
        Require(position <= INT32_MAX, kMF3DPositionTooLarge);
        return int32_t(position);
    }

    BinaryFile file;
    const bool isForWriting;
};

}  // namespace

std::unique_ptr<MF3DStorageOps> MF3DFileOpen(const MF3DFileSpec& spec) {
    return std::make_unique<FileStorage>(spec);
}
