#include "Resources/Preferences.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/OptionDirectories.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/FullDisk.h"
#include "Support/Fuzz.h"
#include "Support/SilentDisk.h"

#include <gtest/gtest.h>

namespace {

constexpr char noOptions[] = "SetOptions[$FrontEnd]\n";

// Its timers wait until the test lets them fire.
class HeldTimers : public MainLoop
{
public:
    HeldTimers() { SetMainLoop(this); }
    ~HeldTimers() override { SetMainLoop(nullptr); }

    void fire()
    {
        std::exchange(pending, [] {})();
    }

    std::unique_ptr<Timer> makeTimer(std::function<void()> fired) override
    {
        pending = std::move(fired);
        return std::make_unique<HeldTimer>();
    }
    std::unique_ptr<Watcher> watch(int, std::function<void()>) override { return nullptr; }
    void call(std::function<void()>) override {}
    void requestIdlePass() override { ++idlePassesRequested; }

    int idlePassesRequested = 0;

private:
    struct HeldTimer : Timer
    {
        void start(double, bool) override {}
        void stop() override {}
    };

    std::function<void()> pending = [] {};
};

class Preferences : public testing::Test
{
protected:
    void SetUp() override
    {
        forgetOptions();
        GetStartupDirectories().settings = root.path();
        std::filesystem::create_directories(root / "FrontEnd");
        SetPreferencesQuestion(nullptr);
    }

    void TearDown() override
    {
        SavePreferences(true); // or the next test would still owe it
        forgetOptions();
        CleanStartFlag = false;
    }

    void forgetOptions() { ApplyGlobalOptionChanges(CellStyleWithNothingSet(GetBaseCellStyle())); }

    void start()
    {
        forgetOptions();
        LoadPreferences(InitPass::Early);
        LoadPreferences(InitPass::Full);
    }

    void setHomePage(char const* name)
    {
        ApplyGlobalOptionChanges(SetCellStyleString(GetGlobalCellStyle(), StyleOption::HomePage, name, true));
        PreferencesChanged(false);
    }

    void saveAnotherOption()
    {
        ApplyGlobalOptionChanges(
            SetCellStyleBool(GetGlobalCellStyle(), StyleOption::ShowFrameRateCounter, true));
        PreferencesChanged(false);
        timers.fire();
        SavePreferences(false);
    }

    std::string homePage() { return GetCellStyleString(GetGlobalCellStyle(), StyleOption::HomePage); }

    std::string text(std::string const& name = "init.q")
    {
        return test::readFile(root / ("FrontEnd/" + name));
    }

    test::TemporaryDirectory root;
    HeldTimers timers;
};

}

TEST_F(Preferences, ComeBackAtTheNextStart)
{
    start();
    EXPECT_EQ(text(), noOptions);
    setHomePage("two");
    setHomePage("one");
    SavePreferences(false);
    EXPECT_EQ(text(), noOptions);
    timers.fire();
    EXPECT_EQ(timers.idlePassesRequested, 1);
    SavePreferences(false);
    EXPECT_EQ(text(), "SetOptions[$FrontEnd, \nHomePage->\"one\"\n]\n");
    start();
    EXPECT_EQ(homePage(), "one");
}

TEST_F(Preferences, TakeTheLinesThatPeopleAdd)
{
    start();
    root.write("FrontEnd/init.q", text() + "SetOptions[$FrontEnd, HomePage -> \"added\"]\n");
    start();
    EXPECT_EQ(homePage(), "added");
}

TEST_F(Preferences, ThatAreDamagedAreKept)
{
    const std::string damaged = "SetOptions[$FrontEnd, HomePage -> \"one\"";
    root.write("FrontEnd/init.q", damaged);
    start();
    EXPECT_EQ(homePage(), "");
    EXPECT_EQ(text(), damaged);
    setHomePage("two");
    SavePreferences(true);
    EXPECT_EQ(text("init.q.old"), damaged);
    EXPECT_EQ(GetLastError().number, int(TextResource::damagedPreferencesKept));
    start();
    EXPECT_EQ(homePage(), "two");
}

