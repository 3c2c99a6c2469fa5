#include "Platform/Exchange/ExchangedData.h"

#include "Foundation/Assertions.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/Temporarily.h"
#include "Platform/DesktopView.h"
#include "Platform/Exchange/RaisedDigits.h"
#include "Platform/Toolkit/ToolkitLoop.h"
#include "Platform/UserInterrupt.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <new>
#include <QClipboard>
#include <QDrag>
#include <QGuiApplication>
#include <QMimeData>
#include <QPainter>
#include <QPixmap>
#include <QPointer>
#include <QUrl>
#include <QWidget>

namespace {

// All are read.
constexpr struct
{
    ExchangeFormat flavor;
    char const* type;
    bool isOffered = true;
} Types[] = {
    {ExchangeFormat::Cells, "application/x-quorvelline-cells"},
    {ExchangeFormat::Text, "text/plain;charset=utf-8"},
    {ExchangeFormat::Text, "text/plain"},
    {ExchangeFormat::RichText, "text/rtf"},
    {ExchangeFormat::RichText, "application/rtf"},
    {ExchangeFormat::MathML, "application/mathml+xml"},
    {ExchangeFormat::PDF, "application/pdf"},
    {ExchangeFormat::Picture, "image/png"},
    {ExchangeFormat::Picture, "image/jpeg", false},
    {ExchangeFormat::Picture, "image/webp", false},
    {ExchangeFormat::Picture, "image/bmp", false},
    {ExchangeFormat::TIFF, "image/tiff"},
    {ExchangeFormat::SVG, "image/svg+xml"},
    {ExchangeFormat::PostScript, "application/postscript"},
    {ExchangeFormat::Sound, "audio/x-wav"},
    {ExchangeFormat::Sound, "audio/wav"},
    {ExchangeFormat::Sound, "audio/vnd.wave"},
    {ExchangeFormat::Movie, "video/quicktime"},
    {ExchangeFormat::Files, "text/uri-list"},
    {ExchangeFormat::HelpTopic, "application/x-quorvelline-help"},
};

std::optional<ExchangeFormat> flavorOf(QString const& type)
{
    for (auto const& [flavor, name, isOffered] : Types)
        if (type == QLatin1String(name))
            return flavor;
    return std::nullopt;
}

// Addresses, in the form that the reader asks for.
QVariant toAddresses(std::string const& paths, QMetaType type)
{
    QVariantList list;
    QByteArray text;
    for (QString const& path : QString::fromStdString(paths).split(QLatin1Char('\n'), Qt::SkipEmptyParts)) {
        const QUrl address = QUrl::fromLocalFile(path);
        list.push_back(address);
        text += address.toEncoded() + "\r\n";
    }
    return type == QMetaType::fromType<QVariantList>() ? QVariant(list) : QVariant(text);
}

std::string pathsOf(QList<QUrl> const& addresses)
{
    std::string paths;
    for (QUrl const& address : addresses)
        if (address.isLocalFile())
            paths += (paths.empty() ? "" : "\n") + address.toLocalFile().toStdString();
    return paths;
}

// What was promised is made once. That may take long and look at events: meanwhile somebody may ask for the
// same, who gets nothing yet, or copy something else, for which the toolkit deletes the data.
class Offer
{
public:
    explicit Offer(ExchangedData drag) : drag_(std::move(drag)) {}

    FormattedData* find(ExchangeFormat flavor)
    {
        for (ExchangedItem& item : drag_.items)
            for (FormattedData& each : item.flavors)
                if (each.flavor == flavor && (each.data || drag_.keepPromise))
                    return &each;
        return nullptr;
    }

    std::optional<std::string> const& dataOf(FormattedData& flavor)
    {
        if (!flavor.data && !flavor.isBeingMade && drag_.keepPromise) {
            const Temporarily making(flavor.isBeingMade, true);
            try {
                flavor.data = drag_.keepPromise(flavor.flavor);
            } catch (std::bad_alloc const&) { // another form may take less
            }
        }
        return flavor.data;
    }

    void callInPromises(std::chrono::duration<double> patience)
    {
        const auto callIn = [this](auto const& isMeant) {
            for (ExchangedItem& item : drag_.items)
                for (FormattedData& flavor : item.flavors)
                    if (isMeant(flavor.flavor))
                        dataOf(flavor);
        };
        callIn([](ExchangeFormat flavor) {
            return flavor == ExchangeFormat::Cells || flavor == ExchangeFormat::Text;
        });
        TimeLimitScope limit(patience);
        callIn([&](ExchangeFormat) { return !limit.isPassed(); });
        drag_.keepPromise = nullptr;
    }

    std::string allFiles() const
    {
        std::string paths;
        for (ExchangedItem const& item : drag_.items)
            for (FormattedData const& each : item.flavors)
                if (each.flavor == ExchangeFormat::Files && each.data)
                    paths += *each.data + '\n';
        return paths;
    }

private:
    ExchangedData drag_;
};

class DragData final : public QMimeData
{
public:
    explicit DragData(ExchangedData drag) : offer_(std::make_shared<Offer>(std::move(drag))) {}

    QStringList formats() const override
    {
        QStringList types;
        for (auto const& [flavor, type, isOffered] : Types)
            if (isOffered && offer_->find(flavor))
                types.push_back(QLatin1String(type));
        return types;
    }
    bool hasFormat(QString const& type) const override { return formats().contains(type); }

