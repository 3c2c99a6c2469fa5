#include "Platform/Dialogs/ChooserDialog.h"

#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/Text/WritingDirection.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Types.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/UnattendedCall.h"
#include "Platform/Toolkit/HiddenSigns.h"
#include "Platform/Toolkit/ReachGuard.h"
#include "Platform/Toolkit/SystemDialog.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

#include <QAbstractItemView>
#include <QColorDialog>
#include <QDir>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFileInfo>
#include <QFileSystemModel>
#include <QFontDialog>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QSettings>
#include <QSortFilterProxyModel>
#include <QStyledItemDelegate>
#include <QTimer>
#include <QUrl>
#include <QWindow>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <functional>
#include <memory>
#include <set>
#include <utility>

namespace {

std::function<bool()> isAwaited; // empty for the user's own dialogs

bool runWhileAwaited(QDialog& dialog, DesktopWindow* parent)
{
    constexpr std::chrono::milliseconds interval(300);
    QTimer look;
    if (isAwaited) {
        QObject::connect(&look, &QTimer::timeout, &dialog, [&dialog, isStillAwaited = isAwaited] {
            if (!isStillAwaited())
                dialog.reject();
        });
        look.start(interval);
    }
    return RunSystemDialog(dialog, parent);
}

// Shows the folders, and the files that the program accepts.
class AcceptedFiles final : public QSortFilterProxyModel
{
public:
    AcceptedFiles(QObject* parent, std::function<bool(std::string const&, bool)> accepts)
        : QSortFilterProxyModel(parent), accepts_(std::move(accepts))
    {}

protected:
    bool filterAcceptsRow(int row, QModelIndex const& parent) const override
    {
        auto* const files = static_cast<QFileSystemModel*>(sourceModel());
        const QModelIndex index = files->index(row, 0, parent);
        return accepts_(files->filePath(index).toStdString(), files->isDir(index));
    }

private:
    const std::function<bool(std::string const&, bool)> accepts_;
};

// Characters that turn the direction of writing would show another ending than a file has.
class NamesAsWritten final : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QString displayText(QVariant const& value, QLocale const& locale) const override
    {
        QString shown;
        for (const QChar character : QStyledItemDelegate::displayText(value, locale))
            shown += isHidden(character.unicode()) ? SignOfHidden(character) : QString(character);
        return shown;
    }

private:
    static bool isHidden(char16_t character)
    {
        return character == 0x061C || character == 0x200E || character == 0x200F || TurnsWriting(character);
    }
};

// To tell more of a file, the toolkit would open it on the main thread, and look into the home folder for
// what it knows of such files: either may be silent.
class KindsByName final : public QFileIconProvider
{
public:
    using QFileIconProvider::icon;
    QIcon icon(QFileInfo const& info) const override { return info.isDir() ? folder_ : file_; }
    QString type(QFileInfo const& info) const override
    {
        return info.isDir() ? QFileIconProvider::type(info) : info.suffix();
    }

private:
    const QIcon folder_ = icon(Folder), file_ = icon(File);
};

QString filterOf(ChooserDialog::Format const& format)
{
    QStringList patterns;
    for (std::string const& pattern : format.patterns)
        patterns.push_back(QString::fromStdString(pattern));
    // Brackets would be taken for the patterns.
    QString label = ToQString(format.label);
    label.replace(QLatin1Char('('), QLatin1Char('[')).replace(QLatin1Char(')'), QLatin1Char(']'));
    return label + QLatin1String(" (") + patterns.join(QLatin1Char(' ')) + QLatin1Char(')');
}

