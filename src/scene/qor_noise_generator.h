#pragma once

#include "scene/uni_node.h"

namespace qorin {

class QorNoiseGenerator : public UniNode {
public:
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;
};

} // namespace qorin
