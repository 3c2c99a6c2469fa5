// Typing: after every key the content is what the whole text would be read as.
#include "Boxes/Tokens/BasicBox.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Syntax/TextToBoxes.h"

#include "Editing/TreeText.h"
#include "Expressions/ParseExpr.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// Content with a caret in it.
class Typist
{
public:
    void type(std::u16string_view text)
    {
        for (const Unicode c : text)
            replace(caret, caret, BasicBox::createPlain({&c, 1}, DefaultLexicalClass));
    }
    void replace(int start, int end, BoxSlot content)
    {
        CharacterRange selected;
        EditReport update(Place(), nullptr);
        update.autoReplace = autoReplaces;
        ReplaceCharacters(box, start, end, std::move(content), selected, &update, style);
        caret = selected.start;
        selectedLength = selected.length;
    }

    std::string tree() const { return test::treeText(*box); }

    BoxSlot box = TokenizeAndCreate(u"");
    CellStyle* style = nullptr;
    bool autoReplaces = false;
    int caret = 0;
    int selectedLength = 0;
};

// The tokens alone, without what depends on how they nest.
std::string tokensOf(std::string tree)
{
    for (std::string_view const each : {"{", "}", "□", "×"})
        for (std::size_t at; (at = tree.find(each)) != tree.npos;)
            tree.replace(at, each.size(), " ");
    const auto isRepeated = [](char a, char b) { return a == ' ' && b == ' '; };
    tree.erase(std::unique(tree.begin(), tree.end(), isRepeated), tree.end());
    return tree;
}

std::string wholeTree(std::u16string_view text)
{
    return test::treeText(*TokenizeAndCreate(text));
}

constexpr char16_t const* wellFormed[] = {
    u"a+b*c",       u"a++b",        u"f[x,y]",         u"x->y",       u"2^^101+1.5`10*^3",
    u"a (b+c)",     u"{a,b;c}",     u"x_Integer:3",    u"\"a b\"<>c", u"a(*b c*)d",
    u"<<foo/bar.m", u"?Plus* x",    u"a==b&&!c||d",    u"#1+##&/@x",  u"a\nb+\nc",
    u"f/@g@@h",     u"\"a(*b\"+c",  u"(*\"a*)b\"c\"",  u"x''[y]",     u"a<>\"b\\\"c\"d",
    u"-a-b--c",     u"a b c d e f", u"If[a>b,c;d,e]!", u"x=.",        u"m[[1,2]]",
};

TEST(Tokenize, ReadsWhatIsTypedAsAWhole)
{
    for (const std::u16string_view text : wellFormed) {
        Typist typist;
        typist.type(text);
        EXPECT_EQ(typist.tree(), wholeTree(text)) << ToUTF8(text);
    }
}

// What is taken out and typed again leaves no trace.
TEST(Tokenize, ReadsTheSameWhenItComesBack)
{
    std::minstd_rand random(1);
    for (const std::u16string_view text : wellFormed) {
        const std::string whole = wholeTree(text);
        Typist typist;
        typist.type(text);
        for (int i = 0; i < 40; ++i) {
            const std::u16string characters = test::charactersIn(*typist.box);
            const std::size_t start = random() % characters.size();
            std::u16string removed = characters.substr(start, 1 + random() % 4);
            const std::string before = typist.tree();
            typist.replace(int(start), int(start + removed.size()), nullptr);
            std::erase(removed, ImplicitTimesCharacter);
            typist.type(removed);
            ASSERT_EQ(typist.tree(), whole) << start << ToUTF8(removed);
        }
    }
}

// Any edit gives the tokens that the whole text would be read as.
void editAtRandom(std::span<char16_t const* const> pieces, unsigned seed)
{
    std::minstd_rand random(seed);
    const auto upTo = [&](std::size_t most) { return int(random() % (most + 1)); };
    for (int i = 0; i < 1000; ++i) {
        Typist typist;
        for (int j = upTo(25); j >= 0; --j) {
            std::u16string text = test::charactersIn(*typist.box);
            const int start = upTo(text.size());
            const int end = upTo(3) > 0 ? start : std::min(start + upTo(6), int(text.size()));
            const std::u16string_view added = pieces[std::size_t(upTo(pieces.size() - 1))];
            const std::string before = typist.tree();
            typist.replace(start, end, BasicBox::createPlain(added, DefaultLexicalClass));
            text.replace(std::size_t(start), std::size_t(end - start), added);
            std::erase_if(
                text, [](Unicode c) { return c == EmptyOperandCharacter || c == ImplicitTimesCharacter; });
            ASSERT_EQ(tokensOf(typist.tree()), tokensOf(wholeTree(text)))
                << before << ": " << start << " to " << end << " become " << ToUTF8(added);
        }
    }
}

TEST(Tokenize, ReadsWhatIsEditedAsAWhole)
{
    constexpr char16_t const* withComments[] = {
        u"a",  u"b1", u"+", u"-", u"*",  u"^",  u"2",  u".5",    u"(", u")", u"[",
        u"]",  u",",  u";", u" ", u"\n", u"\"", u"(*", u"*)",    u"_", u":", u"=",
        u"->", u"&",  u"!", u"#", u"%",  u"{",  u"`3", u"\"b\"", u"π", u"°",
    };
    constexpr char16_t const* withFileNames[] = {
        u"a", u"b1", u"+",  u"*",  u"^", u"2",  u".5", u"(", u")",   u",", u";",
        u" ", u"?",  u"<<", u"\"", u"_", u"`3", u"/",  u"'", u"x y", u"|", u"}",
    };
    editAtRandom(withComments, 1);
    editAtRandom(withFileNames, 2);
}

