// Sentences with formulas, typed by somebody who knows the rule: a key makes a formula of the word before it,
// and a blank ends that, unless a sign stands beside the blank.
#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Cells/Layout/CellLayout.h"
#include "Files/WriteCell.h"
#include "Notebook/RandomNotebook.h"
#include "Support/FirstBox.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"
#include "Text/FormatRuns.h"
#include "Text/Spelling/Letters.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <map>
#include <random>
#include <sstream>

namespace {

// The keys that make a structure; what goes into it stands behind them, in braces when it is more than a
// character.
const std::map<char16_t, std::string_view> structures = {
    {u'_', "Command-_"}, {u'^', "Command-^"}, {u'÷', "Command-/"}, {u'√', "Command-|"}, {u'⊞', "Command-'"}};

// All of it leaves everything as it was, the caret too.
constexpr std::string_view slips =
    "q Backspace Command-^ !Undo Command-/ !Undo Command-_ !Undo Command-| !Undo "
    "Command-' !Undo";

// What is typed by mistake and taken back.
struct Slip
{
    std::size_t place = std::u16string_view::npos;
    std::string_view keys = {};
};

// Between $ and $ stand the formulas.
void type(Notebook& notebook, std::u16string_view sentence, Slip slip)
{
    bool isFormula = false;
    int depth = 0;
    for (std::size_t i = 0; i < sentence.size(); ++i) {
        const char16_t c = sentence[i];
        if (i == slip.place)
            test::runNotebookSteps(notebook, slip.keys);
        if (c == u'$') {
            isFormula = !isFormula;
        } else if (c == u'▸') {
            test::runNotebookSteps(notebook, "!Make2D");
        } else if (isFormula && structures.contains(c)) {
            test::runNotebookSteps(notebook, structures.at(c));
            ++i;
            if (sentence[i] == u'{') {
                ++depth;
            } else {
                TypeTextAtSelection(notebook, sentence.substr(i, 1));
                test::runNotebookSteps(notebook, "Right");
            }
        } else if (depth > 0 && c == u'}') {
            --depth;
            test::runNotebookSteps(notebook, "Right");
        } else {
            TypeTextAtSelection(notebook, sentence.substr(i, 1));
        }
    }
}

// With what is written for the structures left out, and blanks and braces in formulas.
std::u16string meant(std::u16string_view sentence)
{
    std::u16string text;
    bool isFormula = false;
    for (const char16_t c : sentence) {
        isFormula ^= c == u'$';
        const bool isKey = c == u'▸' || (isFormula && (structures.contains(c) || c == u'{' || c == u'}'));
        if (!isKey && !(isFormula && c == u' '))
            text += c;
    }
    return text;
}

// Such as the sign of a product that does not show.
bool isPrivate(char16_t c)
{
    return c >= u'\uE000' && c <= u'\uF8FF';
}

std::u16string shown(Cell& cell)
{
    std::u16string text;
    const std::vector<Cell*> formulas = cell.content->inlineCells();
    std::size_t next = 0;
    for (const char16_t c : cell.content->styledText()->text()) {
        if (c != ObjectCharacter) {
            text += c;
            continue;
        }
        text += u'$';
        for (Box* box = formulas.at(next++)->content->boxTree(); box; box = test::nextBox(box))
            if (box->childCount() == 0)
                for (const char16_t part : box->characters())
                    if (part != u' ' && part != u'{' && part != u'}' && !isPrivate(part))
                        text += part;
        text += u'$';
    }
    return text;
}

// How wide each formula is.
std::vector<FixCoord> widthsOf(Cell& cell)
{
    LayoutCell(cell);
    std::vector<FixCoord> widths;
    for (Cell* const formula : cell.content->inlineCells())
        widths.push_back(formula->content->boxTree()->width);
    return widths;
}

// Of one that is a word by itself.
std::size_t endOfWord(std::u16string_view sentence, std::size_t from)
{
    for (std::size_t end = from; (end = sentence.find(u' ', end)) != sentence.npos; ++end) {
        const std::size_t start = sentence.rfind(u' ', end - 1) + 1;
        if (end - start > 1 && std::ranges::all_of(sentence.substr(start, end - start), IsLetter))
            return end;
    }
    return sentence.npos;
}

std::vector<std::string> sentences()
{
    std::istringstream lines(test::readFile(test::sourcePath("tests/Notebook/sentences.txt")));
    std::vector<std::string> all;
    for (std::string line; std::getline(lines, line);)
        if (!line.empty() && !line.starts_with('#'))
            all.push_back(line);
    return all;
}

TEST(Sentences, StandAsTheyAreTyped)
{
    for (std::string const& line : sentences()) {
        const std::u16string sentence = FromUTF8(line);
        // In an empty structure its key does nothing that Undo could take back.
        std::size_t middle = sentence.size() / 2;
        while (sentence[middle - 1] == u'{' || structures.contains(sentence[middle - 1]))
            ++middle;
        const std::size_t wordEnd = endOfWord(sentence, middle);
        for (const Slip slip : {Slip(), Slip{middle, slips}, Slip{wordEnd, "Command-^ Backspace"}}) {
            const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["", "Text"])");
            test::runNotebookSteps(*notebook, "Down");
            type(*notebook, sentence, slip);
            test::runNotebookSteps(*notebook, "Return");
            Cell& cell = *notebook->cells.at(0);
            EXPECT_EQ(ToUTF8(shown(cell)), ToUTF8(meant(sentence)) + '\n') << slip.keys;
            const LiveOwner<Notebook> reopened = test::makeNotebook(WriteCellText(cell));
            EXPECT_EQ(widthsOf(*reopened->cells.at(0)), widthsOf(cell)) << ToUTF8(sentence);
        }
    }
}

