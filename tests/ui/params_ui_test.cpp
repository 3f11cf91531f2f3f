#include "core/numbers.h"
#include "platform/color_dialog.h"
#include "platform/popup_menu.h"
#include "scene/qor_material.h"
#include "tests/platform/events.h"
#include "tests/tools/tool_test.h"
#include "tools/drag_and_drop.h"
#include "ui/params_ui.h"

#include <QApplication>
#include <QMenu>
#include <QMouseEvent>
#include <QPointer>
#include <gmock/gmock.h>

#include <stdexcept>

namespace qorin {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Panel final : public QWidget, public ParamsUI {
public:
    explicit Panel(std::vector<Str>& notes, const ParamsMetrics& metrics = {})
        : ParamsUI(metrics),
          notes_(notes)
    {
        resize(500, 300);
        show();
        activateWindow();
        EXPECT_TRUE(waitFor([this] { return isActiveWindow(); }));
    }

    std::function<void()> whenTold;

private:
    QWidget& parentWindow() override { return *this; }
    void enterPressed() override { note("enter"); }
    void stepValue(int id, float step) override { note("step", id, floatToText(step)); }
    void textCommitted(int id, const Str& text) override { note("text", id, text); }
    void checkChanged(int id, bool checked) override { note("check", id, checked ? "on" : "off"); }
    void pushed(int id) override { note("push", id); }
    void selectionChanged(int id, int index) override { note("select", id, std::to_string(index)); }
    void colorChosen(int id, Color24 color) override
    {
        note("colour", id, std::to_string(color.toColorRef()));
    }
    bool canDrop(int id, const DragAndDropAble&) override { return id == 1; }
    bool drop(int id, const DragAndDropAble&) override
    {
        note("drop", id);
        return true;
    }

    void note(const Str& what)
    {
        notes_.push_back(what);
        if (whenTold)
            whenTold();
    }
    void note(const Str& what, int id, const Str& value = {})
    {
        note(what + ' ' + std::to_string(id) + (value.empty() ? "" : ' ' + value));
    }

    std::vector<Str>& notes_;
};

void press(QWidget& control, int key, Qt::KeyboardModifiers modifiers = Qt::NoModifier,
           const QString& text = {})
{
    QKeyEvent event(QEvent::KeyPress, key, modifiers, text);
    QApplication::sendEvent(&control, &event);
}

void type(QWidget& control, const QString& text)
{
    for (const QChar letter : text)
        press(control, 0, Qt::NoModifier, letter);
}

void click(QWidget& control)
{
    const QPoint point(8, control.height() / 2), onScreen = control.mapToGlobal(point);
    const QPointer<QWidget> clicked(&control); // may be gone before the button comes up
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        QMouseEvent event(type, point, onScreen, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
        if (clicked)
            QApplication::sendEvent(clicked, &event);
    }
}

void openMenu(QWidget& control)
{
    QContextMenuEvent event(QContextMenuEvent::Keyboard, {}, {});
    QApplication::sendEvent(&control, &event);
}

void moveFocus(QWidget& from, QWidget& to)
{
    from.setFocus();
    to.setFocus();
}

class ParamsUITest : public DesktopTest {
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(DesktopTest::SetUp());
        panel = std::make_unique<Panel>(notes);
    }

    template <class Control>
    Control& find(int place = 0) const
    {
        for (QWidget* const child : panel->findChildren<QWidget*>())
            if (auto* const control = dynamic_cast<Control*>(child); control && place-- == 0)
                return *control;
        throw std::logic_error("there is no such control");
    }

    // What the panel has heard since the last call.
    std::vector<Str> heard() { return std::exchange(notes, {}); }

    std::vector<Str> notes;
    std::unique_ptr<Panel> panel;
};

Str placeOf(const QWidget& control)
{
    const QRect place(control.mapTo(control.window(), QPoint()), control.size());
    return std::to_string(place.left()) + ',' + std::to_string(place.top()) + ' ' +
           std::to_string(place.width()) + 'x' + std::to_string(place.height());
}

TEST_F(ParamsUITest, RowsStandInColumns)
{
    panel = std::make_unique<Panel>(notes, ParamsMetrics{.comboWidening = 20});
    panel->addTextParam("Depth", 1);
    panel->addGap();
    panel->addRichTextParam("Notes", 4, 2);
    panel->addComboParam("Side", {"Left", "Right"}, 3);
    panel->newColumn();
    panel->addImageParam(-1, {10, 100});
    panel->addBoolParam("Visible", 4);
    EXPECT_EQ(placeOf(find<QLabel>(0)), "7,9 100x21");
    EXPECT_EQ(placeOf(find<TextEditor>()), "110,6 90x21");
    EXPECT_EQ(placeOf(find<QLabel>(1)), "7,49 100x21");
    EXPECT_EQ(placeOf(find<RichTextEditor>()), "7,71 193x80");
    EXPECT_EQ(placeOf(find<QLabel>(2)), "7,157 80x21");
    EXPECT_EQ(placeOf(find<ComboBox>()), "91,154 108x21");
    EXPECT_EQ(placeOf(find<QCheckBox>()), "213,114 192x21");
    EXPECT_EQ(panel->panelSize(), QSize(411, 184));
}

