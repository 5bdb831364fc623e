#include "cvkwriter/stream/bit_stream.h"

#include <gmock/gmock.h>

#include "cvkwriter/stream/errors.h"

using namespace kvo;
using testing::ElementsAre;

namespace {

std::vector<uint8_t> Written(const std::function<void(BitStream&)>& write) {
    MemBitStream stream(0);
    stream.Reset(BitStream::kWrite);
    write(stream);
    stream.PutZerosToByte();
    return {stream.Data(), stream.Data() + stream.Position() / 8};
}

std::string ErrorOf(const std::function<void()>& action) {
    try {
        action();
    } catch (const ErrorX& error) {
        return error.what();
    }
    return "";
}

// A file that takes a few bytes at a time.
struct SlowFile : IOBitStream {
    std::vector<uint8_t> bytes;
    size_t taken = 3, read = 0;

    SlowFile() : IOBitStream(8) {}
    size_t ReadSource(uint8_t* place, size_t count) override {
        count = std::min({count, taken, bytes.size() - read});
        std::copy_n(bytes.begin() + read, count, place);
        read += count;
        return count;
    }
    size_t WriteSink(const uint8_t* data, size_t count) override {
        bytes.insert(bytes.end(), data, data + std::min(count, taken));
        return std::min(count, taken);
    }
};

}  // namespace

TEST(BitStream, WritesNumbersAndTextsLowestBitFirst) {
    const auto number = [](uint32_t value) { return Written([=](BitStream& s) { s.PutVarUInt(value); }); };
    EXPECT_THAT(number(0), ElementsAre(0));
    EXPECT_THAT(number(1), ElementsAre(1));
    EXPECT_THAT(number(2), ElementsAre(2));
    EXPECT_THAT(number(5), ElementsAre(3 | 1 << 5));
    EXPECT_THAT(Written([](BitStream& s) { WriteString(s, "x", true), WriteString(s, "", true); }),
                ElementsAre(1, 'x', 0));
    EXPECT_THAT(Written([](BitStream& s) { s.PutBit(true), WriteString(s, "AB", false); }), ElementsAre(133, 32, 33));
}

TEST(BitStream, ReadsBackWhatWasWrittenAtAnyOffset) {
    for (int shift = 0; shift < 9; ++shift) {
        MemBitStream stream(0);
        stream.Reset(BitStream::kWrite);
        const uint8_t data[] = {0xA5, 0x3C, 0xFF, 0x01, 0x80, 0x77, 0x12, 0x9E, 0x41};
        stream.PutBits(0xFFFFFFFF, shift);
        stream.PutFrom(data, 3, 60);
        stream.PutFloat(-1.5f);
        stream.PutVarUInt(0x7FFFFFFF);
        const uint64_t place = stream.Position();
        stream.PutBits(0, 32);
        WriteString(stream, "a longer name", true);
        stream.Patch(place, 0xDEADBEEF, 32);

        stream.Reset(BitStream::kRead);
        stream.Skip(shift);
        uint8_t copy[9] = {5, 0, 0, 0, 0, 0, 0, 0, 0x80};
        stream.GetInto(copy, 3, 60);
        EXPECT_EQ(copy[0], 0xA5) << "the bits before the place stay";
        EXPECT_TRUE(std::equal(data + 1, data + 7, copy + 1));
        EXPECT_EQ(copy[7] & 0x7F, data[7] & 0x7F);
        EXPECT_EQ(copy[8], 0x80) << "and those behind it";
        EXPECT_EQ(stream.GetFloat(), -1.5f);
        EXPECT_EQ(stream.GetVarUInt(), 0x7FFFFFFFu);
        EXPECT_EQ(stream.GetBits(32), 0xDEADBEEF);
        EXPECT_EQ(ReadString(stream, true), "a longer name");
        EXPECT_EQ(ErrorOf([&] { stream.GetBit(); }), "Unexpected End of File");
    }
}

TEST(BitStream, HandsOutWholeBytesUnlessItIsHeld) {
    SlowFile file;
    file.Reset(BitStream::kWrite);
    file.Hold(true);
    for (int i = 0; i < 20; ++i) file.PutBits(i, 9);
    EXPECT_TRUE(file.bytes.empty());
    file.Hold(false);
    file.taken = 1000;
    for (int i = 20; i < 41; ++i) file.PutBits(i, 9);
    EXPECT_EQ(file.Position(), 41 * 9u);
    file.Reset(BitStream::kIdle);
    EXPECT_EQ(file.bytes.size(), (41 * 9 + 7) / 8u);

    file.taken = 1;
    file.Reset(BitStream::kRead);
    for (int i = 0; i < 41; ++i) ASSERT_EQ(file.GetBits(9), unsigned(i));
    EXPECT_EQ(ErrorOf([&] { file.GetBits(9); }), "unexpected eof");

    file.Reset(BitStream::kRead);
    file.SetBlocking(false);
    EXPECT_EQ(ErrorOf([&] { file.GetBit(); }), "underflow in non-blocking code");

    SlowFile full;
    full.taken = 0;
    full.Reset(BitStream::kWrite);
    full.PutBits(0, 32), full.PutBits(0, 32);
    EXPECT_EQ(ErrorOf([&] { full.PutBit(0); }), "buffer overflow");
}

TEST(BitStream, RefusesWhatCannotBe) {
    MemBitStream stream;
    EXPECT_EQ(ErrorOf([&] { stream.Reset(9); }), "Reset: Invalid mode");
    stream.Reset(BitStream::kWrite);
    EXPECT_EQ(ErrorOf([&] { stream.PutVarUInt(0x80000000); }), "number too large");
    stream.PutVarUInt(1000);
    stream.Reset(BitStream::kRead);
    EXPECT_EQ(ErrorOf([&] { ReadString(stream, false); }), "invalid string length");
    stream.Reset(BitStream::kWrite);
    WriteString(stream, std::string_view("a\0b", 3), false);
    stream.Reset(BitStream::kRead);
    EXPECT_EQ(ErrorOf([&] { ReadString(stream, false); }), "NULL in the middle of string");
}
