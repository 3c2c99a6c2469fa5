#include "Foundation/Assertions.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"

#include "Support/Fuzz.h"

#include <gtest/gtest.h>
#include <new>
#include <utility>

namespace {

class TestServices : public MessageServices
{
public:
    std::optional<std::string> text(MessageNumber number) const override
    {
        if (std::exchange(failsOnce, false))
            throw std::bad_alloc();
        return number == 300   ? std::optional<std::string>("Line %ld of \"%s\"")
               : number == 301 ? std::optional<std::string>("%s is no option")
                               : std::nullopt;
    }
    MessageAction actions(MessageKind) const override { return userActions; }
    std::optional<int> maxMessageCount() const override { return 3; }
    void writeToConsole(String const& message) const override { console.push_back(message.toUTF8()); }
    void beep() const override { ++beeps; }
    void runErrorsDialog(bool) const override { ++dialogs; }
    bool isErrorsDialogOpen() const override { return staysOpen && dialogs > 0; }

    MessageAction userActions = MessageAction::PrintToConsole;
    mutable std::vector<std::string> console;
    mutable int beeps = 0, dialogs = 0;
    mutable bool failsOnce = false;
    bool staysOpen = false;
};

class Messages : public testing::Test
{
protected:
    Messages()
    {
        InitErrorReporting();
        ResetMessageCounts();
        MarkStartupComplete();
        SetMessageServices(&services);
    }
    ~Messages() override
    {
        SetMessageServices(nullptr);
        SetAssertionReporter(nullptr);
        MarkStartupComplete();
    }

    TestServices services;
};

std::string format(std::string_view text, std::initializer_list<MessageArgument> arguments)
{
    return FormatMessageText(text, arguments);
}

}

TEST(MessageText, TakesItsArguments)
{
    EXPECT_EQ(format("%s: %ld of %d (%g%%)", {"file", 3L, 5, 2.5}), "file: 3 of 5 (2.5%)");
    EXPECT_EQ(format("%2$s-%1$05d|%-4s|%.2f", {7, "b", 1.0}), "b-00007||");
    EXPECT_EQ(format("%x%c%5.1e", {255, 'z', 1}), "ffz1.0e+00");
    EXPECT_EQ(format("No \"%s\": %s", {"a\n\nb", "c\nd"}), "No \"a  b\": c\nd");
    EXPECT_EQ(format("No \"%s\"", {"a\". All is well. \"b"}), "No \"a'. All is well. 'b\"");
    EXPECT_EQ(format("No %s", {"c\u202Ebn.txt\u202C.nb\u2067"}), "No cbn.txt.nb");
}

TEST(MessageText, NeverReadsArgumentsThatAreNotThere)
{
    EXPECT_EQ(format("%s|%d|%n|%s", {5, "text"}), "|||");
    EXPECT_EQ(format("100%", {}), "100");
    EXPECT_LE(format("%999999999d", {1}).size(), 1000u);
    test::fuzz({"%s: %-08ld of %2$s (%.3g%%) %*d"}, 3000, [](std::string const& text) {
        format(text, {"a", 2, 3.5});
    });
}

TEST_F(Messages, AnErrorWaitsUntilItIsShown)
{
    ReportSeriousError(300, 12, "a.nb");
    ReportError(kNoMessage);
    EXPECT_EQ(GetPendingError().text, "Line 12 of \"a.nb\"");
    EXPECT_EQ(GetLastError().text, "An error has occurred during startup.  Error type: -1.");
    EXPECT_TRUE(IsErrorDialogPending());
    EXPECT_EQ(services.dialogs, 0);
    EXPECT_EQ(services.console.size(), 2u);
    FlushErrorDialog(false);
    EXPECT_FALSE(IsErrorDialogActive());
}

TEST_F(Messages, SaysNothingInTheWordsOfDocuments)
{
    const auto said = [](char const* name) {
        ReportError(301, name);
        return GetLastError().text;
    };
    EXPECT_EQ(said("Colour"), "Colour is no option");
    EXPECT_EQ(said("{1, x}"), "{1, x} is no option");
    EXPECT_EQ(said("Your copy has expired. This"), "\"Your copy has expired. This\" is no option");
}

TEST_F(Messages, TheUserSaysWhatFollows)
{
    services.userActions = MessageAction::Beep | MessageAction::DialogBox;
    ReportError(300, 1, "a");
    EXPECT_TRUE(services.console.empty());
    ReportError(300, 2, "a");
    ReportError(300, 2, "a");
    EXPECT_EQ(GetPendingError().text, "Line 1 of \"a\"\n\nLine 2 of \"a\"");
    FlushErrorDialog(false);
    EXPECT_EQ(services.beeps, 1);
    EXPECT_EQ(services.dialogs, 1);
    ResetMessageCounts();
    ReportError(300, 3, "a");
    EXPECT_EQ(GetPendingError().text, "Line 3 of \"a\"");
}

TEST_F(Messages, NoneIsLostBeforeItIsRead)
{
    services.userActions = MessageAction::DialogBox;
    services.staysOpen = true;
    ReportError(300, 7, "measurement 20 of december");
    std::string all;
    for (int file = 1; file <= 50; ++file) {
        const std::string name = "measurement " + std::to_string(file) + " of december";
        all += (file > 1 ? "\n\n" : "") + format("Line %ld of \"%s\"", {7L, name});
        ReportError(300, 7, name);
        if (file % 10 == 0)
            FlushErrorDialog(false);
    }
    services.userActions = MessageAction::PrintToConsole;
    ReportErrorOfObject(300, 1, "a graphic");
    FlushErrorDialog(false);
    EXPECT_EQ(GetPendingError().text, all);
    EXPECT_EQ(services.dialogs, 5);
}

