#include "Platform/Exchange/SessionBus.h"

#include "Foundation/Everlasting.h"
#include "Platform/EventLoop.h"
#include "Platform/ModalDialogs.h"
#include "Platform/Toolkit/ToolkitLoop.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <QCoreApplication>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusVariant>
#include <QDBusVirtualObject>
#include <QFile>
#include <QUrl>
#include <unistd.h>

namespace {

constexpr QLatin1String BusName("org.quorvelline.FrontEnd"), ProgramPath("/org/quorvelline/FrontEnd"),
    ErrorPrefix("org.quorvelline.Error.");

QDBusObjectPath pathOf(BusObject object)
{
    const QString below = object.number ? QStringLiteral("/%1").arg(object.number) : QString();
    return QDBusObjectPath(ProgramPath + below);
}

BusValue objectAt(QString const& path)
{
    if (path == ProgramPath)
        return BusObject{};
    bool isNumber = false;
    const int number = path.section(QLatin1Char('/'), -1).toInt(&isNumber);
    if (!isNumber || number <= 0 || path != pathOf({number}).path())
        return BusError::NoSuchObject;
    return BusObject{number};
}

// A window that comes forward by itself needs the leave of the program that was used.
void keepActivationToken(QDBusArgument const& platformData)
{
    const auto data = qdbus_cast<QVariantMap>(platformData);
    const QString token = data.value(QStringLiteral("activation-token")).toString();
    if (!token.isEmpty())
        qputenv("XDG_ACTIVATION_TOKEN", token.toUtf8());
}

BusValue fromStructure(QDBusArgument const& structure)
{
    const QString signature = structure.currentSignature();
    if (signature == QLatin1String("a{sv}"))
        keepActivationToken(structure);
    if (signature != QLatin1String("ai"))
        return {};
    const auto numbers = qdbus_cast<QList<int>>(structure);
    return std::vector<int>(numbers.begin(), numbers.end());
}

BusValue fromBus(QVariant const& value)
{
    if (value.userType() == qMetaTypeId<QDBusVariant>())
        return fromBus(value.value<QDBusVariant>().variant());
    if (value.userType() == qMetaTypeId<QDBusObjectPath>())
        return objectAt(value.value<QDBusObjectPath>().path());
    if (value.userType() == qMetaTypeId<QDBusArgument>())
        return fromStructure(value.value<QDBusArgument>());
    switch (value.userType()) {
    case QMetaType::Bool:
        return value.toBool();
    case QMetaType::Int:
    case QMetaType::Short:
    case QMetaType::UShort:
        return value.toInt();
    case QMetaType::UInt:
    case QMetaType::LongLong:
        return std::int64_t(value.toLongLong());
    case QMetaType::ULongLong:
    case QMetaType::Double:
        return value.toDouble();
    case QMetaType::QString:
        return value.toString().toStdString();
    case QMetaType::QStringList: {
        std::vector<std::string> texts;
        for (QString const& text : value.toStringList())
            texts.push_back(text.toStdString());
        return texts;
    }
    default:
        return {};
    }
}

struct ToBus
{
    QVariant operator()(std::monostate) const { return {}; }
    QVariant operator()(BusError) const { return {}; }
    QVariant operator()(BusFailure const&) const { return {}; }
    QVariant operator()(bool value) const { return value; }
    QVariant operator()(int value) const { return value; }
    QVariant operator()(std::int64_t value) const { return qlonglong(value); }
    QVariant operator()(double value) const { return value; }
    QVariant operator()(std::string const& text) const { return QString::fromStdString(text); }
    QVariant operator()(BusObject object) const { return QVariant::fromValue(pathOf(object)); }
    QVariant operator()(std::vector<int> const& numbers) const
    {
        return QVariant::fromValue(QList<int>(numbers.begin(), numbers.end()));
    }
    QVariant operator()(std::vector<std::string> const& texts) const
    {
        QStringList list;
        for (std::string const& text : texts)
            list.push_back(QString::fromStdString(text));
        return list;
    }
    QVariant operator()(std::vector<BusObject> const& objects) const
    {
        QList<QDBusObjectPath> paths;
        for (const BusObject object : objects)
            paths.push_back(pathOf(object));
        return QVariant::fromValue(paths);
    }
};

QDBusMessage errorReply(QDBusMessage const& call, BusError error)
{
    constexpr struct
    {
        char const *name, *text;
    } errors[] = {{"NoSuchObject", "There is no such object"},
                  {"NoSuchProperty", "The object has no such property"},
                  {"ReadOnly", "The property cannot be set"},
                  {"BadValue", "The value is not allowed there"},
                  {"Cancelled", "The user has cancelled it"},
                  {"Busy", "A dialog is open there, which its user has to answer first"}};
    auto const& row = errors[int(error)];
    return call.createErrorReply(QString(ErrorPrefix) + QLatin1String(row.name),
                                 QString::fromLatin1(row.text));
}

struct NamedType
{
    QString type, name;
};

QList<NamedType> argumentsOf(BusMethod const& method)
{
    QList<NamedType> arguments;
    for (QString const& part :
         QString::fromLatin1(method.arguments).split(QStringLiteral(", "), Qt::SkipEmptyParts))
        arguments.push_back({part.section(QLatin1Char(' '), 0, 0), part.section(QLatin1Char(' '), 1)});
    return arguments;
}

QString signatureOf(BusMethod const& method)
{
    QString signature;
    for (NamedType const& argument : argumentsOf(method))
        signature += argument.type;
    return signature;
}

QString describe(BusMethod const& method)
{
    const QString line = QStringLiteral("<arg name=\"%1\" type=\"%2\" direction=\"%3\"/>");
    QString text = QStringLiteral("<method name=\"%1\">").arg(QLatin1String(method.name));
    for (NamedType const& argument : argumentsOf(method))
        text += line.arg(argument.name, argument.type, QStringLiteral("in"));
    if (*method.answer)
        text += line.arg(QStringLiteral("answer"), QLatin1String(method.answer), QStringLiteral("out"));
    return text + QStringLiteral("</method>");
}

class ProgramObjects final : public QDBusVirtualObject
{
public:
    explicit ProgramObjects(std::span<const BusMethod> methods) : methods_(methods) {}

