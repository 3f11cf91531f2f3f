// The pairs of a drawing, and those that belong to one of its elements.
#pragma once

#include "core/vect_math.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace qorin {

// Cuts a text into lines, whichever way they end, and these into pairs.
class DXFLineReader {
public:
    explicit DXFLineReader(std::string_view text) : rest_(text) {}

    struct Pair {
        int code = 0;
        std::string_view value;
    };
    // The lines that a cut file lacks are empty. Nothing at the end.
    std::optional<Pair> readPair();

private:
    std::string_view readLine();

    std::string_view rest_;
};

// An element's values by their group codes. Of two with the same code the later one counts.
class DXFFields {
public:
    void take(const DXFLineReader::Pair& pair);

    std::string_view name() const { return name_; }
    std::string_view layer() const { return layer_; }
    float number(int code, float otherwise = 0) const { return numbers_[code].value_or(otherwise); }
    std::uint32_t integer(int code) const { return integers_[code - FirstInteger]; } // without its sign

    // Codes 10, 20 and 30 are a point, 11, 21 and 31 the next one.
    Vect3 point(int index) const { return {number(10 + index), number(20 + index), number(30 + index)}; }

    // False when a number is none, or is too large for a scene.
    bool areSound() const { return areSound_; }

private:
    static constexpr int FirstInteger = 70, LastInteger = 74, LastNumber = 230;

    std::string_view name_, layer_;
    std::array<std::optional<float>, LastNumber + 1> numbers_;
    std::array<std::uint32_t, LastInteger - FirstInteger + 1> integers_{};
    bool areSound_ = true;
};

} // namespace qorin
