// Eight numbers at once. Everything in this folder is compiled once for each level of processor, into a
// namespace of its own, and gives the same results in each: only operations that are exact everywhere are
// used, and none that the compiler may fuse.
//
// A comparison gives a mask, which chooses: `mask ? a : b`. In min and max a number wins over what is none
// when it stands second.
#pragma once

#include <immintrin.h>

#include <cstdint>
#include <cstring>

#ifndef QORIN_LEVEL
#define QORIN_LEVEL baseline // for editors; the build says which
#endif

namespace qorin::QORIN_LEVEL {

using F8 = float __attribute__((vector_size(32)));
using I8 = std::int32_t __attribute__((vector_size(32)));
using Shorts = std::int16_t __attribute__((vector_size(32)));

#define QORIN_INLINE static inline __attribute__((always_inline))

constexpr F8 LaneNumbers{0, 1, 2, 3, 4, 5, 6, 7};

QORIN_INLINE F8 all(float value) { return F8{} + value; }
QORIN_INLINE I8 allInts(std::int32_t value) { return I8{} + value; }

// From and to memory that need not be aligned.
QORIN_INLINE F8 load(const float* from)
{
    F8 values;
    std::memcpy(&values, from, sizeof values);
    return values;
}
QORIN_INLINE I8 load(const std::int32_t* from)
{
    I8 values;
    std::memcpy(&values, from, sizeof values);
    return values;
}
QORIN_INLINE void store(float* to, F8 values) { std::memcpy(to, &values, sizeof values); }
QORIN_INLINE void store(std::int32_t* to, I8 values) { std::memcpy(to, &values, sizeof values); }

QORIN_INLINE F8 toFloats(I8 values) { return __builtin_convertvector(values, F8); }

#ifdef __AVX2__

QORIN_INLINE F8 min(F8 a, F8 b) { return (F8)_mm256_min_ps((__m256)a, (__m256)b); }
QORIN_INLINE F8 max(F8 a, F8 b) { return (F8)_mm256_max_ps((__m256)a, (__m256)b); }
QORIN_INLINE F8 sqrt(F8 values) { return (F8)_mm256_sqrt_ps((__m256)values); }

// Towards zero. What lies beyond the integers, or is no number, gives the lowest one.
QORIN_INLINE I8 truncate(F8 values) { return (I8)_mm256_cvttps_epi32((__m256)values); }

// A bit for each lane.
QORIN_INLINE unsigned bits(I8 mask) { return static_cast<unsigned>(_mm256_movemask_ps((__m256)mask)); }

QORIN_INLINE F8 gather(const float* table, I8 indices)
{
    return (F8)_mm256_i32gather_ps(table, (__m256i)indices, 4);
}

// From a table of eight.
QORIN_INLINE F8 pick(F8 table, I8 indices)
{
    return (F8)_mm256_permutevar8x32_ps((__m256)table, (__m256i)indices);
}

// Eight 16-bit numbers without a sign.
QORIN_INLINE I8 loadShorts(const std::uint16_t* from)
{
    return (I8)_mm256_cvtepu16_epi32(_mm_loadu_si128(reinterpret_cast<const __m128i*>(from)));
}

QORIN_INLINE F8 joined(__m128 low, __m128 high) { return (F8)_mm256_set_m128(high, low); }

// The nearest whole number below, for values that an integer can hold.
QORIN_INLINE F8 floor(F8 values) { return (F8)_mm256_floor_ps((__m256)values); }

// From each place eight bytes, of which the first three and the next three go together: 1, 4, 2, 5, 3, 6, and
// two that do not count.
QORIN_INLINE I8 loadPairs(const std::uint8_t* a, const std::uint8_t* b, const std::uint8_t* c,
                          const std::uint8_t* d)
{
    const auto two = [](const std::uint8_t* first, const std::uint8_t* second) {
        const __m128 low = _mm_castsi128_ps(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(first)));
        return _mm_castps_si128(_mm_loadh_pi(low, reinterpret_cast<const __m64*>(second)));
    };
    const __m256i order =
        _mm256_broadcastsi128_si256(_mm_setr_epi8(0, 3, 1, 4, 2, 5, 6, 7, 8, 11, 9, 12, 10, 13, 14, 15));
    return (I8)_mm256_shuffle_epi8(_mm256_set_m128i(two(c, d), two(a, b)), order);
}

// The sum of both bytes in each pair of loadPairs, times their weights, which are below 128.
QORIN_INLINE I8 weighPairs(I8 pairs, I8 weights)
{
    return (I8)_mm256_maddubs_epi16((__m256i)pairs, (__m256i)weights);
}

