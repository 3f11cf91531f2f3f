#include "ui/param_rows.h"

#include "platform/qt_images.h"

#include <QPainter>

#include <algorithm>

namespace qorin {

namespace {

// No markup, whatever the text holds.
void showLabel(QLabel& label, const Str& text)
{
    label.setTextFormat(Qt::PlainText);
    label.setAlignment(Qt::AlignLeft | Qt::AlignTop);
    label.setText(QString::fromStdString(text));
}

ParamsFrame withWideControl(const ParamsFrame& frame)
{
    const auto& [label, control, widening] = frame.metrics;
    return {frame.window, {label - widening, control + widening}};
}

int linesOf(PictureSize size) { return (size.height + ParamUI::LineHeight - 1) / ParamUI::LineHeight; }

} // namespace

ParamUI::ParamUI(const ParamsFrame& frame, int lines) : QWidget(&frame.window)
{
    resize(frame.metrics.rowWidth(), lines * LineHeight);
    // The window would delete it with its other children.
    connect(&frame.window, &QObject::destroyed, this, [this] { setParent(nullptr); });
}

StaticTextUI::StaticTextUI(const ParamsFrame& frame) : ParamUI(frame)
{
    text_.setGeometry(0, TextTop, width(), ControlHeight);
}

void StaticTextUI::setText(const Str& text, bool enabled)
{
    showLabel(text_, text);
    setEnabled(enabled);
}

ImageParamUI::ImageParamUI(const ParamsFrame& frame, int lines, PictureSize size)
    : ParamUI(frame, lines < 0 ? linesOf(size) : lines),
      picture_(size)
{
}

void ImageParamUI::setShowPicture(bool show)
{
    isShown_ = show;
    update();
}

void ImageParamUI::reset(bool enabled)
{
    picture_.clear();
    setShowPicture(enabled);
}

void ImageParamUI::paintEvent(QPaintEvent* /*event*/)
{
    if (!isShown_)
        return;
    const PictureSize size = picture_.getSize();
    const QRect place(0, 0, width(), height() - LineHeight + ControlHeight);
    QPainter painter(this);
    painter.setClipRect(place);
    painter.drawImage((place.width() - size.width) / 2, (place.height() - size.height) / 2,
                      toQImage(picture_.pixels()));
}

BoolParamUI::BoolParamUI(const ParamsFrame& frame, const Str& label, const ControllerLink& controller)
    : ParamUI(frame)
{
    box_.setGeometry(1, 0, width() - 1, ControlHeight);
    setLabel(label);
    connect(&box_, &QCheckBox::clicked, this,
            [controller](bool checked) { controller.tell(&IWidgetController::checkChanged, checked); });
}

void BoolParamUI::setValue(bool checked, bool enabled)
{
    box_.setChecked(checked);
    setEnabled(enabled);
}

FilenameParamUI::FilenameParamUI(const ParamsFrame& frame, const ControllerLink& controller)
    : ParamUI(frame),
      editor_(controller, false, this)
{
    editor_.setGeometry(0, TextTop, width(), ControlHeight);
}

void FilenameParamUI::setValue(const Str& text, bool enabled)
{
    editor_.setState(text, false);
    setEnabled(enabled);
}

LabelledParamUI::LabelledParamUI(const ParamsFrame& frame, const Str& label, int lines)
    : ParamUI(frame, lines)
{
    label_.setGeometry(0, TextTop, frame.metrics.labelWidth, ControlHeight);
    showLabel(label_, label);
    label_.setEnabled(false);
}

void LabelledParamUI::setLabel(const Str& text)
{
    showLabel(label_, text);
    label_.setEnabled(true);
}

void LabelledParamUI::setEnabled(bool enabled)
{
    label_.setEnabled(true);
    ParamUI::setEnabled(enabled);
}

QRect LabelledParamUI::controlPlace() const
{
    const int left = label_.width() + ParamsMetrics::Gap;
    return {left, 0, width() - left, ControlHeight};
}

TextParamUI::TextParamUI(const ParamsFrame& frame, const Str& label, bool isReadOnly,
                         const ControllerLink& controller)
    : LabelledParamUI(frame, label),
      editor_(controller, isReadOnly, this)
{
    editor_.setGeometry(controlPlace());
}

void TextParamUI::setValue(const Str& text, bool enabled, bool readOnly)
{
    editor_.setState(text, readOnly);
    setEnabled(enabled);
}

RichTextParamUI::RichTextParamUI(const ParamsFrame& frame, const Str& label, int lines,
                                 const ControllerLink& controller)
    : LabelledParamUI(frame, label, std::max(lines, 2)),
      editor_(controller, this)
{
    constexpr int Top = 25;
    const int count = height() / LineHeight, bottom = ControlHeight * count + 53 * count / 10;
    editor_.setGeometry(0, Top, width(), bottom - Top);
}

void RichTextParamUI::setValue(const Str& text, bool enabled)
{
    editor_.setText(text);
    setEnabled(enabled);
}

ComboParamUI::ComboParamUI(const ParamsFrame& frame, const Str& label, const std::vector<Str>& items,
                           const ControllerLink& controller)
    : LabelledParamUI(withWideControl(frame), label),
      box_(controller, this)
{
    box_.setGeometry(controlPlace().adjusted(1, 0, -1, 0));
    addItems(items);
}

void ComboParamUI::setItems(const std::vector<Str>& names)
{
    box_.clear();
    box_.addItems(names);
    box_.setSelection(-1);
}

void ComboParamUI::setSelection(int index, bool enabled)
{
    box_.setSelection(index);
    setEnabled(enabled);
}

SpinParamUI::SpinParamUI(const ParamsFrame& frame, const Str& label, int id) : LabelledParamUI(frame, label)
{
    box_.setObjectName(QString::number(id));
    box_.setGeometry(controlPlace().adjusted(2, 0, -1, 0));
    setRange(1, 999, true);
}

void SpinParamUI::setRange(int min, int max, bool enabled)
{
    box_.setRange(std::min(min, max), max);
    setEnabled(enabled);
}

ColorParamUI::ColorParamUI(const ParamsFrame& frame, const Str& label, const ControllerLink& controller)
    : LabelledParamUI(frame, label),
      well_(controller, this)
{
    well_.setGeometry(controlPlace());
}

void ColorParamUI::setColor(const Vect3& rgb, bool enabled)
{
    well_.setColor(Color24::fromFloats(rgb));
    setEnabled(enabled);
}

ButtonParamUI::ButtonParamUI(const ParamsFrame& frame, const Str& label, const Str& caption,
                             const ControllerLink& controller)
    : LabelledParamUI(frame, label)
{
    button_.setGeometry(controlPlace().adjusted(10, 1, -10, -1));
    button_.setText(QString::fromStdString(caption));
    connect(&button_, &QPushButton::clicked, this,
            [controller] { controller.tell(&IWidgetController::pushed); });
}

} // namespace qorin
