// Commands, keys and the mouse in texts. A text is written with its selection: "a|b" has a caret, "a[b]c" a
// range.
#include "Text/Texts.h"

#include "Foundation/InternedStrings.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Text/Editing/TextActions.h"
#include "Text/Editing/TextBrackets.h"
#include "Text/Editing/TextEdits.h"
#include "Text/Editing/TextMotion.h"
#include "Text/Editing/TextPress.h"
#include "Text/Editing/TextSearch.h"
#include "Text/Editing/TextUndo.h"
#include "Text/Editing/Typing.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <sstream>

namespace {

using namespace test;

struct Editor final : UndoableText
{
    explicit Editor(std::string_view marked, int points = 0,
                    SpecialCharacters mode = SpecialCharacters::AsWritten)
    {
        std::u16string characters = FromUTF8(marked);
        const std::size_t start = characters.find_first_of(u"|[");
        const bool isRange = start != characters.npos && characters[start] == '[';
        if (start != characters.npos)
            characters.erase(start, 1);
        const std::size_t end = isRange ? characters.find(u']') : start;
        if (isRange)
            characters.erase(end, 1);
        text = StyledText(characters, {nullptr, textStyle()});
        TextSettings settings = pageSettings(textStyle(), points > 0 ? points : 2000);
        settings.specialCharacters = mode;
        text.setSettings(settings);
        if (start != characters.npos)
            selection.setRange(int(start), int(end));
    }

    std::string marked() const
    {
        std::u16string characters(text.text());
        if (selection.isCaret())
            return ToUTF8(characters.insert(std::size_t(selection.start), u"|"));
        characters.insert(std::size_t(selection.end), u"]");
        return ToUTF8(characters.insert(std::size_t(selection.start), u"["));
    }

    // Commands by name, and quoted text to type.
    void run(std::string const& script)
    {
        std::istringstream steps(script);
        for (std::string step; steps >> step;)
            if (step.front() == '"')
                for (const Unicode key : FromUTF8(step).substr(1))
                    TypeText(text, selection, std::u16string(1, key == '_' ? Unicode(' ') : key));
            else
                RunTextAction(CommandNumberFromName(step), text, selection, 1);
    }

    StyledText& undoableText() override { return text; }
    TextSelection undoableSelection() const override { return selection; }
    void exchangeText(int start, int end, StyledText& other, TextSelection const& selected) override
    {
        text.exchange(start, end, other);
        selection = selected;
    }

    UndoScope::StepMaker record()
    {
        return [this] { return RecordText([this] { return this; }); };
    }