TEST_F(ParamsUITest, TextsAreTakenWhenTheUserLeavesThem)
{
    const auto depth = panel->addTextParam("Depth", 1);
    panel->addTextParam("Id", 2, true)->setValue("B7", true);
    panel->addFilenameParam(3);
    panel->addRichTextParam("Notes", 2, 4);
    depth->setValue("12", true);

    QWidget &field = find<TextEditor>(0), &readOnly = find<TextEditor>(1), &file = find<TextEditor>(2),
            &text = find<RichTextEditor>();
    field.setFocus();
    type(field, "3");
    depth->setValue("12", true); // as a panel does that shows everything anew
    QMenu menu;
    menu.popup({});
    menu.close();
    EXPECT_THAT(heard(), IsEmpty());
    press(field, Qt::Key_Tab);
    EXPECT_THAT(heard(), ElementsAre("text 1 312"));
    file.setFocus(); // from the one that is read-only
    type(file, QString::fromUtf8("caf\u00e9.png"));
    text.setFocus();
    type(text, QString::fromUtf8("A\u00a0: 5"));
    press(text, Qt::Key_Return);
    readOnly.setFocus();
    EXPECT_THAT(heard(), ElementsAre("text 3 caf\u00e9.png", "text 4 A\u00a0: 5\n"));

    // What is left in a row that the panel empties is nobody's text.
    field.setFocus();
    panel->resetAll(false);
    EXPECT_THAT(heard(), IsEmpty());
}

TEST_F(ParamsUITest, KeysStepAValue)
{
    panel->addTextParam("Depth", 1);
    const struct {
        int key;
        Qt::KeyboardModifiers modifiers;
        const char* heard;
    } cases[] = {
        {Qt::Key_Up, Qt::NoModifier, "step 1 1"},
        {Qt::Key_Down, Qt::ShiftModifier, "step 1 -10"},
        {Qt::Key_Down, Qt::ControlModifier, "step 1 -0.1"},
        {Qt::Key_Up, Qt::ShiftModifier | Qt::ControlModifier, "step 1 10"},
        {Qt::Key_Enter, Qt::KeypadModifier, "enter"},
    };
    for (const auto& c : cases) {
        press(find<TextEditor>(), c.key, c.modifiers);
        EXPECT_THAT(heard(), ElementsAre(c.heard));
    }
    press(find<TextEditor>(), Qt::Key_PageUp);
    EXPECT_THAT(heard(), IsEmpty());
}

TEST_F(ParamsUITest, ListsAreTakenWhenTheUserLeavesThem)
{
    const auto side = panel->addComboParam("Side", {"Left", "Right", "Both"}, 5);
    ComboBox& box = find<ComboBox>();
    EXPECT_EQ(box.currentIndex(), -1);
    side->setSelection(1, true);
    box.setFocus();
    box.showPopup();
    box.hidePopup();
    press(box, Qt::Key_Down);
    side->setSelection(1, true);
    EXPECT_THAT(heard(), IsEmpty());
    press(box, Qt::Key_Space);
    EXPECT_THAT(heard(), ElementsAre("select 5 2"));
    side->setItems({"Top", "Bottom"});
    EXPECT_EQ(box.currentIndex(), -1);
    side->reset(true);
    EXPECT_EQ(box.currentText(), "Top");
}

TEST_F(ParamsUITest, ClicksAreHeardFromEnabledRowsAlone)
{
    std::vector<std::uint32_t> offered;
    const auto dialogs = replaceColorDialogs([&](Color24 now) {
        offered.push_back(now.toColorRef());
        return std::optional(Color24::rgb(255, 0, 0));
    });
    const auto visible = panel->addBoolParam("Visible", 6);
    const auto paint = panel->addColorParam("Colour", 7);
    const auto update = panel->addButtonParam("Prices", "Update", 8);
    visible->setValue(true, true);
    const auto clickAll = [&] {
        click(find<QCheckBox>());
        click(find<ColorWind>());
        click(find<QPushButton>());
        return heard();
    };
    EXPECT_THAT(clickAll(), ElementsAre("check 6 off", "push 8"));
    paint->setColor({0, 0, 1}, true);
    EXPECT_THAT(clickAll(), ElementsAre("check 6 on", "colour 7 255", "push 8"));
    panel->resetAll(false);
    EXPECT_THAT(clickAll(), IsEmpty());
    EXPECT_THAT(offered, ElementsAre(0xff0000));
    replaceColorDialogs(dialogs);
}

TEST_F(ParamsUITest, NumbersStayInTheirRange)
{
    const auto count = panel->addSpinParam("Count", 9);
    EXPECT_EQ(count->position(), 1);
    panel->findChild<QSpinBox*>("9")->setValue(2000);
    EXPECT_EQ(count->position(), 999);
    count->setRange(5, 3, true);
    EXPECT_EQ(count->position(), 3);
}

