// Notebooks on the web, from a server on this machine.
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/ReadNotebook.h"
#include "Files/TrustedPlaces.h"
#include "Files/WebFiles.h"
#include "Foundation/ShellState.h"
#include "Platform/MacWindow.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Desktop.h"
#include "Support/Documents.h"

#include <arpa/inet.h>
#include <atomic>
#include <gtest/gtest.h>
#include <map>
#include <string>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr char Stalls[] = "(a page that never comes)";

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

private:
    void serve() const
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
            const std::string answer = (page == pages.end() ? "HTTP/1.1 404 None" : "HTTP/1.1 200 OK") +
                                       std::string("\r\nConnection: close\r\nContent-Length: ") +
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
    test::loadDocuments();
    NoDialogMode = true;
    const WebServer server({{"/notes/a.nb", R"(Notebook[{Cell["a", "Text"]},
                                RelatedFilesMenu->{"b"->{"../b.nb", True, True, False}}])"},
                            {"/b.nb", "Notebook[{Cell[\"b\", \"Text\"]}]"}});
    MacWindow* const first = OpenFile(server.host + "/notes/a.nb");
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
    MacWindow* const second = OpenFileByName(page, "../b.nb");
    ASSERT_TRUE(second);
    EXPECT_EQ(URLOfLink(second->notebook(), "notes/a.nb"), server.host + "/notes/a.nb");
    EXPECT_FALSE(OpenFileByName(page, "none.nb"));

    // A page that takes the place of a trusted one has to win its own trust.
    const LiveOwner<Notebook> mine = LiveOwner<Notebook>::make();
    EXPECT_TRUE(IsFromTrustedPlace(*mine));
    EXPECT_TRUE(ReadNextFile(*mine, page.filePath));
    EXPECT_FALSE(IsFromTrustedPlace(*mine));
    EXPECT_TRUE(CloseAllNotebooks());
}

TEST(WebFiles, AreGivenUpWhenTheServerStalls)
{
    test::loadDocuments();
    const auto server = std::make_unique<WebServer>(std::map<std::string, std::string>{{"/slow.nb", Stalls}});
    const TimeLimitScope limit(std::chrono::milliseconds(300));
    EXPECT_FALSE(FetchURLToData({server->host + "/slow.nb"}));
    EXPECT_TRUE(limit.hasInterrupted());
}

TEST(WebFiles, StandInTheirFolder)
{
    test::loadDocuments();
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
