#include "platform/message_box.h"

#include "platform/cursor.h"
#include "platform/host_window.h"
#include "platform/plain_text.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>
#include <QStyle>
#include <QTimer>

#include <utility>

namespace qorin {

namespace {

MessageBoxAnswerer replacement;

QStyle::StandardPixmap iconOf(MessageBox::Kind kind)
{
    switch (kind) {
    case MessageBox::Info:
        return QStyle::SP_MessageBoxInformation;
    case MessageBox::Error:
        return QStyle::SP_MessageBoxCritical;
    default:
        return QStyle::SP_MessageBoxWarning;
    }
}

QDialogButtonBox::StandardButtons buttonsOf(MessageBox::Kind kind)
{
    switch (kind) {
    case MessageBox::YesNo:
        return QDialogButtonBox::Yes | QDialogButtonBox::No;
    case MessageBox::YesNoCancel:
        return QDialogButtonBox::Yes | QDialogButtonBox::No | QDialogButtonBox::Cancel;
    default:
        return QDialogButtonBox::Ok;
    }
}

// Qt's own message boxes do not scroll, and an error log or a statement's result would grow beyond the
// screen.
class BoxWindow final : public QDialog {
public:
    explicit BoxWindow(const MessageBox& message)
    {
        setWindowTitle(QString::fromStdString(message.title));
        auto* layout = new QGridLayout(this);
        layout->addWidget(newIcon(message.kind), 0, 0, Qt::AlignTop);
        layout->addWidget(newText(message.text), 0, 1);
        layout->addWidget(newButtons(message), 1, 0, 1, 2);
        if (message.closesAfter)
            QTimer::singleShot(message.closesAfter, this, &QDialog::reject);
    }

private:
    QLabel* newIcon(MessageBox::Kind kind) const
    {
        const int size = style()->pixelMetric(QStyle::PM_MessageBoxIconSize);
        auto* icon = new QLabel;
        icon->setPixmap(style()->standardIcon(iconOf(kind)).pixmap(size));
        icon->setMargin(8);
        return icon;
    }

    static QScrollArea* newText(const Str& text)
    {
        auto* label = new QLabel;
        label->setTextInteractionFlags(Qt::TextSelectableByMouse);
        label->setAlignment(Qt::AlignLeft | Qt::AlignTop);
        label->setMargin(8);
        showPlainText(*label, text);

        auto* area = new QScrollArea; // takes the text's size, up to a third of a screen or so
        area->setWidget(label);
        area->setWidgetResizable(true);
        area->setFrameShape(QFrame::NoFrame);
        // The area's size has no room for a bar unless there always is one. It would cover the ends of lines.
        if (label->sizeHint().height() > area->sizeHint().height())
            area->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
        return area;
    }

    QDialogButtonBox* newButtons(const MessageBox& message)
    {
        auto* buttons = new QDialogButtonBox(buttonsOf(message.kind));
        connect(buttons, &QDialogButtonBox::clicked, this,
                [this, buttons](QAbstractButton* button) { done(buttons->standardButton(button)); });
        buttons->buttons().constFirst()->setFocus();
        if (message.canStopScript)
            buttons->addButton(QDialogButtonBox::Abort)->setText("Stop the script");
        return buttons;
    }
};

Answer run(const MessageBox& message, void* hostWindow)
{
    BoxWindow window(message);
    const DialogCursor cursor;
    window.setModal(true);
    showAboveHost(window, reinterpret_cast<WId>(hostWindow));
    switch (window.exec()) {
    case QDialogButtonBox::Yes:
        return Answer::Yes;
    case QDialogButtonBox::No:
        return Answer::No;
    case QDialogButtonBox::Abort:
        return Answer::StopScript;
    default: // closed, or the program ends
        return message.kind == MessageBox::YesNoCancel ? Answer::Cancel : Answer::No;
    }
}

} // namespace

Answer showMessageBox(const MessageBox& message, void* hostWindow)
{
    const MessageBoxAnswerer answerer = replacement; // may replace itself
    return answerer ? answerer(message) : run(message, hostWindow);
}

void closeDialogs(void* hostWindow)
{
    if (hostWindow)
        closeDialogsAbove(reinterpret_cast<WId>(hostWindow));
}

MessageBoxAnswerer replaceMessageBoxes(MessageBoxAnswerer answerer)
{
    return std::exchange(replacement, std::move(answerer));
}

} // namespace qorin
