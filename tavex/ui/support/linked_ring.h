// A list whose nodes form a ring, linked both ways. One of them is its head and carries nothing.
#pragma once

struct DListNode {
    DListNode *next = nullptr, *previous = nullptr;
};

inline void DListInit(DListNode* head) {
    head->next = head->previous = head;
}

inline void DListInsert(DListNode* after, DListNode* node) {
    *node = {after->next, after};
    after->next->previous = node;
    after->next = node;
}

inline bool DListIsEmpty(const DListNode* head) {
    return head->next == head;
}