TEST_F(ParamsUITest, ALineOfNotesCanBeRead)
{
    panel->addRichTextParam("Notes", 1, 1)->setValue("Fragile", true);
    const RichTextEditor& editor = find<RichTextEditor>();
    EXPECT_GE(editor.viewport()->height(), editor.document()->size().height());
}

TEST_F(ParamsUITest, NotesHaveAMenu)
{
    panel->addRichTextParam("Notes", 3, 1)->setValue("Fragile", true);
    RichTextEditor& editor = find<RichTextEditor>();
    Str seen;
    int choice = 0;
    const auto menus = replacePopupMenus([&](const Menu& menu) {
        seen.clear();
        for (const MenuItem& item : menu) {
            seen += item.text + ';';
            if (item.text == "SelectAll")
                choice = item.id;
        }
        return choice;
    });
    openMenu(editor);
    EXPECT_EQ(seen, "Cut;Copy;Paste;;SelectAll;");
    EXPECT_EQ(editor.textCursor().selectedText(), "Fragile");
    editor.setReadOnly(true);
    openMenu(editor);
    EXPECT_EQ(seen, "Copy;;SelectAll;");
    replacePopupMenus(menus);
}

TEST_F(ParamsUITest, APanelMayEndWhenItIsTold)
{
    const auto end = [&] { panel.reset(); };
    const auto endInDialog = [&] {
        panel.reset();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // as the loop of a dialog does
    };
    const auto dialogs = replaceColorDialogs([&](Color24 now) {
        endInDialog();
        return std::optional(now);
    });
    const auto menus = replacePopupMenus([&](const Menu& menu) {
        endInDialog();
        return menu.front().id;
    });
    const struct {
        std::function<void()> whenTold, lastAct;
    } cases[] = {
        {endInDialog, [&] { click(find<QPushButton>()); }},
        {endInDialog, [&] { click(find<QCheckBox>()); }},
        {endInDialog, [&] { press(find<TextEditor>(), Qt::Key_Return); }},
        {end, [&] { click(find<ColorWind>()); }},
        {end, [&] { openMenu(find<RichTextEditor>()); }},
        {end, [&] { moveFocus(find<TextEditor>(), find<ComboBox>()); }},
        {end, [&] { moveFocus(find<ComboBox>(), find<RichTextEditor>()); }},
        {end, [&] { moveFocus(find<RichTextEditor>(), find<TextEditor>()); }},
    };
    for (const auto& c : cases) {
        panel = std::make_unique<Panel>(notes);
        panel->addTextParam("Depth", 1);
        panel->addComboParam("Side", {"Left"}, 2);
        panel->addBoolParam("Visible", 3);
        panel->addButtonParam("Prices", "Update", 4);
        panel->addColorParam("Colour", 5)->setColor({}, true);
        panel->addRichTextParam("Notes", 2, 6);
        panel->whenTold = c.whenTold;
        c.lastAct();
        EXPECT_FALSE(panel);
    }
    replaceColorDialogs(dialogs);
    replacePopupMenus(menus);
}

TEST_F(ParamsUITest, ARowOutlivesItsPanel)
{
    QWidget window;
    struct Form final : ParamsUI {
        explicit Form(QWidget& place) : window(place) {}
        QWidget& parentWindow() override { return window; }
        void enterPressed() override { FAIL(); }
        QWidget& window;
    };
    auto form = std::make_unique<Form>(window);
    const auto held = form->addTextParam("Depth", 1);
    form->addTextParam("Width", 2);
    form.reset();
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(window.findChildren<QLineEdit*>().size(), 1);
    press(*window.findChild<QLineEdit*>(), Qt::Key_Return);

    const auto orphan = panel->addTextParam("Height", 3);
    panel.reset();
    orphan->setValue("5", true);
    EXPECT_EQ(orphan->findChild<QLineEdit*>()->text(), "5");
}

TEST_F(ParamsUITest, WhatAPanelThrowsGoesNoFurther)
{
    panel->addTextParam("Depth", 1);
    panel->whenTold = [] { throw std::runtime_error("no such depth"); };
    press(find<TextEditor>(), Qt::Key_Return);
    EXPECT_THAT(heard(), ElementsAre("enter"));
}

TEST_F(ParamsUITest, ThingsCanBeDroppedOnATextField)
{
    ToolUser user;
    panel->addTextParam("Material", 1);
    panel->addTextParam("Name", 2);
    const auto dropOn = [&](const QWidget& control) {
        const QPoint point = control.mapToGlobal(control.rect().center());
        dragAndDrop().startDrag(user.player.view, MaterialDAD(&user.universe.materials.add("Oak")));
        return dragAndDrop().endDrag({point.x(), point.y()});
    };
    EXPECT_TRUE(dropOn(find<TextEditor>(0)));
    EXPECT_FALSE(dropOn(find<TextEditor>(1)));
    EXPECT_THAT(heard(), ElementsAre("drop 1"));
}

} // namespace
} // namespace qorin
