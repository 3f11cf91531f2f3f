#include "pictures/block_transform.h"

#include <cstring>
#include <utility>

namespace qorin {

namespace {

// Four neighbouring columns, which are transformed side by side.
using Lanes = float __attribute__((vector_size(16)));

// Half the cosine of k * pi / 16.
constexpr float C1 = 0.490392640201615224563f;
constexpr float C2 = 0.461939766255643378064f;
constexpr float C3 = 0.415734806151272618540f;
constexpr float C4 = 0.353553390593273762200f;
constexpr float C5 = 0.277785116509801112372f;
constexpr float C6 = 0.191341716182544885864f;
constexpr float C7 = 0.097545161008064133924f;

// The transforms of eight numbers, or of eight times four. Each splits into a half that is the same seen from
// both ends of the row and one that changes its sign.
template <class T>
void forward8(T (&x)[8])
{
    const T even0 = x[0] + x[7], even1 = x[1] + x[6], even2 = x[2] + x[5], even3 = x[3] + x[4];
    const T odd0 = x[0] - x[7], odd1 = x[1] - x[6], odd2 = x[2] - x[5], odd3 = x[3] - x[4];
    x[0] = C4 * (even0 + even3 + (even1 + even2));
    x[4] = C4 * (even0 + even3 - (even1 + even2));
    x[2] = C2 * (even0 - even3) + C6 * (even1 - even2);
    x[6] = C6 * (even0 - even3) - C2 * (even1 - even2);
    x[1] = C1 * odd0 + C3 * odd1 + (C5 * odd2 + C7 * odd3);
    x[3] = C3 * odd0 - C7 * odd1 - (C1 * odd2 + C5 * odd3);
    x[5] = C5 * odd0 - C1 * odd1 + (C7 * odd2 + C3 * odd3);
    x[7] = C7 * odd0 - C5 * odd1 + (C3 * odd2 - C1 * odd3);
}

template <class T>
void inverse8(T (&x)[8])
{
    const T sum = C4 * (x[0] + x[4]), difference = C4 * (x[0] - x[4]);
    const T outer = C2 * x[2] + C6 * x[6], inner = C6 * x[2] - C2 * x[6];
    const T even0 = sum + outer, even1 = difference + inner, even2 = difference - inner, even3 = sum - outer;
    const T odd0 = C1 * x[1] + C3 * x[3] + (C5 * x[5] + C7 * x[7]);
    const T odd1 = C3 * x[1] - C7 * x[3] - (C1 * x[5] + C5 * x[7]);
    const T odd2 = C5 * x[1] - C1 * x[3] + (C7 * x[5] + C3 * x[7]);
    const T odd3 = C7 * x[1] - C5 * x[3] + (C3 * x[5] - C1 * x[7]);
    x[0] = even0 + odd0;
    x[1] = even1 + odd1;
    x[2] = even2 + odd2;
    x[3] = even3 + odd3;
    x[4] = even3 - odd3;
    x[5] = even2 - odd2;
    x[6] = even1 - odd1;
    x[7] = even0 - odd0;
}

// A block as two halves of eight rows with four columns each.
struct Halves {
    Lanes left[8], right[8];

    explicit Halves(const Block& block)
    {
        for (int row = 0; row < 8; ++row) {
            std::memcpy(&left[row], block.values + 8 * row, sizeof(Lanes));
            std::memcpy(&right[row], block.values + 8 * row + 4, sizeof(Lanes));
        }
    }

    void store(Block& block) const
    {
        for (int row = 0; row < 8; ++row) {
            std::memcpy(block.values + 8 * row, &left[row], sizeof(Lanes));
            std::memcpy(block.values + 8 * row + 4, &right[row], sizeof(Lanes));
        }
    }

    void transpose()
    {
        transpose4(left);
        transpose4(left + 4);
        transpose4(right);
        transpose4(right + 4);
        for (int row = 0; row < 4; ++row)
            std::swap(left[row + 4], right[row]);
    }

private:
    static void transpose4(Lanes* rows)
    {
        const Lanes low01 = __builtin_shufflevector(rows[0], rows[1], 0, 4, 1, 5);
        const Lanes high01 = __builtin_shufflevector(rows[0], rows[1], 2, 6, 3, 7);
        const Lanes low23 = __builtin_shufflevector(rows[2], rows[3], 0, 4, 1, 5);
        const Lanes high23 = __builtin_shufflevector(rows[2], rows[3], 2, 6, 3, 7);
        rows[0] = __builtin_shufflevector(low01, low23, 0, 1, 4, 5);
        rows[1] = __builtin_shufflevector(low01, low23, 2, 3, 6, 7);
        rows[2] = __builtin_shufflevector(high01, high23, 0, 1, 4, 5);
        rows[3] = __builtin_shufflevector(high01, high23, 2, 3, 6, 7);
    }
};

} // namespace

void forwardDct8x8(Block& block)
{
    Halves halves(block);
    for (int pass = 0; pass < 2; ++pass) {
        forward8(halves.left);
        forward8(halves.right);
        halves.transpose();
    }
    halves.store(block);
}

void inverseDct8x8(Block& block, int lastRow)
{
    if (lastRow == 0) { // every row is the same
        float row[8];
        std::memcpy(row, block.values, sizeof row);
        inverse8(row);
        for (float& value : row)
            value *= C4;
        for (int i = 0; i < 8; ++i)
            std::memcpy(block.values + 8 * i, row, sizeof row);
        return;
    }
    Halves halves(block);
    for (int pass = 0; pass < 2; ++pass) {
        inverse8(halves.left);
        inverse8(halves.right);
        halves.transpose();
    }
    halves.store(block);
}

} // namespace qorin