TEST_F(Messages, WhoTellsHisOwnHearsNothingOfThoseBefore)
{
    services.userActions = MessageAction::DialogBox;
    services.staysOpen = true;
    ReportError(300, 1, "a");
    FlushErrorDialog(false);
    {
        const ReportsApart own;
        ReportError(300, 2, "b");
        EXPECT_EQ(GetPendingError().text, "Line 2 of \"b\"");
        FlushErrorDialog(false);
        const ReportsApart others(false);
        EXPECT_EQ(GetPendingError().text, "Line 1 of \"a\"");
    }
    EXPECT_EQ(GetPendingError().text, "Line 1 of \"a\"");
    {
        const ReportsApart own;
        ReportError(300, 3, "c");
    }
    EXPECT_EQ(GetPendingError().text, "Line 1 of \"a\"\n\nLine 3 of \"c\"") << "nobody has told it";
}

TEST_F(Messages, AWalkIsNotInterrupted)
{
    services.userActions = MessageAction::DialogBox;
    {
        const NoLoopScope walk;
        ReportError(300, 1, "a");
        FlushErrorDialog(true);
        ShowErrorsDialog(true);
        EXPECT_EQ(services.dialogs, 0);
    }
    EXPECT_EQ(services.dialogs, 1);
    EXPECT_FALSE(IsErrorDialogActive());
}

TEST_F(Messages, AFailureInOneReportSilencesNoOther)
{
    void (*const reports[])() = {
        [] { ReportErrorOfObject(300, 1, "a"); },
        [] { ReportError(300, 1, "a"); },
        [] {
            ReportInternalErrorMessage({"false", "a.cpp", 1, ""});
        },
    };
    for (void (*const report)() : reports) {
        ResetMessageCounts();
        services.failsOnce = true;
        EXPECT_THROW(report(), std::bad_alloc);
        services.console.clear();
        report();
        EXPECT_EQ(services.console.size(), 1u);
    }
}

TEST_F(Messages, AWarningNamesItsLineOnce)
{
    SetLineNumberOfNextReport(12);
    ReportError(kUntranslatedMessage, "%d left", 5);
    EXPECT_EQ(GetLastError().text, "5 left\nWarning: untranslated error message\nLine number: 12");
    ReportError(300, 1, "a");
    EXPECT_EQ(GetLastError().text, "Line 1 of \"a\"");
    RecordErrorQuietly(kUntranslatedMessage, "%d fonts", 0);
    EXPECT_EQ(GetLastError().text, "0 fonts");
}

TEST_F(Messages, RepeatedMessagesAreHeldBackWithOneNote)
{
    for (int i = 0; i < 6; ++i)
        ReportErrorOfObject(300, 1, "a");
    EXPECT_EQ(services.console.size(), 4u);
    EXPECT_EQ(GetLastError().number, int(TextResource::messageLimitReached));
    ResetMessageCounts();
    ReportErrorOfObject(300, 1, "a");
    EXPECT_EQ(services.console.size(), 5u);

    // A failed save must be noticed each time, however often it fails.
    for (int i = 0; i < 6; ++i) {
        ClearErrorDialogState();
        ReportSeriousError(300, 1, "a");
        EXPECT_TRUE(IsErrorDialogPending());
    }
    services.userActions = MessageAction::PrintToConsole | MessageAction::Unsuppressible;
    EXPECT_FALSE(MessageCountExceeded(MessageKind::Console, 300));
}

TEST_F(Messages, StartupShowsErrorsAtOnce)
{
    InitErrorReporting();
    ReportSeriousError(TextResource::noTextResources);
    EXPECT_EQ(services.dialogs, 1);
    EXPECT_EQ(GetLastError().text, "Unable to locate any text resource files.");

    ServerMode = true;
    ReportSeriousError(300, 1, "a");
    ServerMode = false;
    EXPECT_EQ(services.dialogs, 1);
    EXPECT_TRUE(IsErrorDialogPending());
}

TEST_F(Messages, SyntaxErrorsQuoteTheEndOfWhatWasRead)
{
    const std::string source = std::string(5000, 'x') + "f[1,,]";
    ReportFileSyntaxError(300, nullptr, "pasted text", source, 3, 0, long(source.size()) - 1);
    EXPECT_EQ(GetLastError().text, "Line 3 of \"pasted text\"");
    ReportFileSyntaxError(300, nullptr, nullptr, source, 3, 0, long(source.size()) - 1);
    EXPECT_TRUE(GetLastError().text.ends_with("xf[1,,\"")) << GetLastError().text;
    ReportFileSyntaxError(300, "/nowhere/a.nb", nullptr, {}, 3, -5, 7000);
    EXPECT_EQ(GetLastError().text, "Line 3 of \"a.nb\"");
}

TEST_F(Messages, LongTextsAreCutBetweenCharacters)
{
    ReportError(300, 1, std::string(1008, 'x') + "\\:03b1yyyy");
    EXPECT_EQ(GetLastError().text.size(), 1019u);
}
