#include "Platform/Dialogs/ItemDialog.h"

#include "Drawing/Screens.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Assertions.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopTheme.h"
#include "Platform/Dialogs/DialogBuilder.h"
#include "Platform/Dialogs/UnattendedCall.h"
#include "Platform/EventLoop.h"
#include "Platform/Exchange/WebBrowser.h"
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

constexpr Rect FirstPlace{0, 0, 400 * FixCoordsPerPoint, 200 * FixCoordsPerPoint};

bool modalRunning = false;
ItemDialog* dialogAtWork = nullptr; // one that shows what is reported

// The newest first.
std::vector<CountedRef<ItemDialog>>& dialogs()
{
    static Everlasting<std::vector<CountedRef<ItemDialog>>> only;
    return *only;
}

// Where the user works, also while he looks at another program.
QWidget* windowInUse()
{
    if (QWidget* const active = QApplication::activeWindow())
        return active;
    DesktopWindow* const front = GetFrontNonFloatingWindow();
    return front ? front->toolkitWidget() : nullptr;
}

QRect caretOnDesktop()
{
    QWindow const* const window = QGuiApplication::focusWindow();
    const QRect caret = QGuiApplication::inputMethod()->cursorRectangle().toRect();
    return window && caret.isValid() ? caret.translated(window->mapToGlobal(QPoint())) : QRect();
}

