#include "classlib/table.h"

#include <gtest/gtest.h>

namespace {

std::string Letters(CArray& array) {
    std::string all;
    for (int32_t i = 1; i <= array.Count(); ++i) all += *static_cast<char*>(array.At(i));
    return all;
}

TEST(Array, KeepsRecordsInOrderAndSortsWhatBelongsToThemAlong) {
    CArray array;
    array.SetRecordSize(1);
    for (char letter : std::string("dbac")) array.Append(&letter);
    const char e = 'e';
    array.Insert(&e, 2);
    EXPECT_EQ(Letters(array), "debac");
    array.Insert(&e, 9);
    array.Remove(0);
    EXPECT_EQ(Letters(array), "debac");

    std::string alongside = Letters(array);
    const auto at = [&](int32_t i) { return *static_cast<char*>(array.At(i)); };
    array.Sort([&](int32_t i, int32_t j) { return at(i) - at(j); },
               [&](int32_t i, int32_t j) { std::swap(alongside[i - 1], alongside[j - 1]); });
    EXPECT_EQ(Letters(array), "abcde");
    EXPECT_EQ(alongside, "abcde");
}

}  // namespace
