#include "tavex/base/small_blocks.h"

#include <gtest/gtest.h>

#include <random>

namespace {

struct Node : SmallBlockObject {
    int values[25];
    double alignedMember;
    Node() {}  // Leaves the members as the allocator made them.
};

TEST(SmallBlocks, ObjectsStartAsZerosAlsoInUsedMemory) {
    auto* first = new Node;
    std::fill(std::begin(first->values), std::end(first->values), 7);
    delete first;
    std::unique_ptr<Node> second(new Node);
    for (int value : second->values) EXPECT_EQ(value, 0);
}

TEST(SmallBlocks, KeepTheirContentsThroughThousandsOfChanges) {
    struct Block {
        uint8_t* data = nullptr;
        size_t size = 0;
        uint8_t fill = 0;
    };
    std::vector<Block> blocks(500);
    std::mt19937 random(1);
    for (int step = 0; step < 50000; ++step) {
        Block& block = blocks[random() % blocks.size()];
        for (size_t i = 0; i < block.size; i += 13) ASSERT_EQ(block.data[i], block.fill);
        const size_t size = random() % (step % 10 == 0 ? 20000 : 600);
        if (size == 0 || random() % 3 == 0) {
            BlockFree(block.data);
            block = {};
            continue;
        }
        const size_t kept = std::min(size, block.size);
        block.data = static_cast<uint8_t*>(BlockRealloc(block.data, size));
        ASSERT_EQ(reinterpret_cast<uintptr_t>(block.data) % 16, 0u);
        for (size_t i = 0; i < kept; i += 13) ASSERT_EQ(block.data[i], block.fill);
        block = {block.data, size, uint8_t(step)};
        std::memset(block.data, block.fill, size);
    }
    for (Block& block : blocks) BlockFree(block.data);
}

TEST(SmallBlocks, BadRequestsAreHarmless) {
    EXPECT_EQ(BlockAlloc(0), nullptr);
    EXPECT_EQ(BlockAlloc(SIZE_MAX), nullptr);
    EXPECT_THROW(SmallBlockObject::operator new(0), EnewOOM);
    BlockFree(nullptr);

    void* block = BlockAlloc(24);
    BlockFree(block);
    BlockFree(block);
    void* one = BlockAlloc(24);
    void* other = BlockAlloc(24);
    EXPECT_NE(one, other) << "a block that was freed twice is handed out once";
    BlockFree(one);
    BlockFree(other);
}

}  // namespace
