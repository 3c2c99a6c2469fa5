#include "Platform/Toolkit/DeadKeys.h"

#include "Platform/Toolkit/InputQueue.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <memory>
#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QInputMethod>
#include <QLocale>
#include <QStandardPaths>
#include <string_view>
#include <sys/mman.h>
#include <unistd.h>
#include <utility>
#include <xcb/xcb.h>

namespace {

constexpr xcb_keysym_t DeadCircumflex = 0xfe52;
constexpr int SentByOthers = 0x80;

// With a sign of its own; 0 for any other. Desktop and toolkit count dead keys in the same order.
int deadKeyOf(xcb_keysym_t sign)
{
    constexpr int DeadGrave = 0xfe50;
    const int key = Qt::Key_Dead_Grave + int(sign) - DeadGrave;
    return SignOfDeadKey(key) == key ? 0 : key;
}

// What it puts on a letter; 0 for any other key.
char16_t markOf(int key)
{
    constexpr std::pair<int, char16_t> marks[] = {
        {Qt::Key_Dead_Grave, 0x300},       {Qt::Key_Dead_Acute, 0x301},     {Qt::Key_Dead_Circumflex, 0x302},
        {Qt::Key_Dead_Tilde, 0x303},       {Qt::Key_Dead_Macron, 0x304},    {Qt::Key_Dead_Breve, 0x306},
        {Qt::Key_Dead_Abovedot, 0x307},    {Qt::Key_Dead_Diaeresis, 0x308}, {Qt::Key_Dead_Abovering, 0x30A},
        {Qt::Key_Dead_Doubleacute, 0x30B}, {Qt::Key_Dead_Caron, 0x30C},     {Qt::Key_Dead_Cedilla, 0x327},
        {Qt::Key_Dead_Ogonek, 0x328}};
    auto const* const found = std::ranges::find(marks, key, &std::pair<int, char16_t>::first);
    return found == std::end(marks) ? u'\0' : found->second;
}

bool isModifier(xcb_keysym_t sign)
{
    return (sign >= 0xffe1 && sign <= 0xffee) || (sign >= 0xfe01 && sign <= 0xfe13);
}

template <class Reply>
using ReplyHandle = std::unique_ptr<Reply, decltype(&std::free)>;

// What the keys have. The desktop may be far away, so it is asked once, and again when the user has changed
// the keyboard.
class Keyboard
{
public:
    explicit Keyboard(xcb_connection_t* connection) : connection(connection)
    {
        constexpr std::string_view name = "XKEYBOARD";
        const ReplyHandle<xcb_query_extension_reply_t> extension(
            xcb_query_extension_reply(
                connection, xcb_query_extension(connection, std::uint16_t(name.size()), name.data()),
                nullptr),
            &std::free);
        if (extension && extension->present)
            keyboardEvent = extension->first_event;
    }

    void follow(xcb_generic_event_t const& event)
    {
        // The kind stands behind the type: another keyboard, or other signs on its keys.
        constexpr int NewKeyboard = 0, NewSigns = 1;
        const int type = event.response_type & ~SentByOthers;
        if (type == XCB_MAPPING_NOTIFY ||
            (type == keyboardEvent && (event.pad0 == NewKeyboard || event.pad0 == NewSigns)))
            signs.reset();
    }

    // In the first two layouts. With AltGr a key has two more signs, which stand behind those of both
    // layouts.
    xcb_keysym_t signOf(xcb_key_press_event_t const& press)
    {
        constexpr int GroupShift = 13, GroupMask = 3;
        const int group = press.state >> GroupShift & GroupMask;
        if (group > 1)
            return XCB_NO_SYMBOL;
        xcb_setup_t const& setup = *xcb_get_setup(connection);
        if (!signs)
            signs.reset(xcb_get_keyboard_mapping_reply(
                connection,
                xcb_get_keyboard_mapping(connection, setup.min_keycode,
                                         std::uint8_t(setup.max_keycode - setup.min_keycode + 1)),
                nullptr));
        constexpr int WithAltGr = 4;
        const int place = group * 2 + (press.state & XCB_MOD_MASK_SHIFT ? 1 : 0) +
                          (press.state & XCB_MOD_MASK_5 ? WithAltGr : 0);
        if (!signs || press.detail < setup.min_keycode || place >= signs->keysyms_per_keycode)
            return XCB_NO_SYMBOL;
        return xcb_get_keyboard_mapping_keysyms(
            signs.get())[(press.detail - setup.min_keycode) * signs->keysyms_per_keycode + place];
    }

private:
    xcb_connection_t* const connection;
    int keyboardEvent = -1; // where the server knows of it
    ReplyHandle<xcb_get_keyboard_mapping_reply_t> signs{nullptr, &std::free};
};

}

DeadKeys& DeadKeys::shared()
{
    static DeadKeys keys;
    return keys;
}

bool DeadKeys::nativeEventFilter(QByteArray const& type, void* message, qintptr*)
{
    auto const* const desktop = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!desktop || type != "xcb_generic_event_t")
        return false;
    static Keyboard keyboard(desktop->connection());
    auto const& event = *static_cast<xcb_generic_event_t const*>(message);
    keyboard.follow(event);
    if ((event.response_type & ~SentByOthers) != XCB_KEY_PRESS)
        return false;
    auto const& press = *static_cast<xcb_key_press_event_t const*>(message);
    const bool wasSign = isShortcut_ || isPower_;
    isShortcut_ = press.state & XCB_MOD_MASK_CONTROL;
    const xcb_keysym_t sign = keyboard.signOf(press);
    isPower_ = !isShortcut_ && sign == DeadCircumflex;
    follow(isShortcut_ ? XCB_NO_SYMBOL : sign, press.detail, press.time);
    if (wasSign || isShortcut_ || isPower_)
        QGuiApplication::inputMethod()->update(Qt::ImEnabled);
    return false;
}

