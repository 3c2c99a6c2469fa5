#include "Platform/Dialogs/MacNavDialog.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/ShellState.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Types.h"
#include "Platform/MacWindow.h"
#include "Platform/Toolkit/SystemDialog.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QColorDialog>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QFileSystemModel>
#include <QFontDialog>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPushButton>
#include <QSettings>
#include <QSortFilterProxyModel>
#include <QToolTip>
#include <QUrl>
#include <QValidator>
#include <QWindow>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <functional>
#include <memory>
#include <set>

namespace {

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

QString filterOf(MacNavDialog::Format const& format)
{
    QStringList patterns;
    for (std::string const& pattern : format.patterns)
        patterns.push_back(QString::fromStdString(pattern));
    // Brackets would be taken for the patterns.
    QString label = ToQString(format.label);
    label.replace(QLatin1Char('('), QLatin1Char('[')).replace(QLatin1Char(')'), QLatin1Char(']'));
    return label + QLatin1String(" (") + patterns.join(QLatin1Char(' ')) + QLatin1Char(')');
}

void setPurpose(QFileDialog& dialog, MacNavDialog::Purpose purpose)
{
    constexpr QFileDialog::FileMode modes[] = {QFileDialog::ExistingFile, QFileDialog::ExistingFiles,
                                               QFileDialog::AnyFile, QFileDialog::Directory};
    dialog.setFileMode(modes[purpose]);
    dialog.setAcceptMode(purpose == MacNavDialog::Save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setOption(QFileDialog::ShowDirsOnly, purpose == MacNavDialog::ChooseFolder);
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
        return !IsInReach(QUrl(url).toLocalFile().toStdString());
    };
    for (char const* const key : {"lastVisited", "history", "shortcuts"}) {
        QStringList folders = settings.value(QLatin1String(key)).toStringList();
        if (folders.removeIf(isOutOfReach))
            settings.setValue(QLatin1String(key), folders);
    }
}

// What the user types. The toolkit looks at each name on the main thread.
class NameInReach final : public QValidator
{
public:
    NameInReach(QObject* parent, std::function<bool(QString const&)> isInReach)
        : QValidator(parent), isInReach_(std::move(isInReach))
    {}

    State validate(QString& name, int&) const override { return isInReach_(name) ? Acceptable : Invalid; }

private:
    std::function<bool(QString const&)> isInReach_;
};

// The folder or file that a press on a list means.
QString pathUnder(QWidget const& pressed, QEvent const& event)
{
    auto const* const list = qobject_cast<QAbstractItemView const*>(pressed.parentWidget());
    auto const* const press = dynamic_cast<QMouseEvent const*>(&event);
    if (!list || !press)
        return {};
    const QVariant place = list->indexAt(press->position().toPoint()).data(QFileSystemModel::FilePathRole);
    return place.typeId() == QMetaType::QUrl ? place.toUrl().toLocalFile() : place.toString();
}

// The toolkit takes all behind any dot for an ending, as in "Dr. Smith notes".
class FileDialog final : public QFileDialog
{
public:
    FileDialog(MacNavDialog const& request, std::string const& folder)
        : QFileDialog(nullptr, {}, QString::fromStdString(folder)), request_(request)
    {
        connect(this, &QFileDialog::directoryEntered, this,
                [this](QString const& entered) { entered_.insert(entered.toStdString()); });
        if (auto* const field = findChild<QLineEdit*>(QLatin1String("fileNameEdit")))
            field->setValidator(
                new NameInReach(field, [this](QString const& name) { return answers(name); }));
        qApp->installEventFilter(this);
    }

    // The toolkit's thread looks at all that is listed, and the dialog's end waits for it.
    bool canEnd() const
    {
        std::set<std::string> folders = entered_;
        folders.insert(directory().absolutePath().toStdString());
        if (auto const* const field = findChild<QLineEdit*>(QLatin1String("fileNameEdit")))
            folders.insert(SplitPath(directory().absoluteFilePath(field->text()).toStdString()).directory);
        return EndsSoon([folders] { std::ranges::for_each(folders, lookAround); });
    }

protected:
    // While its folder is silent, all that can be done is to leave.
    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        const bool isPress = event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress ||
                             event->type() == QEvent::MouseButtonDblClick;
        auto* const widget = isPress ? qobject_cast<QWidget*>(receiver) : nullptr;
        if (!widget || !isWithin(widget) || isToLeave(*widget, *event))
            return QFileDialog::eventFilter(receiver, event);
        return !answers({}) || !answers(pathUnder(*widget, *event)) ||
               QFileDialog::eventFilter(receiver, event);
    }
    void accept() override
    {
        auto* const field = findChild<QLineEdit*>(QLatin1String("fileNameEdit"));
        if (!answers(field ? field->text() : QString()))
            return;
        if (request_.purpose == MacNavDialog::Save && field && needsEnding(field->text()))
            field->setText(field->text() + QLatin1Char('.') + defaultSuffix());
        QFileDialog::accept();
    }

private:
    bool isWithin(QWidget const* widget) const
    {
        while (widget && widget != this)
            widget = widget->parentWidget();
        return widget;
    }
    bool isToLeave(QWidget const& pressed, QEvent const& event) const
    {
        auto const* const key = dynamic_cast<QKeyEvent const*>(&event);
        auto const* const buttons = findChild<QDialogButtonBox*>();
        return (key && key->key() == Qt::Key_Escape) ||
               (buttons && buttons->button(QDialogButtonBox::Cancel) == &pressed);
    }
    // Otherwise the user is told.
    bool answers(QString const& name)
    {
        const bool isAtHome = name.startsWith(QLatin1Char('~'));
        const std::string path =
            (isAtHome ? QDir::homePath() : directory().absoluteFilePath(name)).toStdString();
        if (IsInReach(path))
            return true;
        const std::string format = GetTextResourceString(TextResource::cannotOpenFile);
        const MessageArgument arguments[] = {path, std::strerror(ETIMEDOUT)};
        QToolTip::showText(mapToGlobal(rect().center()),
                           QString::fromStdString(FormatMessageText(format, arguments)), this);
        return false;
    }
    bool needsEnding(QString const& name) const
    {
        const auto endsAs = [&](MacNavDialog::Format const& format) {
            return !format.suffix.empty() &&
                   name.endsWith(QString::fromStdString('.' + format.suffix), Qt::CaseInsensitive);
        };
        return !name.isEmpty() && !defaultSuffix().isEmpty() && !QFileInfo(directory(), name).isDir() &&
               std::ranges::none_of(request_.formats, endsAs);
    }