void setPurpose(QFileDialog& dialog, ChooserDialog::Purpose purpose)
{
    constexpr QFileDialog::FileMode modes[] = {QFileDialog::ExistingFile, QFileDialog::ExistingFiles,
                                               QFileDialog::AnyFile, QFileDialog::Directory};
    dialog.setFileMode(modes[purpose]);
    dialog.setAcceptMode(purpose == ChooserDialog::Save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setOption(QFileDialog::ShowDirsOnly, purpose == ChooserDialog::ChooseFolder);
}

// The name that is being typed follows the format.
void changeSuffix(QFileDialog& dialog, QString const& old, QString const& suffix)
{
    auto* const field = dialog.findChild<QLineEdit*>(QLatin1String("fileNameEdit"));
    QString name = field ? field->text() : QString();
    if (name.isEmpty() || old == suffix)
        return;
    const auto ending = [](QString const& text) { return QLatin1Char('.') + text; };
    if (!old.isEmpty() && name.endsWith(ending(old), Qt::CaseInsensitive))
        name.chop(ending(old).size());
    if (!suffix.isEmpty() && !name.endsWith(ending(suffix), Qt::CaseInsensitive))
        name += ending(suffix);
    field->setText(name);
}

// A folder, all above it and what is in them: the dialog has listed them on the way there.
void lookAround(std::filesystem::path folder)
{
    for (;; folder = folder.parent_path()) {
        std::error_code none;
        for (auto const& entry : std::filesystem::directory_iterator(folder, none))
            (void)std::filesystem::status(entry.path(), none);
        if (!folder.has_relative_path())
            return;
    }
}

// The toolkit looks at the folders of earlier dialogs before it shows another one.
void forgetFoldersOutOfReach()
{
    QSettings settings(QSettings::UserScope, QLatin1String("QtProject"));
    settings.beginGroup(QLatin1String("FileDialog"));
    const auto isOutOfReach = [](QString const& url) {
        return url.isEmpty() || !IsInReach(QUrl(url).toLocalFile().toStdString());
    };
    for (char const* const key : {"lastVisited", "history", "shortcuts"}) {
        QStringList folders = settings.value(QLatin1String(key)).toStringList();
        if (folders.removeIf(isOutOfReach))
            settings.setValue(QLatin1String(key), folders);
    }
}

// The toolkit takes all behind any dot for an ending, as in "Dr. Smith notes".
class FileDialog final : public QFileDialog
{
public:
    FileDialog(ChooserDialog const& request, std::string const& folder)
        : QFileDialog(nullptr, {}, QString::fromStdString(folder)), request_(request)
    {
        static Everlasting<KindsByName> kinds; // A dialog may stay behind, see end().
        setIconProvider(&*kinds);
        connect(this, &QFileDialog::directoryEntered, this,
                [this](QString const& entered) { entered_.insert(entered.toStdString()); });
    }

    // The toolkit's thread looks at all that is listed, and the dialog's end waits for it. It also writes
    // into the home folder how the dialog was left.
    bool canEnd() const
    {
        std::set<std::string> folders = entered_;
        folders.insert(directory().absolutePath().toStdString());
        if (QLineEdit const* const field = nameField())
            folders.insert(SplitPath(directory().absoluteFilePath(field->text()).toStdString()).directory);
        return EndsSoon([folders, home = HomeOfDialogs::folder().toStdString()] {
            std::ranges::for_each(folders, lookAround);
            AwaitWriting(home);
        });
    }

    QStringList chosenFiles() const { return asWritten_.isEmpty() ? selectedFiles() : asWritten_; }

protected:
    void accept() override
    {
        QLineEdit* const field = nameField();
        if (!guard_.answers(field ? field->text() : QString()))
            return;
        if (request_.purpose == ChooserDialog::Save && field && needsEnding(field->text()))
            field->setText(withEnding(field->text()));
        if (field && namesWholePath(field->text()))
            findChild<QAbstractItemView*>(QLatin1String("listView"))->clearSelection();
        // The toolkit would take a name with quotation marks for a list of files.
        if (request_.purpose == ChooserDialog::Save && field && field->text().contains(QLatin1Char('"')))
            acceptAsWritten(QFileInfo(directory(), field->text()));
        else
            QFileDialog::accept();
    }

private:
    void acceptAsWritten(QFileInfo const& file)
    {
        if (file.isDir())
            return setDirectory(file.absoluteFilePath());
        const QString question = QFileDialog::tr("%1 already exists.\nDo you want to replace it?");
        if (file.exists() &&
            QMessageBox::warning(this, windowTitle(), question.arg(file.fileName()),
                                 QMessageBox::Yes | QMessageBox::No, QMessageBox::No) != QMessageBox::Yes)
            return;
        asWritten_ = {file.absoluteFilePath()};
        QDialog::accept();
    }
    // While one is typed the toolkit also selects the folders on the way, and would go there.
    static bool namesWholePath(QString const& name)
    {
        return name.startsWith(QLatin1Char('/')) || name.startsWith(QLatin1Char('~'));
    }
    QLineEdit* nameField() const { return findChild<QLineEdit*>(QLatin1String("fileNameEdit")); }
    // "index.nb" becomes "index.nbl".
    QString withEnding(QString name) const
    {
        const qsizetype dot = name.lastIndexOf(QLatin1Char('.'));
        const QString typed = dot < 0 ? QString() : name.sliced(dot + 1);
        if (typed.size() > 1 && defaultSuffix().startsWith(typed, Qt::CaseInsensitive))
            name.truncate(dot);
        return name + QLatin1Char('.') + defaultSuffix();
    }
    bool needsEnding(QString const& name) const
    {
        const auto endsAs = [&](ChooserDialog::Format const& format) {
            return !format.suffix.empty() &&
                   name.endsWith(QString::fromStdString('.' + format.suffix), Qt::CaseInsensitive);
        };
        return !name.isEmpty() && !defaultSuffix().isEmpty() && !QFileInfo(directory(), name).isDir() &&
               std::ranges::none_of(request_.formats, endsAs);
    }

    ChooserDialog const& request_;
    ReachGuard& guard_ = *new ReachGuard(*this, nameField(), [this] { return directory(); });
    std::set<std::string> entered_;
    QStringList asWritten_;
};

// Where the last dialog was left. The toolkit would look at its own copy, silent by then or not.
std::string lastFolder;

void end(std::unique_ptr<FileDialog> dialog)
{
    lastFolder = dialog->directory().absolutePath().toStdString();
    const QStringList history = dialog->history();
    const bool canEnd = dialog->canEnd();
    dialog->setDirectory(QString());
    dialog->setHistory(history);
    if (canEnd)
        return;
    dialog->setProxyModel(nullptr);
    (void)dialog.release();
}

void setFormats(QFileDialog& dialog, ChooserDialog& request)
{
    QStringList filters;
    for (ChooserDialog::Format const& format : request.formats)
        filters.push_back(filterOf(format));
    if (filters.isEmpty())
        return;
    dialog.setNameFilters(filters);
    const auto choose = [&dialog, &request, filters](QString const& filter) {
        request.format = int(qMax(filters.indexOf(filter), 0));
        const QString suffix = QString::fromStdString(request.formats[std::size_t(request.format)].suffix);
        if (request.purpose == ChooserDialog::Save)
            changeSuffix(dialog, dialog.defaultSuffix(), suffix);
        dialog.setDefaultSuffix(suffix);
    };
    QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog, choose);
    dialog.selectNameFilter(filters.value(request.format));
    choose(filters.value(request.format));
}

