// A named colour. Lights, materials, colour maps and the background refer to it, and follow its changes.
#pragma once

#include "core/vect_math.h"
#include "scene/uni_node.h"

namespace qorin {

// What is brighter than white is dimmed as a whole until it is not. Hosts may count colours to 255.
Vect3 dimmed(const Vect3& rgb);

class QorColor : public UniNode {
public:
    bool isSameAs(const UniNode& other) const override;
    std::optional<std::size_t> valueHash() const override;
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    // Red, green and blue, 1 being full, and dimmed.
    const Vect3& getRGB() const { return rgb_; }
    void setRGB(const Vect3& rgb) { set(rgb_, dimmed(rgb)); }

private:
    Vect3 rgb_ = {1, 1, 1};
};

} // namespace qorin
