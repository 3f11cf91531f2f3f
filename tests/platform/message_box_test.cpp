#include "platform/message_box.h"
#include "tests/platform/events.h"
#include "tests/platform/user.h"

#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QWindow>

namespace qorin {
namespace {

class MessageBoxTest : public DesktopTest {};

void clickButton(const QWidget& box, const QString& text)
{
    for (QPushButton* button : box.findChildren<QPushButton*>())
        if (button->text().remove(u'&') == text)
            return button->click();
    ADD_FAILURE() << "there is no button " << text.toStdString();
}

TEST_F(MessageBoxTest, AnswersAsTheUserDoes)
{
    const struct {
        bool withCancel;
        const char* button; // null: closes the window
        Answer answer;
    } cases[] = {
        {false, "Yes", Answer::Yes},     {false, "No", Answer::No},
        {false, nullptr, Answer::No},    {true, "Cancel", Answer::Cancel},
        {true, nullptr, Answer::Cancel}, {false, "Stop the script", Answer::StopScript},
    };
    for (const auto& sample : cases) {
        const char* button = sample.button;
        const User user([&](QWidget& box) { button ? clickButton(box, button) : void(box.close()); });
        const MessageBox::Kind kind = sample.withCancel ? MessageBox::YesNoCancel : MessageBox::YesNo;
        EXPECT_EQ(showMessageBox({kind, "Qorin 3D", "Save?", true}, nullptr), sample.answer)
            << (button ? button : "closed");
    }
}

TEST_F(MessageBoxTest, ClosesByItselfWhereNobodyIs)
{
    EXPECT_EQ(showMessageBox({MessageBox::YesNoCancel, "Qorin 3D", "Save?", false, 1}, nullptr),
              Answer::Cancel);
}

TEST_F(MessageBoxTest, ShowsTextsAsTheyAre)
{
    QString title;
    QStringList texts;
    const User user([&](QWidget& box) {
        title = box.windowTitle();
        for (const QLabel* label : box.findChildren<QLabel*>())
            texts << label->text();
        EXPECT_EQ(box.findChildren<QLabel*>().last()->textFormat(), Qt::PlainText);
        clickButton(box, "OK");
    });
    showMessageBox({MessageBox::Info, "Zo\u00eb's shop", "<b>Shelves</b> & more\n"}, nullptr);
    EXPECT_EQ(title, QStringLiteral(u"Zo\u00eb's shop"));
    EXPECT_TRUE(texts.contains(QStringLiteral(u"<b>Shelves</b> & more\n")));
}

TEST_F(MessageBoxTest, StandsAboveTheWindowOfItsHost)
{
    QWidget first, second;
    auto* const place = new QWidget(&second); // a host may give a part of its window away
    for (QWidget* window : {&first, &second})
        window->show();
    const QWindow* above = nullptr;
    const User user([&](QWidget& box) {
        above = box.windowHandle()->transientParent();
        box.close();
    });
    showMessageBox({MessageBox::Info, "Qorin 3D", "Ready"}, reinterpret_cast<void*>(place->winId()));
    EXPECT_EQ(above, second.windowHandle());
}

TEST_F(MessageBoxTest, ClosesWithItsHostAlone)
{
    QWidget first, second;
    const auto handle = [](const QWidget& host) { return reinterpret_cast<void*>(host.winId()); };
    bool isOpen = false;
    const User user([&](QWidget& box) {
        closeDialogs(handle(first));
        isOpen = box.isVisible();
        closeDialogs(handle(second));
    });
    EXPECT_EQ(showMessageBox({MessageBox::YesNo, "Qorin 3D", "Save?"}, handle(second)), Answer::No);
    EXPECT_TRUE(isOpen);
}

TEST_F(MessageBoxTest, LeavesAShortResultInOneLine)
{
    const User user([&](QWidget& box) {
        const QLabel* const text = box.findChildren<QLabel*>().last();
        EXPECT_GE(text->width() - 2 * text->margin(), text->fontMetrics().horizontalAdvance(text->text()));
        clickButton(box, "OK");
    });
    showMessageBox({MessageBox::Info, "Qorin 3D", "0.348101,0.0599999,0.464156,0.1"}, nullptr);
}

TEST_F(MessageBoxTest, ShowsTheEndsOfTheLinesOfALongText)
{
    const User user([&](QWidget& box) {
        const auto* const area = box.findChild<QScrollArea*>();
        EXPECT_GT(area->verticalScrollBar()->maximum(), 0);
        EXPECT_EQ(area->horizontalScrollBar()->maximum(), 0);
        clickButton(box, "OK");
    });
    Str log;
    for (int line = 0; line < 300; ++line)
        log += "there is no such element\n";
    showMessageBox({MessageBox::Info, "Qorin 3D", log}, nullptr);
}

TEST_F(MessageBoxTest, FitsOnTheScreenWithAnyText)
{
    Str log;
    for (int line = 0; line < 300; ++line)
        log += "Color[999] RGB 1,2,3 : there is no such element, and nobody knows where it went\n";
    const User user([&](QWidget& box) {
        EXPECT_LT(box.frameGeometry().height(), box.screen()->availableGeometry().height());
        EXPECT_LT(box.frameGeometry().width(), box.screen()->availableGeometry().width());
        clickButton(box, "OK");
    });
    showMessageBox({MessageBox::Error, "Qorin 3D", log}, nullptr);
}

} // namespace
} // namespace qorin
