// Notebooks on the web, from a server on this machine.
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/TrustedPlaces.h"
#include "Files/WebFiles.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/MainLoop.h"
#include "Notebook/PageHistory.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Exchange/WebPages.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Documents.h"

#include <arpa/inet.h>
#include <atomic>
#include <functional>
#include <gtest/gtest.h>
#include <map>
#include <QApplication>
#include <QLineEdit>
#include <QPushButton>
#include <string>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr char Stalls[] = "(a page that never comes)";
constexpr char ForKnownUsers[] = "(for me:secret) ", MovesTo[] = "(moved) ";

// Answers one request after the other until it goes.
class WebServer
{
public:
    explicit WebServer(std::map<std::string, std::string> pages) : pages(std::move(pages))
    {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        listener = socket(AF_INET, SOCK_STREAM, 0);
        bind(listener, reinterpret_cast<sockaddr*>(&address), size);
        listen(listener, 8);
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
        host = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
        thread = std::thread([this] { serve(); });
    }
    ~WebServer()
    {
        shutdown(listener, SHUT_RDWR);
        thread.join();
        close(listener);
    }

    std::string host;
    std::atomic<bool> tellsSecrets = false; // to whoever listens there

private:
    void serve()
    {
        for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client)) {
            char request[4096];
            const ssize_t length = recv(client, request, sizeof request, 0);
            const std::string line(request, std::size_t(std::max<ssize_t>(length, 0)));
            const std::size_t start = line.find(' ') + 1;
            const auto page = pages.find(line.substr(start, line.find(' ', start) - start));
            const std::string body = page == pages.end() ? "" : page->second;
            if (body == Stalls) {
                accept(listener, nullptr, nullptr); // until the server goes
                continue;
            }
            const bool isKnown = line.find("Authorization: Basic bWU6c2VjcmV0") != line.npos;
            tellsSecrets = tellsSecrets || line.find("Authorization") != line.npos;
            const std::string status = page == pages.end() ? "404 None"
                                       : body.starts_with(MovesTo)
                                           ? "302 Moved\r\nLocation: " + body.substr(sizeof MovesTo - 1)
                                       : body.starts_with(ForKnownUsers) && !isKnown
                                           ? "401 Who\r\nWWW-Authenticate: Basic realm=\"Notes\""
                                           : "200 OK";
            const std::string answer = "HTTP/1.1 " + status + "\r\nConnection: close\r\nContent-Length: " +
                                       std::to_string(body.size()) + "\r\n\r\n" + body;
            send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
        }
    }

    std::map<std::string, std::string> const pages;
    int listener = -1;
    std::thread thread;
};

}

TEST(WebFiles, OpenWithTheirLinks)
{
    NoDialogMode = true;
    const WebServer server({{"/notes/a.nb", R"(Notebook[{Cell["a", "Text"]},
                                RelatedFilesMenu->{"b"->{"../b.nb", True, True, False}}])"},
                            {"/b.nb", "Notebook[{Cell[\"b\", \"Text\"]}]"},
                            {"/new.nb", MovesTo + std::string("/notes/a.nb")}});
    DesktopWindow* const first = OpenFile(server.host + "/notes/a.nb");
    ASSERT_TRUE(first);
    Notebook& page = *first->notebook();
    EXPECT_EQ(page.cells.size(), 1);
    EXPECT_FALSE(page.isModified());
    EXPECT_TRUE(page.needsNewName);
    EXPECT_FALSE(FindNotebookOfFile(URLToCachePath(server.host + "/b.nb"))) << "opened unasked";
    EXPECT_FALSE(IsFromTrustedPlace(page));
    // Also by another way to the copy.
    const test::TemporaryDirectory folder;
    const std::filesystem::path copy = page.filePath;
    std::filesystem::create_directory_symlink(copy.parent_path(), folder / "way");
    EXPECT_TRUE(IsInWebCache(folder / "way/a.nb"));
    EXPECT_FALSE(IsInWebCache(folder / "a.nb"));
    EXPECT_EQ(URLOfLink(&page, "../b.nb"), server.host + "/b.nb");
    EXPECT_EQ(URLOfLink(&page, "/b.nb"), server.host + "/b.nb");
    DesktopWindow* const second = OpenFileByName(page, "../b.nb");
    ASSERT_TRUE(second);
    EXPECT_EQ(URLOfLink(second->notebook(), "notes/a.nb"), server.host + "/notes/a.nb");
    EXPECT_FALSE(OpenFileByName(page, "none.nb"));
    EXPECT_EQ(OpenFileByName(page, "/new.nb"), first) << "it has moved there";

    // A page that takes the place of a trusted one has to win its own trust.
    const LiveOwner<Notebook> mine = LiveOwner<Notebook>::make();
    EXPECT_TRUE(IsFromTrustedPlace(*mine));
    EXPECT_TRUE(ReadNextFile(*mine, page.filePath));
    EXPECT_FALSE(IsFromTrustedPlace(*mine));
    EXPECT_TRUE(CloseAllNotebooks());
}

