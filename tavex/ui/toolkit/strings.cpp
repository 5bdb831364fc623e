#include "tavex/ui/toolkit/strings.h"

#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"

std::string InterfaceText(int16_t item) {
    return GetIndexedString(kAnimationTexts, item);
}

std::string ElementCaption(int number) {
    constexpr int kFirstCaption = 100;
    return InterfaceText(int16_t(kFirstCaption + number));
}

int32_t InterfaceNumber(int16_t list, int16_t item) {
    return std::atoi(GetIndexedString(list, item).c_str());
}

TVLRect InterfaceRect(int16_t list, int index) {
    const auto edge = [&](int which) { return InterfaceNumber(list, int16_t(4 * index + which)); };
    return {edge(1), edge(2), edge(3), edge(4)};
}
