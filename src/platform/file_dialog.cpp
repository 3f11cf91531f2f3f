#include "platform/file_dialog.h"

#include "core/file_names.h"
#include "platform/cursor.h"
#include "platform/host_window.h"

#include <QFileDialog>
#include <QFileInfo>
#include <QLineEdit>

#include <utility>

namespace qorin {

namespace {

FileDialogAnswerer replacement;
QString lastFolder; // from which the user took a file, or to which he gave one

// In front of what stands in a folder and was typed with its whole path, Qt may name the folder.
QString chosenPath(const QFileDialog& window)
{
    const QStringList paths = window.selectedFiles();
    return paths.isEmpty() ? QString() : paths.last();
}

// Qt takes the "2026" of "Sales 1.2026" for an extension, and such a file would open nowhere.
class FileWindow : public QFileDialog {
public:
    explicit FileWindow(const FileDialog& dialog)
        : QFileDialog(nullptr, QString::fromStdString(dialog.title)),
          dialog_(dialog)
    {
    }

private:
    void accept() override
    {
        auto* const name = findChild<QLineEdit*>(QStringLiteral("fileNameEdit"));
        const QString path = chosenPath(*this);
        if (acceptMode() == AcceptSave && name && !name->text().isEmpty() && !QFileInfo(path).isDir() &&
            !hasKnownExtension(path.toStdString()))
            name->setText(name->text() + u'.' + defaultSuffix());
        QFileDialog::accept();
    }

    bool hasKnownExtension(const Str& path) const
    {
        for (const FileDialog::Kind& kind : dialog_.kinds)
            for (std::string_view rest = kind.extensions; !rest.empty();)
                if (hasExtension(path, cutAt(rest, ' ')))
                    return true;
        return dialog_.kinds.empty();
    }

    const FileDialog& dialog_;
};

Str run(const FileDialog& dialog, void* hostWindow)
{
    FileWindow window(dialog);
    window.setOption(QFileDialog::DontUseNativeDialog); // the desktop's own may load a toolkit into the host
    if (dialog.purpose == FileDialog::NewFile || dialog.purpose == FileDialog::NewFiles)
        window.setAcceptMode(QFileDialog::AcceptSave);
    else
        window.setFileMode(dialog.purpose == FileDialog::Folder ? QFileDialog::Directory
                                                                : QFileDialog::ExistingFile);
    window.setOption(QFileDialog::ShowDirsOnly, dialog.purpose == FileDialog::Folder);
    window.setOption(QFileDialog::DontConfirmOverwrite, dialog.purpose == FileDialog::NewFiles);
    const QFileInfo start(dialog.start.empty() ? lastFolder : QString::fromStdString(dialog.start));
    if (start.isDir())
        window.setDirectory(start.filePath());
    else if (start.isFile())
        window.selectFile(start.filePath());
    QStringList filters;
    for (const FileDialog::Kind& kind : dialog.kinds)
        filters += QString::fromStdString(kind.name) + QStringLiteral(" (*.") +
                   QString::fromStdString(kind.extensions).replace(u' ', QStringLiteral(" *.")) + u')';
    const auto useExtension = [&](const QString& filter) {
        if (const qsizetype place = filters.indexOf(filter); place >= 0)
            window.setDefaultSuffix(QString::fromStdString(
                Str(before(dialog.kinds[static_cast<std::size_t>(place)].extensions, ' '))));
    };
    QObject::connect(&window, &QFileDialog::filterSelected, useExtension);
    if (!filters.isEmpty()) // or all files, as Qt calls them
        window.setNameFilters(filters);
    useExtension(window.selectedNameFilter());

    const DialogCursor cursor;
    window.setModal(true);
    showAboveHost(window, reinterpret_cast<WId>(hostWindow));
    if (window.exec() != QDialog::Accepted)
        return {};
    const QString path = chosenPath(window);
    lastFolder = QFileInfo(path).path();
    return path.toStdString();
}

} // namespace

Str askForFile(const FileDialog& dialog, void* hostWindow)
{
    const FileDialogAnswerer answerer = replacement; // may replace itself
    return answerer ? answerer(dialog) : run(dialog, hostWindow);
}

FileDialogAnswerer replaceFileDialogs(FileDialogAnswerer answerer)
{
    return std::exchange(replacement, std::move(answerer));
}

} // namespace qorin