void showOptions(QFileDialog& dialog, ChooserDialog const& request)
{
    DesktopWindow* const window = request.showOptions(request.format);
    if (window && window->toolkitWidget()->windowHandle())
        window->toolkitWidget()->windowHandle()->setTransientParent(dialog.windowHandle());
}

// A row below what the toolkit's dialog has.
void addOptions(QFileDialog& dialog, ChooserDialog& request)
{
    auto* const grid = qobject_cast<QGridLayout*>(dialog.layout());
    if (!grid || !request.describe || !request.showOptions)
        return;
    auto* const description = new QLabel(&dialog);
    description->setWordWrap(true);
    description->setTextFormat(Qt::PlainText);
    auto* const button = new QPushButton(ToQString(request.optionsTitle), &dialog);
    const auto update = [=, &request] {
        description->setText(ToQString(request.describe(request.format)));
        button->setEnabled(!description->text().isEmpty());
    };
    QObject::connect(&dialog, &QFileDialog::filterSelected, description, update);
    QObject::connect(button, &QPushButton::clicked, &dialog, [&] { showOptions(dialog, request); });
    update();
    const int row = grid->rowCount();
    grid->addWidget(description, row, 0, 1, 2);
    grid->addWidget(button, row, 2);
}

}

// The desktop's own dialogs take neither a filter of the program nor options.
bool ChooserDialog::run()
{
    if (IsNobodyThere())
        return false;
    const HomeOfDialogs home;
    std::string place = folder.empty() ? lastFolder : folder;
    if (!place.empty() && !IsInReach(place))
        place = HomeOfDialogs::folder().toStdString();
    forgetFoldersOutOfReach();
    auto owner = [&] {
        const HomeOfNewDialog homeOfNew;
        return std::make_unique<FileDialog>(*this, place);
    }();
    FileDialog& dialog = *owner;
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    if (!title.isEmpty())
        dialog.setWindowTitle(ToQString(title));
    setPurpose(dialog, purpose);
    if (accepts)
        dialog.setProxyModel(new AcceptedFiles(&dialog, accepts));
    if (!place.empty())
        dialog.setDirectory(QString::fromStdString(place));
    for (char const* const list : {"listView", "treeView"})
        if (auto* const view = dialog.findChild<QAbstractItemView*>(QLatin1String(list)))
            view->setItemDelegate(new NamesAsWritten(view));
    setFormats(dialog, *this);
    if (!name.empty())
        dialog.selectFile(QString::fromStdString(name));
    addOptions(dialog, *this);
    paths.clear();
    if (runWhileAwaited(dialog, parent))
        for (QString const& path : dialog.chosenFiles())
            paths.push_back(path.toStdString());
    end(std::move(owner));
    return !paths.empty();
}

AwaitedScope::AwaitedScope(std::function<bool()> isWaiting) : question(isAwaited, std::move(isWaiting))
{}

bool PickColorWithDialog(RGBColor& color, DesktopWindow* parent)
{
    if (IsNobodyThere())
        return false;
    const HomeOfDialogs home;
    QColorDialog dialog(QColor::fromRgba64(color.red, color.green, color.blue));
    dialog.setOption(QColorDialog::DontUseNativeDialog);
    dialog.setWindowTitle(ToQString(String(GetTextResourceString(TextResource::chooseColorPrompt))));
    if (!runWhileAwaited(dialog, parent))
        return false;
    const QRgba64 chosen = dialog.selectedColor().rgba64();
    color = {chosen.red(), chosen.green(), chosen.blue()};
    return true;
}

bool PickFontWithDialog(FontChoice& font, DesktopWindow* parent)
{
    if (IsNobodyThere())
        return false;
    QFont shown(QString::fromStdString(font.family));
    shown.setPointSizeF(font.size);
    shown.setBold(font.isBold);
    shown.setItalic(font.isItalic);
    QFontDialog dialog(shown);
    dialog.setOption(QFontDialog::DontUseNativeDialog);
    if (!runWhileAwaited(dialog, parent))
        return false;
    const QFont chosen = dialog.selectedFont();
    font = {chosen.family().toStdString(), chosen.pointSizeF(), chosen.bold(), chosen.italic()};
    return true;
}
