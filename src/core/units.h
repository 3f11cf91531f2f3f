// Values with their units, as panels, planogram statements and the measuring tool show them and read them
// back.
//
// Readers take the number at the start of the text and give 0 when there is none. Unit words are told apart
// by letter case. Plain numbers are in core/numbers.h.
#pragma once

#include "core/str.h"

#include <optional>

namespace qorin {

// Millimetres, shown in the unit that suits them: '12.500 mm', '3.000 m', '-2.500 km'. Read in all metric
// units from mm to km; an unknown unit counts as millimetres.
Str formatLength(float millimetres);
float parseLength(std::string_view text);

constexpr float Millimetres = 10; // in a centimetre

// Centimetres, shown and read in centimetres or inches: '2.54 cm', '1.00 "'. A unit in the text is not looked
// at.
Str formatUnitLength(float centimetres, bool inches);
float parseUnitLength(std::string_view text, bool inches);

// Metres per second: '1.500 m/s'.
Str formatSpeed(float speed);
float parseSpeed(std::string_view text);

// Hundredths of a second: '2:03.45', '1:00'. Seconds alone are read too: '45.5'.
Str formatTime(int hundredths);
int parseTime(std::string_view text);

// Radians, shown and read in degrees.
Str formatDegrees(float radians, int decimals);
float parseDegrees(std::string_view text);

// Scales: '2.5000:1', '1:100.0000'. Reads a plain number too. Nothing comes back for a division by zero.
Str formatRatio(float ratio);
std::optional<float> parseRatio(std::string_view text);

// Fractions: 0.5 is '50.000 %'. Never '-0.000 %'.
Str formatPercent(float fraction);
float parsePercent(std::string_view text);

Str formatPixels(float pixels);

// Quantities and amounts of money as reports have them, in whole numbers and in hundredths: "1'234'567",
// "1'234.50". Halves go up.
Str formatQuantity(double quantity);
Str formatAmount(double amount);

// 1 to 26 for a text that begins with A to Z of either case, else 0.
int columnLetterIndex(std::string_view text);

} // namespace qorin
