// What is too rich for numbers is compared with a small picture in the folder `pictures`, which somebody has
// looked at:
//
//     EXPECT_TRUE(looksAsStored("brushed metal", [&]() -> const Picture24& { return wall.draw(); }));
//
// After a change that is meant to be seen, `QORIN_STORE_PICTURES=1 ./test -R render` writes the pictures
// anew. Look at them before you commit them.
#pragma once

#include "pictures/picture24.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

namespace qorin {

// Draws once for every level of processors, which must not make a difference. Else there is room for the last
// bits, since the mathematics of another system's library may round otherwise.
testing::AssertionResult looksAsStored(const std::string& name,
                                       const std::function<const Picture24&()>& draw);

} // namespace qorin
