#include "Platform/Toolkit/DeadKeys.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <memory>
#include <QGuiApplication>
#include <QInputMethod>
#include <utility>
#include <xcb/xcb.h>

namespace {

constexpr xcb_keysym_t DeadCircumflex = 0xfe52;

// What the key has without AltGr, in the first two layouts.
xcb_keysym_t signOf(xcb_key_press_event_t const& press)
{
    constexpr int GroupShift = 13, GroupMask = 3;
    const int group = press.state >> GroupShift & GroupMask;
    auto const* const desktop = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!desktop || group > 1 || press.state & XCB_MOD_MASK_5)
        return XCB_NO_SYMBOL;
    xcb_connection_t* const connection = desktop->connection();
    const std::unique_ptr<xcb_get_keyboard_mapping_reply_t, decltype(&std::free)> signs(
        xcb_get_keyboard_mapping_reply(connection, xcb_get_keyboard_mapping(connection, press.detail, 1),
                                       nullptr),
        &std::free);
    const int place = group * 2 + (press.state & XCB_MOD_MASK_SHIFT ? 1 : 0);
    return signs && place < xcb_get_keyboard_mapping_keysyms_length(signs.get())
               ? xcb_get_keyboard_mapping_keysyms(signs.get())[place]
               : XCB_NO_SYMBOL;
}

}

DeadKeys& DeadKeys::shared()
{
    static DeadKeys keys;
    return keys;
}

bool DeadKeys::nativeEventFilter(QByteArray const& type, void* message, qintptr*)
{
    constexpr int SentByOthers = 0x80;
    auto const& press = *static_cast<xcb_key_press_event_t const*>(message);
    if (type != "xcb_generic_event_t" || (press.response_type & ~SentByOthers) != XCB_KEY_PRESS)
        return false;
    const bool wasSign = isShortcut_ || isPower_;
    isShortcut_ = press.state & XCB_MOD_MASK_CONTROL;
    isPower_ = !isShortcut_ && signOf(press) == DeadCircumflex;
    if (wasSign || isShortcut_ || isPower_)
        QGuiApplication::inputMethod()->update(Qt::ImEnabled);
    return false;
}

bool DeadKeys::endsPower(QKeyEvent const& press)
{
    if (press.key() == Qt::Key_Shift)
        return false;
    const bool isPower = press.key() == Qt::Key_Dead_Circumflex && !(press.modifiers() & Qt::ControlModifier);
    const bool ends = hasTypedPower_ && (isPower || press.key() == Qt::Key_Space);
    hasTypedPower_ = isPower && !ends;
    return ends;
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