TEST(WebFiles, OpenForWhomTheSiteKnows)
{
    NoDialogMode = true;
    WebServer other({{"/a.nb", "free"}, {"/b.nb", ForKnownUsers}});
    const WebServer server({{"/a.nb", ForKnownUsers},
                            {"/b.nb", MovesTo + other.host + "/a.nb"},
                            {"/c.nb", MovesTo + other.host + "/b.nb"}});
    WebAnswer answer = FetchWebPage({server.host + "/a.nb"});
    EXPECT_FALSE(answer.page);
    EXPECT_EQ(answer.askingSite, server.host);
    EXPECT_EQ(answer.room, "Notes");
    const std::vector<WebLogIn> known = {{server.host, "me", "secret"}}, wrong = {{server.host, "me", "x"}};
    EXPECT_EQ(FetchWebPage({.url = server.host + "/a.nb", .logIns = known}).page, ForKnownUsers);
    EXPECT_EQ(FetchWebPage({.url = server.host + "/a.nb", .logIns = wrong}).askingSite, server.host);
    // A site that a page has moved to learns nothing.
    EXPECT_EQ(FetchWebPage({.url = server.host + "/b.nb", .logIns = known}).page, "free");
    EXPECT_EQ(FetchWebPage({.url = server.host + "/c.nb", .logIns = known}).askingSite, other.host);
    EXPECT_FALSE(other.tellsSecrets);
    EXPECT_FALSE(FetchURLToData({server.host + "/a.nb"})) << "nobody can answer";
    EXPECT_EQ(URLForOthers("https://me:secret@host/a@b.nb#c"), "https://host/a@b.nb#c");
    EXPECT_EQ(URLForOthers("me@b.nb"), "me@b.nb");
}

// Once for each site and run of the program, and again after a wrong answer.
TEST(WebFiles, AskWhoTheUserIs)
{
    NoDialogMode = false;
    const WebServer server({{"/a.nb", ForKnownUsers}, {"/b.nb", ForKnownUsers}});
    std::vector<std::string> answers = {"secret", "wrong"};
    std::function<void()> const logIn = [&] {
        QWidget* const dialog = QApplication::activeModalWidget();
        if (!dialog)
            return GetMainLoop()->call(logIn);
        const QList<QLineEdit*> fields = dialog->findChildren<QLineEdit*>();
        ASSERT_EQ(fields.size(), 2);
        EXPECT_EQ(fields[1]->echoMode(), QLineEdit::Password);
        fields[0]->setText("me");
        fields[1]->setText(QString::fromStdString(answers.back()));
        answers.pop_back();
        if (!answers.empty())
            GetMainLoop()->call(logIn);
        for (QPushButton* const button : dialog->findChildren<QPushButton*>())
            if (button->text().remove('&') == "Log In")
                return button->click();
        ADD_FAILURE() << "no button";
    };
    GetMainLoop()->call(logIn);
    EXPECT_EQ(FetchURLToData({server.host + "/a.nb"}), ForKnownUsers);
    EXPECT_TRUE(answers.empty());
    EXPECT_EQ(FetchURLToData({server.host + "/b.nb"}), ForKnownUsers) << "asked nothing";
    NoDialogMode = true;
}

TEST(WebFiles, AreGivenUpWhenTheServerStalls)
{
    const auto server = std::make_unique<WebServer>(std::map<std::string, std::string>{{"/slow.nb", Stalls}});
    const TimeLimitScope limit(std::chrono::milliseconds(300));
    EXPECT_FALSE(FetchURLToData({server->host + "/slow.nb"}));
    EXPECT_TRUE(limit.hasInterrupted());
}

TEST(WebFiles, StandInTheirFolder)
{
    constexpr struct
    {
        char const* url;
        bool hasPlace, isNotebook;
    } cases[] = {
        {"http://host/a/b.nb", true, true},
        {"https://me:secret@host/a.nb#tag", true, true},
        {"http://host/../../.bashrc", false, false},
        {"http://../x.nb", false, true},
        {"http://host", true, false},
        {"http://host/", true, false},
        {"http://host/a.html", true, false},
        {"http://host/a.q?x=1", true, true},
        {"http://", false, false},
        {"mailto:a.nb", false, false},
    };
    for (auto const& [url, hasPlace, isNotebook] : cases) {
        const std::string path = IsURL(url) ? URLToCachePath(url) : "";
        EXPECT_EQ(!path.empty(), hasPlace) << url;
        EXPECT_EQ(path.empty() || IsInWebCache(path), true) << path;
        EXPECT_EQ(path.find("secret"), path.npos);
        EXPECT_EQ(IsNotebookURL(url), isNotebook) << url;
    }
}
