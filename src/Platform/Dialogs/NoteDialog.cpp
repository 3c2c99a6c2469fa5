#include "Platform/Dialogs/NoteDialog.h"

#include "Drawing/Screens.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Assertions.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ShellState.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Platform/Commands.h"
#include "Platform/DesktopTheme.h"
#include "Platform/Dialogs/DialogBuilder.h"
#include "Platform/EventLoop.h"
#include "Platform/Exchange/WebBrowser.h"
#include "Platform/MacEvent.h"
#include "Platform/Toolkit/ToolkitTypes.h"
#include "Platform/Toolkit/WindowOrder.h"
#include "Platform/WriterFirst.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <QAccessible>
#include <QApplication>
#include <QInputMethod>
#include <QLabel>
#include <QLayout>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QWindow>

namespace {

constexpr NRect FirstPlace{0, 0, 400 * FixCoordsPerPoint, 200 * FixCoordsPerPoint};

bool modalRunning = false;
NoteDialog* dialogAtWork = nullptr;

// The newest first.
std::vector<FERef<NoteDialog>>& dialogs()
{
    static Everlasting<std::vector<FERef<NoteDialog>>> only;
    return *only;
}

// Where the user works, also while he looks at another program.
QWidget* windowInUse()
{
    if (QWidget* const active = QApplication::activeWindow())
        return active;
    MacWindow* const front = GetFrontNonFloatingWindow();
    return front ? front->toolkitWidget() : nullptr;
}

QRect caretOnDesktop()
{
    QWindow const* const window = QGuiApplication::focusWindow();
    const QRect caret = QGuiApplication::inputMethod()->cursorRectangle().toRect();
    return window && caret.isValid() ? caret.translated(window->mapToGlobal(QPoint())) : QRect();
}

bool isOpen(const NoteDialog* dialog)
{
    return std::ranges::find(dialogs(), dialog, &FERef<NoteDialog>::get) != dialogs().end();
}

// Texts and lists use more room.
unsigned attributesOf(DialogID id)
{
    DialogRow const* const row = FindDialogRow(id);
    const bool isResizable =
        row && std::ranges::any_of(row->items, [](DialogItemRow const& item) {
            return item.kind == DialogItemKind::List || item.kind == DialogItemKind::TextArea ||
                   item.kind == DialogItemKind::Message || item.kind == DialogItemKind::Field ||
                   item.kind == DialogItemKind::View;
        });
    return isResizable ? CloseBox | Resizable : unsigned(CloseBox);
}

// While keys go to another window, no button looks as if Return pressed it.
void markDefaultButton(NoteDialog const& dialog, bool takesKeys)
{
    if (auto* const first = qobject_cast<QPushButton*>(dialog.item(1).controlWidget()))
        first->setDefault(takesKeys);
}

}

DialogRow const* FindDialogRow(DialogID id)
{
    const auto found = std::ranges::find(DialogRows, id, &DialogRow::id);
    return found == DialogRows.end() ? nullptr : &*found;
}

DialogItemRow const* FindDialogItemRow(DialogID id, int item)
{
    if (DialogRow const* const row = FindDialogRow(id))
        for (DialogItemRow const& each : row->items)
            if (each.item == item)
                return &each;
    return nullptr;
}

NoteDialog::NoteDialog(DialogID id)
    : MacDialog(WindowClass::MovableModal, attributesOf(id), FirstPlace), id_(id)
{
    DialogRow const* const row = FindDialogRow(id);
    if (!row)
        return;
    items_ = BuildDialog(*this, *row);
    // A Help button that would do nothing is not there.
    for (DialogItemRow const& each : row->items)
        if (each.kind == DialogItemKind::HelpButton)
            item(each.item).setVisible(HasDialogHelp(id));
    markDefaultButton(*this, true);
}

NoteDialog::~NoteDialog() = default;

NoteDialog* NoteDialog::create(FERef<NoteDialog> dialog, Request const& request)
{
    if (!FindDialogRow(dialog->id_)) {
        ReportStartupError(TextResource::cannotMakeDialog);
        return nullptr;
    }
    NoteDialog* const open =
        request.alwaysNew ? nullptr : FindDialogWindow(dialog->id_, request.owner, request.instanceKey);
    const FERef<NoteDialog> used = open ? FERef<NoteDialog>(open) : dialog;
    if (open) {
        open->copyFunction(*dialog);
    } else {
        used->attach(request);
        dialogs().insert(dialogs().begin(), used);
    }
    if (!used->initFunction(!used->isVisible(), !open)) {
        if (!open)
            std::erase(dialogs(), used);
        return nullptr;
    }
    AssignAltLetters(*used);
    if (!open)
        used->place();
    if (request.isShown && !NoDialogMode) {
        const bool takesKeyboard = request.takesKeyboard && !WriterFirst::isDue();
        QWidget* const typedInto = takesKeyboard ? nullptr : windowInUse();
        if (typedInto && typedInto != used->toolkitWidget()) {
            used->showBeside(*typedInto);
        } else {
            used->toolkitWidget()->setAttribute(Qt::WA_ShowWithoutActivating, false);
            used->setVisible(true);
            used->select();
        }
    }
    return isOpen(used.get()) ? used.get() : nullptr;
}

