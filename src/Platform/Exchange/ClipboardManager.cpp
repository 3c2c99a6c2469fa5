#include "Platform/Exchange/ClipboardManager.h"

#include "Platform/Exchange/ExchangedData.h"
#include "Platform/Toolkit/ToolkitLoop.h"

#include <cstdlib>
#include <memory>
#include <QAbstractNativeEventFilter>
#include <QEventLoop>
#include <QGuiApplication>
#include <QTimer>
#include <string_view>
#include <xcb/xcb.h>

namespace {

constexpr int SentByOthers = 0x80;

xcb_atom_t atomOf(xcb_connection_t* connection, std::string_view name)
{
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(
            connection, xcb_intern_atom(connection, false, std::uint16_t(name.size()), name.data()), nullptr),
        &std::free);
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

// The manager fetches all forms of the content, which the toolkit gives it, and answers then.
class Request final : public QAbstractNativeEventFilter
{
public:
    Request(xcb_connection_t* connection, xcb_atom_t manager) : window_(xcb_generate_id(connection))
    {
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, window_, root, 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
        // The property would list the forms to keep: without a value, all.
        xcb_convert_selection(connection, window_, manager, atomOf(connection, "SAVE_TARGETS"),
                              atomOf(connection, "QUORVELLINE_KEPT"), XCB_CURRENT_TIME);
        xcb_flush(connection);
    }

    bool isAnswered() const { return isAnswered_; }

    bool nativeEventFilter(QByteArray const&, void* message, qintptr*) override
    {
        auto const& event = *static_cast<xcb_generic_event_t const*>(message);
        if ((event.response_type & ~SentByOthers) != XCB_SELECTION_NOTIFY ||
            static_cast<xcb_selection_notify_event_t const*>(message)->requestor != window_)
            return false;
        isAnswered_ = true;
        return true;
    }

private:
    const xcb_window_t window_; // goes with the program
    bool isAnswered_ = false;
};

bool hasOwner(xcb_connection_t* connection, xcb_atom_t selection)
{
    const std::unique_ptr<xcb_get_selection_owner_reply_t, decltype(&std::free)> reply(
        xcb_get_selection_owner_reply(connection, xcb_get_selection_owner(connection, selection), nullptr),
        &std::free);
    return reply && reply->owner != XCB_NONE;
}

}

// The toolkit does this where its application object ends, and ours does not.
void HandToClipboardManager(std::chrono::milliseconds patience)
{
    auto const* const desktop = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    // Without a screen there may be the interface, and no connection.
    xcb_connection_t* const connection = desktop ? desktop->connection() : nullptr;
    if (!connection || !OwnsSystemClipboard())
        return;
    const xcb_atom_t manager = atomOf(connection, "CLIPBOARD_MANAGER");
    if (!hasOwner(connection, manager))
        return;
    Request request(connection, manager);
    qGuiApp->installNativeEventFilter(&request);
    const PollScope poll;
    QTimer end;
    end.setSingleShot(true);
    end.start(patience);
    while (!request.isAnswered() && end.isActive())
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
}
