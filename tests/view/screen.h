// A pane without a desktop, which remembers what it was to show.
#pragma once

#include "platform/pane.h"

namespace qorin {

class Screen : public Pane {
public:
    void setListener(PaneListener*) override {}
    void setVisible(bool) override {}
    bool isVisible() const override { return isSeen; }
    void setFocus() override {}
    PanePlace getPlace() const override { return {{}, size, 1}; }
    std::optional<PixelPoint> findPoint(PixelPoint onScreen) const override
    {
        const PanePlace place = getPlace();
        const PixelPoint point{onScreen.x - place.origin.x, onScreen.y - place.origin.y};
        const bool isInside =
            point.x >= 0 && point.y >= 0 && point.x < place.size.width && point.y < place.size.height;
        return isInside ? std::optional(point) : std::nullopt;
    }
    void showPicture(std::shared_ptr<const Picture24> shown) override { picture = std::move(shown); }
    void paintNow() override {}
    void setBackground(Color24) override {}
    void setFigures(std::vector<Figure>) override {}
    void setCursor(Cursor) override {}
    void setTooltip(const Str& text) override { tooltip = text; }
    void setFullScreen(bool whole) override { isWhole = whole; }
    bool isFullScreen() const override { return isWhole; }

    PictureSize size{40, 30};
    bool isSeen = true;
    bool isWhole = false;
    Str tooltip;
    std::shared_ptr<const Picture24> picture;
};

} // namespace qorin
