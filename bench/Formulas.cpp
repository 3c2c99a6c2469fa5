// bench on contents
// Random formulas of about 70 atoms in 30 nested boxes, from text to laid-out boxes, beside plain TeX, which
// sets the same formulas in horizontal boxes.
#include "Bench.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Contents/InitContents.h"
#include "Platform/Application.h"
#include "Support/Folders.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <string>
#include <vector>

namespace {

constexpr int FormulaCount = 2000;

// A construct, as boxes and as TeX, with "@" for each part.
struct Construct
{
    std::string_view boxes, tex;
    int count; // in each formula
};
constexpr Construct Constructs[] = {
    {R"(RowBox[{@, "+", @, "=", @}])", "{@+@=@}", 12},
    {"FractionBox[@, @]", R"({@\over @})", 6},
    {"SuperscriptBox[@, @]", "{@}^{@}", 4},
    {"SubscriptBox[@, @]", "{@}_{@}", 4},
    {"SqrtBox[@]", R"(\sqrt{@})", 2},
    {"GridBox[{{@, @}, {@, @}}]", R"(\matrix{@&@\cr @&@\cr})", 2},
};

struct Formula
{
    std::string boxes, tex;
};

class FormulaMaker
{
public:
    Formula make()
    {
        std::vector<Construct const*> order;
        for (Construct const& construct : Constructs)
            order.insert(order.end(), std::size_t(construct.count), &construct);
        std::shuffle(order.begin() + 1, order.end(), random);
        Formula formula{"@", "@"};
        for (Construct const* const construct : order) {
            const auto parts = std::ranges::count(formula.boxes, '@');
            replace(formula, int(random() % unsigned(parts)), construct->boxes, construct->tex);
        }
        while (formula.boxes.find('@') != std::string::npos) {
            const std::string letter(1, char('a' + random() % 26));
            replace(formula, 0, '"' + letter + '"', letter);
        }
        return formula;
    }

private:
    static void replacePart(std::string& text, int part, std::string_view replacement)
    {
        std::size_t at = text.find('@');
        while (part-- > 0)
            at = text.find('@', at + 1);
        text.replace(at, 1, replacement);
    }
    static void replace(Formula& formula, int part, std::string_view boxes, std::string_view tex)
    {
        replacePart(formula.boxes, part, boxes);
        replacePart(formula.tex, part, tex);
    }

    std::mt19937 random;
};

// The time that TeX takes for all of them, without its start; 0 when it is not installed.
double secondsOfTeX(std::vector<Formula> const& formulas, int times)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "quorvelline-bench";
    std::filesystem::create_directories(folder);
    const auto run = [&](int repetitions) {
        std::ofstream file(folder / "formulas.tex");
        file << "\\batchmode\n";
        for (int i = 0; i < repetitions; ++i)
            for (Formula const& formula : formulas)
                file << "\\setbox0=\\hbox{$" << formula.tex << "$}\n";
        file << "\\end\n";
        file.close();
        const std::string command = "cd " + folder.string() + " && tex formulas > formulas.out 2>&1";
        const auto start = std::chrono::steady_clock::now();
        if (std::system(command.c_str()) != 0)
            return 0.0;
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    double empty = 1e300, full = 1e300;
    for (int i = 0; i < 5; ++i) {
        empty = std::min(empty, run(0));
        full = std::min(full, run(times));
    }
    std::filesystem::remove_all(folder);
    return std::max(full - empty, 0.0) / times;
}

void printBesideTeX(std::string const& what, double seconds, double tex, double bound)
{
    bench::printLine(what, bench::durationText(seconds / FormulaCount),
                     tex > 0 ? bench::durationText(tex / FormulaCount) : "no tex",
                     tex > 0 ? seconds / tex : 0, bound);
}

// As TeX does it, each formula takes the place of the one before.
void measure(std::vector<Formula> const& formulas)
{
    CellStyle* const style = DefaultSheetStyle("DisplayFormula", "TraditionalForm");
    const auto read = [&] {
        for (Formula const& formula : formulas)
            bench::keep(ReadFormula(formula.boxes, style));
    };
    const auto set = [&] {
        for (Formula const& formula : formulas) {
            BoxSlot box = ReadFormula(formula.boxes, style);
            FormatBox(box, style);
        }
    };
    const double tex = secondsOfTeX(formulas, 5);
    printBesideTeX("a formula from text to laid-out boxes, and plain TeX", bench::bestOf(7, set), tex, 0.5);
    printBesideTeX("  of that from text to boxes", bench::bestOf(7, read), tex, 0.25);
}

}

int main(int argumentCount, char** arguments)
{
    Application::shared().initialize(argumentCount, arguments);
    if (!LoadForFormulas(test::programPath("SystemFiles/FrontEnd/TextResources")))
        return 1;
    FormulaMaker maker;
    std::vector<Formula> formulas;
    for (int i = 0; i < FormulaCount; ++i)
        formulas.push_back(maker.make());
    measure(formulas);
}
