#include "Platform/Toolkit/DesktopStyle.h"

#include <QApplication>
#include <QProxyStyle>
#include <QStyleOption>

namespace {

class DesktopStyle final : public QProxyStyle
{
public:
    using QProxyStyle::QProxyStyle;

    void drawPrimitive(PrimitiveElement element, QStyleOption const* option, QPainter* painter,
                       QWidget const* widget) const override
    {
        switch (element) {
        case PE_IndicatorCheckBox:
        case PE_IndicatorRadioButton:
            return drawOutlined<QStyleOptionButton>(element, *option, painter, widget);
        case PE_FrameLineEdit:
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
    // Styles draw outlines a little darker than windows, which doesn't show on dark ones.
    template <class Option>
    void drawOutlined(PrimitiveElement element, QStyleOption const& option, QPainter* painter,
                      QWidget const* widget) const
    {
        Option outlined;
        if (auto const* const whole = qstyleoption_cast<Option const*>(&option))
            outlined = *whole;
        else
            outlined.QStyleOption::operator=(option);
        const QColor ground = option.palette.color(QPalette::Window);
        constexpr int half = 128, lighter = 280;
        if (ground.lightness() < half)
            outlined.palette.setColor(QPalette::Window, ground.lighter(lighter));
        QProxyStyle::drawPrimitive(element, &outlined, painter, widget);
    }
};

}

void UseDesktopStyle()
{
    QApplication::setStyle(new DesktopStyle(QApplication::style()->name()));
}
