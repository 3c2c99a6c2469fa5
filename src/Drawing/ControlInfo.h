// The records by which control boxes ask for buttons, checkboxes, sliders and tabs. A new control is a record
// that VisitControl names, and a way to draw it in each look: Drawing/Controls has the plain one and that of
// the desktop.
#pragma once

#include "Containers/Array.h"
#include "Foundation/Geometry.h"
#include "Options/KeywordTypes.h"

#include <tuple>

class Graphics;
struct TypedColor;

struct ControlInfo
{
    enum class Size : uint8_t
    {
        Large,
        Regular,
        Small,
        Mini
    };

    ControlInfo() = default;
    virtual ~ControlInfo() = default;
    ControlInfo(ControlInfo const&) = default;
    ControlInfo& operator=(ControlInfo const&) = default;

    // Null stands for the default background.
    RGBColor const* background() const { return hasBackground ? &backgroundColor : nullptr; }
    void setBackground(RGBColor const& color)
    {
        hasBackground = true;
        backgroundColor = color;
    }

    Rect bounds = {};
    bool hasBackground = false;
    RGBColor backgroundColor = {};
    double magnification = 1;
    Size sizeClass = Size::Regular;
    // Drawn with the interface's own shapes in place of the desktop's style.
    bool genericRendering = false;
    bool enabled = true;
    bool hover = false;
    bool pressed = false;
    bool focused = false;
};

// The places where tabs can stand around their pane.
enum class TabSide : uint8_t
{
    Top,
    Left,
    Bottom,
    Right
};

// The keywords of ButtonFrame in their order, and the frame of an input field.
enum class ButtonKind : uint8_t
{
    Automatic = 1,
    None,
    Frameless,
    Framed,
    DialogBox,
    Palette,
    FramedPalette,
    Tab,
    ActiveTab,
    AbuttingRight,
    AbuttingLeftRight,
    AbuttingLeft,
    DefaultButton,
    CancelButton,
    ColorSetter,
    Popup,
    ActionMenu,
    InputField
};

struct ButtonInfo : ControlInfo
{
    ButtonKind kind = ButtonKind::Automatic;
    TabSide side = TabSide::Top;
    bool on = false;
    int tabIndex = -1;
    int tabCount = 0;
};

struct CheckboxInfo : ControlInfo
{
    bool radio = false;
    // 0 off, 1 on, anything else neither.
    int value = 0;
};

struct OpenerInfo : ControlInfo
{
    bool open = false;
};

enum class SliderKind : uint8_t
{
    Vertical,
    Horizontal,
    VerticalUpward,
    VerticalDownward,
    HorizontalUpward,
    HorizontalDownward,
    TwoDimensional
};

struct SliderInfo : ControlInfo
{
    bool isVertical() const
    {
        return kind == SliderKind::Vertical || kind == SliderKind::VerticalUpward ||
               kind == SliderKind::VerticalDownward;
    }

    SliderKind kind = SliderKind::Vertical;
    double value = 0;
    // The upright position of a two-dimensional slider.
    double secondValue = 0;
};

struct ProgressBarInfo : ControlInfo
{
    // From 0 to 1; negative while the end is unknown.
    double value = 0;
    double phase = 0;
};

struct PanelInfo : ControlInfo
{
    WindowFrame windowFrame = WindowFrame::Normal; // panels have the background of such a window
    Rect content = {};
    Rect outer = {};
    Rect title = {};
    bool hasTitle = false;
};

struct TabInfo : ControlInfo
{
    Point childOffset = {};
    // What the panes need, and what they get.
    Rect contentRect = {};
    Rect paneRect = {};
    Rect frameRect = {};
    InlineArray<8, Point> labelOrigins;
    InlineArray<8, Rect> labelRects;
    InlineArray<8, Rect> tabRects;
    int selectedTab = -1;
    int pressedTab = -1;
    int hoverTab = -1;
    TabSide placement = TabSide::Top;
    Alignment alignment = Alignment::Automatic;
};

// The frame of a tab view, behind its tabs.
struct TabPaneInfo : ControlInfo
{
    TabSide side = TabSide::Top;
};

// For who treats each in a way of its own, as overloads of a function or a lambda with an `auto` parameter
// do.
template <class Visit>
void VisitControl(ControlInfo const& info, Visit const& visit)
{
    const auto visitIf = [&]<class Info>(Info const* control) {
        if (control)
            visit(*control);
        return control != nullptr;
    };
    const auto visitOneOf = [&]<class... Infos>(std::tuple<Infos...> const*) {
        return (visitIf(dynamic_cast<Infos const*>(&info)) || ...);
    };
    using AnyControl =
        std::tuple<ButtonInfo, CheckboxInfo, OpenerInfo, SliderInfo, ProgressBarInfo, PanelInfo, TabPaneInfo>;
    visitOneOf(static_cast<AnyControl const*>(nullptr));
}

// Has all controls drawn with the interface's own shapes, which are the same everywhere.
extern bool ForceGenericControls;

// Whether a pressed button of this kind shows it by inverting its background.
bool ButtonFrameInvertsWhenPressed(TypedColor const* background, ButtonKind kind);
// Marks the end of a slider's track beyond which the value lies.
void DrawSliderOutOfRangeMarker(Graphics& graphics, Rect const& track, double value, bool vertical);
