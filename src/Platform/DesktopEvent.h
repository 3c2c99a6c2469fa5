// Everything that the desktop reports, and everything that the program tells itself, as one small record.
#pragma once

#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"
#include "Foundation/String.h"

#include <any>
#include <vector>

class EventTarget;
class DesktopView;
class DesktopWindow;

enum class EventKind : std::uint8_t
{
    None,
    MouseDown,
    MouseUp,
    MouseMoved,
    MouseDragged,
    MouseWheel,
    KeyDown,
    KeyRepeat,
    KeyUp,
    ModifiersChanged,
    TextTyped,
    InputMethodUpdate,
    InputMethodPosition,
    ViewDraw,
    ViewClick,
    ViewFocusChanged,
    ViewBoundsChanged,
    DragMoved, // into the view or in it; accepted when the handler answers true
    DragLeft,
    Dropped,
    WindowClose,
    WindowBoundsChanged,
    WindowActivated,
    WindowDeactivated,
    CommandProcess,
    OpenDocuments,
    Idle,
    CallFunction,
    StatusText,
    ConsoleData,
    Invalidate
};

enum EventModifier : std::uint16_t
{
    CtrlKey = 1,
    ShiftKey = 2,
    AltKey = 4,
    SuperKey = 8,
    AllModifierKeys = CtrlKey | ShiftKey | AltKey | SuperKey
};

enum class MouseButton : std::uint8_t
{
    None,
    Primary,
    Secondary,
    Other
};

// What an event of some kinds carries besides the record's fields; the type stands behind each.
enum class EventParameter : std::uint8_t
{
    OldBounds,     // Rect
    NewBounds,     // Rect
    UserResize,    // bool
    SizeChanged,   // bool
    ScrollDelta,   // Point, for the content: positive shows what lies above or to the left
    ScrollNotches, // FloatPoint, of a wheel; 0 from devices that tell pixels
    Command,       // int
    Menu,          // DesktopMenu*
    MenuIndex,     // int
    Control,       // DesktopView*
    DoubleClick,   // bool
    Focused,       // bool
    CommitLength,  // int: how much of the composed text is fixed
    InputRanges,   // std::vector<InputMethodRange>
    CaretRect,     // Rect, filled by the handler, in the view's coordinates
    Offered,       // const OfferedData*, of a drag
    DropAction,    // what the desktop proposes, then what the handler makes of it
    Paths,         // std::vector<std::string>
    Data,          // std::string
    Simulated,     // bool
    IsFormula      // bool, filled by the handler where it stands: what is typed belongs to one
};

// A stretch of text that is being composed.
struct InputMethodRange
{
    enum Style : std::uint8_t
    {
        Caret = 1,
        RawText = 2,
        ConvertedText = 4
    };

    int start = 0;
    int length = 0;
    Style style = RawText;
};

class DesktopEvent
{
public:
    explicit DesktopEvent(EventKind kind = EventKind::None);

    EventKind kind;
    MouseButton button = MouseButton::None;
    std::uint16_t modifiers = 0;
    std::uint32_t time = 0; // ticks
    int clickCount = 0;
    int keyCode = 0; // as the toolkit numbers keys
    Point location;  // of the whole desktop
    String text;     // what the key types
    DesktopWindow* window = nullptr;
    DesktopView* view = nullptr;

    template <class T>
    bool getParameter(EventParameter name, T& out) const
    {
        const std::any* const value = parameter(name);
        const T* const typed = std::any_cast<T>(value);
        if (typed)
            out = *typed;
        return typed != nullptr;
    }
    void setParameter(EventParameter name, std::any value);

    // Of the mouse or the keyboard.
    bool isInput() const;

    // Queues a copy for the application, or for a target, in order on the main loop. Callable from any
    // thread, but only the main one may name a target. Input that is posted takes the road of real input.
    void post(EventTarget* target = nullptr) const;

    // Stores the modifiers held now, or the simulated ones while they are in force.
    void setCurrentModifiers();

private:
    const std::any* parameter(EventParameter name) const;

    std::vector<std::pair<EventParameter, std::any>> parameters_;
};
