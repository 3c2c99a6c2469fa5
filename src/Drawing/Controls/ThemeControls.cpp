// Controls in the desktop's style. Where it cannot draw (under a rotation, without an application, when a box
// asks for it) the interface's own shapes stand in.
#include "Drawing/BackEnds/SurfaceGraphics.h"
#include "Drawing/BackEnds/SurfacePainter.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Options/KeywordTypes.h"
#include "Platform/Toolkit/DarkColors.h"
#include "Platform/Toolkit/RecoloredPalette.h"

#include <cmath>
#include <optional>
#include <QApplication>
#include <QStyle>
#include <QStyleOption>
#include <type_traits>

namespace {

constexpr int sliderSteps = 10000;

QStyle* desktopStyle()
{
    return qobject_cast<QApplication*>(QCoreApplication::instance()) ? QApplication::style() : nullptr;
}

// Null for a control that has the plain look, as all have in documents and on paper.
QStyle* styleOf(ControlInfo const& info)
{
    const bool isPlain =
        info.genericRendering || ForceGenericControls || GetDrawingPurpose() != DrawingPurpose::Screen;
    return isPlain ? nullptr : desktopStyle();
}

QRect wholePoints(Rect const& rect)
{
    const Point corner{RoundToPoint(rect.left) / FixCoordsPerPoint,
                       RoundToPoint(rect.top) / FixCoordsPerPoint};
    return {corner.x, corner.y, CeilToPoint(rect.width()) / FixCoordsPerPoint,
            CeilToPoint(rect.height()) / FixCoordsPerPoint};
}

QPalette controlPalette()
{
    const QPalette palette = QApplication::palette();
    return RecoloredPalette(palette, QPalette::Window,
                            OutlineOn(palette.color(QPalette::Window), palette.color(QPalette::WindowText)));
}

constexpr double raised = 0.3;

// On dark desktops what is chosen or pressed is lighter than the rest.
void raiseFace(QPalette& palette)
{
    if (const QColor face = palette.color(QPalette::Button); IsDark(face))
        palette = RecoloredPalette(palette, QPalette::Button,
                                   MixedColor(face, palette.color(QPalette::ButtonText), raised));
}

// Their face is the window's, and their outline goes by it.
QColor faceOfTab(bool isActive)
{
    const QPalette palette = QApplication::palette();
    const QColor window = palette.color(QPalette::Window);
    return IsDark(window)
               ? MixedColor(window, palette.color(QPalette::WindowText), isActive ? raised : raised / 3)
               : window;
}

// Signs that have one size in a style grow with the text. All else fills the place that it gets.
template <class Info>
double growthOf(Info const& info)
{
    constexpr bool isSign = std::is_same_v<Info, CheckboxInfo> || std::is_same_v<Info, SliderInfo>;
    return isSign ? info.magnification : 1;
}

// The painter stands at the control's corner: styles count from there, whatever the rectangle says.
template <class Info>
void describe(QStyleOption& option, Info const& info)
{
    option.rect = QRect(QPoint(), wholePoints(info.bounds).size() / growthOf(info));
    option.state = QStyle::State_Active;
    option.state.setFlag(QStyle::State_Enabled, info.enabled);
    option.state.setFlag(QStyle::State_MouseOver, info.hover && info.enabled);
    option.state.setFlag(QStyle::State_HasFocus, info.focused);
    option.state.setFlag(info.pressed ? QStyle::State_Sunken : QStyle::State_Raised);
    option.state.setFlag(QStyle::State_Small, info.sizeClass == ControlInfo::Size::Small);
    option.state.setFlag(QStyle::State_Mini, info.sizeClass == ControlInfo::Size::Mini);
    option.palette = controlPalette();
    option.palette.setCurrentColorGroup(info.enabled ? QPalette::Active : QPalette::Disabled);
    if (RGBColor const* color = info.background())
        option.palette = RecoloredPalette(option.palette, QPalette::Button,
                                          QColor::fromRgba64(color->red, color->green, color->blue));
}

// Styles have no pads. The plain ones are white.
SliderInfo withDesktopFace(SliderInfo pad)
{
    const QColor face = QApplication::palette().color(QPalette::Button);
    if (!IsDark(face) || pad.background())
        return pad;
    const QRgba64 light = face.lighter(250).rgba64(); // the knob is grey, and black stays black
    pad.setBackground({light.red(), light.green(), light.blue()});
    return pad;
}

QTabBar::Shape shapeOf(TabSide side)
{
    switch (side) {
    case TabSide::Left:
        return QTabBar::RoundedWest;
    case TabSide::Bottom:
        return QTabBar::RoundedSouth;
    case TabSide::Right:
        return QTabBar::RoundedEast;
    case TabSide::Top:
        break;
    }
    return QTabBar::RoundedNorth;
}

void drawTab(QStyle& style, QPainter& painter, ButtonInfo const& info)
{
    QStyleOptionTab option;
    describe(option, info);
    option.shape = shapeOf(info.side);
    option.state.setFlag(QStyle::State_Selected, info.kind == ButtonKind::ActiveTab);
    option.palette =
        RecoloredPalette(option.palette, QPalette::Window, faceOfTab(info.kind == ButtonKind::ActiveTab));
    if (info.tabCount <= 1)
        option.position = QStyleOptionTab::OnlyOneTab;
    else if (info.tabIndex == 0)
        option.position = QStyleOptionTab::Beginning;
    else
        option.position = info.tabIndex == info.tabCount - 1 ? QStyleOptionTab::End : QStyleOptionTab::Middle;
    style.drawControl(QStyle::CE_TabBarTabShape, &option, &painter);
}

void drawPopup(QStyle& style, QPainter& painter, ButtonInfo const& info)
{
    QStyleOptionComboBox option;
    describe(option, info);
    option.state.setFlag(QStyle::State_On, info.pressed);
    option.subControls = QStyle::SC_ComboBoxFrame | QStyle::SC_ComboBoxArrow;
    style.drawComplexControl(QStyle::CC_ComboBox, &option, &painter);
}

void drawInputFrame(QStyle& style, QPainter& painter, ButtonInfo const& info)
{
    QStyleOptionFrame option;
    describe(option, info);
    option.lineWidth = style.pixelMetric(QStyle::PM_DefaultFrameWidth);
    option.state |= QStyle::State_Sunken;
    style.drawPrimitive(QStyle::PE_PanelLineEdit, &option, &painter);
}

void drawPushButton(QStyle& style, QPainter& painter, ButtonInfo const& info)
{
    QStyleOptionButton option;
    describe(option, info);
    option.state.setFlag(QStyle::State_On, info.on);
    if (info.on)
        raiseFace(option.palette);
    if (info.kind == ButtonKind::DefaultButton)
        option.features = QStyleOptionButton::DefaultButton;
    style.drawControl(QStyle::CE_PushButtonBevel, &option, &painter);
    if (info.kind != ButtonKind::ActionMenu)
        return;
    constexpr int arrow = 9;
    option.rect = QRect(option.rect.right() - arrow - 2, option.rect.center().y() - arrow / 2, arrow, arrow);
    style.drawPrimitive(QStyle::PE_IndicatorArrowDown, &option, &painter);
}

void draw(QStyle& style, QPainter& painter, ButtonInfo const& info)
{
    switch (info.kind) {
    case ButtonKind::Automatic:
    case ButtonKind::None:
    case ButtonKind::Frameless:
        return;
    case ButtonKind::Tab:
    case ButtonKind::ActiveTab:
        return drawTab(style, painter, info);
    case ButtonKind::Popup:
        return drawPopup(style, painter, info);
    case ButtonKind::Framed:
    case ButtonKind::InputField:
        return drawInputFrame(style, painter, info);
    default:
        return drawPushButton(style, painter, info);
    }
}

FixCoord metric(QStyle& style, QStyle::PixelMetric which, ControlInfo const& info)
{
    QStyleOption option;
    describe(option, info);
    return style.pixelMetric(which, &option) * FixCoordsPerPoint;
}

void draw(QStyle& style, QPainter& painter, CheckboxInfo const& info)
{
    QStyleOptionButton option;
    describe(option, info);
    const int side = std::min(option.rect.width(), option.rect.height());
    option.rect = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, QSize(side, side), option.rect);
    option.state |= info.value == 0   ? QStyle::State_Off
                    : info.value == 1 ? QStyle::State_On
                                      : QStyle::State_NoChange;
    style.drawPrimitive(info.radio ? QStyle::PE_IndicatorRadioButton : QStyle::PE_IndicatorCheckBox, &option,
                        &painter);
}