    std::shared_ptr<Offer> const& offer() const { return offer_; }

protected:
    // Files of several items come together; else the first item counts.
    QVariant retrieveData(QString const& type, QMetaType form) const override
    {
        const std::shared_ptr<Offer> offer = offer_;
        const std::optional<ExchangeFormat> flavor = flavorOf(type);
        FormattedData* const found = flavor ? offer->find(*flavor) : nullptr;
        if (!found)
            return {};
        if (*flavor == ExchangeFormat::Files)
            return toAddresses(offer->allFiles(), form);
        return QByteArray::fromStdString(offer->dataOf(*found).value_or(""));
    }

private:
    std::shared_ptr<Offer> const offer_;
};

QPointer<DragData> scrap;

// Counts from the first question on.
int& changeCount()
{
    static int count = [] {
        QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, qApp,
                         [] { ++changeCount(); });
        return 1;
    }();
    return count;
}

// An outline under the mouse.
QPixmap dragPicture(double density)
{
    constexpr QSize Size(48, 12);
    QPixmap picture(Size * density);
    picture.setDevicePixelRatio(density);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setPen(QPen(Qt::gray, 1));
    painter.drawRect(QRectF(0.5, 0.5, Size.width() - 1, Size.height() - 1));
    return picture;
}

}

QMimeData* MakeMimeData(ExchangedData drag)
{
    return new DragData(std::move(drag));
}

OfferedData::OfferedData(const QMimeData* data) : data_(data)
{
    const QStringList offered = data ? data->formats() : QStringList();
    for (auto const& [flavor, type, isOffered] : Types)
        if (offered.contains(QLatin1String(type)))
            types_.emplace(flavor, type);
}

bool OfferedData::has(ExchangeFormat flavor) const
{
    return types_.contains(flavor) &&
           (flavor != ExchangeFormat::Files || std::ranges::any_of(data_->urls(), &QUrl::isLocalFile));
}

std::optional<std::string> OfferedData::data(ExchangeFormat flavor) const
{
    if (!has(flavor))
        return std::nullopt;
    if (flavor == ExchangeFormat::Files)
        return pathsOf(data_->urls());
    if (flavor == ExchangeFormat::Text)
        return WithRaisedDigits(data_->text(), data_->html())
            .replace(QLatin1String("\r\n"), QLatin1String("\n"))
            .toStdString();
    return data_->data(QLatin1String(types_.at(flavor))).toStdString();
}

OfferedData GetSystemClipboard()
{
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::seconds patience(1), pause(20);
    // The toolkit waits for a program that is silent, each time. So it is left alone for a while, unless
    // something else is copied.
    static struct
    {
        int change = 0;
        Clock::time_point end;
    } silence;
    const Clock::time_point start = Clock::now();
    if (silence.change == changeCount() && start < silence.end)
        return OfferedData(nullptr);
    const OfferedData offered(QGuiApplication::clipboard()->mimeData());
    if (offered.isEmpty() && Clock::now() - start > patience)
        silence = {changeCount(), Clock::now() + pause};
    return offered;
}

void PutSystemClipboard(ExchangedData drag)
{
    changeCount();
    if (drag.items.empty()) {
        QGuiApplication::clipboard()->clear();
        return;
    }
    scrap = new DragData(std::move(drag));
    QGuiApplication::clipboard()->setMimeData(scrap);
}

bool OwnsSystemClipboard()
{
    return scrap && QGuiApplication::clipboard()->mimeData() == scrap;
}

void RenderPromisedData(std::chrono::duration<double> patience)
{
    if (const std::shared_ptr<Offer> offer = scrap ? scrap->offer() : nullptr)
        offer->callInPromises(patience);
}

std::optional<std::string> GetSelectedText()
{
    QClipboard const& clipboard = *QGuiApplication::clipboard();
    if (!clipboard.supportsSelection())
        return std::nullopt;
    return OfferedData(clipboard.mimeData(QClipboard::Selection)).data(ExchangeFormat::Text);
}

void PutSelectedText(std::function<std::optional<std::string>()> text)
{
    QClipboard& clipboard = *QGuiApplication::clipboard();
    if (!clipboard.supportsSelection())
        return;
    ExchangedItem item;
    item.addFormat(ExchangeFormat::Text);
    clipboard.setMimeData(
        new DragData({.items = {std::move(item)}, .keepPromise = [text](ExchangeFormat) { return text(); }}),
        QClipboard::Selection);
}

void OfferText(std::string const& text, std::function<void(OfferedData const&)> const& take)
{
    QMimeData data;
    data.setText(QString::fromStdString(text));
    take(OfferedData(&data));
}

DropAction TrackDrag(DesktopView* view, ExchangedData drag)
{
    if (!view || !view->widget() || drag.items.empty() || !CheckThat(!NoLoopScope::isOpen()))
        return DropAction::None;
    const CountedRef<DesktopView> held(view);
    const CallbackScope scope;
    // The toolkit deletes the drag when it is over.
    auto* const run = new QDrag(view->widget());
    run->setMimeData(MakeMimeData(std::move(drag)));
    run->setPixmap(dragPicture(view->widget()->devicePixelRatioF()));
    switch (run->exec(Qt::CopyAction | Qt::MoveAction, Qt::MoveAction)) {
    case Qt::CopyAction:
        return DropAction::Copy;
    case Qt::MoveAction:
        return DropAction::Move;
    default:
        return DropAction::None;
    }
}
