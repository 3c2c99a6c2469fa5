// The base of every dialog: its items by number, made of their rows in the table of dialogs.
//
//     class TagDialog final : public ItemDialog
//     {
//     public:
//         TagDialog() : ItemDialog(DialogID::CellTags) {}
//
//     protected:
//         bool fillItems(bool) override
//         {
//             item(CellTagsItem::Tags).setText(u"…");
//             return true;
//         }
//         bool itemUsed(int item, bool) override { return item == CellTagsItem::Close || item ==
//         CancelItem; }
//     };
//
//     ItemDialog::create(CountedRef<TagDialog>::make(), {.owner = window});
#pragma once

#include "Platform/Controls/DesktopControl.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/DialogItems.h"
#include "Platform/WindowGeometry.h"
#include "Platform/WindowRef.h"

#include <map>
#include <optional>
#include <vector>

struct DialogRow;

class ItemDialog : public DesktopDialog
{
public:
    // What comes besides the items of the table: the Help key, and Escape or the close box.
    static constexpr int HelpKeyItem = 1000, CancelItem = 1001;

    explicit ItemDialog(DialogID id);
    ~ItemDialog() override;

    struct Request
    {
        DesktopWindow* owner = nullptr;   // whose dialog it is; null for the whole program's
        int instanceKey = 0;              // tells several of one owner apart
        WindowGeometryOptions geometry{}; // global options that keep its place
        bool isShown = true;
        bool takesKeyboard = true; // of who is typing elsewhere
        bool alwaysNew = false;
    };
    // Opens the dialog. One that is open for the same owner and key comes forward instead, and takes over
    // from the new one. Null when fillItems refuses.
    static ItemDialog* create(CountedRef<ItemDialog> dialog, Request const& request);
    // Shows it and returns when it is closed; other windows get no input. Where nobody can answer it is
    // cancelled at once.
    void runModal();
    static bool isModalRunning();

    // Hides the dialog, and lets go of it when it disposes on close.
    void close();
    // As Escape and the close box do: the dialog decides.
    void cancel() override;
    void closeRequested() override { cancel(); }

    DialogID dialogID() const { return id_; }
    DesktopWindow* owner() const { return owner_.get(); }
    int instanceKey() const { return instanceKey_; }
    // Its own title and that of the owner.
    virtual void updateTitle();

    // A control that does nothing for a number that the dialog lacks.
    DesktopControl& item(int number) const;
    // With its label.
    void setItemVisible(int number, bool visible);
    void setItemLabel(int number, String const& label);
    // Puts the caret there, with all that it holds selected.
    void editItem(int number);
    // Nothing for what is no number.
    std::optional<double> numberIn(int number) const;
    // For the place that a row of the kind "view" keeps free.
    void setItemView(int number, DesktopView& view);

    // What is reported while a dialog does what the user has asked stands in that dialog, as long as it is
    // open. False when none is at work, or has no line for it.
    static bool tellDialogAtWork(String const& message);
    static bool isDialogAtWork();

    bool handleEvent(DesktopEvent& event) override;
    bool doCommand(CommandRecord const& record) override;

protected:
    friend void UpdateVisibleDialogs(bool);

    // Takes over from a new dialog when this one is open already.
    virtual void takeOverFromNew(ItemDialog&) {}
    // Fills the items, also of a dialog that is open already; false when it cannot open.
    virtual bool fillItems(bool /*isNew*/) { return true; }
    virtual bool disposeOnClose() { return true; }
    // The user has used an item. True closes the dialog.
    virtual bool itemUsed(int /*item*/, bool /*doubleClick*/) { return false; }
    // The item that a key stands for; 0 for none.
    virtual int itemForKey(DesktopEvent const&) { return 0; }
    virtual void dialogActivated() {}
    virtual void dialogDeactivated() {}
    // Options or the selection have changed.
    virtual void updateItems(bool /*anythingChanged*/) {}

    // As large as the items need.
    void fitToItems();

private:
    void attach(Request const& request);
    void place();
    void stayOnScreen();
    void showBeside(QWidget& typedInto);
    bool isPlacedByUser() const;
    void recordPlace();
    void act(int item, bool isDoubleClick = false);
    void showMessage();
    bool handleKey(DesktopEvent const& event);
    bool pressDefaultButton();
    void openHelp();

    const DialogID id_;
    WindowRef owner_;
    int instanceKey_ = 0;
    WindowGeometryOptions geometry_;
    std::map<int, CountedRef<DesktopControl>> items_;
    String message_; // about what the user has asked last
};

// The open dialogs, the newest first.
std::vector<ItemDialog*> OpenDialogs();
ItemDialog* FindDialogWindow(DialogID id, DesktopWindow* owner = nullptr, int instanceKey = 0);
// For an owner that closes, or without one for all, except one.
void CloseDialogsOfOwner(DesktopWindow* owner, DesktopWindow* except = nullptr);
// For an owner that has another title.
void UpdateDialogTitles(DesktopWindow* owner);
void UpdateVisibleDialogs(bool anythingChanged);

// Whether there is something that a Help button could open.
bool HasDialogHelp(DialogID id);
// What the button does: its topic opens in the documentation, or in the browser when it is an address.
void OpenDialogHelp(DialogID id);