void draw(QStyle& style, QPainter& painter, SliderInfo const& info)
{
    QStyleOptionSlider option;
    describe(option, info);
    option.orientation = info.isVertical() ? Qt::Vertical : Qt::Horizontal;
    option.state.setFlag(QStyle::State_Horizontal, !info.isVertical());
    option.upsideDown = info.isVertical();
    option.maximum = sliderSteps;
    const double value = info.value > 0 ? std::min(info.value, 1.0) : 0;
    option.sliderPosition = option.sliderValue = int(value * sliderSteps);
    option.subControls = QStyle::SC_SliderGroove | QStyle::SC_SliderHandle;
    if (info.pressed)
        option.activeSubControls = QStyle::SC_SliderHandle;
    style.drawComplexControl(QStyle::CC_Slider, &option, &painter);
}

void draw(QStyle& style, QPainter& painter, ProgressBarInfo const& info)
{
    QStyleOptionProgressBar option;
    describe(option, info);
    option.state |= QStyle::State_Horizontal;
    option.maximum = sliderSteps;
    option.progress = int(std::min(info.value, 1.0) * sliderSteps);
    style.drawControl(QStyle::CE_ProgressBar, &option, &painter);
}

void draw(QStyle& style, QPainter& painter, PanelInfo const& info)
{
    QStyleOptionFrame option;
    describe(option, info);
    option.lineWidth = style.pixelMetric(QStyle::PM_DefaultFrameWidth);
    option.frameShape = QFrame::StyledPanel;
    style.drawControl(QStyle::CE_ShapedFrame, &option, &painter);
}