    QString introspect(QString const& path) const override
    {
        if (path != ProgramPath)
            return {};
        QString text;
        std::string_view interface;
        for (BusMethod const& method : methods_) {
            if (interface != method.interface) {
                text += QLatin1String(interface.empty() ? "" : "</interface>");
                text += QStringLiteral("<interface name=\"%1\">").arg(QLatin1String(method.interface));
                interface = method.interface;
            }
            text += describe(method);
        }
        return text + QStringLiteral("</interface>");
    }

    // A walk through a document may be going on.
    bool handleMessage(QDBusMessage const& message, QDBusConnection const& connection) override
    {
        BusMethod const* const method = find(message);
        if (!method)
            return false;
        const bool isOfDesktop = std::string_view(method->interface).starts_with("org.freedesktop.");
        if (!isOfDesktop && IsModalLoopRunning())
            return connection.send(errorReply(message, BusError::Busy));
        message.setDelayedReply(true);
        waiting_.push_back({message, connection});
        RequestIdlePass();
        return true;
    }

    void serve()
    {
        while (!waiting_.empty() && !IsModalLoopRunning()) {
            const Call call = std::move(waiting_.front());
            waiting_.pop_front();
            const QDBusMessage reply = answer(call);
            if (call.message.isReplyRequired())
                call.connection.send(reply);
        }
    }

private:
    struct Call
    {
        QDBusMessage message;
        QDBusConnection connection;
    };

    BusMethod const* find(QDBusMessage const& message) const
    {
        const auto found = std::ranges::find_if(methods_, [&](BusMethod const& method) {
            return message.member() == QLatin1String(method.name) &&
                   (message.interface().isEmpty() ||
                    message.interface() == QLatin1String(method.interface)) &&
                   message.signature() == signatureOf(method);
        });
        return found == methods_.end() ? nullptr : &*found;
    }

    // The bus admits only the user's own programs, but for those of the administrator.
    static bool isFromUser(Call const& call)
    {
        QDBusConnectionInterface* const bus = call.connection.interface();
        return !bus || bus->serviceUid(call.message.service()).value() == getuid();
    }

    QDBusMessage answer(Call const& call) const
    {
        if (!isFromUser(call))
            return call.message.createErrorReply(QDBusError::AccessDenied,
                                                 QStringLiteral("This program serves its own user"));
        BusMethod const& method = *find(call.message);
        std::vector<BusValue> arguments;
        for (QVariant const& argument : call.message.arguments())
            arguments.push_back(fromBus(argument));
        const CallbackScope scope;
        const BusValue value = method.run(arguments);
        if (BusError const* const error = std::get_if<BusError>(&value))
            return errorReply(call.message, *error);
        if (BusFailure const* const failure = std::get_if<BusFailure>(&value))
            return call.message.createErrorReply(QString(ErrorPrefix) + QLatin1String("Failed"),
                                                 QString::fromStdString(failure->message));
        if (!*method.answer)
            return call.message.createReply();
        const QVariant answer = std::visit(ToBus(), value);
        const bool isAny = std::string_view(method.answer) == "v";
        return call.message.createReply(isAny ? QVariant::fromValue(QDBusVariant(answer)) : answer);
    }

    const std::span<const BusMethod> methods_;
    std::deque<Call> waiting_;
};

std::unique_ptr<ProgramObjects>& programObjects()
{
    static Everlasting<std::unique_ptr<ProgramObjects>> only;
    return *only;
}

}

// Asked without an address, the bus's library would start a bus of its own.
bool IsSessionBusThere()
{
    return qEnvironmentVariableIsSet("DBUS_SESSION_BUS_ADDRESS") ||
           QFile::exists(qEnvironmentVariable("XDG_RUNTIME_DIR") + QLatin1String("/bus"));
}

std::string PathFromAddress(std::string const& address)
{
    const QUrl url(QString::fromStdString(address));
    return url.isLocalFile() ? url.toLocalFile().toStdString() : address;
}

void StartSessionBus(std::span<const BusMethod> methods)
{
    if (programObjects() || !IsSessionBusThere())
        return;
    QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected())
        return;
    programObjects() = std::make_unique<ProgramObjects>(methods);
    bus.registerVirtualObject(ProgramPath, programObjects().get(), QDBusConnection::SubPath);
    if (!bus.registerService(BusName))
        bus.registerService(QStringLiteral("%1-%2").arg(BusName).arg(QCoreApplication::applicationPid()));
}

void ServeSessionBus()
{
    if (programObjects())
        programObjects()->serve();
}
