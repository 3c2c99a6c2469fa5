#include "Platform/Toolkit/DesktopStyle.h"

#include "Platform/Toolkit/DarkColors.h"
#include "Platform/Toolkit/RecoloredPalette.h"

#include <QApplication>
#include <QProxyStyle>
#include <QStyleOption>
#include <utility>

namespace {

class DesktopStyle final : public QProxyStyle
{
public:
    using QProxyStyle::polish;
    using QProxyStyle::QProxyStyle;

    // What can't be chosen is darkened on desktops that have no color for it, which hides it on black.
    void polish(QPalette& palette) override
    {
        QProxyStyle::polish(palette);
        constexpr int least = 40; // of lightness between them
        constexpr std::pair<QPalette::ColorRole, QPalette::ColorRole> pairs[] = {
            {QPalette::WindowText, QPalette::Window},
            {QPalette::Text, QPalette::Base},
            {QPalette::ButtonText, QPalette::Button}};
        for (auto const& [text, behind] : pairs) {
            const QColor ground = palette.color(QPalette::Active, behind);
            if (qAbs(palette.color(QPalette::Disabled, text).lightness() - ground.lightness()) < least)
                palette.setColor(QPalette::Disabled, text,
                                 MixedColor(ground, palette.color(QPalette::Active, text), 0.5));
        }
    }

    void drawPrimitive(PrimitiveElement element, QStyleOption const* option, QPainter* painter,
                       QWidget const* widget) const override
    {
        switch (element) {
        case PE_IndicatorCheckBox:
        case PE_IndicatorRadioButton:
        case PE_PanelButtonCommand:
            return drawOutlined<QStyleOptionButton>(element, *option, painter, widget);
        case PE_FrameLineEdit:
        case PE_FrameMenu:
        case PE_PanelMenu:
            return drawOutlined<QStyleOptionFrame>(element, *option, painter, widget);
        default:
            QProxyStyle::drawPrimitive(element, option, painter, widget);
        }
    }

    // Boxes are as high as the letters beside them.
    int pixelMetric(PixelMetric metric, QStyleOption const* option, QWidget const* widget) const override
    {
        const int usual = QProxyStyle::pixelMetric(metric, option, widget);
        switch (metric) {
        case PM_IndicatorWidth:
        case PM_IndicatorHeight:
        case PM_ExclusiveIndicatorWidth:
        case PM_ExclusiveIndicatorHeight:
            return widget ? qMax(usual, widget->fontMetrics().ascent()) : usual;
        default:
            return usual;
        }
    }

private:
    template <class Option>
    void drawOutlined(PrimitiveElement element, QStyleOption const& option, QPainter* painter,
                      QWidget const* widget) const
    {
        Option outlined;
        if (auto const* const whole = qstyleoption_cast<Option const*>(&option))
            outlined = *whole;
        else
            outlined.QStyleOption::operator=(option);
        outlined.palette = RecoloredPalette(
            option.palette, QPalette::Window,
            OutlineOn(option.palette.color(QPalette::Window), option.palette.color(QPalette::WindowText)));
        QProxyStyle::drawPrimitive(element, &outlined, painter, widget);
    }
};

}

void UseDesktopStyle()
{
    QApplication::setStyle(new DesktopStyle(QApplication::style()->name()));
}
