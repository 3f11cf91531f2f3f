// A script that events of the scene run: a text of statements with a name.
#pragma once

#include "scene/uni_node.h"

namespace qorin {

class QorScript : public UniNode {
public:
    std::unique_ptr<UniNode> clone() const override { return cloneOf(*this); }
    UniListBase& listIn(QorUniverse& universe) const override;

    const Str& getCode() const { return code_; }
    void setCode(std::string_view code);

private:
    Str code_;
};

} // namespace qorin
