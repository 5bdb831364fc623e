#include "tavex/base/pointer_list.h"

#include <gtest/gtest.h>

namespace {

using List = PointerListOf<const char>;
const char *const A = "A", *const B = "B", *const C = "C", *const D = "D", *const X = "X";

List Of(std::initializer_list<const char*> items) {
    List list;
    for (const char* item : items) list.Append(item);
    return list;
}

TEST(PointerList, ChangesKeepTheOrder) {
    struct {
        const char* what;
        void (*change)(List&);
        std::vector<const char*> result;
    } cases[] = {
        {"insert behind the last", [](List& l) { l.InsertAt(X, 5); }, {A, B, C, D, X}},
        {"insert beyond the end", [](List& l) { l.InsertAt(X, 6); }, {A, B, C, D}},
        {"insert before the first", [](List& l) { l.InsertAt(X, 0); }, {A, B, C, D}},
        {"prepend", [](List& l) { l.Prepend(X); }, {X, A, B, C, D}},
        {"insert after an item", [](List& l) { l.InsertAfter(X, B); }, {A, B, X, C, D}},
        {"insert after nothing known", [](List& l) { l.InsertAfter(X, X); }, {X, A, B, C, D}},
        {"remove", [](List& l) { l.Remove(B); }, {A, C, D}},
        {"remove what is not there", [](List& l) { l.Remove(X); }, {A, B, C, D}},
        {"move up", [](List& l) { l.MoveTo(A, 3); }, {B, C, A, D}},
        {"move down", [](List& l) { l.MoveTo(D, 2); }, {A, B, D, C}},
        {"move to the front", [](List& l) { l.MoveTo(C, 0); }, {C, A, B, D}},
        {"move to its own place", [](List& l) { l.MoveTo(B, 2); }, {A, B, C, D}},
        {"move beyond the end", [](List& l) { l.MoveTo(A, 99); }, {B, C, D, A}},
    };
    for (auto& c : cases) {
        List list = Of({A, B, C, D});
        c.change(list);
        EXPECT_EQ(std::vector(list.begin(), list.end()), c.result) << c.what;
    }
}

TEST(PointerList, WalksSeeWhatIsAddedMeanwhile) {
    List list = Of({A, B});
    int visited = 0;
    list.ForEach([&](const char* item) {
        ++visited;
        if (item == A) list.Append(C);
        if (item == C) list.RemoveAll();
    });
    EXPECT_EQ(visited, 3);
    EXPECT_EQ(list.GetFirst(), nullptr);
    EXPECT_EQ(list.FindLast([](auto) { return true; }), nullptr);
    EXPECT_EQ(Of({A, B, A}).FindLast([](auto item) { return item != A; }), B);
}

}  // namespace