bool DeadKeys::endsPower(QKeyEvent const& press)
{
    if (press.key() == Qt::Key_Shift || press.key() == Qt::Key_AltGr)
        return false;
    const bool isPower = press.key() == Qt::Key_Dead_Circumflex && !(press.modifiers() & Qt::ControlModifier);
    const bool ends = hasTypedPower_ && (isPower || press.key() == Qt::Key_Space);
    hasTypedPower_ = isPower && !ends;
    return ends;
}

bool DeadKeys::areHidden()
{
    constexpr QLocale::Language composed[] = {QLocale::Chinese, QLocale::Japanese, QLocale::Korean,
                                              QLocale::Vietnamese};
    static const bool are = QGuiApplication::platformName().startsWith(QLatin1String("wayland")) &&
                            std::ranges::find(composed, QLocale::system().language()) == std::end(composed);
    return are;
}

std::optional<QString> DeadKeys::join(QKeyEvent const& press)
{
    const bool isCommand = press.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const char16_t mark = isCommand ? u'\0' : markOf(press.key());
    if (!joining_) {
        joining_ = mark ? press.key() : 0;
        return mark ? std::optional(QString()) : std::nullopt;
    }
    if (press.key() == Qt::Key_Shift || press.key() == Qt::Key_AltGr)
        return std::nullopt;
    const int before = std::exchange(joining_, 0);
    const QString text = press.text();
    const QString sign = SignOfDeadKey(before) == before ? QString() : QString(QChar(SignOfDeadKey(before)));
    if (mark && press.key() != before)
        joining_ = press.key();
    if (mark || text == QLatin1String(" "))
        return sign;
    if (isCommand || text.isEmpty() || !text.front().isPrint())
        return std::nullopt;
    const QString joined = (text + QChar(markOf(before))).normalized(QString::NormalizationForm_C);
    return joined.size() == text.size() ? joined : sign + text;
}

void DeadKeys::follow(quint32 sign, quint32 key, quint32 time)
{
    if (isModifier(sign))
        return;
    if (waiting_.key) {
        keysBehind_.push_back({waiting_, key, time});
        waiting_ = {}; // two dead keys make a sign by themselves
    } else
        waiting_ = {deadKeyOf(sign), time};
}

int DeadKeys::lostBefore(QKeyEvent const& press)
{
    const InputQueue::PressedKey key = InputQueue::shared().keyOf(press);
    if (SignOfDeadKey(press.key()) != press.key())
        typed_ = {press.key(), key.time};
    const auto found = std::ranges::find_if(
        keysBehind_, [&](KeyBehind const& each) { return each.time == key.time && each.key == key.number; });
    if (found == keysBehind_.end()) {
        std::erase_if(keysBehind_, [&](KeyBehind const& each) { return qint32(key.time - each.time) > 0; });
        return 0;
    }
    const DeadKey before = found->before;
    keysBehind_.erase(keysBehind_.begin(), found + 1);
    return before == typed_ || press.modifiers() & Qt::ControlModifier ? 0 : before.key;
}

std::optional<QString> DeadKeys::powerIn(QString const& composed)
{
    if (keysBehind_.empty() || composed.isEmpty())
        return std::nullopt;
    const int before = keysBehind_.front().before.key;
    keysBehind_.erase(keysBehind_.begin());
    const QString parts = composed.normalized(QString::NormalizationForm_D);
    if (before != Qt::Key_Dead_Circumflex || parts.size() != 2 || parts.back() != QChar(markOf(before)))
        return std::nullopt;
    return QLatin1Char('^') + parts.front();
}

int SignOfDeadKey(int key)
{
    constexpr std::pair<int, char> signs[] = {
        {Qt::Key_Dead_Grave, '`'},     {Qt::Key_Dead_Acute, '\''},     {Qt::Key_Dead_Circumflex, '^'},
        {Qt::Key_Dead_Tilde, '~'},     {Qt::Key_Dead_Macron, '-'},     {Qt::Key_Dead_Abovedot, '.'},
        {Qt::Key_Dead_Diaeresis, '"'}, {Qt::Key_Dead_Cedilla, ','},    {Qt::Key_Dead_Stroke, '/'},
        {Qt::Key_Dead_Lowline, '_'},   {Qt::Key_Dead_Doubleacute, '"'}};
    auto const* const found = std::ranges::find(signs, key, &std::pair<int, char>::first);
    return found == std::end(signs) ? key : found->second;
}

void KeepCompositions()
{
    constexpr char const* chosen = "XCOMPOSEFILE";
    if (qEnvironmentVariableIsSet(chosen))
        return;
    QByteArray rules = "include \"%L\"\n"; // those of the language
    const QString settings = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
    for (QString const& path :
         {settings + QStringLiteral("/XCompose"), QDir::homePath() + QStringLiteral("/.XCompose")})
        if (QFile own(path); own.open(QFile::ReadOnly)) {
            rules = own.readAll();
            break;
        }
    const int memory = memfd_create("XCompose", MFD_CLOEXEC);
    if (QFile file; memory >= 0 && file.open(memory, QFile::WriteOnly) && file.write(rules) == rules.size())
        qputenv(chosen, "/proc/" + QByteArray::number(getpid()) + "/fd/" + QByteArray::number(memory));
}