TEST(Sentences, HaveTheGapsOfTheirSignsWithAndWithoutBlanks)
{
    const auto widths = [](std::u16string_view sentence) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["", "Text"])");
        test::runNotebookSteps(*notebook, "Down");
        type(*notebook, sentence, {});
        return widthsOf(*notebook->cells.at(0));
    };
    for (std::string const line : {"is $x_1 + x_2 = 3$ so", "is $x = y - z_1 ∈ A × B$ so",
                                   "is ▸$a_{n + 1} ~ b$▸ so", "is $x^{n + 1} ≥ (1, a)$ so"}) {
        const std::u16string typed = FromUTF8(line);
        std::u16string close;
        for (std::size_t i = 0; i < typed.size(); ++i) {
            constexpr std::u16string_view signs = u"+=-∈×~≥,";
            const bool isBesideSign = typed[i] == u' ' && (signs.find(typed[i - 1]) != signs.npos ||
                                                           signs.find(typed[i + 1]) != signs.npos);
            if (!isBesideSign)
                close += typed[i];
        }
        EXPECT_EQ(widths(typed), widths(close)) << line;
    }
}

// Without what tells where a formula stands.
std::u16string charactersOf(std::u16string text)
{
    std::erase_if(text, [](char16_t c) { return c == u'$' || c == u' ' || c == u'\n'; });
    return text;
}

TEST(Sentences, KeepAllThatIsTypedWithinTheirFormulas)
{
    const auto sorted = [](std::u16string text) {
        text = charactersOf(std::move(text));
        std::ranges::sort(text);
        return ToUTF8(text);
    };
    for (std::string const formula :
         {R"(SuperscriptBox["x", "2"])", R"(SubscriptBox["a", "n"])", R"(FractionBox["c", "d"])",
          R"x(RowBox[{"f", "(", "a", ")"}])x", R"(RowBox[{"p", "=", SqrtBox["b"]}])"})
        for (int place = 2; place < 9; ++place)
            for (std::u16string_view const typed : {u"+ y", u"= q ", u". ", u"the ", u"(q) ", u", q"}) {
                const LiveOwner<Notebook> notebook = test::makeNotebook(
                    R"(Cell[TextData[{"z ", Cell[BoxData[)" + formula + R"(]], " w"}], "Text"])");
                test::runNotebookSteps(*notebook, "Down Right*" + std::to_string(place));
                Cell& cell = *notebook->cells.at(0);
                const std::u16string before = shown(cell);
                for (const char16_t c : typed)
                    TypeTextAtSelection(*notebook, {&c, 1});
                EXPECT_EQ(sorted(shown(cell)), sorted(before + std::u16string(typed)))
                    << ToUTF8(typed) << " at " << place << " in " << formula;
            }
}

// Whatever the rule makes of sentences that no author has put together, no word is lost or comes to stand
// elsewhere, and what was opened again looks the same.
TEST(Sentences, KeepAllThatIsTypedWithAnyFormula)
{
    std::vector<std::u16string> words, formulas;
    for (std::string const& line : sentences()) {
        bool isFormula = false;
        std::istringstream parts(line);
        for (std::string part; std::getline(parts, part, '$'); isFormula = !isFormula)
            (isFormula ? formulas : words).push_back(FromUTF8(part));
    }
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 100);
    for (unsigned seed = start; seed < end; ++seed) {
        std::mt19937 random(seed);
        std::u16string sentence;
        for (int i = 0; i < 3; ++i) {
            sentence += words[random() % words.size()];
            if (!sentence.empty() && std::u16string_view(u".,;:?!").find(sentence.back()) != sentence.npos)
                sentence += u' ';
            sentence += u'$' + formulas[random() % formulas.size()] + u'$';
        }
        sentence += u" end";
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["", "Text"])");
        test::runNotebookSteps(*notebook, "Down");
        type(*notebook, sentence, {});
        Cell& cell = *notebook->cells.at(0);
        EXPECT_EQ(ToUTF8(charactersOf(shown(cell))), ToUTF8(charactersOf(meant(sentence))))
            << "SEED=" << seed << ' ' << ToUTF8(sentence);
        const LiveOwner<Notebook> reopened = test::makeNotebook(WriteCellText(cell));
        EXPECT_EQ(widthsOf(*reopened->cells.at(0)), widthsOf(cell))
            << "SEED=" << seed << ' ' << ToUTF8(sentence);
    }
}

}
