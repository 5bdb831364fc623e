// Circular lists whose nodes are the first part of what they hold together. An empty ring is a node linked to itself.
#pragma once

struct RingNode {
    RingNode* next = this;
    RingNode* previous = this;

    RingNode() = default;
    RingNode(const RingNode&) = delete;
    RingNode& operator=(const RingNode&) = delete;
};

inline void RingInit(RingNode* node) {
    node->next = node->previous = node;
}

inline void RingInsertAfter(RingNode* position, RingNode* node) {
    node->next = position->next;
    node->previous = position;
    position->next->previous = node;
    position->next = node;
}

// The node's own links stay as they were.
inline void RingRemove(RingNode* node) {
    node->previous->next = node->next;
    node->next->previous = node->previous;
}

inline bool RingIsEmpty(const RingNode* node) {
    return !node || node->next == node;
}

inline int RingCount(const RingNode* node) {
    int count = 0;
    for (const RingNode* other = node->next; other != node; other = other->next) ++count;
    return count;
}

// The same for nodes that may move in memory: they are reached through handles.
struct HRingNode {
    HRingNode** next = nullptr;
    HRingNode** previous = nullptr;
};

inline void HRingInit(HRingNode** node) {
    **node = {node, node};
}

inline void HRingInsertAfter(HRingNode** position, HRingNode** node) {
    **node = {(*position)->next, position};
    (*(*node)->next)->previous = (*position)->next = node;
}

inline void HRingRemove(HRingNode** node) {
    (*(*node)->previous)->next = (*node)->next;
    (*(*node)->next)->previous = (*node)->previous;
}

inline bool HRingIsEmpty(HRingNode** node) {
    return (*node)->next == node;
}

inline int HRingCount(HRingNode** node) {
    int count = 0;
    for (HRingNode** other = (*node)->next; other != node; other = (*other)->next) ++count;
    return count;
}
