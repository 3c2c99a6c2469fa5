#include "Platform/Menus/DesktopIcon.h"

#include "Images/PixelBuffer.h"

#include <QApplication>
#include <QIcon>
#include <QIconEngine>
#include <QPainter>
#include <QPainterPath>
#include <QPixmap>
#include <QStyle>

namespace {

constexpr struct
{
    char const* name;
    QStyle::StandardPixmap fallback;
} KnownIcons[] = {
    {"folder", QStyle::SP_DirIcon},
    {"text-x-generic", QStyle::SP_FileIcon},
    {"configure", QStyle::SP_FileDialogDetailedView},
    {"go-previous", QStyle::SP_ArrowBack},
    {"go-next", QStyle::SP_ArrowForward},
    {"view-refresh", QStyle::SP_BrowserReload},
    {"process-stop", QStyle::SP_BrowserStop},
};

// Icons that the program draws itself, in a square of the side 1 and in the colour that buttons have by then.
struct DrawnIcon
{
    char const* name;
    void (*draw)(QPainter& painter);
};

// Each line of a text by its ends.
template <int shortStart, int shortEnd>
void drawTextLines(QPainter& painter)
{
    constexpr double height = 0.1, step = 0.2;
    for (int line = 0; line < 4; ++line) {
        const double start = line % 2 ? shortStart / 10. : 0.1, end = line % 2 ? shortEnd / 10. : 0.9;
        painter.drawRect(QRectF(start, 0.15 + line * step, end - start, height));
    }
}

template <char letter>
void drawLetter(QPainter& painter)
{
    QFont font(QStringLiteral("serif"));
    font.setPixelSize(100);
    font.setBold(true);
    painter.scale(0.01, 0.01);
    painter.setPen(painter.brush().color());
    painter.setFont(font);
    painter.drawText(QRectF(0, 0, 100, 100), Qt::AlignCenter, QString(QLatin1Char(letter)));
}

void drawPrinter(QPainter& painter)
{
    QPainterPath body;
    body.addRoundedRect(QRectF(0.08, 0.38, 0.84, 0.36), 0.06, 0.06);
    QPainterPath paper;
    paper.addRect(QRectF(0.25, 0.58, 0.5, 0.32));
    painter.drawPath(body - paper);
    painter.drawRect(QRectF(0.25, 0.12, 0.5, 0.2));
    painter.drawPath(paper - [] {
        QPainterPath inside;
        inside.addRect(QRectF(0.32, 0.65, 0.36, 0.18));
        return inside;
    }());
}

constexpr DrawnIcon DrawnIcons[] = {
    {"format-justify-left", drawTextLines<1, 6>},
    {"format-justify-center", drawTextLines<3, 7>},
    {"format-justify-right", drawTextLines<4, 9>},
    {"format-justify-fill", drawTextLines<1, 9>},
    {"preferences-desktop-font", drawLetter<'A'>},
    {"help-contents", drawLetter<'?'>},
    {"document-print", drawPrinter},
};

class DrawnIconEngine final : public QIconEngine
{
public:
    explicit DrawnIconEngine(DrawnIcon const& icon) : icon_(icon) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override
    {
        const QPalette::ColorGroup group = mode == QIcon::Disabled ? QPalette::Disabled : QPalette::Active;
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->translate(rect.topLeft());
        painter->scale(rect.width(), rect.height());
        painter->setPen(Qt::NoPen);
        painter->setBrush(QApplication::palette().color(group, QPalette::ButtonText));
        icon_.draw(*painter);
        painter->restore();
    }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override
    {
        QPixmap picture(size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        paint(&painter, QRect(QPoint(), size), mode, state);
        return picture;
    }
    QIconEngine* clone() const override { return std::make_unique<DrawnIconEngine>(icon_).release(); }

private:
    DrawnIcon const& icon_;
};

std::unique_ptr<QIcon> findIcon(std::string const& name)
{
    for (DrawnIcon const& icon : DrawnIcons)
        if (name == icon.name)
            return std::make_unique<QIcon>(std::make_unique<DrawnIconEngine>(icon).release());
    const QString themeName = QString::fromStdString(name);
    if (QIcon::hasThemeIcon(themeName))
        return std::make_unique<QIcon>(QIcon::fromTheme(themeName));
    for (auto const& known : KnownIcons)
        if (name == known.name)
            return std::make_unique<QIcon>(QApplication::style()->standardIcon(known.fallback));
    return std::make_unique<QIcon>();
}

}

DesktopIcon::DesktopIcon(std::string const& name) : icon_(findIcon(name))
{}

DesktopIcon::~DesktopIcon() = default;
