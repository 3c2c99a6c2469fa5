// The desktop's own controls: buttons, fields, lists, scroll bars. One tells its window when the user uses
// it, by a CommandProcess event with its command number; what the program sets is never told.
#pragma once

#include "Platform/DesktopView.h"

#include <functional>
#include <span>
#include <vector>

class ControlBody;

enum class ControlKind : std::uint8_t
{
    Button,
    CheckBox,
    RadioButton,
    Field,
    PasswordField, // nobody can read what is typed
    SearchField,   // with a button that clears it
    TextArea,
    Message, // a text to read, of any length
    Text,
    PopUp,
    List,
    Place, // for a view that is put there
    ProgressBar,
    Slider,
    HorizontalScrollBar,
    VerticalScrollBar
};

// A row of a pop-up or list. An empty text is a line between two groups.
struct ControlItem
{
    String text;
    String value{}; // what it stands for; the text itself when empty
};

class DesktopControl final : public DesktopView
{
public:
    // In no window; it does nothing.
    DesktopControl();
    DesktopControl(DesktopWindow* window, Rect const& frame, ControlKind kind);
    // For a layout, which gives it its place.
    DesktopControl(DesktopView* parent, ControlKind kind);
    ~DesktopControl() override;

    ControlKind kind() const;
    void setCommand(int command);

    // Whether a box is marked, how far a bar or slider is, which item of a pop-up or list is chosen: they
    // count from 1, and 0 is none. A value outside the range becomes the nearest one.
    int value() const;
    void setValue(int value);
    void setRange(int least, int most);
    // How far a scroll bar goes by a page and by an arrow.
    void setSteps(int page, int arrow);

    // What a field holds; the title of any other control, or its chosen item.
    String text() const;
    void setText(std::u16string_view text);
    void selectText(int start, int end);
    // Whether there is room for all of its text in one line.
    bool showsWholeText() const;

    void setItems(std::span<const ControlItem> items);
    int itemCount() const;
    // Counted from 1. Empty outside.
    ControlItem item(int index) const;
    // Chooses the item that stands for the value; answers whether there is one.
    bool chooseValue(std::u16string_view value);

    // A question can come up where Alt and the same letter were to open a menu.
    void setWithoutAltLetter();
    // Shows for a moment that a button was used by a key.
    void flash();
    // A button that is held is used again and again, after so many seconds each.
    void repeatEvery(double seconds);

    // What a scroll bar does, in place of moving by itself: an arrow, a page, or the thumb, whose value is
    // set already.
    using ScrollAction = std::function<void(Part part)>;
    void setScrollAction(ScrollAction action);

    // The toolkit's control, for the platform's own code.
    QWidget* controlWidget() const;

private:
    void addBody();
    // One that does nothing once the window has gone.
    ControlBody& body() const;
    void tellWindow(bool isDoubleClick);

    const ControlKind kind_;
    int command_ = 0;
    std::unique_ptr<ControlBody> body_;
};