    StyledText text{{nullptr, textStyle()}};
    TextSelection selection;
    UndoHistory changes;
};

struct Case
{
    char const *before, *script, *after;
};

TEST(TextEditing, AWordIsFoundWithoutTheMarksAroundIt)
{
    static constexpr struct
    {
        char const *clicked, *word;
    } cases[] = {{"One, t|wo.", "One, [two]."},
                 {"One |(two) three", "One [(two)] three"},
                 {"One (t|wo) three", "One ([two]) three"},
                 {"One (t|wo three)", "One ([two] three)"},
                 {"f|(x), then", "[f(x)], then"},
                 {"{x = a, y = (|a+1)/3}", "{x = a, y = [(a+1)/3]}"},
                 {"{x = f(|a,b)/3,x = 2}", "{x = [f(a,b)/3],x = 2}"},
                 {"1,0|00 people", "[1,000] people"},
                 {"1,000,0|00 people", "[1,000,000] people"},
                 {"{10,2|0,30}", "{10,[20],30}"},
                 {"{|2,5}", "{[2],5}"},
                 {"10,20,|30", "10,20,[30]"},
                 {"l\u2019|on veut", "[l\u2019on] veut"},
                 {"He said \u201Cn|o\u201D.", "He said \u201C[no]\u201D."},
                 {"Version 2|.5!", "Version [2.5]!"},
                 {"One |... two", "One [...] two"},
                 {"One| two", "One[ ]two"}};
    for (auto const& [clicked, word] : cases) {
        Editor editor(clicked);
        const TextSpan found = WordAround(editor.text, editor.selection.start);
        editor.selection.setRange(found.start, found.end);
        EXPECT_EQ(editor.marked(), word) << clicked;
    }
}

TEST(TextEditing, CommandsMoveSelectAndDelete)
{
    static constexpr Case cases[] = {
        {"a|b", "MoveNext", "ab|"},
        {"ab|", "MoveNext", "ab|"},
        {"a[bc]d", "MoveNext", "abc|d"},
        {"a[bc]d", "MovePrevious", "a|bcd"},
        {"a|bc", "SelectNext SelectNext SelectPrevious", "a[b]c"},
        {"ab|c", "SelectPrevious SelectPrevious SelectNext", "a[b]c"},
        {"x\U0001D49C|y", "MovePrevious", "x|\U0001D49Cy"},
        {"x\U0001D49C|y", "DeletePrevious", "x|y"},
        {"a|e\u0301b", "DeleteNext", "a|b"},
        {"a|e\u0301b", "MoveNext", "ae\u0301|b"},
        {"a\U0001F1E9\U0001F1EA|", "DeletePrevious", "a|"},
        {"one |two three", "MoveNextWord", "one two| three"},
        {"one two| three", "MovePreviousWord MovePreviousWord", "|one two three"},
        {"one two |", "MoveNextWord", "one two |"},
        {"one two |three", "SelectPreviousExpression", "one two |three"},
        {"one\t|two", "MovePreviousWord", "|one\ttwo"},
        {"abcdefg|\nxyz\nabcdefg", "MoveNextLine", "abcdefg\nxyz|\nabcdefg"},
        {"a|bc\nde", "SelectNextLine SelectPreviousLine", "a|bc\nde"},
        {"ab|c\nd", "MovePreviousLine", "ab|c\nd"},
        {"ab|c\nd", "SelectPreviousLine", "[ab]c\nd"},
        {"ab\nc|d\nef", "MoveParagraphEnd MoveParagraphEnd", "ab\ncd|\nef"},
        {"ab\nc|d\nef", "MoveParagraphBeginning", "ab\n|cd\nef"},
        {"ab\u2029c|d\u2029ef", "DeleteParagraphEnd", "ab\u2029c|\u2029ef"},
        {"a|bc\nd", "MoveLineEnd", "abc|\nd"},
        {"a|bc\nd", "ExpandSelection", "[abc\nd]"},
        {"one t|wo", "DeletePreviousWord", "one |wo"},
        {"o[ne tw]o three", "DeleteNextWord", "o| three"},
        {"a|bc", "DeleteNext", "a|c"},
        {"|abc", "DeletePrevious", "|abc"},
        {"a[bc]d", "Tab", "a\t|d"},
    };
    for (Case const& test : cases) {
        Editor editor(test.before);
        editor.run(test.script);
        EXPECT_EQ(editor.marked(), test.after) << test.before << " " << test.script;
    }
}

TEST(TextEditing, TheEndOfAWrappedLineIsOnThatLine)
{
    Editor editor("|one two three four five six seven", 60);
    ASSERT_GT(editor.text.lines().size(), 2u);
    editor.run("MoveLineEnd");
    EXPECT_EQ(editor.text.lineAt(editor.selection.start), 0);
    editor.run("MoveNextLine MovePreviousLine MoveLineBeginning");
    EXPECT_EQ(editor.selection.start, 0);
}

// Where someone types, text goes on in the look of what stands before; a run that was deleted comes back.
TEST(TextEditing, TypedTextLooksLikeWhatStandsBefore)
{
    Editor editor("plainB|plain");
    CellStyle* const bold = DefaultSheetStyle("Title");
    editor.text.changeFormat(5, 6, [&](TextRun& run) { run.style = bold; });
    editor.run("\"x");
    EXPECT_EQ(editor.text.runs().at(6).style, bold);
    editor.run("DeletePrevious DeletePrevious \"y");
    EXPECT_EQ(editor.marked(), "plainy|plain");
    EXPECT_EQ(editor.text.runs().at(5).style, bold);
    editor.run("MoveCellBeginning \"z");
    EXPECT_EQ(editor.text.runs().count(), 3);
    Editor single("B|");
    editor.run("DeletePrevious");
    EXPECT_EQ(single.text.runs().count(), 1);
}

TEST(TextEditing, ObjectsThatMustStayStopADeletion)
{
    Editor editor("ab|cd");
    ASSERT_TRUE(InsertObject(editor.text, editor.selection, std::make_unique<Square>(100, false)));
    editor.run("DeletePrevious MoveCellBeginning SelectNextWord DeletePrevious \"x Tab");
    EXPECT_EQ(editor.text.length(), 5);
    EXPECT_TRUE(editor.text.objectAt(2));
}

TEST(TextEditing, NamesAndAliasesBecomeCharactersWhileTyping)
{
    const std::string mark = ToUTF8(std::u16string(1, AliasDelimiterCharacter));
    const std::string alias = "\"x" + mark + "alpha" + mark + "y";
    const Case cases[] = {
        {"|", "\"\\[Alpha]b", "\u03B1b|"}, {"|", "\"\\[Nonsense]\\:03B1", "\\[Nonsense]\u03B1|"},
        {"|", alias.c_str(), "x\u03B1y|"}, {"|", "\"a_->_b", "a \uF522 b|"},
        {"|z", "\"\\:00e9", "\u00E9|z"},
    };
    for (Case const& test : cases) {
        Editor editor(test.before, 0, SpecialCharacters::AsCharacters);
        editor.run(test.script);
        EXPECT_EQ(editor.marked(), test.after) << test.script;
    }
    // By name, and back: the selection stays at its place in the text.
    Editor editor("a\u03B1\u2603|\\z", 0, SpecialCharacters::ByName);
    EXPECT_TRUE(ConvertEscapes(editor.text, editor.selection, 0, editor.text.length()));
    EXPECT_EQ(editor.marked(), "a\\[Alpha]\\:2603|\\z");
    EXPECT_FALSE(ConvertEscapes(editor.text, editor.selection, 0, editor.text.length()));
}

TEST(TextEditing, ANewLineBeginsLikeTheOneBefore)
{
    Editor editor(" a\n\t  b|c");
    TextSettings settings = editor.text.settings();
    settings.indentsNewLines = true;
    editor.text.setSettings(settings);
    editor.run("Linebreak");
    EXPECT_EQ(editor.marked(), " a\n\t  b\n\t  |c");
    // The first one sets no example.
    editor.selection.setCaret(2);
    editor.run("Linebreak");
    EXPECT_EQ(editor.marked(), " a\n|\n\t  b\n\t  c");
}

TEST(TextEditing, ReplacesAllMatchesAtOnce)
{
    Editor editor("ab cab|");
    editor.text.changeFormat(1, 2, [](TextRun& run) { run.style = DefaultSheetStyle("Title"); });
    const TextReplaced replaced = ReplaceText(editor.text, {.pattern = u"ab"}, u"xyz");
    EXPECT_EQ(ToUTF8(editor.text.text()), "xyz cxyz");
    EXPECT_EQ(replaced.count, 2);
    EXPECT_EQ(replaced.last, (TextSpan{5, 8}));
    EXPECT_EQ(editor.text.runs().count(), 1) << "the new text looks like the beginning of the old one";
}

TEST(TextEditing, KeepsCapitalsWhereCaseIsIgnored)
{
    struct Case
    {
        char const* text;
        std::u16string_view pattern, replacement;
        char const* expected;
    };
    constexpr Case cases[] = {
        {"Colour, colour, COLOUR|", u"colour", u"color", "Color, color, COLOR"},
        {"\u00c9lan \u00e9lan|", u"\u00e9lan", u"\u00e9l\u00e8ve", "\u00c9l\u00e8ve \u00e9l\u00e8ve"},
        {"E e|", u"e", u"k", "K k"},
        {"Phone PHONE|", u"phone", u"iPhone", "iPhone iPhone"},
        {"Ab AB|", u"Ab", u"cd", "cd cd"},
        {"2a 2A|", u"2a", u"b", "b b"},
    };
    for (Case const& each : cases) {
        Editor editor(each.text);
        ReplaceText(editor.text, {.pattern = each.pattern, .ignoresCase = true}, each.replacement);
        EXPECT_EQ(ToUTF8(editor.text.text()), each.expected);
    }
}

TEST(TextEditing, UndoKeepsOnlyWhatHasChanged)
{
    Editor editor(std::string(5000, 'a') + "|" + std::string(5000, 'b'), 1000);
    const std::unique_ptr<UndoStep> step = editor.record()();
    EXPECT_FALSE(step->hasChange());
    editor.run("\"xy DeletePrevious DeletePrevious DeletePrevious MoveNext MoveNext \"z");
    EXPECT_TRUE(step->hasChange());
    EXPECT_EQ(step->bytes(), 3 * sizeof(Unicode));
    step->exchange();
    EXPECT_EQ(editor.marked(), std::string(5000, 'a') + "|" + std::string(5000, 'b'));
}

// Whatever changes the text, and whoever else records it meanwhile and gives up.
TEST(TextEditing, UndoHearsOfEveryChange)
{
    std::mt19937 random(1);
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    for (int round = 0; round < 300; ++round) {
        Editor editor("some words of a text");
        std::vector<std::pair<std::unique_ptr<UndoStep>, std::u16string>> steps;
        for (int i = 0; i < 25; ++i) {
            const int length = editor.text.length(), start = below(length + 1);
            const int end = std::min(start + below(4), length), kind = below(8);
            if (kind < 2)
                steps.emplace_back(editor.record()(), editor.text.text());
            else if (kind == 2 && !steps.empty())
                steps.erase(below(2) ? steps.begin() : steps.end() - 1);
            else
                editor.text.replace(start, end, randomWords(random, below(2)), {nullptr, textStyle()});
        }
        const std::u16string last(editor.text.text());
        for (std::size_t i = steps.size(); i-- > 0;) {
            steps[i].first->exchange();
            ASSERT_EQ(editor.text.text(), steps[i].second) << "round " << round << ", step " << i;
        }
        for (auto const& [step, text] : steps)
            step->exchange();
        ASSERT_EQ(editor.text.text(), last) << "round " << round;
    }
}

TEST(TextEditing, UndoSeesThatAnObjectWasReplaced)
{
    Editor editor("ab");
    editor.text.insert(1, std::make_unique<Square>(10), {nullptr, textStyle()});
    const auto isChangedBy = [&](FixCoord side) {
        const std::unique_ptr<UndoStep> step = editor.record()();
        editor.text.remove(1, 2);
        editor.text.insert(1, std::make_unique<Square>(side), {nullptr, textStyle()});
        return step->hasChange();
    };
    EXPECT_FALSE(isChangedBy(10));
    EXPECT_TRUE(isChangedBy(20));
}

TEST(TextEditing, UndoBringsBackTextFormatsAndSelection)
{
    Editor editor("a[bc]d");
    editor.text.changeFormat(1, 2, [](TextRun& run) { run.style = DefaultSheetStyle("Title"); });
    const FormatRuns runs = editor.text.runs();
    {
        const UndoScope undo(editor.changes, UndoType::Single, 0, editor.record());
        editor.run("\"xyz");
    }
    EXPECT_EQ(editor.marked(), "axyz|d");
    editor.changes.undo();
    EXPECT_EQ(editor.marked(), "a[bc]d");
    EXPECT_EQ(editor.text.runs().count(), runs.count());
    editor.changes.redo();
    EXPECT_EQ(editor.marked(), "axyz|d");
}

TEST(TextEditing, ClicksAndDragsSelect)
{
    Editor editor("one two three\nfour five|");
    StyledText const& text = editor.text;
    const auto inside = [&](int character) {
        const Rect left = text.caretRect(character);
        return Point{(left.left + text.caretRect(character + 1).left) / 2 + 1, (left.top + left.bottom) / 2};
    };
    // The right half of a word's last letter belongs to it.
    TextPress word(text, editor.selection, inside(6), 2, false);
    EXPECT_EQ(editor.marked(), "one [two] three\nfour five");
    word.dragTo(inside(1));
    EXPECT_EQ(editor.marked(), "[one two] three\nfour five");
    word.dragTo(inside(9));
    EXPECT_EQ(editor.marked(), "one [two three]\nfour five");
    TextPress(text, editor.selection, inside(6), 3, false);
    EXPECT_EQ(editor.marked(), "[one two three]\nfour five");
    TextPress drag(text, editor.selection, {0, -100}, 1, false);
    drag.dragTo({0, 10000 * 16});
    EXPECT_EQ(editor.marked(), "[one two three\nfour five]");
    drag.dragTo(inside(3));
    editor.run("SelectPrevious");
    TextPress(text, editor.selection, inside(2), 1, true);
    EXPECT_EQ(editor.selection.start, 0);
}

TEST(TextEditing, BracketsAreFoundAroundTheSelection)
{
    const auto extended = [](std::u16string_view text, int start, int end) {
        const std::optional<TextSpan> pair = ExtendToEnclosingBrackets(text, {start, end});
        return pair ? std::pair(pair->start, pair->end) : std::pair(-1, -1);
    };
    loadBoxes();
    EXPECT_EQ(extended(u"f[(a), b]", 4, 4), std::pair(2, 5));
    EXPECT_EQ(extended(u"f[(a), b]", 2, 5), std::pair(1, 9));
    EXPECT_EQ(extended(u"(a]", 2, 2), std::pair(-1, -1));
    EXPECT_EQ(extended(u"(a", 2, 2), std::pair(-1, -1));
    EXPECT_EQ(extended(u"\u2308a\u2309", 2, 2), std::pair(0, 3));
    EXPECT_TRUE(IsSelectionBracketed(u"(x)", {0, 3}));
    EXPECT_FALSE(IsSelectionBracketed(u"(a)+(b)", {0, 7}));
}

CellStyle* linkStyle(bool isActive = true)
{
    return SetCellStyleBool(textStyle(), StyleOption::IActive, isActive);
}

// A link acts when the mouse is let go on it, and nowhere else; then all is as it was.
TEST(TextEditing, LinksActWhereTheyArePressedAndReleased)
{
    Editor editor("|see this link now\n");
    const auto inside = [&](int character) {
        const Rect caret = editor.text.caretRect(character);
        return Point{caret.left + 1, caret.bottom - 1};
    };
    editor.text.changeFormat(4, 8, [](TextRun& run) { run.style = linkStyle(); });
    editor.text.changeFormat(8, 13, [](TextRun& run) {
        run.style = CellStyleWithFont(linkStyle(), SetFontWeight(run.style->font, BoldFontWeight));
    });
    EXPECT_FALSE(FindHotText(editor.text, inside(2)));
    const std::optional<HotText> link = FindHotText(editor.text, inside(6));
    ASSERT_TRUE(link);
    EXPECT_EQ(link->span, (TextSpan{4, 13}));

    HotTextPress press(editor.text, editor.selection, *link);
    EXPECT_EQ(editor.marked(), "see [this link] now\n");
    press.dragTo(inside(15));
    EXPECT_EQ(editor.marked(), "|see this link now\n");
    EXPECT_FALSE(press.end({10000 * 16, 5}));
    EXPECT_TRUE(press.end(inside(11)));
    editor.selection.setCaret(6);
    editor.run("MoveExpressionEnd \"x");
    EXPECT_FALSE(HotCellStyle(editor.text.runs().at(8).style));
}

TEST(TextEditing, StylesAreLaidOverWhatIsSelected)
{
    Editor editor("a[bc]d");
    CellStyle* const whole =
        SetCellStyleBool(CellStyleWithNothingSet(textStyle()), StyleOption::Hyphenation, false);
    StyleSelectedText(editor.text, editor.selection, {InternText("Code"), whole, nullptr, nullptr});
    ASSERT_EQ(editor.text.runs().count(), 3);
    EXPECT_STREQ(editor.text.runs()[1].styleName, "Code");
    EXPECT_FALSE(GetCellStyleBool(editor.text.runs()[1].style, StyleOption::Hyphenation));
    EXPECT_TRUE(GetCellStyleBool(editor.text.runs()[2].style, StyleOption::Hyphenation));
    // At a caret it waits for what is typed.
    editor.selection.setCaret(4);
    StyleSelectedText(editor.text, editor.selection, {InternText("Code"), whole, nullptr, nullptr});
    editor.run("\"e");
    EXPECT_STREQ(editor.text.runs().at(4).styleName, "Code");
}

TEST(TextEditing, TextIsFoundInBothDirectionsButNotInObjects)
{
    Editor editor("ab Ab ab|");
    const auto found = [&](std::u16string_view pattern, bool ignoresCase, bool isForward) {
        const auto span = FindText(editor.text, {1, editor.text.length()}, {pattern, ignoresCase, isForward});
        return span ? span->start : -1;
    };
    EXPECT_EQ(found(u"ab", false, true), 6);
    EXPECT_EQ(found(u"ab", true, true), 3);
    EXPECT_EQ(found(u"Ab", false, false), 3);
    EXPECT_EQ(found(u"", false, true), -1);
    InsertObject(editor.text, editor.selection, std::make_unique<Square>());
    EXPECT_EQ(found(std::u16string(1, ObjectCharacter), false, true), -1);
}

std::string disorderOf(Editor const& editor)
{
    StyledText const& text = editor.text;
    TextSelection const& selection = editor.selection;
    if (selection.start < 0 || selection.start > selection.end || selection.end > text.length())
        return "selection";
    if (text.isWithinCharacter(selection.start) || text.isWithinCharacter(selection.end))
        return "within a character";
    if (text.runs().endOf(text.runs().count() - 1) != text.length() || text.runs()[0].start != 0)
        return "length of runs";
    for (int i = 0; i < text.runs().count(); ++i) {
        TextRun const& run = text.runs()[i];
        if (run.start >= text.runs().endOf(i) && !text.isEmpty())
            return "empty run";
        if (run.object && text.text()[std::size_t(run.start)] != ObjectCharacter)
            return "object";
    }
    const StyledText anew = text.copy(0, text.length());
    return std::ranges::equal(text.lines(), anew.lines()) ? "" : "lines";
}

// Whatever somebody does, text, runs and selection stay in order, and Undo brings back what was before.
TEST(TextEditing, RandomCommandsKeepTheTextInOrder)
{
    std::vector<CommandOrOption> commands;
    for (int i = int(CommandOrOption::MovePrevious); i <= int(CommandOrOption::SelectAll); ++i)
        commands.push_back(CommandOrOption(i));
    for (const CommandOrOption command :
         {CommandOrOption::Tab, CommandOrOption::Linebreak, CommandOrOption::ShortNameDelimiter})
        commands.push_back(command);
    std::mt19937 random(11);
    Editor editor("|", 120, SpecialCharacters::AsCharacters);
    for (int step = 0; step < 4000; ++step) {
        const CommandOrOption command = commands[random() % commands.size()];
        const std::string before = editor.marked();
        const std::u16string former(editor.text.text());
        {
            const UndoScope undo(editor.changes, UndoType::Single, 0, editor.record());
            if (random() % 3 == 0)
                TypeText(editor.text, editor.selection, randomWords(random, 1));
            else if (random() % 40 == 0)
                InsertObject(editor.text, editor.selection, std::make_unique<Square>(100, random() % 2));
            else if (random() % 10 == 0)
                TextPress(editor.text, editor.selection, {int(random() % 2000), int(random() % 2000)},
                          1 + int(random() % 3), random() % 2)
                    .dragTo({int(random() % 2000), int(random() % 2000)});
            else
                RunTextAction(command, editor.text, editor.selection, 1 + int(random() % 3));
        }
        ASSERT_EQ(disorderOf(editor), "") << step << " " << int(command) << "\n"
                                          << before << "\n"
                                          << editor.marked();
        if (editor.text.text() == former)
            continue;
        const std::string after = editor.marked();
        editor.changes.undo();
        ASSERT_EQ(editor.marked(), before) << step << " " << int(command);
        editor.changes.redo();
        ASSERT_EQ(editor.marked(), after) << step << " " << int(command);
    }
}

}