bool isOpen(const ItemDialog* dialog)
{
    return std::ranges::find(dialogs(), dialog, &CountedRef<ItemDialog>::get) != dialogs().end();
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
void markDefaultButton(ItemDialog const& dialog, bool takesKeys)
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

ItemDialog::ItemDialog(DialogID id)
    : DesktopDialog(WindowClass::MovableModal, attributesOf(id), FirstPlace), id_(id)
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

ItemDialog::~ItemDialog() = default;

ItemDialog* ItemDialog::create(CountedRef<ItemDialog> dialog, Request const& request)
{
    if (!FindDialogRow(dialog->id_)) {
        ReportSeriousError(TextResource::cannotMakeDialog);
        return nullptr;
    }
    ItemDialog* const open =
        request.alwaysNew ? nullptr : FindDialogWindow(dialog->id_, request.owner, request.instanceKey);
    const CountedRef<ItemDialog> used = open ? CountedRef<ItemDialog>(open) : dialog;
    if (open) {
        open->takeOverFromNew(*dialog);
        open->message_ = {}; // it was about something else
        open->showMessage();
    } else {
        used->attach(request);
        dialogs().insert(dialogs().begin(), used);
    }
    if (!used->fillItems(!open)) {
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
void ItemDialog::showBeside(QWidget& typedInto)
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
    moveTo(ToPoint(place.topLeft()));
    KeepWindowOnScreen(this);
    markDefaultButton(*this, false);
    setVisible(true);
    bringForward();
    if (isActive)
        typedInto.activateWindow();
    WindowOrder::keepPalettesAbove(*this);
}

void ItemDialog::attach(Request const& request)
{
    owner_ = request.owner;
    instanceKey_ = request.instanceKey;
    geometry_ = request.geometry;
    if (request.owner)
        setParent(request.owner);
    updateTitle();
}

void ItemDialog::updateTitle()
{
    DialogRow const* const row = FindDialogRow(id_);
    String title = ToString(QString::fromUtf8(row ? row->title : ""));
    if (owner_)
        title.append(u": ").append(owner_->getTitle());
    setTitle(title);
}

void ItemDialog::fitToItems()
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
        setSizeLimits(ToPoint(QPoint(least.width(), least.height())),
                      ToPoint(QPoint(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX) / FixCoordsPerPoint));
    sizeTo(size.width() * FixCoordsPerPoint, size.height() * FixCoordsPerPoint);
}

// Beside others of its kind, else where it was left or in the middle.
void ItemDialog::place()
{
    constexpr FixCoord Step = 20 * FixCoordsPerPoint;
    fitToItems();
    const Rect content = ComputeWindowRect(globalContentBounds(), GetGlobalCellStyle(), geometry_);
    Point corner{content.left, content.top}, last{0, 0};
    for (CountedRef<ItemDialog> const& other : dialogs()) {
        if (other == this || other->id_ != id_ || !other->isVisible())
            continue;
        const Rect bounds = other->globalContentBounds();
        last = {std::max(last.x, bounds.left), std::max(last.y, bounds.top)};
    }
    if (last.x || last.y)
        corner = {last.x + Step, last.y + Step};
    sizeTo(content.width(), content.height());
    moveTo(corner);
    stayOnScreen();
}

// Those that nobody can resize hold only what must be seen.
void ItemDialog::stayOnScreen()
{
    if (hasAttribute(Resizable))
        FitWindowOnScreen(this);
    else
        KeepWindowOnScreen(this);
}

bool ItemDialog::isPlacedByUser() const
{
    constexpr int Automatic = OptionCode::AutomaticMargin;
    return geometry_.margins != StyleOption::None &&
           GetCellStyleRect(GetGlobalCellStyle(), geometry_.margins) !=
               Rect{Automatic, Automatic, Automatic, Automatic};
}

void ItemDialog::recordPlace()
{
    if (geometry_.margins == StyleOption::None && geometry_.size == StyleOption::None)
        return;
    ApplyGlobalOptionChanges(
        SetWindowGeometryOptions(globalContentBounds(), GetGlobalCellStyle(), geometry_, {true, true}));
}

void ItemDialog::runModal()
{
    const CountedRef<ItemDialog> held(this);
    if (IsNobodyThere()) {
        act(CancelItem);
        if (isOpen(this))
            close();
        return;
    }
    const QScopedValueRollback<bool> running(modalRunning, true);
    const QScopedValueRollback<ItemDialog*> notBehindIt(dialogAtWork, nullptr);
    const ReportsApart notForIt(false);
    RunModalLoop(this);
}

bool ItemDialog::isModalRunning()
{
    return modalRunning;
}

void ItemDialog::close()
{
    const CountedRef<ItemDialog> held(this);
    setVisible(false);
    if (disposeOnClose())
        std::erase(dialogs(), held);
}

void ItemDialog::cancel()
{
    act(CancelItem);
}

DesktopControl& ItemDialog::item(int number) const
{
    const auto found = items_.find(number);
    if (found != items_.end())
        return *found->second;
    static Everlasting<DesktopControl> only;
    return *only;
}

void ItemDialog::setItemVisible(int number, bool visible)
{
    DesktopControl& control = item(number);
    control.setVisible(visible);
    if (QWidget* const label = control.window() ? LabelOfControl(control) : nullptr)
        label->setVisible(visible);
}

void ItemDialog::setItemLabel(int number, String const& label)
{
    if (auto* const shown = qobject_cast<QLabel*>(LabelOfControl(item(number))))
        shown->setText(ToQString(label.view()));
    item(number).controlWidget()->setAccessibleName(ToQString(label.view()).remove(QLatin1Char(':')));
}

void ItemDialog::editItem(int number)
{
    DesktopControl& field = item(number);
    setFocus(&field);
    field.selectText(0, field.text().length());
}

std::optional<double> ItemDialog::numberIn(int number) const
{
    const std::string text = item(number).text().toUTF8();
    char* end = nullptr;
    const double value = std::strtod(text.c_str(), &end);
    const bool isNumber = end != text.c_str() && std::isfinite(value) &&
                          std::string_view(end).find_first_not_of(' ') == std::string_view::npos;
    return isNumber ? std::optional(value) : std::nullopt;
}

void ItemDialog::setItemView(int number, DesktopView& view)
{
    PutViewInPlace(item(number), view);
}

void ItemDialog::act(int item, bool isDoubleClick)
{
    const CountedRef<ItemDialog> held(this);
    message_ = {};
    {
        const bool showsMessages = items_.contains(MessageLine);
        const QScopedValueRollback<ItemDialog*> atWork(dialogAtWork, showsMessages ? this : nullptr);
        const ReportsApart forIt(showsMessages);
        if (itemUsed(item, isDoubleClick) && isOpen(this))
            close();
        FlushErrorDialog(false);
    }
    if (isOpen(this) && isVisible())
        showMessage();
    else if (!message_.isEmpty())
        RecordError({.kind = MessageKind::Warning,
                     .text = message_.toLinkText(),
                     .actions = MessageAction::DialogBox});
}

bool ItemDialog::isDialogAtWork()
{
    return dialogAtWork;
}

bool ItemDialog::tellDialogAtWork(String const& message)
{
    if (!isDialogAtWork())
        return false;
    String& told = dialogAtWork->message_;
    if (!told.isEmpty())
        told.append(u"\n");
    told.append(message);
    return true;
}

// The line keeps its room once it has shown, or the buttons would jump.
void ItemDialog::showMessage()
{
    DesktopControl& line = item(MessageLine);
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

bool ItemDialog::handleEvent(DesktopEvent& event)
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
        dialogActivated();
        return true;
    case EventKind::WindowDeactivated:
        markDefaultButton(*this, false);
        dialogDeactivated();
        return true;
    case EventKind::WindowBoundsChanged:
        if (event.getParameter(EventParameter::UserResize, flag) && flag && isOpen(this) && isVisible())
            recordPlace();
        return true;
    default:
        return DesktopDialog::handleEvent(event);
    }
}

