#include "cvkwriter/umf/adaptive_coders.h"

#include <gmock/gmock.h>

#include "cvkwriter/stream/errors.h"
#include "cvkwriter/testing/number_reader.h"

using namespace kvo;

namespace {

// The same numbers again and again, some of them rare.
std::vector<int> Numbers(int count, int least, int most) {
    std::vector<int> numbers;
    uint32_t random = 1;
    for (int i = 0; i < count; ++i) {
        random = random * 214013 + 2531011;
        const int span = (random >> 16) % 8 ? (most - least) / 20 + 1 : most - least + 1;
        numbers.push_back(least + int(random >> 17) % span);
    }
    return numbers;
}

struct Coding : testing::Test {
    MemBitStream stream;
    Coding() { stream.Reset(BitStream::kWrite); }
    void Read() { stream.Reset(BitStream::kRead); }
};

}  // namespace

TEST_F(Coding, HalvesARangeUntilOneNumberIsLeft) {
    PutBounded(stream, 2, 5);
    EXPECT_EQ(stream.Position(), 2u);
    PutBounded(stream, 0, 1);
    PutBounded(stream, 7, 0);
    EXPECT_EQ(stream.Position(), 2u) << "there is nothing to say";
    for (int value = -3; value < 9; ++value) PutBounded(stream, value, -3, 9);
    Read();
    EXPECT_EQ(stream.GetBits(2), 0b01u);
    for (int value = -3; value < 9; ++value) EXPECT_EQ(GetBounded(stream, -3, 9), value);
}

TEST_F(Coding, MixesTheBitsOfCodersWithOthers) {
    const std::vector<int> values = Numbers(20000, -40, 200), steps = Numbers(20000, 0, 11);
    SymbolCoder symbols, flags({.min = 0, .end = 2}), places({.min = 0, .adaptive = false}), nothing;
    const auto put = [&] {
        for (size_t i = 0; i < values.size(); ++i) {
            symbols.Put(stream, values[i]);
            stream.PutBits(unsigned(i), 3);
            flags.Put(stream, values[i] > 100);
            places.Put(stream, steps[i], steps[i] + 1 + int(i) % 5);
        }
    };
    put();
    EXPECT_EQ(stream.Position(), values.size() * 3) << "the first pass collects";
    stream.Reset(BitStream::kWrite);
    for (SymbolCoder* coder : {&symbols, &flags, &places, &nothing}) coder->WriteHeader(stream);
    put();

    Read();
    SymbolReader symbolReader, flagReader(0, 2), placeReader(0, {}, false), nothingReader;
    for (SymbolReader* reader : {&symbolReader, &flagReader, &placeReader, &nothingReader}) reader->ReadHeader(stream);
    for (size_t i = 0; i < values.size(); ++i) {
        ASSERT_EQ(symbolReader.Next(stream), values[i]) << i;
        ASSERT_EQ(stream.GetBits(3), i % 8);
        ASSERT_EQ(flagReader.Next(stream), values[i] > 100);
        ASSERT_EQ(placeReader.Next(stream, steps[i] + 1 + int(i) % 5), steps[i]);
    }
    EXPECT_THROW(places.Put(stream, 0), std::exception) << "more than were collected";
}

TEST_F(Coding, SaysNothingOfNumbersThatAreCertain) {
    SymbolCoder same, oneBound({.min = 0});
    for (int i = 0; i < 100; ++i) same.Put(stream, 5), oneBound.Put(stream, 0, i % 2);
    same.WriteHeader(stream);
    oneBound.WriteHeader(stream);
    const uint64_t header = stream.Position();
    for (int i = 0; i < 100; ++i) same.Put(stream, 5), oneBound.Put(stream, 0, i % 2);
    EXPECT_EQ(stream.Position(), header);
    EXPECT_THROW(SymbolCoder().Put(stream, 3, 3), ErrorX);
}

TEST_F(Coding, LeavesOutTheGapsBetweenClusters) {
    struct {
        const char* what;
        std::vector<int> values;
        bool tree;
        unsigned bits;  // for all values, behind the header
    } cases[] = {
        {"nothing", {}, false, 0},
        {"one value", {5, 5, 5}, false, 0},
        {"too few values for a tree", {0, 1000}, false, 19},
        {"two clusters", {0, 1000, 0, 1000, 0, 1000, 0, 1000, 0, 1000, 0, 1000, 0, 1000, 0, 1000}, true, 16},
        {"neighbours", {-1, 0, -1}, false, 3},
    };
    for (const auto& c : cases) {
        stream.Reset(BitStream::kWrite);
        RangeTreeCoder coder;
        for (const int value : c.values) coder.Put(stream, value);
        coder.WriteHeader(stream);
        const uint64_t header = stream.Position();
        for (const int value : c.values) coder.Put(stream, value);
        EXPECT_EQ(stream.Position() - header, c.bits) << c.what;
        Read();
        RangeTreeReader reader;
        reader.ReadHeader(stream);
        EXPECT_EQ(reader.HasTree(), c.tree) << c.what;
        for (const int value : c.values) EXPECT_EQ(reader.Next(stream), value) << c.what;
    }

    std::vector<int> values = Numbers(3000, -2000, 50);
    for (const int value : Numbers(3000, 70000, 90000)) values.push_back(value);
    RangeTreeCoder coder;
    stream.Reset(BitStream::kWrite);
    for (const int value : values) coder.Put(stream, value);
    coder.WriteHeader(stream);
    for (const int value : values) coder.Put(stream, value);
    Read();
    RangeTreeReader reader;
    reader.ReadHeader(stream);
    for (const int value : values) ASSERT_EQ(reader.Next(stream), value);
}