void draw(QStyle& style, QPainter& painter, TabPaneInfo const& info)
{
    QStyleOptionTabWidgetFrame option;
    describe(option, info);
    option.shape = shapeOf(info.side);
    option.lineWidth = style.pixelMetric(QStyle::PM_DefaultFrameWidth);
    style.drawPrimitive(QStyle::PE_FrameTabWidget, &option, &painter);
}

void draw(QStyle&, QPainter&, ControlInfo const&)
{}

// What no style draws has the plain look.
bool hasStyle(ControlInfo const&)
{
    return true;
}

bool hasStyle(OpenerInfo const&)
{
    return false;
}

// Frames, dialog buttons and palettes in a colour of their own.
bool hasStyle(ButtonInfo const& info)
{
    return !info.background() || info.kind < ButtonKind::Framed || info.kind > ButtonKind::FramedPalette;
}

bool hasStyle(SliderInfo const& info)
{
    return info.kind != SliderKind::TwoDimensional;
}

// It would run by a clock of its own while the end is unknown.
bool hasStyle(ProgressBarInfo const& info)
{
    return info.value >= 0;
}

bool hasStyle(PanelInfo const& info)
{
    return !info.background();
}

std::optional<Point> sizeIn(QStyle&, ControlInfo const&)
{
    return {};
}

std::optional<Point> sizeIn(QStyle& style, CheckboxInfo const& info)
{
    return Point{
        metric(style, info.radio ? QStyle::PM_ExclusiveIndicatorWidth : QStyle::PM_IndicatorWidth, info),
        metric(style, info.radio ? QStyle::PM_ExclusiveIndicatorHeight : QStyle::PM_IndicatorHeight, info)};
}

std::optional<Point> sizeIn(QStyle& style, SliderInfo const& info)
{
    if (!hasStyle(info))
        return {};
    const FixCoord thickness = metric(style, QStyle::PM_SliderThickness, info);
    const FixCoord length = metric(style, QStyle::PM_SliderLength, info);
    return info.isVertical() ? Point{thickness, length} : Point{length, thickness};
}

}

bool ForceGenericControls = false;

// Windows other than documents have the desktop's own background.
RGBColor Graphics::windowBackgroundColor(WindowFrame frame) const
{
    if (!window || frame == WindowFrame::Normal || !desktopStyle())
        return {0xFFFF, 0xFFFF, 0xFFFF};
    const QRgba64 color = QApplication::palette().color(QPalette::Window).rgba64();
    return {color.red(), color.green(), color.blue()};
}

template <class Draw>
bool SurfaceGraphics::drawInStyle(ControlInfo const& info, Draw&& draw)
{
    QStyle* style = styleOf(info);
    const bool isUpright = !getState()->transform.hasLinearPart();
    if (!style || !isUpright || painter->getAlignment() == PixelAlignment::Exact)
        return false;
    if (!beginElement(info.bounds))
        return true;
    QPainter& surfacePainter = painter->getSurface().painter();
    surfacePainter.save();
    const QRect place = wholePoints(info.bounds);
    // At most a translation by now.
    surfacePainter.translate(getState()->transform.tx + place.x(), getState()->transform.ty + place.y());
    // Styles count on widgets that cut off what runs over.
    surfacePainter.setClipRect(QRect(QPoint(), place.size()), Qt::IntersectClip);
    draw(*style, surfacePainter);
    surfacePainter.restore();
    return true;
}

void SurfaceGraphics::drawControl(ControlInfo const& info)
{
    auto const* const slider = dynamic_cast<SliderInfo const*>(&info);
    auto const* const panel = dynamic_cast<PanelInfo const*>(&info);
    if (panel && !panel->background())
        fillBackgroundRect(panel->bounds, TypedColor(), panel->windowFrame);
    bool isDrawn = false;
    VisitControl(info, [&](auto const& control) {
        isDrawn = hasStyle(control) && drawInStyle(control, [&](QStyle& style, QPainter& to) {
                      to.scale(growthOf(control), growthOf(control));
                      draw(style, to, control);
                  });
    });
    if (isDrawn && slider)
        DrawSliderOutOfRangeMarker(*this, slider->bounds, slider->value, slider->isVertical());
    else if (!isDrawn && slider && !hasStyle(*slider) && styleOf(info))
        Graphics::drawControl(withDesktopFace(*slider));
    else if (!isDrawn)
        Graphics::drawControl(info);
}

Point SurfaceGraphics::controlSize(ControlInfo const& info)
{
    std::optional<Point> size;
    if (QStyle* const style = styleOf(info))
        VisitControl(info, [&](auto const& control) { size = sizeIn(*style, control); });
    return size ? Point{FixCoord(size->x * info.magnification), FixCoord(size->y * info.magnification)}
                : Graphics::controlSize(info);
}