// Of 16-bit numbers: so many 32768ths, rounded.
QORIN_INLINE I8 multiplyParts(I8 a, I8 b) { return (I8)_mm256_mulhrs_epi16((__m256i)a, (__m256i)b); }

// The sum, or the highest or lowest number.
QORIN_INLINE I8 addWithin(I8 a, I8 b) { return (I8)_mm256_adds_epi16((__m256i)a, (__m256i)b); }

// As bytes, or the highest or lowest one: four from each half of the first, then of the second.
QORIN_INLINE I8 toBytes(I8 a, I8 b) { return (I8)_mm256_packus_epi16((__m256i)a, (__m256i)b); }

// For each byte up to 8, so many bits, the lowest ones.
QORIN_INLINE I8 lowBits(I8 counts)
{
    const __m256i bytes =
        _mm256_broadcastsi128_si256(_mm_setr_epi8(0, 1, 3, 7, 15, 31, 63, 127, -1, 0, 0, 0, 0, 0, 0, 0));
    return (I8)_mm256_shuffle_epi8(bytes, (__m256i)counts);
}

#else

struct Halves {
    __m128 low, high;
};
QORIN_INLINE Halves halves(F8 values)
{
    Halves result;
    std::memcpy(&result, &values, sizeof result);
    return result;
}
QORIN_INLINE F8 joined(__m128 low, __m128 high)
{
    const Halves both{low, high};
    F8 values;
    std::memcpy(&values, &both, sizeof values);
    return values;
}

QORIN_INLINE F8 min(F8 a, F8 b)
{
    const Halves x = halves(a), y = halves(b);
    return joined(_mm_min_ps(x.low, y.low), _mm_min_ps(x.high, y.high));
}
QORIN_INLINE F8 max(F8 a, F8 b)
{
    const Halves x = halves(a), y = halves(b);
    return joined(_mm_max_ps(x.low, y.low), _mm_max_ps(x.high, y.high));
}
QORIN_INLINE F8 sqrt(F8 values)
{
    const Halves x = halves(values);
    return joined(_mm_sqrt_ps(x.low), _mm_sqrt_ps(x.high));
}

QORIN_INLINE I8 truncate(F8 values)
{
    const Halves x = halves(values);
    const __m128i both[2]{_mm_cvttps_epi32(x.low), _mm_cvttps_epi32(x.high)};
    I8 result;
    std::memcpy(&result, both, sizeof result);
    return result;
}

QORIN_INLINE unsigned bits(I8 mask)
{
    F8 values;
    std::memcpy(&values, &mask, sizeof values);
    const Halves x = halves(values);
    return static_cast<unsigned>(_mm_movemask_ps(x.low) | _mm_movemask_ps(x.high) << 4);
}

QORIN_INLINE F8 gather(const float* table, I8 indices)
{
    F8 values;
    for (int lane = 0; lane < 8; ++lane)
        values[lane] = table[indices[lane]];
    return values;
}

QORIN_INLINE F8 pick(F8 table, I8 indices)
{
    F8 values;
    for (int lane = 0; lane < 8; ++lane)
        values[lane] = table[indices[lane]];
    return values;
}

QORIN_INLINE F8 floor(F8 values)
{
    const F8 cut = toFloats(truncate(values));
    return cut > values ? cut - 1.0f : cut;
}

QORIN_INLINE I8 loadPairs(const std::uint8_t* a, const std::uint8_t* b, const std::uint8_t* c,
                          const std::uint8_t* d)
{
    const auto one = [](const std::uint8_t* from) {
        const __m128i bytes = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(from));
        return _mm_unpacklo_epi8(bytes, _mm_srli_epi64(bytes, 24));
    };
    const __m128i both[2]{_mm_unpacklo_epi64(one(a), one(b)), _mm_unpacklo_epi64(one(c), one(d))};
    I8 result;
    std::memcpy(&result, both, sizeof result);
    return result;
}

QORIN_INLINE I8 weighPairs(I8 pairs, I8 weights)
{
    return (I8)((Shorts)(pairs & 0x00FF00FF) * (Shorts)(weights & 0x00FF00FF) +
                (Shorts)(pairs >> 8 & 0x00FF00FF) * (Shorts)(weights >> 8 & 0x00FF00FF));
}

// An operation on each half of two vectors.
template <class Operation>
QORIN_INLINE I8 byHalves(I8 a, I8 b, const Operation& operation)
{
    __m128i x[2], y[2];
    std::memcpy(x, &a, sizeof x);
    std::memcpy(y, &b, sizeof y);
    const __m128i both[2]{operation(x[0], y[0]), operation(x[1], y[1])};
    I8 result;
    std::memcpy(&result, both, sizeof result);
    return result;
}

