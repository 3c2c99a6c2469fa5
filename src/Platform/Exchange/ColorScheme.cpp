#include "Platform/Exchange/ColorScheme.h"

#include "Platform/Exchange/SessionBus.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusVariant>
#include <QPalette>

namespace {

QDBusMessage question()
{
    QDBusMessage call = QDBusMessage::createMethodCall(
        QStringLiteral("org.freedesktop.portal.Desktop"), QStringLiteral("/org/freedesktop/portal/desktop"),
        QStringLiteral("org.freedesktop.portal.Settings"), QStringLiteral("Read"));
    call.setArguments({QStringLiteral("org.freedesktop.appearance"), QStringLiteral("color-scheme")});
    call.setAutoStartService(false);
    return call;
}

// The number stands in a variant of its own.
bool prefersDark(QDBusMessage const& answer)
{
    constexpr uint Dark = 1;
    QVariant value = answer.arguments().value(0);
    while (value.userType() == qMetaTypeId<QDBusVariant>())
        value = value.value<QDBusVariant>().variant();
    return answer.type() == QDBusMessage::ReplyMessage && value.toUInt() == Dark;
}

QPalette darkPalette()
{
    QPalette palette(QColor(62, 62, 64), QColor(46, 46, 48));
    palette.setColor(QPalette::Base, QColor(32, 32, 34));
    palette.setColor(QPalette::AlternateBase, QColor(40, 40, 42));
    palette.setColor(QPalette::Highlight, QColor(42, 110, 190));
    palette.setColor(QPalette::Link, QColor(100, 170, 245));
    return palette;
}

void show(bool isDark)
{
    static bool isOurs = false;
    const QPalette now = QGuiApplication::palette();
    const bool isDarkAlready = now.color(QPalette::Base).lightness() < now.color(QPalette::Text).lightness();
    if (isDark == isOurs || (isDark && isDarkAlready))
        return;
    isOurs = isDark;
    QApplication::setPalette(isDark ? darkPalette() : QPalette());
}

}

// Asked once before the first window shows, and again whenever the user comes back, perhaps from the
// settings.
void FollowColorScheme()
{
    constexpr int MostMilliseconds = 50;
    if (!IsSessionBusThere())
        return;
    const QDBusConnection bus = QDBusConnection::sessionBus();
    show(prefersDark(bus.call(question(), QDBus::Block, MostMilliseconds)));
    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, qApp,
                     [bus](Qt::ApplicationState state) {
                         if (state != Qt::ApplicationActive)
                             return;
                         auto* const answer = new QDBusPendingCallWatcher(bus.asyncCall(question()), qApp);
                         QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [answer] {
                             if (!answer->isError())
                                 show(prefersDark(answer->reply()));
                             answer->deleteLater();
                         });
                     });
}