TEST_F(Preferences, StayWhenTheDiskIsFull)
{
    start();
    setHomePage("one");
    SavePreferences(true);
    const std::string before = text();

    setHomePage("two");
    {
        const test::FullDisk full(10);
        SavePreferences(true);
    }

    EXPECT_EQ(text(), before);
    EXPECT_EQ(GetLastError().number, int(TextResource::preferencesNotSaved));
    SavePreferences(true);
    EXPECT_NE(text().find("two"), std::string::npos);
}

TEST_F(Preferences, WaitForADiskThatIsSilent)
{
    start();
    setHomePage("one");
    const std::string before = text();
    {
        const test::SilentDisk silent;
        SavePreferences(true);
        EXPECT_EQ(text(), before);
    }
    while (!IsInReach(GetCurrentPreferencesPath())) {
    }
    SavePreferences(true);
    EXPECT_NE(text().find("one"), std::string::npos);
}

TEST_F(Preferences, OfAVersionStandApart)
{
    root.write("FrontEnd/init.q", "SetOptions[$FrontEnd, VersionedPreferences -> True]");
    start();
    setHomePage("one");
    SavePreferences(true);
    const std::string versioned = std::string(GetProductVersion()) + "_init.q";
    EXPECT_EQ(GetCurrentPreferencesPath(), root / "FrontEnd/" + versioned);
    EXPECT_NE(text(versioned).find("one"), std::string::npos);
    EXPECT_EQ(text(), "SetOptions[$FrontEnd, \"VersionedPreferences\"->True]\n");
    start();
    EXPECT_EQ(homePage(), "one");
}

TEST_F(Preferences, OfAVersionCountFromTheFirstPassOn)
{
    const std::string versioned = "FrontEnd/" + std::string(GetProductVersion()) + "_init.q";
    root.write("FrontEnd/init.q", "SetOptions[$FrontEnd, \"VersionedPreferences\"->True]");
    root.write(versioned, "SetOptions[$FrontEnd, Language -> \"French\"]");
    LoadPreferences(InitPass::Early);
    EXPECT_STREQ(GetCellStyleString(GetGlobalCellStyle(), StyleOption::Language), "French");
}

TEST_F(Preferences, OfAVersionThatWereNotReadAreKept)
{
    const std::string versioned = std::string(GetProductVersion()) + "_init.q";
    const std::string earlier = "SetOptions[$FrontEnd, HomePage -> \"earlier\"]";
    root.write("FrontEnd/" + versioned, earlier);
    start();
    ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), StyleOption::VersionedPreferences, true));
    for (char const* page : {"one", "two"}) {
        setHomePage(page);
        SavePreferences(true);
    }
    EXPECT_EQ(text(versioned + ".old"), earlier);
    EXPECT_FALSE(std::filesystem::exists(root / ("FrontEnd/" + versioned + ".old2")));
}

TEST_F(Preferences, AskOneQuestionAtATime)
{
    static int questions;
    static std::function<void(bool)> answer;
    questions = 0;
    SetPreferencesQuestion([](std::string const&, std::function<void(bool)> given) {
        ++questions;
        answer = std::move(given);
        // The question's own loop runs idle tasks.
        SavePreferences(false);
    });
    start();
    root.write("FrontEnd/init.q", "SetOptions[$FrontEnd, HomePage -> \"two\"]");
    setHomePage("one");
    timers.fire();
    SavePreferences(false);
    setHomePage("three");
    timers.fire();
    SavePreferences(false);
    EXPECT_EQ(questions, 1);
    EXPECT_NE(text().find("two"), std::string::npos);
    answer(true);
    EXPECT_NE(text().find("three"), std::string::npos);
}

