#include "macshim/quickdraw/pack_bits.h"

std::vector<uint8_t> PackRow(std::span<const uint8_t> row, size_t unit) {
    constexpr size_t kLongest = 128;
    const size_t count = row.size() / unit;
    const auto same = [&](size_t a, size_t b) {
        return std::equal(&row[a * unit], &row[a * unit] + unit, &row[b * unit]);
    };
    const auto runAt = [&](size_t start) {
        size_t length = 1;
        while (start + length < count && length < kLongest && same(start, start + length)) ++length;
        return length;
    };
    std::vector<uint8_t> packed;
    for (size_t start = 0; start < count;) {
        size_t run = runAt(start);
        if (run >= 2) {
            packed.push_back(uint8_t(257 - run));
            packed.insert(packed.end(), &row[start * unit], &row[start * unit] + unit);
            start += run;
            continue;
        }
        // Single units up to the next run worth its own flag.
        size_t end = start + 1;
        while (end < count && end - start < kLongest && runAt(end) < 3) ++end;
        packed.push_back(uint8_t(end - start - 1));
        packed.insert(packed.end(), row.begin() + ptrdiff_t(start * unit), row.begin() + ptrdiff_t(end * unit));
        start = end;
    }
    return packed;
}

void UnpackRow(std::span<const uint8_t> packed, std::span<uint8_t> row, size_t unit) {
    size_t in = 0, out = 0;
    while (in < packed.size() && out < row.size()) {
        const auto flag = int8_t(packed[in++]);
        if (flag == -128) continue;
        if (flag >= 0) {
            const size_t count = std::min({size_t(flag + 1) * unit, packed.size() - in, row.size() - out});
            std::copy_n(&packed[in], count, &row[out]);
            in += count, out += count;
        } else {
            if (packed.size() - in < unit) return;
            for (int i = 0; i < 1 - flag && row.size() - out >= unit; ++i, out += unit)
                std::copy_n(&packed[in], unit, &row[out]);
            in += unit;
        }
    }
}