// In front of that window, which stays what keys are for, and not on top of its caret.
void NoteDialog::showBeside(QWidget& typedInto)
{
    QWidget& widget = *toolkitWidget();
    widget.setAttribute(Qt::WA_ShowWithoutActivating);
    widget.winId();
    const bool isActive = QGuiApplication::applicationState() == Qt::ApplicationActive;
    // The desktop asks whose a window is when it shows it.
    if (widget.windowHandle()->transientParent() != typedInto.windowHandle()) {
        setVisible(false);
        widget.windowHandle()->setTransientParent(typedInto.windowHandle());
    }
    constexpr int Distance = 20;
    const QRect around = typedInto.geometry().adjusted(Distance, Distance, -Distance, -Distance);
    const QRect caret = caretOnDesktop();
    QRect place = widget.geometry();
    if (!isVisible() && !isPlacedByUser())
        place.moveBottomRight(around.bottomRight());
    if (caret.isValid() && place.top() <= caret.bottom() + Distance &&
        place.bottom() >= caret.top() - Distance)
        place.moveTopRight(caret.center().y() < around.center().y()
                               ? around.bottomRight() - QPoint(0, place.height() - 1)
                               : around.topRight());
    moveTo(ToNPoint(place.topLeft()));
    KeepWindowOnScreen(this);
    markDefaultButton(*this, false);
    setVisible(true);
    bringForward();
    if (isActive)
        typedInto.activateWindow();
    WindowOrder::keepPalettesAbove(*this);
}

void NoteDialog::attach(Request const& request)
{
    owner_ = request.owner;
    instanceKey_ = request.instanceKey;
    geometry_ = request.geometry;
    if (request.owner)
        setParent(request.owner);
    updateTitle();
}

void NoteDialog::updateTitle()
{
    DialogRow const* const row = FindDialogRow(id_);
    NString title = ToNString(QString::fromUtf8(row ? row->title : ""));
    if (owner_)
        title.append(u": ").append(owner_->getTitle());
    setTitle(title);
}

void NoteDialog::fitToItems()
{
    const int usualWidth = GrowWithLetters(320), mostWidth = GrowWithLetters(640);
    QLayout* const layout = contentView()->widget()->layout();
    if (!layout)
        return;
    layout->activate();
    QSize size = layout->totalSizeHint(), least = layout->totalMinimumSize();
    size.setWidth(qBound(usualWidth, size.width(), qMax(mostWidth, least.width())));
    if (layout->hasHeightForWidth()) {
        size.setHeight(layout->totalHeightForWidth(size.width()));
        least = {size.width(), layout->totalMinimumHeightForWidth(size.width())};
    }
    if (hasAttribute(Resizable))
        setSizeLimits(ToNPoint(QPoint(least.width(), least.height())),
                      ToNPoint(QPoint(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX) / FixCoordsPerPoint));
    sizeTo(size.width() * FixCoordsPerPoint, size.height() * FixCoordsPerPoint);
}

// Beside others of its kind, else where it was left or in the middle.
void NoteDialog::place()
{
    constexpr FixCoord Step = 20 * FixCoordsPerPoint;
    fitToItems();
    const NRect content = ComputeWindowRects(globalContentBounds(), GetGlobalCellStyle(), geometry_);
    NPoint corner{content.left, content.top}, last{0, 0};
    for (FERef<NoteDialog> const& other : dialogs()) {
        if (other == this || other->id_ != id_ || !other->isVisible())
            continue;
        const NRect bounds = other->globalContentBounds();
        last = {std::max(last.x, bounds.left), std::max(last.y, bounds.top)};
    }
    if (last.x || last.y)
        corner = {last.x + Step, last.y + Step};
    sizeTo(content.width(), content.height());
    moveTo(corner);
    stayOnScreen();
}

