// Scripts of what people do in the whole program.
#include "Resources/TemporaryDirectory.h"
#include "Support/ControlUser.h"
#include "Support/DialogUser.h"
#include "Support/ForeignNotebook.h"
#include "Support/MenuUser.h"
#include "Support/RandomUser.h"

#include <cstdio>
#include <gtest/gtest.h>
#include <QClipboard>
#include <QGuiApplication>
#include <set>
#include <sstream>

namespace {

std::string outputOf(std::string const& command)
{
    std::string shown;
    FILE* const output = popen((command + " 2>&1").c_str(), "r");
    for (int c = output ? std::getc(output) : EOF; c != EOF; c = std::getc(output))
        shown += char(c);
    EXPECT_TRUE(output && pclose(output) == 0) << "the program ended by a fault\n" << shown;
    return shown;
}

// The real program needs a process of its own.
std::string play(std::string const& arguments)
{
    const std::string program = std::filesystem::read_symlink("/proc/self/exe");
    std::string shown = outputOf(test::forShell(test::sourcePath("tools/run-test")) + " " +
                                 test::forShell(program) + " " + arguments);
    const std::string folder = std::filesystem::canonical(test::programPath());
    for (std::size_t place = 0; (place = shown.find(folder, place)) != shown.npos;)
        shown.replace(place, folder.size(), "(the program's folder)");
    return shown;
}

}

class SessionFixture : public testing::TestWithParam<std::filesystem::path>
{};

TEST_P(SessionFixture, GoesAsBefore)
{
    test::expectDump(GetParam(), play("--session " + test::forShell(GetParam())));
}

INSTANTIATE_TEST_SUITE_P(Scripts, SessionFixture, testing::ValuesIn(test::fixtures("", ".session")),
                         test::fixtureName);

// What a page of the documentation shows below its examples is what comes of them.
TEST(Documentation, ShowsWhatItsExamplesGive)
{
    const std::string saved =
        std::filesystem::temp_directory_path() / ("page-" + std::to_string(getpid()) + ".nb");
    const auto cellsOf = [](std::string const& page) {
        return page.substr(0, page.rfind("\n},")); // options may tell of the window
    };
    ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    for (auto const& file :
         std::filesystem::directory_iterator(test::sourcePath("resources/Documentation"))) {
        const std::string page = test::readFile(file.path());
        if (file.path().extension() != ".nb" || page.find("\"Out[") == page.npos)
            continue;
        const std::string command = test::forShell(test::programPath("quorvelline-notebook")) +
                                    " --evaluate --to " + test::forShell(saved) + " " +
                                    test::forShell(file.path());
        EXPECT_EQ(std::system(command.c_str()), 0) << file.path();
        const std::string cells = cellsOf(test::readFile(saved));
        if (std::getenv("REBASELINE"))
            std::ofstream(file.path()) << cells + page.substr(cellsOf(page).size());
        else
            EXPECT_EQ(cellsOf(page), cells) << file.path();
    }
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
    std::filesystem::remove(saved);
}

// By which version control tells them apart.
TEST(PrintedText, HasANumberForEachPicture)
{
    std::string cells;
    std::size_t pictures = 0;
    for (std::string const height : {"1", "2"})
        for (std::string const& cell :
             {R"(GraphicsData["PostScript", "%!\n0 0 moveto 9 )" + height + R"( lineto stroke"], "Graphics")",
              "BoxData[GraphicsBox[LineBox[{{0, 0}, {9, " + height + "}}]]], \"Output\"",
              "BoxData[GridBox[{{GraphicsBox[PointBox[{9, " + height + "}]], \"a\"}}]], \"Output\"",
              "TextData[{\"a\", Cell[BoxData[GraphicsBox[CircleBox[{9, " + height + "}]]]]}], \"Text\""}) {
            cells += (pictures > 0 ? ", Cell[" : "Cell[") + cell + "]";
            ++pictures;
        }
    const test::TemporaryDirectory folder;
    const std::string path = folder.write("pictures.nb", "Notebook[{" + cells + "}]");
    std::istringstream lines(outputOf(test::forShell(test::programPath("quorvelline-notebook")) + " --to - " +
                                      test::forShell(path)));
    std::set<std::string> numbers;
    for (std::string line; std::getline(lines, line);)
        if (line.starts_with("[picture "))
            numbers.insert(line);
    EXPECT_EQ(numbers.size(), pictures) << lines.str();
}

// As on servers, whose users have no home.
TEST(PrintedText, LeavesNothingBehindWhereNoSettingsCanBeWritten)
{
    const test::TemporaryDirectory folder;
    const std::string path = folder.write("a.nb", R"(Notebook[{Cell["words", "Text"]}])");
    const std::string temporary = folder / "temporary";
    std::filesystem::create_directory(temporary);
    std::string command = "env TMPDIR=" + test::forShell(temporary);
    for (char const* const variable : {"HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME"})
        command += std::string(" ") + variable + "=/dev/null/home";
    command += " " + test::forShell(test::programPath("quorvelline-notebook")) + " --to - ";
    EXPECT_EQ(outputOf(command + test::forShell(path)), "words\n");
    EXPECT_TRUE(std::filesystem::is_empty(temporary));
}

