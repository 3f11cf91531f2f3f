#include "render/shading.h"

#include <algorithm>

namespace qorin {

namespace {

constexpr ShadingEntry Shadings[] = {
    {.shading = Shading::Wireframe,
     .name = "Wireframe",
     .hasLines = true,
     .hasBackground = false,
     .isForPictures = false},
    {.shading = Shading::Flat, .name = "Flat", .hasFlatColors = true, .hasBackground = false},
    {.shading = Shading::Textured, .name = "Textured"},
    {.shading = Shading::Realistic, .name = "Realistic", .hasSceneLights = true},
};

static_assert(Shading(std::size(Shadings)) == Shading::Count, "Each Shading has a line in the table");
static_assert(std::all_of(std::begin(Shadings), std::end(Shadings),
                          [](const ShadingEntry& entry) {
                              return entry.shading == Shading(&entry - Shadings);
                          }),
              "They stand there in the same order");
static_assert(std::none_of(std::begin(Shadings), std::end(Shadings),
                           [](const ShadingEntry& entry) {
                               return entry.hasFlatColors && entry.hasSceneLights;
                           }),
              "Flat colours know only the lights to work by");

} // namespace

std::span<const ShadingEntry> allShadings() { return Shadings; }

const ShadingEntry& entryOf(Shading shading) { return Shadings[static_cast<std::size_t>(shading)]; }

} // namespace qorin
