// A form for the parameters of something, in a window. It lays out its rows in columns, and hears what the
// user does in them.
//
//     class BoardPanel final : public QWidget, ParamsUI {
//     public:
//         BoardPanel()
//         {
//             depth_ = addTextParam("Depth", Depth);
//             depth_->setValue(formatLength(board.depth), true);
//             resize(panelSize());
//         }
//
//     private:
//         QWidget& parentWindow() override { return *this; }
//         void textCommitted(int id, const Str& text) override { ... }
//         void enterPressed() override { close(); }
//     };
//
// The window comes first among the base classes, and so outlives the form.
#pragma once

#include "ui/param_rows.h"

#include <QPalette>

#include <memory>
#include <vector>

namespace qorin {

class ParamsUI : public IWidgetController {
public:
    explicit ParamsUI(const ParamsMetrics& metrics = {});
    ~ParamsUI() override;
    ParamsUI(const ParamsUI&) = delete;
    ParamsUI& operator=(const ParamsUI&) = delete;

    // The window's own at first. For the rows that are added afterwards.
    void setColors(const QColor& background, const QColor& text);
    QColor backgroundColor() const { return colors_.color(QPalette::Window); }
    QColor textColor() const { return colors_.color(QPalette::WindowText); }

    // Each adds a row below the last. The id comes back with what the user does there.
    std::shared_ptr<StaticTextUI> addStaticText(bool bold);
    std::shared_ptr<TextParamUI> addTextParam(const Str& label, int id, bool readOnly = false);
    std::shared_ptr<RichTextParamUI> addRichTextParam(const Str& label, int lines, int id);
    std::shared_ptr<BoolParamUI> addBoolParam(const Str& label, int id);
    std::shared_ptr<ComboParamUI> addComboParam(const Str& label, const std::vector<Str>& items, int id);
    std::shared_ptr<SpinParamUI> addSpinParam(const Str& label, int id);
    std::shared_ptr<ImageParamUI> addImageParam(int lines, PictureSize size);
    std::shared_ptr<ColorParamUI> addColorParam(const Str& label, int id);
    std::shared_ptr<ButtonParamUI> addButtonParam(const Str& label, const Str& caption, int id);
    std::shared_ptr<FilenameParamUI> addFilenameParam(int id);

    void nextRow() { moveDown(ParamUI::LineHeight); }
    void addGap() { moveDown(13); }
    void newColumn();
    int columnLeft() const;

    // What the window must have room for.
    QSize panelSize() const;

    void resetAll(bool enabled);

protected:
    // Where the rows go.
    virtual QWidget& parentWindow() = 0;

    // In a line of text; and there the arrow keys change a number, by 1, by 10 with Shift, or by 0.1 with
    // Control.
    virtual void enterPressed() = 0;
    virtual void stepValue(int /*id*/, float /*step*/) {}

private:
    bool onKeyDown(int id, const QKeyEvent& key) final;

    template <class Row, class... Arguments>
    std::shared_ptr<Row> add(const Arguments&... arguments);
    ControllerLink link(int id) const { return {self_, id}; }
    int columnWidth() const;
    void moveDown(int height);

    const ParamsMetrics metrics_;
    QPalette colors_;
    int column_ = 0;
    int nextTop_, lowestBottom_;
    std::vector<std::shared_ptr<ParamUI>> rows_;
    const std::shared_ptr<IWidgetController*> self_; // for the rows
};

} // namespace qorin