// The key for help belongs to a menu item too.
bool ItemDialog::doCommand(CommandRecord const& record)
{
    if (record.command != CommandOrOption::SelectionHelpDialog)
        return DesktopDialog::doCommand(record);
    openHelp();
    return true;
}

// What no control has taken.
bool ItemDialog::handleKey(DesktopEvent const& event)
{
    if (const int item = itemForKey(event)) {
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

bool ItemDialog::pressDefaultButton()
{
    DesktopControl& button = item(1);
    if (button.kind() != ControlKind::Button || !button.isVisible() || !button.isEnabled())
        return false;
    button.flash();
    act(1);
    return true;
}

void ItemDialog::openHelp()
{
    for (DialogItemRow const& row : FindDialogRow(id_)->items)
        if (row.kind == DialogItemKind::HelpButton)
            item(row.item).flash();
    OpenDialogHelp(id_);
}

std::vector<ItemDialog*> OpenDialogs()
{
    std::vector<ItemDialog*> open;
    for (CountedRef<ItemDialog> const& dialog : dialogs())
        open.push_back(dialog.get());
    return open;
}

ItemDialog* FindDialogWindow(DialogID id, DesktopWindow* owner, int instanceKey)
{
    for (CountedRef<ItemDialog> const& dialog : dialogs())
        if (dialog->dialogID() == id && dialog->owner() == owner && dialog->instanceKey() == instanceKey)
            return dialog.get();
    return nullptr;
}

void CloseDialogsOfOwner(DesktopWindow* owner, DesktopWindow* except)
{
    const std::vector<CountedRef<ItemDialog>> open = dialogs();
    for (CountedRef<ItemDialog> const& dialog : open)
        if (dialog.get() != except && (!owner || dialog->owner() == owner) && isOpen(dialog.get()))
            dialog->close();
}

void UpdateDialogTitles(DesktopWindow* owner)
{
    for (CountedRef<ItemDialog> const& dialog : dialogs())
        if (dialog->owner() == owner)
            dialog->updateTitle();
}

void UpdateVisibleDialogs(bool anythingChanged)
{
    const std::vector<CountedRef<ItemDialog>> open = dialogs();
    for (CountedRef<ItemDialog> const& dialog : open)
        if (dialog->isVisible())
            dialog->updateItems(anythingChanged);
}

bool HasDialogHelp(DialogID id)
{
    DialogRow const* const row = FindDialogRow(id);
    constexpr CommandOrOption command = CommandOrOption::OpenHelpLink;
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
        RunCommand(nullptr, {.command = CommandOrOption::OpenHelpLink, .argument = MakeStringExpr(topic)});
}
