// A real desktop without a screen, where this process keeps the clipboard for programs that end.
#include "Platform/Exchange/ExchangedData.h"
#include "Platform/Waiting.h"

#include <array>
#include <cstdlib>
#include <gtest/gtest.h>
#include <memory>
#include <new>
#include <QProcess>
#include <QTimer>
#include <string>
#include <string_view>
#include <xcb/xcb.h>

namespace {

class Manager
{
public:
    explicit Manager(QByteArray const& display) : connection(xcb_connect(display.constData(), nullptr))
    {
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, window,
                          xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root, 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
        xcb_set_selection_owner(connection, window, atom("CLIPBOARD_MANAGER"), XCB_CURRENT_TIME);
        atom("KEPT"); // waits until that is done
    }
    ~Manager() { xcb_disconnect(connection); }
    Manager(Manager const&) = delete;
    Manager& operator=(Manager const&) = delete;

    // Takes what waits, and answers whether a program has got all it asked for.
    bool serve()
    {
        while (const Handle<xcb_generic_event_t> event{xcb_poll_for_event(connection)}) {
            const int type = event->response_type & 0x7f;
            if (type == XCB_SELECTION_REQUEST) {
                asked = *reinterpret_cast<xcb_selection_request_event_t const*>(event.get());
                xcb_convert_selection(connection, window, atom("CLIPBOARD"), atom("UTF8_STRING"),
                                      atom("KEPT"), XCB_CURRENT_TIME);
            } else if (type == XCB_SELECTION_NOTIFY) {
                keep();
                return true;
            }
            xcb_flush(connection);
        }
        return false;
    }

    std::string kept;

private:
    struct Free
    {
        void operator()(void* reply) const { std::free(reply); }
    };
    template <class T>
    using Handle = std::unique_ptr<T, Free>;

    xcb_atom_t atom(std::string_view name) const
    {
        return Handle<xcb_intern_atom_reply_t>(
                   xcb_intern_atom_reply(
                       connection,
                       xcb_intern_atom(connection, false, std::uint16_t(name.size()), name.data()), nullptr))
            ->atom;
    }
    void keep()
    {
        const Handle<xcb_get_property_reply_t> text(xcb_get_property_reply(
            connection, xcb_get_property(connection, true, window, atom("KEPT"), XCB_ATOM_ANY, 0, 1000),
            nullptr));
        kept.assign(static_cast<char const*>(xcb_get_property_value(text.get())),
                    std::size_t(xcb_get_property_value_length(text.get())));
        // An event has 32 bytes.
        alignas(xcb_selection_notify_event_t) std::array<char, 32> room{};
        auto& answer = *new (room.data()) xcb_selection_notify_event_t{};
        answer.response_type = XCB_SELECTION_NOTIFY;
        answer.requestor = asked.requestor;
        answer.selection = asked.selection;
        answer.target = asked.target;
        answer.property = asked.property;
        xcb_send_event(connection, false, asked.requestor, 0, room.data());
        xcb_flush(connection);
    }

    xcb_connection_t* const connection;
    const xcb_window_t window = xcb_generate_id(connection);
    xcb_selection_request_event_t asked{};
};

}

// The program, in a process of its own.
TEST(ClipboardManager, DISABLED_Program)
{
    Application& program = test::desktop();
    ExchangedItem item;
    item.addFormat(ExchangeFormat::Text, "copied");
    PutSystemClipboard({{std::move(item)}});
    QTimer::singleShot(0, [&] { program.quit(); });
    program.run();
}

TEST(ClipboardManager, KeepsWhatWasCopiedWhenTheProgramEnds)
{
    test::desktop();
    QProcess screen;
    screen.start(QStringLiteral("Xvfb"), {QStringLiteral("-displayfd"), QStringLiteral("1"),
                                          QStringLiteral("-nolisten"), QStringLiteral("tcp")});
    if (!screen.waitForStarted() || !screen.waitForReadyRead())
        GTEST_SKIP() << "no desktop here";
    const QByteArray display = ':' + screen.readLine().trimmed();
    {
        Manager manager(display);
        QProcess program;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QStringLiteral("DISPLAY"), QString::fromLatin1(display));
        environment.insert(QStringLiteral("QT_QPA_PLATFORM"), QStringLiteral("xcb"));
        program.setProcessEnvironment(environment);
        program.setProcessChannelMode(QProcess::MergedChannels);
        program.start(QCoreApplication::applicationFilePath(),
                      {QStringLiteral("--gtest_also_run_disabled_tests"),
                       QStringLiteral("--gtest_filter=ClipboardManager.DISABLED_Program")});
        bool isServed = false;
        while (!isServed && !program.waitForFinished(20) && program.state() != QProcess::NotRunning)
            isServed = manager.serve();
        EXPECT_TRUE(program.state() == QProcess::NotRunning || program.waitForFinished());
        EXPECT_EQ(manager.kept, "copied") << program.readAll().toStdString();
    }
    screen.terminate();
    screen.waitForFinished();
}