TEST_F(Preferences, TakeOverWhatAnotherCopyHasChanged)
{
    SetPreferencesQuestion([](std::string const&, std::function<void(bool)>) {
        ADD_FAILURE() << "both have changed something else";
    });
    start();
    root.write("FrontEnd/init.q", "SetOptions[$FrontEnd, HomePage -> \"two\"]");
    saveAnotherOption();
    EXPECT_EQ(homePage(), "two");
    EXPECT_NE(text().find("\"two\""), std::string::npos);
    EXPECT_NE(text().find("ShowFrameRateCounter"), std::string::npos);
}

TEST_F(Preferences, HoldWhatTwoCopiesHaveAdded)
{
    static int questions;
    SetPreferencesQuestion([](std::string const&, std::function<void(bool)> answer) {
        ++questions;
        answer(true);
    });
    struct
    {
        char const *before, *theirs, *own, *merged;
        int questions = 0;
    } const cases[] = {
        {"SpellingDictionaries->{\"CorrectWords\"->{\"a\"}}",
         "SpellingDictionaries->{\"CorrectWords\"->{\"a\", \"theirs\"}}",
         "SpellingDictionaries->{\"CorrectWords\"->{\"a\", \"own\"}, \"IncorrectWords\"->{\"b\"}}",
         "SpellingDictionaries->{\"CorrectWords\"->{\"a\", \"own\", \"theirs\"}, "
         "\"IncorrectWords\"->{\"b\"}}"},
        {"EvaluatorNames->{\"A\"->{}, \"B\"->{}}", "EvaluatorNames->{\"B\"->{}, \"C\"->{}}",
         "EvaluatorNames->{\"A\"->{}, \"B\"->{}, \"D\"->{}}",
         "EvaluatorNames->{\"B\"->{}, \"D\"->{}, \"C\"->{}}"},
        {"EvaluatorNames->{\"A\"->{}}", "EvaluatorNames->{\"A\"->{\"Executable\"->\"x\"}}",
         "EvaluatorNames->{\"A\"->{\"Executable\"->\"y\"}}",
         "EvaluatorNames->{\"A\"->{\"Executable\"->\"y\"}}", 1},
        {"", "NotebooksMenu->{\"a.nb\"->{\"/a.nb\", True, False, True}}",
         "NotebooksMenu->{\"b.nb\"->{\"/b.nb\", True, False, True}}",
         "NotebooksMenu->{\"b.nb\"->{\"/b.nb\", True, False, True}, \"a.nb\"->{\"/a.nb\", True, False, "
         "True}}"},
        {"", "Current2DTool->DrawLine", "Current2DTool->PlaceText", "Current2DTool->PlaceText"},
        {"", "Current2DTool->DrawLine", "Current3DTool->ZoomView", "Current3DTool->ZoomView"},
        {"", "StyleSheetPath->{\"~~userbase/SystemFiles/FrontEnd/StyleSheets\", \"/theirs\"}",
         "StyleSheetPath->{\"~~top/SystemFiles/FrontEnd/StyleSheets\", \"/own\"}",
         "StyleSheetPath->{\"/own\", \"/theirs\"}"},
        {"HomePage->\"one\", SpellingDictionaries->{\"CorrectWords\"->{\"a\"}}", "",
         "ShowFrameRateCounter->True", "ShowFrameRateCounter->True"},
        {"", "NotebookBrowseDirectory->\"/theirs\"", "NotebookBrowseDirectory->\"/own\"",
         "NotebookBrowseDirectory->\"/own\""},
    };
    const auto fileWith = [](std::string const& rules) {
        return "SetOptions[$FrontEnd" + (rules.empty() ? rules : ", " + rules) + "]";
    };
    for (auto const& [before, theirs, own, merged, asked] : cases) {
        questions = 0;
        root.write("FrontEnd/init.q", fileWith(before));
        start();
        root.write("FrontEnd/init.q", fileWith(theirs));
        ApplyGlobalOptionChanges(StyleWithRule(GetGlobalCellStyle(), ParseStringToExpr(own).get(), nullptr));
        PreferencesChanged(false);
        timers.fire();
        SavePreferences(false);
        EXPECT_EQ(ParseStringToExpr(text()), ParseStringToExpr(fileWith(merged))) << text();
        EXPECT_EQ(questions, asked) << own;
    }
}