QORIN_INLINE I8 multiplyParts(I8 a, I8 b)
{
    return byHalves(a, b, [](__m128i x, __m128i y) {
        const __m128i high = _mm_mulhi_epi16(x, y), low = _mm_srli_epi16(_mm_mullo_epi16(x, y), 14);
        return _mm_add_epi16(_mm_add_epi16(high, high),
                             _mm_srli_epi16(_mm_add_epi16(low, _mm_set1_epi16(1)), 1));
    });
}
QORIN_INLINE I8 addWithin(I8 a, I8 b)
{
    return byHalves(a, b, [](__m128i x, __m128i y) { return _mm_adds_epi16(x, y); });
}
QORIN_INLINE I8 toBytes(I8 a, I8 b)
{
    return byHalves(a, b, [](__m128i x, __m128i y) { return _mm_packus_epi16(x, y); });
}

QORIN_INLINE I8 lowBits(I8 counts)
{
    std::uint8_t bytes[sizeof counts];
    std::memcpy(bytes, &counts, sizeof counts);
    for (std::uint8_t& byte : bytes)
        byte = static_cast<std::uint8_t>((1u << byte) - 1);
    std::memcpy(&counts, bytes, sizeof counts);
    return counts;
}

QORIN_INLINE I8 loadShorts(const std::uint16_t* from)
{
    I8 values;
    for (int lane = 0; lane < 8; ++lane)
        values[lane] = from[lane];
    return values;
}

#endif

// The way back from bits: the lanes that have one.
QORIN_INLINE I8 lanesOf(unsigned set)
{
    constexpr I8 Bits{1, 2, 4, 8, 16, 32, 64, 128};
    return (allInts(static_cast<std::int32_t>(set)) & Bits) != 0;
}

// An address that is worked out by itself. In vectors, where compilers like to put several, it takes longer
// to get them out again than to find them.
template <class T>
QORIN_INLINE const T* apart(const T* address)
{
    asm("" : "+r"(address));
    return address;
}

QORIN_INLINE I8 addShorts(I8 a, I8 b) { return (I8)((Shorts)a + (Shorts)b); }
QORIN_INLINE I8 subtractShorts(I8 a, I8 b) { return (I8)((Shorts)a - (Shorts)b); }

// The same four in each 64 bits.
QORIN_INLINE I8 repeat(const std::int16_t (&numbers)[4])
{
    using Quads = std::int64_t __attribute__((vector_size(32)));
    std::int64_t all;
    std::memcpy(&all, numbers, sizeof all);
    return (I8)(Quads{} + all);
}

// Eight records of four numbers: from each an eighth of the four vectors.
struct Columns {
    F8 x, y, z, w;
};

#ifdef __AVX2__

// In both halves of the vectors at once. The same way leads back.
QORIN_INLINE void transpose(__m256 (&rows)[4])
{
    const __m256 lowXY = _mm256_unpacklo_ps(rows[0], rows[1]), highXY = _mm256_unpackhi_ps(rows[0], rows[1]),
                 lowZW = _mm256_unpacklo_ps(rows[2], rows[3]), highZW = _mm256_unpackhi_ps(rows[2], rows[3]);
    rows[0] = _mm256_shuffle_ps(lowXY, lowZW, _MM_SHUFFLE(1, 0, 1, 0));
    rows[1] = _mm256_shuffle_ps(lowXY, lowZW, _MM_SHUFFLE(3, 2, 3, 2));
    rows[2] = _mm256_shuffle_ps(highXY, highZW, _MM_SHUFFLE(1, 0, 1, 0));
    rows[3] = _mm256_shuffle_ps(highXY, highZW, _MM_SHUFFLE(3, 2, 3, 2));
}

QORIN_INLINE Columns toColumns(const float* const (&records)[8])
{
    __m256 rows[4];
    for (int i = 0; i < 4; ++i)
        rows[i] = _mm256_insertf128_ps(_mm256_castps128_ps256(_mm_loadu_ps(records[i])),
                                       _mm_loadu_ps(records[i + 4]), 1);
    transpose(rows);
    return {(F8)rows[0], (F8)rows[1], (F8)rows[2], (F8)rows[3]};
}

// Writes columns back as records, each `stride` numbers after the one before.
QORIN_INLINE void toRecords(const Columns& columns, float* records, int stride)
{
    __m256 rows[4]{(__m256)columns.x, (__m256)columns.y, (__m256)columns.z, (__m256)columns.w};
    transpose(rows);
    for (int i = 0; i < 4; ++i) {
        _mm_store_ps(records + i * stride, _mm256_castps256_ps128(rows[i]));
        _mm_store_ps(records + (i + 4) * stride, _mm256_extractf128_ps(rows[i], 1));
    }
}