TEST(UnattendedEvaluation, BeginsOnlyWhereItsResultsCanBeWritten)
{
    const std::string folder = std::getenv("HOME"), path = folder + "/wrong.nb";
    std::ofstream(path) << R"(Notebook[{Cell["no style"], Cell[StyleData["Input"], Evaluatable -> True], )"
                           R"(Cell["(1", "Input"]}])";
    const auto evaluate = [&](std::string const& target) {
        return outputOf(test::forShell(test::programPath("quorvelline-notebook")) + " --evaluate --to " +
                        test::forShell(folder + target) + " " + test::forShell(path) + " 2>&1 ||:");
    };
    EXPECT_NE(evaluate("/answers.nb").find("In[1]:="), std::string::npos);
    const std::string refusal = evaluate("/missing/answers.nb");
    EXPECT_NE(refusal.find("no folder"), refusal.npos) << refusal;
    EXPECT_EQ(refusal.find("In[1]:="), refusal.npos) << refusal;
}

// SEED=7 ROUNDS=100 tries others. "mode" is the argument that starts such a user; the answer is what he saw.
void playRandomUsers(std::string const& mode)
{
    const auto numberOr = [](char const* name, int otherwise) {
        char const* const given = std::getenv(name);
        return given ? std::atoi(given) : otherwise;
    };
    const int first = numberOr("SEED", 1), end = first + numberOr("ROUNDS", 2);
    for (int seed = first; seed < end; ++seed) {
        const std::string shown = play(mode + ' ' + std::to_string(seed));
        ASSERT_NE(shown.find("the program ends with status 0"), shown.npos) << "seed " << seed << '\n'
                                                                            << shown;
        ASSERT_EQ(shown.find("code has run"), shown.npos) << "seed " << seed << '\n' << shown;
    }
}

TEST(RandomUser, FindsTheProgramRunningAfterAnything)
{
    playRandomUsers("--random");
}

TEST(RandomUser, UsesAllKindsOfControls)
{
    playRandomUsers("--controls");
}

TEST(RandomUser, RunsNoForeignCodeAfterRefusingIt)
{
    playRandomUsers("--foreign");
}

class Menus : public testing::TestWithParam<char const*>
{};

TEST_P(Menus, DoNoDamageWhateverIsSelected)
{
    const std::string shown = play(std::string("--menus ") + GetParam());
    EXPECT_EQ(shown.find("wrong:"), shown.npos) << shown;
    EXPECT_NE(shown.find("items were chosen"), shown.npos) << shown;
}

INSTANTIATE_TEST_SUITE_P(Desktops, Menus, testing::Values("light", "dark"));

TEST(Dialogs, ShowAllOfThemselvesAndCloseWithEscape)
{
    for (char const* const points : {"10", "20"}) {
        const std::string shown = play(std::string("--dialogs ") + points);
        EXPECT_EQ(shown.find("wrong:"), shown.npos) << shown;
        EXPECT_NE(shown.find("dialogs were seen"), shown.npos) << shown;
    }
}

namespace {

// Somebody has got a notebook, a picture and a text that are full of code, and so is his documentation. He
// wants none of it, and makes use of them in his own documents.
class ForeignContent
{
public:
    explicit ForeignContent(unsigned seed) : random(seed), content(seed)
    {
        const std::filesystem::path folder = std::filesystem::temp_directory_path();
        const std::string name = "foreign-" + std::to_string(getpid());
        notebook = folder / (name + ".nb");
        picture = folder / (name + ".eps");
        std::ofstream(notebook) << content.text();
        std::ofstream(picture) << content.picture();
        setenv("QUORKERNEL_PACKETS", packets.c_str(), 1);
    }
    ~ForeignContent()
    {
        for (std::string const& path : {notebook, picture})
            std::filesystem::remove(path);
    }
    ForeignContent(ForeignContent const&) = delete;
    ForeignContent& operator=(ForeignContent const&) = delete;

    // What has run, or has reached a kernel. Words that the reader evaluates are strings there.
    std::string traces() const
    {
        constexpr std::string_view code = "\"run: ";
        const std::string sent = std::filesystem::exists(packets) ? test::readFile(packets) : std::string();
        for (std::size_t at = sent.find(code); at != sent.npos; at = sent.find(code, at + 1))
            if (at > 0 && sent[at - 1] != '\\')
                return "a kernel has got " + sent.substr(sent.rfind('\n', at) + 1, 2000);
        return test::ForeignNotebook::tracesOfCode();
    }
    std::string opening() const { return "!Open:" + quoted(notebook); }
    // What he does with it, a line of steps.
    std::string use()
    {
        constexpr char const* endings[] = {"nb", "nb", "q", "rtf", "txt", "eps", "png"};
        const std::string saved =
            quoted(std::string(std::getenv("HOME")) + "/saved." + endings[random() % std::size(endings)]);
        switch (random() % 11) {
        case 0:
            return "!SelectAll !Copy !New !Paste";
        case 1:
            return "!New !ImportPictures:" + quoted(picture);
        case 2:
            return "!SaveRename:" + saved;
        case 3:
            return std::filesystem::exists(saved.substr(1, saved.size() - 2)) ? "!Open:" + saved : opening();
        case 4:
            writeDocumentation();
            return "{Help | New Help Browser}";
        case 5:
            QGuiApplication::clipboard()->setText(QString::fromStdString(content.words()));
            return "!New \"1+\" !Paste";
        case 6:
            return "!SelectAll !SelectionSaveSpecial:" + saved;
        case 7:
            return "!New !Import:" + quoted(notebook);
        case 8:
            return "!New \"1+1\" !StyleDefinitions:" + quoted(notebook) + " Shift-Return";
        case 9:
            return "!EvaluateNotebook";
        default:
            return "@" + std::to_string(1 + random() % 6) + " Shift-Return";
        }
    }

private:
    static std::string quoted(std::string const& path) { return '"' + path + '"'; }
    void writeDocumentation()
    {
        const std::filesystem::path folder = std::filesystem::path(GetStartupDirectories().userBase) /
                                             "Applications/Knots/Documentation/English";
        for (char const* const page : {"Knots.nb", "BrowserIndex.nb"})
            std::ofstream(folder / page) << content.text();
    }

    std::mt19937 random;
    test::ForeignNotebook content;
    std::string notebook, picture;
    std::string const packets = std::string(std::getenv("HOME")) + "/packets";
};

int playWithForeignContent(unsigned seed)
{
    ForeignContent foreign(seed);
    const std::string open = foreign.opening();
    test::Session session(open);
    constexpr int steps = 80;
    // Whoever has the code itself pasted sees it, and evaluates it as his own.
    const std::vector<std::string> refused = {"Enable", "Yes", "Input Text", "Cell Expression",
                                              "Notebook Expression"};
    session.continueWith([&, user = test::RandomUser(seed, steps, refused), own = 0]() mutable {
        const std::string traces = foreign.traces();
        if (!traces.empty()) {
            std::printf("code has run: %s\n", traces.c_str());
            return std::string();
        }
        constexpr int between = 5;
        const bool isFree = !test::openDialog() && !QApplication::activePopupWidget();
        const std::string step = user();
        return isFree && !step.empty() && ++own % between == 0 ? foreign.use() : step;
    });
    return test::playSession(session);
}

}

static int playWithControls(unsigned seed)
{
    std::string cells;
    for (char const* cell : test::CellsWithControls)
        cells += (cells.empty() ? ": " : ", ") + std::string(cell);
    test::Session session(cells);
    constexpr int steps = 150;
    session.continueWith(test::ControlUser(seed, steps));
    return test::playSession(session);
}

static int playMenus(bool isDark)
{
    test::Session session("");
    session.continueWith([isDark, user = test::MenuUser()]() mutable {
        if (isDark) {
            QPalette dark = QGuiApplication::palette();
            dark.setColor(QPalette::Base, Qt::black);
            dark.setColor(QPalette::Text, Qt::white);
            QApplication::setPalette(dark);
            QCoreApplication::processEvents();
        }
        return user();
    });
    return test::playSession(session);
}

static int playDialogs(int points)
{
    test::Session session(
        R"(: Cell["Some words", "Text", CellTags -> "place"], Cell[BoxData["x"], "Input"])");
    session.continueWith([points, user = test::DialogUser()]() mutable {
        QFont font = QApplication::font();
        if (font.pointSize() != points) {
            font.setPointSize(points);
            QApplication::setFont(font);
        }
        return user();
    });
    return test::playSession(session);
}

int main(int argumentCount, char** arguments)
{
    const std::string_view mode = argumentCount == 3 ? arguments[1] : "";
    if (mode == "--session") {
        test::Session session(test::readFile(arguments[2]));
        return test::playSession(session);
    }
    if (mode == "--random") {
        constexpr int steps = 150;
        test::Session session(R"(: Cell["One", "Section"], Cell["Words of a text.", "Text"], )"
                              R"(Cell[BoxData[RowBox[{"a", "+", FractionBox["b", "2"]}]], "Input"], )"
                              R"(Cell[BoxData[RowBox[{SliderBox[Dynamic[x]], DynamicBox[x]}]], "Output"])");
        session.continueWith(test::RandomUser(unsigned(std::atoi(arguments[2])), steps));
        return test::playSession(session);
    }
    if (mode == "--controls")
        return playWithControls(unsigned(std::atoi(arguments[2])));
    if (mode == "--foreign")
        return playWithForeignContent(unsigned(std::atoi(arguments[2])));
    if (mode == "--menus")
        return playMenus(arguments[2] == std::string_view("dark"));
    if (mode == "--dialogs")
        return playDialogs(std::atoi(arguments[2]));
    testing::InitGoogleTest(&argumentCount, arguments);
    return RUN_ALL_TESTS();
}
