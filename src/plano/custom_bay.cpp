#include "plano/custom_bay.h"

#include "core/numbers.h"
#include "core/units.h"
#include "scene/qor_object.h"

#include <algorithm>

namespace qorin {

namespace {

std::vector<float> readLengths(const Str& text)
{
    constexpr std::size_t MostShelves = 100;
    std::vector<float> lengths;
    for (std::string_view rest = text; !rest.empty() && lengths.size() < MostShelves;)
        lengths.push_back(textToFloat(cutAt(rest, '/')) * Millimetres);
    return lengths;
}

} // namespace

BayDesign readCustomBay(const QorObject& model)
{
    const auto length = [&](std::string_view key) {
        return textToFloat(model.getUserDataValue(key)) * Millimetres;
    };
    const auto lengths = [&](std::string_view key) { return readLengths(model.getUserDataValue(key)); };
    BayDesign design;
    design.bayWidth = length("shelfWidth");
    design.bayDepth = length("shelfDepth");
    design.productsFrontMargin = length("frontMargin");
    design.topHeight = length("topHeight");
    design.pegsDepth = length("pegsDepth");
    design.bayBackHorizMargins = 0;
    design.base = design.backPanel = false;
    design.hideShelves = true;

    const std::vector<float> tops = lengths("shelvesPos"), depths = lengths("shelvesDepth"),
                             widths = lengths("shelvesWidth"), margins = lengths("shelvesBackMargin");
    const auto valueAt = [](const std::vector<float>& values, std::size_t i, float otherwise) {
        return i < values.size() ? values[i] : otherwise;
    };
    for (std::size_t i = 0; i < tops.size(); ++i)
        design.shelves.push_back({tops[i] - 0.1f, valueAt(depths, i, design.bayDepth),
                                  valueAt(widths, i, design.bayWidth), valueAt(margins, i, 0)});
    design.nrOfShelves = static_cast<int>(tops.size());
    return design;
}

} // namespace qorin