#else

QORIN_INLINE Columns toColumns(const float* const (&records)[8])
{
    __m128 low[4], high[4];
    for (int i = 0; i < 4; ++i) {
        low[i] = _mm_loadu_ps(records[i]);
        high[i] = _mm_loadu_ps(records[i + 4]);
    }
    _MM_TRANSPOSE4_PS(low[0], low[1], low[2], low[3]);
    _MM_TRANSPOSE4_PS(high[0], high[1], high[2], high[3]);
    return {joined(low[0], high[0]), joined(low[1], high[1]), joined(low[2], high[2]),
            joined(low[3], high[3])};
}

QORIN_INLINE void toRecords(const Columns& columns, float* records, int stride)
{
    const Halves values[4]{halves(columns.x), halves(columns.y), halves(columns.z), halves(columns.w)};
    __m128 low[4], high[4];
    for (int i = 0; i < 4; ++i) {
        low[i] = values[i].low;
        high[i] = values[i].high;
    }
    _MM_TRANSPOSE4_PS(low[0], low[1], low[2], low[3]);
    _MM_TRANSPOSE4_PS(high[0], high[1], high[2], high[3]);
    for (int i = 0; i < 4; ++i) {
        _mm_store_ps(records + i * stride, low[i]);
        _mm_store_ps(records + (i + 4) * stride, high[i]);
    }
}

#endif

// Of records that follow one another.
QORIN_INLINE Columns toColumns(const float* records)
{
    return toColumns({records, records + 4, records + 8, records + 12, records + 16, records + 20,
                      records + 24, records + 28});
}
QORIN_INLINE void toColumns(const std::int32_t* records, I8 (&columns)[4])
{
    const Columns found = toColumns(reinterpret_cast<const float*>(records));
    columns[0] = (I8)found.x;
    columns[1] = (I8)found.y;
    columns[2] = (I8)found.z;
    columns[3] = (I8)found.w;
}

QORIN_INLINE F8 abs(F8 values)
{
    I8 asInts;
    std::memcpy(&asInts, &values, sizeof asInts);
    asInts &= 0x7FFFFFFF;
    std::memcpy(&values, &asInts, sizeof values);
    return values;
}

QORIN_INLINE F8 clamp(F8 values, float low, float high) { return min(max(values, all(low)), all(high)); }

// For code that works on eight numbers or on one.
QORIN_INLINE float min(float a, float b) { return a < b ? a : b; }
QORIN_INLINE float max(float a, float b) { return a > b ? a : b; }
QORIN_INLINE float sqrt(float value) { return __builtin_sqrtf(value); }
QORIN_INLINE float abs(float value) { return __builtin_fabsf(value); }

// Of the lanes of each vector.
QORIN_INLINE F8 smallestOfEach(const F8 (&v)[8])
{
    F8 pairs[4], quads[2];
    for (int i = 0; i < 4; ++i)
        pairs[i] = min(__builtin_shufflevector(v[2 * i], v[2 * i + 1], 0, 8, 2, 10, 4, 12, 6, 14),
                       __builtin_shufflevector(v[2 * i], v[2 * i + 1], 1, 9, 3, 11, 5, 13, 7, 15));
    for (int i = 0; i < 2; ++i)
        quads[i] = min(__builtin_shufflevector(pairs[2 * i], pairs[2 * i + 1], 0, 1, 8, 9, 4, 5, 12, 13),
                       __builtin_shufflevector(pairs[2 * i], pairs[2 * i + 1], 2, 3, 10, 11, 6, 7, 14, 15));
    return min(__builtin_shufflevector(quads[0], quads[1], 0, 1, 2, 3, 8, 9, 10, 11),
               __builtin_shufflevector(quads[0], quads[1], 4, 5, 6, 7, 12, 13, 14, 15));
}

// Of all lanes.
template <class Choose>
QORIN_INLINE float chooseLane(F8 v, const Choose& choose)
{
    v = choose(v, __builtin_shufflevector(v, v, 4, 5, 6, 7, 4, 5, 6, 7));
    v = choose(v, __builtin_shufflevector(v, v, 2, 3, 2, 3, 2, 3, 2, 3));
    return choose(v, __builtin_shufflevector(v, v, 1, 1, 1, 1, 1, 1, 1, 1))[0];
}
QORIN_INLINE float smallest(F8 v)
{
    return chooseLane(v, [](F8 a, F8 b) { return min(a, b); });
}
QORIN_INLINE float largest(F8 v)
{
    return chooseLane(v, [](F8 a, F8 b) { return max(a, b); });
}

} // namespace qorin::QORIN_LEVEL
