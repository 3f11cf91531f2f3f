#include "ui/params_ui.h"

#include <QFont>
#include <QKeyEvent>

#include <algorithm>

namespace qorin {

namespace {

constexpr int Top = 6, Left = 7;

QFont fontOf(int pixels, bool isBold)
{
    QFont font(QStringLiteral("Arial"));
    font.setPixelSize(pixels);
    font.setBold(isBold);
    return font;
}

} // namespace

ParamsUI::ParamsUI(const ParamsMetrics& metrics)
    : metrics_(metrics),
      nextTop_(Top),
      lowestBottom_(Top),
      self_(std::make_shared<IWidgetController*>(this))
{
}

// Before the rows go: what they lose then is not reported.
ParamsUI::~ParamsUI() { *self_ = nullptr; }

void ParamsUI::setColors(const QColor& background, const QColor& text)
{
    // A disabled text stays grey.
    for (const QPalette::ColorGroup group : {QPalette::Active, QPalette::Inactive})
        colors_.setColor(group, QPalette::WindowText, text);
    colors_.setColor(QPalette::Window, background);
}

template <class Row, class... Arguments>
std::shared_ptr<Row> ParamsUI::add(const Arguments&... arguments)
{
    // It goes later: what the user does in a row may be what ends it.
    const auto letGo = [](ParamUI* row) {
        row->hide();
        row->deleteLater();
    };
    const std::shared_ptr<Row> row(new Row(ParamsFrame{parentWindow(), metrics_}, arguments...), letGo);
    row->setFont(fontOf(12, false));
    row->setPalette(colors_);
    row->setAutoFillBackground(true);
    row->move(columnLeft(), nextTop_);
    row->show();
    rows_.push_back(row);
    moveDown(row->height());
    return row;
}

std::shared_ptr<StaticTextUI> ParamsUI::addStaticText(bool bold)
{
    const auto row = add<StaticTextUI>();
    if (bold)
        row->setFont(fontOf(14, true));
    return row;
}

std::shared_ptr<TextParamUI> ParamsUI::addTextParam(const Str& label, int id, bool readOnly)
{
    return add<TextParamUI>(label, readOnly, link(id));
}

std::shared_ptr<RichTextParamUI> ParamsUI::addRichTextParam(const Str& label, int lines, int id)
{
    return add<RichTextParamUI>(label, lines, link(id));
}

std::shared_ptr<BoolParamUI> ParamsUI::addBoolParam(const Str& label, int id)
{
    return add<BoolParamUI>(label, link(id));
}

std::shared_ptr<ComboParamUI> ParamsUI::addComboParam(const Str& label, const std::vector<Str>& items, int id)
{
    return add<ComboParamUI>(label, items, link(id));
}

std::shared_ptr<SpinParamUI> ParamsUI::addSpinParam(const Str& label, int id)
{
    return add<SpinParamUI>(label, id);
}

std::shared_ptr<ImageParamUI> ParamsUI::addImageParam(int lines, PictureSize size)
{
    return add<ImageParamUI>(lines, size);
}

std::shared_ptr<ColorParamUI> ParamsUI::addColorParam(const Str& label, int id)
{
    return add<ColorParamUI>(label, link(id));
}

std::shared_ptr<ButtonParamUI> ParamsUI::addButtonParam(const Str& label, const Str& caption, int id)
{
    return add<ButtonParamUI>(label, caption, link(id));
}

std::shared_ptr<FilenameParamUI> ParamsUI::addFilenameParam(int id) { return add<FilenameParamUI>(link(id)); }

void ParamsUI::newColumn()
{
    ++column_;
    nextTop_ = Top;
}

int ParamsUI::columnWidth() const { return metrics_.labelWidth + metrics_.controlWidth + 15; }
int ParamsUI::columnLeft() const { return column_ * columnWidth() + Left; }
QSize ParamsUI::panelSize() const { return {(column_ + 1) * columnWidth() + 1, lowestBottom_ + 3}; }

void ParamsUI::moveDown(int height)
{
    nextTop_ += height;
    lowestBottom_ = std::max(lowestBottom_, nextTop_);
}

void ParamsUI::resetAll(bool enabled)
{
    for (const auto& row : rows_)
        row->reset(enabled);
}

bool ParamsUI::onKeyDown(int id, const QKeyEvent& key)
{
    if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter)
        enterPressed();
    if (key.key() != Qt::Key_Up && key.key() != Qt::Key_Down)
        return false;
    const bool isShift = key.modifiers() & Qt::ShiftModifier,
               isControl = key.modifiers() & Qt::ControlModifier;
    const float size = isShift ? 10 : isControl ? 0.1f : 1;
    stepValue(id, key.key() == Qt::Key_Up ? size : -size);
    return true;
}

} // namespace qorin
