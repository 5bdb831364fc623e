#include "cvkwriter/stream/groups.h"

#include <gmock/gmock.h>

#include "cvkwriter/stream/errors.h"
#include "cvkwriter/testing/record_reader.h"

using namespace kvo;
using testing::ElementsAre;

namespace {

// A body of one value in every byte, and a few bits.
struct Filled : RFOPlug {
    int bytes, bits;
    uint8_t value;
    Filled(const char* name, int bytes, uint8_t value, int bits = 0)
        : RFOPlug(name), bytes(bytes), bits(bits), value(value) {}
    void WriteBody(BitStream& stream) override {
        for (int i = 0; i < bytes; ++i) stream.PutBits(value, 8);
        stream.PutBits(0xFF, bits);
    }
};

std::vector<uint8_t> Framed(RFOPlug& record) {
    MemBitStream stream(0);
    stream.Reset(BitStream::kWrite);
    record.WriteFramed(stream);
    return {stream.Data(), stream.Data() + stream.Position() / 8};
}

// The runs of equal bytes in the bodies of an interleaved group.
std::vector<std::pair<int, int>> Runs(const std::vector<uint8_t>& file, size_t total) {
    std::vector<std::pair<int, int>> runs;
    for (size_t i = file.size() - total; i < file.size(); ++i) {
        if (runs.empty() || runs.back().first != file[i]) runs.push_back({file[i], 0});
        ++runs.back().second;
    }
    return runs;
}

}  // namespace

TEST(Records, FrameTheirBodiesWithNameAndLengthInBits) {
    Filled one("x", 0, 0, 3), two("cvk", 2, 7), nameless("", 1, 1);
    EXPECT_THAT(Framed(one), ElementsAre(0x01, 'x', 3, 0, 0, 0, 7));
    EXPECT_THAT(Framed(two), ElementsAre(0x22, 'c', 'v', 'k', 16, 0, 0, 0, 7, 7));
    EXPECT_THROW(Framed(nameless), ErrorX);
}

TEST(Groups, KeepTheirChildrenOneAfterTheOther) {
    Filled a("a", 1, 5, 3), empty("b", 0, 0), c("c", 2, 6);
    RFOGpPlug group({&a, &empty, &c}, RFGpMode::Sequential);
    const std::vector<uint8_t> expected = {2,    'g', 'p', 23 * 8, 0, 0, 0,  // the frame
                                           0x22,                             // 3 children, one after the other
                                           1,    'a', 11,  0,      0, 0,     // their heads
                                           1,    'b', 0,   0,      0, 0, 1, 'c', 16, 0, 0, 0, 5, 7, 6, 6};
    EXPECT_EQ(Framed(group), expected);
}

TEST(Groups, CutTheirChildrenIntoPiecesThatTakeTurns) {
    Filled a("a", 600, 1), b("b", 100, 2), none("n", 0, 9), c("c", 300, 3);
    RFOGpPlug turns({&a, &b, &none, &c}, RFGpMode::RoundRobin, 256);
    const std::vector<uint8_t> file = Framed(turns);
    EXPECT_THAT(Runs(file, 1000), ElementsAre(std::pair(1, 256), std::pair(2, 100), std::pair(3, 256),
                                              std::pair(1, 256), std::pair(3, 44), std::pair(1, 88)));

    Filled large("l", 400, 1), small("s", 100, 2);
    RFOGpPlug shares({&large, &small}, RFGpMode::Proportional, 50);
    EXPECT_THAT(Runs(Framed(shares), 500), ElementsAre(std::pair(1, 50), std::pair(2, 50), std::pair(1, 200),
                                                       std::pair(2, 50), std::pair(1, 150)));
}

TEST(Groups, CanBeTakenApartAgain) {
    for (const RFGpMode mode : {RFGpMode::Sequential, RFGpMode::RoundRobin, RFGpMode::Proportional}) {
        Filled a("first", 700, 1, 5), exact("exact", 64, 2), none("none", 0, 0), inner("inner", 33, 3);
        RFOGpPlug nested({&inner}, RFGpMode::RoundRobin, 10), nothing({}, mode, 64);
        RFOGpPlug group({&a, &exact, &none, &nested, &nothing}, mode, 64);
        MemBitStream stream;
        stream.Reset(BitStream::kWrite);
        group.WriteFramed(stream);
        stream.Reset(BitStream::kRead);

        const ReadRecord read = ReadFramed(stream);
        ASSERT_EQ(read.children.size(), 5u);
        EXPECT_EQ(read.children[0].name, "first");
        EXPECT_EQ(read.children[0].bits, 700 * 8 + 5u);
        EXPECT_EQ(read.children[0].body[699], 1);
        EXPECT_EQ(read.children[0].body[700], 0x1F);
        EXPECT_EQ(read.children[1].body, std::vector<uint8_t>(64, 2));
        EXPECT_TRUE(read.children[2].body.empty());
        EXPECT_EQ(read.children[3].children.at(0).body, std::vector<uint8_t>(33, 3));
        EXPECT_TRUE(read.children[4].children.empty());
    }
}