TEST(Tokenize, TellsNamesFromSignsAndNumbers)
{
    constexpr std::pair<char16_t const*, char const*> cases[] = {
        {u"2πr1", "{2 × π × r1}"}, {u"43°18.5", "{43 × ° × 18.5}"},
        {u"x₁2.5", "{x₁ × 2.5}"},  {u"5–2.5", "{5 × – × 2.5}"},
        {u"α1½", "{α1 × ½}"},      {u"T_∞", "T_∞"},
    };
    for (auto const& [text, tree] : cases)
        EXPECT_EQ(wholeTree(text), tree);
}

TEST(Tokenize, PutsInWhatIsMeant)
{
    const struct
    {
        char16_t const* typed;
        char const* tree;
    } cases[] = {
        {u"a->b", "{a \uF522 b}"},
        {u"a:>b", "{a \uF51F b}"},
        {u"\"a->b\"", "TextBox{\" a -> b \"}"},
        {u"\uF764alpha\uF764+b", "{α + b}"},
        {u"x\uF764->\uF764y", "{x → y}"},
        {u"\"\uF764alph\uF764b\"", "TextBox{\" αb \"}"},
        {u"\uF764zzz\uF764 b", "{\uF764 {zzz × {\uF764 ␣ b}}}"},
        {u"a\\[Alpha]b", "aαb"},
        {u"\"\\[Beta]\"", "TextBox{\" β \"}"},
    };
    for (auto const& [typed, tree] : cases) {
        Typist typist;
        typist.autoReplaces = true;
        typist.type(typed);
        EXPECT_EQ(typist.tree(), tree);
        EXPECT_EQ(typist.caret, typist.box->characterCount);
    }
}

TEST(Tokenize, FillsTemplatesOfTheStyle)
{
    const std::pair<StyleOption, char const*> rules[] = {
        {StyleOption::InputAliases,
         R"-({"in" -> RowBox[{"∫", "\[SelectionPlaceholder]", "d", "\[Placeholder]"}]})-"},
        {StyleOption::InputAutoReplacements,
         R"-({"~~" -> SqrtBox["\[SelectionPlaceholder]"], ParentList, "->" -> "no"})-"},
    };
    CellStyle* style = GetBaseCellStyle();
    for (auto const& [option, list] : rules)
        style = SetCellStyleExpr(style, option, ParseStringToExpr(list).get());
    const struct
    {
        char16_t const* before;
        char16_t const* typed;
        char const* tree;
        int caret, selected;
    } cases[] = {
        {u"", u"\uF764in\uF764", "{∫ {■ ␣ d ␣ ■}}", 1, 1},
        {u"x", u"~~", "SqrtBox{x}", 3, 0},
        {u"", u"~~", "SqrtBox{■}", 1, 1},
        {u"", u"a->", "{a \uF522}", 2, 0},
    };
    for (auto const& each : cases) {
        Typist typist;
        typist.style = style;
        typist.autoReplaces = true;
        typist.type(each.before);
        typist.caret = 0;
        typist.type(each.typed);
        EXPECT_EQ(typist.tree(), each.tree);
        EXPECT_EQ(typist.caret, each.caret) << each.tree;
        EXPECT_EQ(typist.selectedLength, each.selected) << each.tree;
    }
}

// A token may be made of pieces that are styled in other ways.
TEST(Tokenize, KeepsStyles)
{
    const struct
    {
        char const* before;
        int place;
        char16_t const* typed;
        char const* after;
    } cases[] = {
        {R"(<"ab">)", 1, u"cd", R"(StyleBox[RowBox[{<"a">, "cd", <"b">}]])"},
        {R"(RowBox[{"a", "+", <"b">}])", 3, u"c", R"(RowBox[{"a", "+", StyleBox[RowBox[{<"b">, "c"}]]}])"},
        {R"(RowBox[{"a", "+", <"b">}])", 3, u"*", R"(RowBox[{"a", "+", RowBox[{<"b">, "*"}]}])"},
        {R"(RowBox[{"a", "-", <"b">, "+", <"c">}])", 2, u">",
         R"(RowBox[{"a", "\[Rule]", RowBox[{<"b">, "+", <"c">}]}])"},
    };
    const auto withStyles = [](std::string text) {
        for (std::size_t at; (at = text.find('<')) != text.npos;)
            text.replace(at, 1, "StyleBox[");
        for (std::size_t at = 0; (at = text.find("\">", at)) != text.npos;)
            text.replace(at, 2, "\",FontWeight->\"Bold\"]");
        return text;
    };
    for (auto const& each : cases) {
        Typist typist;
        typist.autoReplaces = true;
        typist.box = test::boxFromText(withStyles(each.before));
        typist.caret = each.place;
        typist.type(each.typed);
        std::string written = test::boxText(*typist.box);
        for (std::size_t at; (at = written.find('\n')) != written.npos;)
            written.erase(at, std::min(written.find_first_not_of(" \n", at), written.size()) - at);
        EXPECT_EQ(written, withStyles(each.after));
    }
}

}