// Those that nobody can resize hold only what must be seen.
void NoteDialog::stayOnScreen()
{
    if (hasAttribute(Resizable))
        FitWindowOnScreen(this);
    else
        KeepWindowOnScreen(this);
}

bool NoteDialog::isPlacedByUser() const
{
    constexpr int Automatic = OptionCode::AutomaticMargin;
    return geometry_.margins != CellStyleCommand::None &&
           GetCellStyleRect(GetGlobalCellStyle(), geometry_.margins) !=
               NRect{Automatic, Automatic, Automatic, Automatic};
}

void NoteDialog::recordPlace()
{
    if (geometry_.margins == CellStyleCommand::None && geometry_.size == CellStyleCommand::None)
        return;
    ApplyGlobalOptionChanges(
        SetWindowGeometryOptions(globalContentBounds(), GetGlobalCellStyle(), geometry_, {true, true}));
}

void NoteDialog::runModal()
{
    const FERef<NoteDialog> held(this);
    if (NoDialogMode) {
        act(CancelItem);
        if (isOpen(this))
            close();
        return;
    }
    const QScopedValueRollback<bool> running(modalRunning, true);
    const QScopedValueRollback<NoteDialog*> notBehindIt(dialogAtWork, nullptr);
    RunModalLoop(this);
}

bool NoteDialog::isModalRunning()
{
    return modalRunning;
}

void NoteDialog::close()
{
    const FERef<NoteDialog> held(this);
    setVisible(false);
    if (disposeOnClose())
        std::erase(dialogs(), held);
}

void NoteDialog::cancel()
{
    act(CancelItem);
}

MacControl& NoteDialog::item(int number) const
{
    const auto found = items_.find(number);
    if (found != items_.end())
        return *found->second;
    static Everlasting<MacControl> only;
    return *only;
}

void NoteDialog::setItemVisible(int number, bool visible)
{
    MacControl& control = item(number);
    control.setVisible(visible);
    if (QWidget* const label = control.window() ? LabelOfControl(control) : nullptr)
        label->setVisible(visible);
}

void NoteDialog::setItemLabel(int number, NString const& label)
{
    if (auto* const shown = qobject_cast<QLabel*>(LabelOfControl(item(number))))
        shown->setText(ToQString(label.view()));
    item(number).controlWidget()->setAccessibleName(ToQString(label.view()).remove(QLatin1Char(':')));
}

void NoteDialog::editItem(int number)
{
    MacControl& field = item(number);
    setFocus(&field);
    field.selectText(0, field.text().length());
}

std::optional<double> NoteDialog::numberIn(int number) const
{
    const std::string text = item(number).text().toUTF8();
    char* end = nullptr;
    const double value = std::strtod(text.c_str(), &end);
    const bool isNumber = end != text.c_str() && std::isfinite(value) &&
                          std::string_view(end).find_first_not_of(' ') == std::string_view::npos;
    return isNumber ? std::optional(value) : std::nullopt;
}

void NoteDialog::setItemView(int number, MacView& view)
{
    PutViewInPlace(item(number), view);
}

void NoteDialog::act(int item, bool isDoubleClick)
{
    const FERef<NoteDialog> held(this);
    message_ = {};
    {
        const QScopedValueRollback<NoteDialog*> atWork(dialogAtWork, this);
        if (itemsFunction(item, isDoubleClick) && isOpen(this))
            close();
        FlushErrorDialog(false);
    }
    if (isOpen(this) && isVisible())
        showMessage();
    else if (!message_.isEmpty())
        RecordError({.kind = MessageKind::Warning,
                     .text = message_.getCString(),
                     .actions = MessageAction::DialogBox});
}

bool NoteDialog::isDialogAtWork()
{
    return dialogAtWork && dialogAtWork->items_.contains(MessageLine);
}

bool NoteDialog::tellDialogAtWork(NString const& message)
{
    if (!isDialogAtWork())
        return false;
    NString& told = dialogAtWork->message_;
    if (!told.isEmpty())
        told.append(u"\n");
    told.append(message);
    return true;
}

// The line keeps its room once it has shown, or the buttons would jump.
void NoteDialog::showMessage()
{
    MacControl& line = item(MessageLine);
    if (line.text() == message_)
        return;
    line.setText(message_);
    if (message_.isEmpty())
        return;
    line.setVisible(true);
    QLayout* const layout = contentView()->widget()->layout();
    layout->activate();
    const QSize now = contentView()->widget()->size();
    const int height = layout->hasHeightForWidth() ? layout->totalHeightForWidth(now.width())
                                                   : layout->totalMinimumSize().height();
    if (height > now.height()) {
        sizeTo(now.width() * FixCoordsPerPoint, height * FixCoordsPerPoint);
        stayOnScreen();
    }
    QAccessibleEvent alert(line.controlWidget(), QAccessible::Alert);
    QAccessible::updateAccessibility(&alert);
}

