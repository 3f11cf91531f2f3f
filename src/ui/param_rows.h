// The rows of a parameter panel. Those that the user changes tell the panel, see widget_controller.h; what
// the panel sets itself is not reported.
//
// A row is a widget in the panel's window, and belongs to all who hold it. It may outlive the panel, which
// then hears no more from it, and the window, without which nobody sees it.
#pragma once

#include "core/vect_math.h"
#include "pictures/picture24.h"
#include "ui/color_wind.h"
#include "ui/combo_box.h"
#include "ui/rich_text_editor.h"
#include "ui/text_editor.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>

namespace qorin {

// In pixels.
struct ParamsMetrics {
    int labelWidth = 100;
    int controlWidth = 90;
    int comboWidening = 0; // how much wider lists are, at the cost of their labels

    static constexpr int Gap = 3; // between the two
    int rowWidth() const { return labelWidth + Gap + controlWidth; }
};

struct ParamsFrame {
    QWidget& window;
    ParamsMetrics metrics;
};

class ParamUI : public QWidget {
public:
    static constexpr int LineHeight = 27; // with the gap below

    // Empties the row.
    virtual void reset(bool enabled) = 0;

protected:
    explicit ParamUI(const ParamsFrame& frame, int lines = 1);

    static constexpr int ControlHeight = 21;
    static constexpr int TextTop = 3; // where a text stands in line with those in the controls
};

// A text over the whole width.
class StaticTextUI final : public ParamUI {
public:
    explicit StaticTextUI(const ParamsFrame& frame);
    void setText(const Str& text, bool enabled);
    void reset(bool enabled) override { setText({}, enabled); }

private:
    QLabel text_{this};
};

// A picture for the panel to draw.
class ImageParamUI final : public ParamUI {
public:
    // As many lines as the picture needs when the number is negative.
    ImageParamUI(const ParamsFrame& frame, int lines, PictureSize size);
    Picture24& picture() { return picture_; }
    void setShowPicture(bool show); // also whenever the picture has changed
    void reset(bool enabled) override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    Picture24 picture_;
    bool isShown_ = false;
};

class BoolParamUI final : public ParamUI {
public:
    BoolParamUI(const ParamsFrame& frame, const Str& label, const ControllerLink& controller);
    void setLabel(const Str& text) { box_.setText(QString::fromStdString(text)); }
    void setValue(bool checked, bool enabled);
    void reset(bool enabled) override { setValue(false, enabled); }

private:
    QCheckBox box_{this};
};

// A text over the whole width.
class FilenameParamUI final : public ParamUI {
public:
    FilenameParamUI(const ParamsFrame& frame, const ControllerLink& controller);
    void setValue(const Str& text, bool enabled);
    void reset(bool enabled) override { setValue({}, enabled); }

private:
    TextEditor editor_;
};

// A row with a label, which is grey until the panel has set something.
class LabelledParamUI : public ParamUI {
public:
    void setLabel(const Str& text);
    void setEnabled(bool enabled);

protected:
    LabelledParamUI(const ParamsFrame& frame, const Str& label, int lines = 1);
    QRect controlPlace() const;

private:
    QLabel label_{this};
};

class TextParamUI final : public LabelledParamUI {
public:
    TextParamUI(const ParamsFrame& frame, const Str& label, bool isReadOnly,
                const ControllerLink& controller);
    void setValue(const Str& text, bool enabled, bool readOnly = false);
    void reset(bool enabled) override { setValue({}, enabled); }

private:
    TextEditor editor_;
};

// Its label stands above the text. Both need two lines at least.
class RichTextParamUI final : public LabelledParamUI {
public:
    RichTextParamUI(const ParamsFrame& frame, const Str& label, int lines, const ControllerLink& controller);
    void setValue(const Str& text, bool enabled);
    void reset(bool enabled) override { setValue({}, enabled); }

private:
    RichTextEditor editor_;
};

class ComboParamUI final : public LabelledParamUI {
public:
    ComboParamUI(const ParamsFrame& frame, const Str& label, const std::vector<Str>& items,
                 const ControllerLink& controller);
    void addItems(const std::vector<Str>& names) { box_.addItems(names); }
    void setItems(const std::vector<Str>& names); // selects none
    void setSelection(int index, bool enabled);
    void reset(bool enabled) override { setSelection(0, enabled); }

private:
    ComboBox box_;
};

// A whole number, from 1 to 999 at first. The panel asks for it, or finds the QSpinBox in its window, by the
// id as its name, and connects to that.
class SpinParamUI final : public LabelledParamUI {
public:
    SpinParamUI(const ParamsFrame& frame, const Str& label, int id);
    int position() const { return box_.value(); }
    void setPosition(int value) { box_.setValue(value); }
    void setRange(int min, int max, bool enabled); // both become max when min is above it
    void reset(bool enabled) override { setRange(0, 0, enabled); }

private:
    QSpinBox box_{this};
};

class ColorParamUI final : public LabelledParamUI {
public:
    ColorParamUI(const ParamsFrame& frame, const Str& label, const ControllerLink& controller);
    void setColor(const Vect3& rgb, bool enabled);
    void reset(bool enabled) override { setColor({}, enabled); }

private:
    ColorWind well_;
};

class ButtonParamUI final : public LabelledParamUI {
public:
    ButtonParamUI(const ParamsFrame& frame, const Str& label, const Str& caption,
                  const ControllerLink& controller);
    void reset(bool enabled) override { setEnabled(enabled); }

private:
    QPushButton button_{this};
};

} // namespace qorin