TEST_F(Preferences, OfThisCopyStayWhenAnotherBeginsAnew)
{
    const std::string path = root.write("FrontEnd/init.q", "SetOptions[$FrontEnd, HomePage -> \"one\"]");
    start();
    std::filesystem::rename(path, path + ".old");
    root.write("FrontEnd/init.q", noOptions);
    saveAnotherOption();
    EXPECT_EQ(homePage(), "one");
}

TEST_F(Preferences, OfAnotherCopyAreNotReplacedWithoutAsking)
{
    static int questions;
    questions = 0;
    SetPreferencesQuestion([](std::string const&, std::function<void(bool)> answer) {
        ++questions;
        answer(false);
    });
    start();
    root.write("FrontEnd/init.q", "SetOptions[$FrontEnd, HomePage -> \"two\"]");
    setHomePage("one");
    timers.fire();
    SavePreferences(false);
    EXPECT_EQ(questions, 1);
    EXPECT_NE(text().find("two"), std::string::npos);
}

TEST_F(Preferences, AreLeftAsideByACleanStart)
{
    const std::string own = "SetOptions[$FrontEnd, HomePage -> \"one\"]";
    root.write("FrontEnd/init.q", own);
    CleanStartFlag = true;
    start();
    EXPECT_EQ(homePage(), "");
    EXPECT_EQ(text(), noOptions);
    EXPECT_EQ(text("init.q.old"), own);
    start();
    EXPECT_EQ(text("init.q.old"), own);
    root.write("FrontEnd/init.q", "SetOptions[$FrontEnd, HomePage -> \"two\"]");
    start();
    EXPECT_EQ(text("init.q.old"), own);
    EXPECT_NE(text("init.q.old2").find("two"), std::string::npos);
}

TEST_F(Preferences, GiveOnlyPathsAndLanguagesAtFirst)
{
    root.write("FrontEnd/init.q", "SetOptions[$FrontEnd, HomePage -> \"one\", "
                                  "Language -> \"French\"]; "
                                  "SetOptions[Other[], HomePage -> \"other\"]");
    LoadPreferences(InitPass::Early);
    EXPECT_EQ(homePage(), "");
    EXPECT_STREQ(GetCellStyleString(GetGlobalCellStyle(), StyleOption::Language), "French");
    LoadPreferences(InitPass::Full);
    EXPECT_EQ(homePage(), "one");
}

TEST_F(Preferences, SurviveAnyDamage)
{
    test::fuzz({"SetOptions[$FrontEnd, \nHomePage->\"one\",\nPreferencesPath->{\"~~prefs/FrontEnd\"},\n"
                "NotebookPath->{FrontEnd`FileName[{$BaseDirectory, \"x\"}, CharacterEncoding->\"UTF-8\"]},\n"
                "MessageOptions->{\"ErrorAction\"->{\"Beep\", \"DialogBox\"}}\n]\n"},
               200, [this](std::string const& damaged) {
                   root.write("FrontEnd/init.q", damaged);
                   start();
                   SavePreferences(true);
               });
}

TEST_F(Preferences, OfAddOnsComeFromEachOfThem)
{
    for (std::string const name : {"First", "Second", "Third"})
        std::filesystem::create_directories(root / ("Autoload/" + name + "/FrontEnd"));
    std::ofstream(root / "Autoload/First/FrontEnd/init.q") << "SetOptions[$FrontEnd, HomePage -> \"first\"]";
    std::ofstream(root / "Autoload/Second/FrontEnd/init.q") << "SetOptions[$FrontEnd, HomePage ->";
    SetFileNameOption(StyleOption::AutoloadPath, root / "Autoload/~~wildcard");
    LoadFrontEndInitFile();
    EXPECT_EQ(homePage(), "first");
}
