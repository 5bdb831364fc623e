#include "platform/basics.h"

#include <gtest/gtest.h>

TEST(Basics, HandlesHoldAPointer) { EXPECT_EQ(sizeof(host::HANDLE), sizeof(void*)); }