    MacNavDialog const& request_;
    std::set<std::string> entered_;
};

void setFormats(QFileDialog& dialog, MacNavDialog& request)
{
    QStringList filters;
    for (MacNavDialog::Format const& format : request.formats)
        filters.push_back(filterOf(format));
    if (filters.isEmpty())
        return;
    dialog.setNameFilters(filters);
    const auto choose = [&dialog, &request, filters](QString const& filter) {
        request.format = int(qMax(filters.indexOf(filter), 0));
        const QString suffix = QString::fromStdString(request.formats[std::size_t(request.format)].suffix);
        if (request.purpose == MacNavDialog::Save)
            changeSuffix(dialog, dialog.defaultSuffix(), suffix);
        dialog.setDefaultSuffix(suffix);
    };
    QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog, choose);
    dialog.selectNameFilter(filters.value(request.format));
    choose(filters.value(request.format));
}

void showOptions(QFileDialog& dialog, MacNavDialog const& request)
{
    MacWindow* const window = request.showOptions(request.format);
    if (window && window->toolkitWidget()->windowHandle())
        window->toolkitWidget()->windowHandle()->setTransientParent(dialog.windowHandle());
}

// A row below what the toolkit's dialog has.
void addOptions(QFileDialog& dialog, MacNavDialog& request)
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
bool MacNavDialog::run()
{
    if (NoDialogMode || !MayUseHome())
        return false;
    const std::string place = folder.empty() || IsInReach(folder) ? folder : QDir::homePath().toStdString();
    forgetFoldersOutOfReach();
    auto owner = std::make_unique<FileDialog>(*this, place); // which would begin where the last one was
    FileDialog& dialog = *owner;
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    if (!title.isEmpty())
        dialog.setWindowTitle(ToQString(title));
    setPurpose(dialog, purpose);
    if (accepts)
        dialog.setProxyModel(new AcceptedFiles(&dialog, accepts));
    if (!place.empty())
        dialog.setDirectory(QString::fromStdString(place));
    setFormats(dialog, *this);
    if (!name.empty())
        dialog.selectFile(QString::fromStdString(name));
    addOptions(dialog, *this);
    paths.clear();
    if (RunSystemDialog(dialog, parent))
        for (QString const& path : dialog.selectedFiles())
            paths.push_back(path.toStdString());
    if (!dialog.canEnd()) {
        dialog.setProxyModel(nullptr);
        (void)owner.release();
    }
    return !paths.empty();
}

bool PickColorWithDialog(RGBColor& color, MacWindow* parent)
{
    if (NoDialogMode || !MayUseHome())
        return false;
    QColorDialog dialog(QColor::fromRgba64(color.red, color.green, color.blue));
    dialog.setOption(QColorDialog::DontUseNativeDialog);
    dialog.setWindowTitle(ToQString(NString(GetTextResourceString(TextResource::chooseColorPrompt))));
    if (!RunSystemDialog(dialog, parent))
        return false;
    const QRgba64 chosen = dialog.selectedColor().rgba64();
    color = {chosen.red(), chosen.green(), chosen.blue()};
    return true;
}

bool PickFontWithDialog(FontChoice& font, MacWindow* parent)
{
    if (NoDialogMode)
        return false;
    QFont shown(QString::fromStdString(font.family));
    shown.setPointSizeF(font.size);
    shown.setBold(font.isBold);
    shown.setItalic(font.isItalic);
    QFontDialog dialog(shown);
    dialog.setOption(QFontDialog::DontUseNativeDialog);
    if (!RunSystemDialog(dialog, parent))
        return false;
    const QFont chosen = dialog.selectedFont();
    font = {chosen.family().toStdString(), chosen.pointSizeF(), chosen.bold(), chosen.italic()};
    return true;
}
