// A scene: everything that a model file holds and a player shows. Its nodes live in lists, one for each kind.
//
//     QorUniverse shop("Shop");
//     QorColor& red = shop.colors.add("Red");
//     red.setRGB({1, 0, 0});
//
// A universe stands alone and belongs to whoever made it. Nodes may refer to nodes of another universe; they
// follow its changes, and lose the reference when it goes.
#pragma once

#include "scene/uni_list.h"

namespace qorin {

class QorColor;
class QorColorMap;

class QorUniverse : public Refresher {
public:
    explicit QorUniverse(std::string_view name = {});
    ~QorUniverse() override;

    QorUniverse* getUniverse() const override { return const_cast<QorUniverse*>(this); }

    const Str& getName() const { return name_; }

    UniList<QorColor> colors{*this};
    UniList<QorColorMap> colorMaps{*this};

private:
    // The lists of the nodes that a scene is made of, in the order in which model files hold them.
    std::vector<UniListBase*> lists();

    const Str name_;
};

} // namespace qorin