bool NoteDialog::handleEvent(MacEvent& event)
{
    int command = 0;
    bool flag = false;
    switch (event.kind) {
    case EventKind::CommandProcess:
        event.getParameter(EventParameter::Command, command);
        event.getParameter(EventParameter::DoubleClick, flag);
        if (DialogItemRow const* const row = FindDialogItemRow(id_, command);
            row && row->kind == DialogItemKind::HelpButton)
            OpenDialogHelp(id_);
        else
            act(command, flag);
        return true;
    case EventKind::KeyDown:
    case EventKind::KeyRepeat:
        return handleKey(event);
    case EventKind::WindowActivated:
        markDefaultButton(*this, true);
        activateFunction();
        return true;
    case EventKind::WindowDeactivated:
        markDefaultButton(*this, false);
        deactivateFunction();
        return true;
    case EventKind::WindowBoundsChanged:
        if (event.getParameter(EventParameter::UserResize, flag) && flag && isOpen(this) && isVisible())
            recordPlace();
        return true;
    default:
        return MacDialog::handleEvent(event);
    }
}

// The key for help belongs to a menu item too.
bool NoteDialog::doCommand(MenuCommandRecord const& record)
{
    if (record.command != NMenuCommand::SelectionHelpDialog)
        return MacDialog::doCommand(record);
    openHelp();
    return true;
}

// What no control has taken.
bool NoteDialog::handleKey(MacEvent const& event)
{
    if (const int item = keyFunction(event)) {
        act(item);
        return true;
    }
    switch (event.keyCode) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return pressDefaultButton();
    case Qt::Key_Escape:
        act(CancelItem);
        return true;
    case Qt::Key_F1:
    case Qt::Key_Help:
        openHelp();
        return true;
    default:
        return false;
    }
}

bool NoteDialog::pressDefaultButton()
{
    MacControl& button = item(1);
    if (button.kind() != ControlKind::Button || !button.isVisible() || !button.isEnabled())
        return false;
    button.flash();
    act(1);
    return true;
}

void NoteDialog::openHelp()
{
    for (DialogItemRow const& row : FindDialogRow(id_)->items)
        if (row.kind == DialogItemKind::HelpButton)
            item(row.item).flash();
    OpenDialogHelp(id_);
}

std::vector<NoteDialog*> OpenDialogs()
{
    std::vector<NoteDialog*> open;
    for (FERef<NoteDialog> const& dialog : dialogs())
        open.push_back(dialog.get());
    return open;
}

NoteDialog* FindDialogWindow(DialogID id, MacWindow* owner, int instanceKey)
{
    for (FERef<NoteDialog> const& dialog : dialogs())
        if (dialog->dialogID() == id && dialog->owner() == owner && dialog->instanceKey() == instanceKey)
            return dialog.get();
    return nullptr;
}

void CloseDialogsOfOwner(MacWindow* owner, MacWindow* except)
{
    const std::vector<FERef<NoteDialog>> open = dialogs();
    for (FERef<NoteDialog> const& dialog : open)
        if (dialog.get() != except && (!owner || dialog->owner() == owner) && isOpen(dialog.get()))
            dialog->close();
}

void UpdateDialogTitles(MacWindow* owner)
{
    for (FERef<NoteDialog> const& dialog : dialogs())
        if (dialog->owner() == owner)
            dialog->updateTitle();
}

void UpdateVisibleDialogs(bool anythingChanged)
{
    const std::vector<FERef<NoteDialog>> open = dialogs();
    for (FERef<NoteDialog> const& dialog : open)
        if (dialog->isVisible())
            dialog->updateFunction(anythingChanged);
}

bool HasDialogHelp(DialogID id)
{
    DialogRow const* const row = FindDialogRow(id);
    constexpr NMenuCommand command = NMenuCommand::OpenHelpLink;
    return row && *row->helpTopic &&
           (IsWebAddress(row->helpTopic) || CanRunCommand({{.command = command}, {}}));
}

void OpenDialogHelp(DialogID id)
{
    if (!HasDialogHelp(id))
        return;
    char const* const topic = FindDialogRow(id)->helpTopic;
    if (IsWebAddress(topic))
        OpenInBrowser(topic);
    else
        DoMenuCommand(nullptr, {.command = NMenuCommand::OpenHelpLink, .argument = MakeStringExpr(topic)});
}
