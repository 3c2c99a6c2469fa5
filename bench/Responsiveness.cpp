// bench on desk
// The running program, with what people open and do: the longest time in which it answers no key, as
// processor time of the main thread. Nobody waits for a tenth of a second.
#include "Bench.h"

#include "Application/Startup.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/System/Threads.h"
#include "Images/ImageFiles.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Platform/Application.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Support/Folders.h"

#include <cstdlib>
#include <ctime>
#include <deque>
#include <filesystem>
#include <QApplication>
#include <random>

namespace {

namespace fs = std::filesystem;

constexpr double LongestTurn = 100; // milliseconds

double processorTime()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

Notebook& front()
{
    return *GetFrontDocumentWindow()->notebook();
}

void command(CommandOrOption number, std::string const& argument = {})
{
    RunUserCommand({.command = number,
                    .argument = argument.empty() ? ExprRef() : ExprRef(MakeStringExpr(argument.c_str()))});
}

// What people do one after the other; each is followed until the program has rested for a while.
class User
{
public:
    struct Act
    {
        std::string name; // without one it only prepares the next
        std::function<void()> begin;
        double seconds = 0; // for what comes by itself, later
    };

    void add(std::string name, std::function<void()> begin, double seconds = 0)
    {
        acts.push_back({std::move(name), std::move(begin), seconds});
    }
    void start()
    {
        timer = GetMainLoop()->makeTimer([this] { look(); });
        timer->start(Moment, false);
    }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr double Moment = 0.002;
    static constexpr int MomentsOfRest = 100;

    // Between two of these lies at least one turn of the main loop.
    void look()
    {
        timer->start(Moment, false);
        const double now = processorTime();
        const bool isResting = now - last < 0.5;
        longest = std::max(longest, now - last);
        moments = isResting ? moments + 1 : 0;
        last = now;
        if (moments < MomentsOfRest || Clock::now() < end)
            return;
        if (!present.name.empty())
            bench::limit(present.name, longest, LongestTurn, "ms");
        if (acts.empty())
            std::_Exit(0);
        present = std::move(acts.front());
        acts.pop_front();
        longest = 0;
        moments = 0;
        end = Clock::now() + std::chrono::milliseconds(int(1000 * present.seconds));
        last = processorTime();
        present.begin();
    }

    std::deque<Act> acts;
    Act present;
    std::unique_ptr<MainLoop::Timer> timer;
    double last = 0, longest = 0;
    int moments = 0;
    Clock::time_point end;
};

class Folder
{
public:
    // Beside the program: what lies in folders for everybody is not trusted, and takes other ways.
    Folder()
        : path(fs::read_symlink("/proc/self/exe").parent_path() /
               ("responsiveness-" + std::to_string(getpid())))
    {
        fs::create_directories(path);
    }

    std::string write(std::string const& name, std::string const& text) const
    {
        std::ofstream(path / name) << text;
        return path / name;
    }
    // Joined by commas, as cells of a notebook.
    template <class Cell>
    std::string notebook(std::string const& name, int count, Cell cell) const
    {
        std::string cells;
        for (int i = 0; i < count; ++i)
            cells += (i ? ",\n" : "") + cell(std::to_string(i));
        return write(name, "Notebook[{" + cells + "}]\n");
    }
    std::string photograph() const
    {
        const CountedRef<Bitmap> pixels = Bitmap::create(4000, 3000, false);
        std::mt19937 random;
        for (int y = 0; y < 3000; ++y) {
            auto* const row = reinterpret_cast<std::uint32_t*>(pixels->pixels->row(y));
            for (int x = 0; x < 4000; ++x)
                row[x] = 0xFF000000 | std::uint32_t(x / 16 << 16 | y / 12 << 8 | int(random() % 16));
        }
        return write("photograph.jpg", EncodeImage(*pixels, FileFormat::JPEG)());
    }

    fs::path const path;
};

Folder const& folder()
{
    static const Folder only;
    return only;
}

void open(std::string const& path)
{
    command(CommandOrOption::Open, path);
}

void typeLetter(int place)
{
    SelectContent(front(), *front().cells.first(), place, place);
    TypeTextAtSelection(front(), u"x");
}

void addPhotograph(User& user)
{
    constexpr double untilKept = 6;
    const std::string photograph = folder().photograph();
    user.add("", [] { open(folder().write("text.nb", R"(Notebook[{Cell["Some words", "Text"]}])")); });
    user.add("longest turn: a photograph comes in",
             [=] { command(CommandOrOption::ImportPictures, photograph); });
    user.add(
        "  it is kept for the next start", [] {}, untilKept);
    user.add("  it is saved", [] { command(CommandOrOption::Save); });
    user.add("", [] { fs::copy_file(folder().path / "text.nb", folder().path / "photograph.nb"); });
    user.add("  a notebook shows it", [] { open(folder().path / "photograph.nb"); });
}

void addLargeThings(User& user)
{
    user.add("", [] {
        std::string row = "\"a\"";
        for (int i = 0; i < 40'000; ++i)
            row += ",\"+\",\"b\"";
        open(folder().write("sum.nb", "Notebook[{Cell[BoxData[RowBox[{" + row + "}]],\"Input\"]}]"));
    });
    user.add("", [] { typeLetter(1000); });
    user.add("longest turn: Undo in a sum of 40,000 letters", [] { command(CommandOrOption::Undo); });
    user.add("", [] {
        open(folder().notebook("inputs.nb", 20'000,
                               [](std::string const& i) { return "Cell[\"" + i + "+1\",\"Input\"]"; }));
    });
    user.add("longest turn: 20,000 cells are evaluated", [] { command(CommandOrOption::EvaluateNotebook); });
    // It becomes 380,000 boxes in 40 MB. A virtual machine can need ten times as long to bring these as we to
    // fill them, so that what is measured is the second time, in memory that is there.
    const auto openProgram = [] {
        std::string program;
        for (int i = 0; i < 5000; ++i)
            program += "f" + std::to_string(i) +
                       "[x_, y_] := Module[{a = x + 1, b}, b = a^2; If[b > y, \"large\", Sin[b]]]\n\n";
        open(folder().write("program.q", program));
    };
    user.add("", openProgram);
    user.add("", [] { command(CommandOrOption::Close); });
    user.add("longest turn: a program of 5,000 wide definitions", openProgram);
    user.add("", [] {
        std::string body;
        for (int i = 0; i < 1000; ++i)
            body +=
                "  result" + std::to_string(i) +
                " = If[x > 1, firstValue + secondValue, {firstValue, secondValue, thirdValue}, otherwise];\n";
        open(folder().write("function.nb",
                            "Notebook[{Cell[BoxData[\"f[x_] := Module[{a},\n" + body + "a]\"],\"Input\"]}]"));
    });
    user.add("longest turn: a letter in a function of 1,000 wide lines", [] { typeLetter(1000); });
    user.add("", [] {
        open(folder().write("print.nb", "Notebook[{Cell[\"Do[Print[i], {i, 200000}]\",\"Input\"]}]"));
    });
    user.add("longest turn: a kernel prints 200,000 lines",
             [] { command(CommandOrOption::EvaluateNotebook); });
}

// Of a year's work; what comes first reads no cell that does not show.
void addManyCells(User& user)
{
    const auto cell = [](std::string const& i) {
        const std::string boxes = "RowBox[{\"f\",\"[\",FractionBox[\"x\",\"" + i + "\"],\"]\"}]";
        const std::string words = "\"Nobody waits for the words of cell " + i + " to be read.\"";
        return i.back() % 2 ? "Cell[BoxData[" + boxes + "],\"Input\",CellLabel->\"In[" + i + "]:=\"]"
                            : "Cell[" + words + ",\"Text\"]";
    };
    const std::string path = folder().notebook("year.nb", 30'000, cell);
    user.add("longest turn: 30,000 cells open", [=] { open(path); });
    const auto add = [&](char const* what, CommandOrOption number, std::string const& argument = {}) {
        user.add(what, [=] { command(number, argument); });
    };
    add("", CommandOrOption::SelectAll);
    add("  all are made bold", CommandOrOption::FontWeight, "Bold");
    add("  that is taken back", CommandOrOption::Undo);
    add("  they get another style", CommandOrOption::Style, "Subtitle");
    add("  they are copied", CommandOrOption::Copy);
    add("  they are pasted", CommandOrOption::Paste);
    add("  that is taken back", CommandOrOption::Undo);
    add("  they are saved", CommandOrOption::Save);
    add("  they are closed", CommandOrOption::Close);
}

}

int main()
{
    setenv("HOME", folder().path.c_str(), 1);
    for (char const* const name : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME"})
        unsetenv(name);
    static User user;
    addPhotograph(user);
    addLargeThings(user);
    addManyCells(user);
    user.add("", [] { fs::remove_all(folder().path); });
    qAddPreRoutine([] {
        QMetaObject::invokeMethod(
            qApp,
            [] {
                GetStartupDirectories().executable = test::programPath("QuorKernel");
                user.start();
            },
            Qt::QueuedConnection);
    });
    std::string top = test::programPath(), option = "-topDirectory", name = "quorvelline";
    char* arguments[] = {name.data(), option.data(), top.data(), nullptr};
    EndProcess(RunProgram(3, arguments));
}
