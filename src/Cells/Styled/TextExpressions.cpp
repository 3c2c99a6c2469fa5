#include "Cells/Styled/TextExpressions.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Cells/Styled/TextObjects.h"
#include "Cells/Styled/TextStyles.h"
#include "Editing/Syntax/LinearSyntax.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/ReadCell.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/String.h"
#include "Foundation/Temporarily.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionStyles.h"
#include "Synaptor/Handles.h"
#include "Text/Editing/Typing.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

constexpr int MostLevels = 256;
constexpr int MostCellsInCells = 50;

// Texts with cells whose texts have cells: how many of them are being read.
int cellsBeingRead = 0;

bool isValue(ExprObject const& expression)
{
    return expression.hasHead("CounterBox") || expression.hasHead("ValueBox") ||
           expression.hasHead("OptionValueBox");
}

// Each level of the expression adds what it says to the format of what is in it.
class TextReading
{
public:
    explicit TextReading(Notebook& notebook) : notebook(notebook) {}

    void read(ExprObject const& expression, TextFormat const& format, int depth = 0)
    {
        if (expression.isAtom())
            readCharacters(ExprToUnicode(&expression).view(), format);
        else if (depth > MostLevels)
            keep(expression, format);
        else if (expression.isList() || expression.hasHead("RowBox") || expression.hasHead("TextData") ||
                 expression.hasHead("RawData"))
            readAll(expression, format, depth);
        else if (expression.hasHead("StyleBox") || expression.hasHead("StyleForm"))
            readStyled(expression, format, CommandOrOption::None, depth);
        else if (expression.hasHead("ButtonBox"))
            readStyled(expression, {format.styleName, activeStyle(format.style)},
                       CommandOrOption::ButtonBoxOptions, depth);
        else if (expression.hasHead("Cell"))
            readCell(expression, format);
        else if (isValue(expression))
            readValue(expression, format);
        else if (expression.hasHead("$$CLTX") && expression.length() == 3) // where it stood in a text before
            read(*expression.part(3), format, depth + 1);
        else
            readUnknown(expression, format);
    }

    StyledText text{TextFormat{nullptr, CellStyleWithNothingSet(GetBaseCellStyle())}};

private:
    static CellStyle* activeStyle(CellStyle* style)
    {
        return SetCellStyleBool(style, StyleOption::IActive, true);
    }

    // An empty text has a format too, for what is typed there.
    void append(std::u16string_view characters, TextFormat const& format)
    {
        if (!characters.empty())
            text.replace(text.length(), text.length(), characters, format);
        else if (text.isEmpty())
            text.changeFormat(0, 0, [&](TextRun& run) { static_cast<TextFormat&>(run) = format; });
    }
    void append(std::unique_ptr<TextObject> object, TextFormat const& format)
    {
        text.insert(text.length(), std::move(object), format);
    }
    void keep(ExprObject const& expression, TextFormat const& format)
    {
        append(MakeExpressionInText(&expression), format);
    }

    // Formulas stand in strings as linear syntax.
    void readCharacters(std::u16string_view characters, TextFormat const& format)
    {
        constexpr Unicode formulaStart[] = {RawInterpret, RawOpen, 0};
        for (;;) {
            const std::size_t start = characters.find(formulaStart);
            const std::size_t length =
                start == characters.npos ? 0 : std::size_t(LinearSyntaxLength(characters.substr(start)));
            if (length == 0 || length > characters.size() - start)
                return append(characters, format);
            if (start > 0)
                append(characters.substr(0, start), format);
            const ExprRef boxes = MakeStringExprFromUnicode(characters.substr(start, length));
            readCell(*MakeFunctionExpr("Cell", MakeFunctionExpr("BoxData", ExprRef(boxes))), format);
            characters.remove_prefix(start + length);
            if (characters.empty())
                return;
        }
    }

    void readAll(ExprObject const& list, TextFormat const& format, int depth)
    {
        for (int i = 1; i <= list.length(); ++i)
            if (ExprObject const* const part = list.part(i))
                read(*part, format, depth + 1);
    }

    // The content, perhaps a style's name, and options, which may be those of a group.
    void readStyled(ExprObject const& box, TextFormat format, CommandOrOption group, int depth)
    {
        if (box.length() < 1)
            return;
        int next = 2;
        if (ExprObject const* const name = box.part(2); name && name->isString()) {
            if (char const* const outer = std::exchange(format.styleName, InternText(name->text())))
                keepFontOf(outer, format);
            ++next;
        }
        std::vector<ExprObject const*> options;
        for (; next <= box.length(); ++next)
            options.push_back(box.part(next));
        if (!options.empty())
            format.style = ReadCellStyleFromExprs(options, format.style, {notebook, group});
        read(*box.part(1), format, depth + 1);
    }

    // A run has one named style. What the one around it says of the font, and this one does not, goes along
    // as options.
    void keepFontOf(char const* outerName, TextFormat& format) const
    {
        const auto fontOf = [this](char const* name) {
            CellStyle const* const style = GetNamedCellStyle({notebook, name});
            return style ? style->font->description : FontDescription();
        };
        const FontDescription outer = fontOf(outerName);
        FontDescription font = format.style->font->description;
        CopyFontDescription(outer, font, outer.setBits & ~fontOf(format.styleName).setBits & ~font.setBits);
        format.style = CellStyleWithFont(format.style, FontFromDescription(font));
    }

    void readCell(ExprObject const& expression, TextFormat const& format)
    {
        const SYLinkHandle link(cellsBeingRead < MostCellsInCells ? SYLoopbackOpen(ExprLinkEnvironment())
                                                                  : nullptr);
        CellOwner cell;
        if (link && expression.putToLink(link.get())) {
            const Temporarily reading(cellsBeingRead, cellsBeingRead + 1);
            cell = ReadCellFromExpression(link.get(), notebook);
        }
        if (cell)
            append(MakeCellInText(std::move(cell)), format);
        else
            keep(expression, format);
    }

    void readValue(ExprObject const& expression, TextFormat format)
    {
        BoxSlot box = BoxFromExpression(&expression);
        const bool isRead = box && expression.hasHead(box->type().name);
        if (!isRead)
            return keep(expression, format);
        format.style = WithBoxOptions(format.style, box->optionValues());
        append(MakeValueInText(std::move(box)), format);
    }

    void readUnknown(ExprObject const& expression, TextFormat const& format)
    {
        char const* const head = expression.head()->isSymbol() ? expression.head()->text() : nullptr;
        ReportError(TextResource::unknownTextElement, head ? String(head).toUTF8() : "Null");
        keep(expression, format);
    }

    Notebook& notebook;
};

// Long texts and those with lines of their own stand on lines of their own.
void writeQuoted(TextStream* stream, std::u16string_view characters)
{
    // Formulas are objects. Signs of linear syntax among the characters, from wherever they came, spell none.
    if (std::ranges::any_of(characters, IsLinearSyntaxCharacter))
        return writeQuoted(stream, WithSpelledOperators(characters));
    constexpr std::size_t longestInLine = 60;
    const bool isWide = std::ranges::any_of(characters, [](Unicode c) { return c > 127; });
    const bool isLong = characters.size() * (isWide ? 2 : 1) > longestInLine;
    if ((!isLong && characters.find(u'\n') == characters.npos) || characters.find(u"\\[") != characters.npos)
        return WriteQuotedUnicodeToTextStream(stream, characters);
    WriteQuotedLinesToTextStream(stream, characters);
}

class TextWriting
{
public:
    TextWriting(StyledText const& text, TextStream* stream) : text(text), stream(stream) {}

    void write()
    {
        const int count = text.runs().count();
        if (!text.hasStyledRuns())
            return writeQuoted(stream, text.text());
        if (count == 1)
            return writeRuns(0, 1);
        WriteStringToTextStream(stream, "{");
        ChangeTextStreamIndentLevel(stream, 1);
        WriteStringToTextStream(stream, "\n");
        for (int run = 0, next = 0; run < count; run = next) {
            if (run > 0)
                WriteStringToTextStream(stream, ",\n");
            ++next;
            while (isPlain(run) && next < count && isPlain(next))
                ++next;
            writeRuns(run, next);
        }
        ChangeTextStreamIndentLevel(stream, -1);
        WriteStringToTextStream(stream, "\n}");
    }

private:
    bool isPlain(int index) const
    {
        TextRun const& run = text.runs()[index];
        return !run.object && !run.styleName && !CellStyleSetsAny(run.style);
    }

    // One, or some that say nothing of how they look.
    void writeRuns(int index, int end)
    {
        TextRun const& run = text.runs()[index];
        CellStyle* style = run.object ? run.object->plainTextStyle(run) : run.style;
        const bool isLink = GetCellStyleBool(style, StyleOption::IActive);
        if (isLink)
            style = MarkCellStyleOption(WithoutBoxOptions(style, BoxTypeNumber::ButtonBox),
                                        StyleOption::IActive, false);
        const bool isStyled = run.styleName || CellStyleSetsAny(style);
        const int levels = isStyled || isLink;
        ChangeTextStreamIndentLevel(stream, levels);
        if (isStyled)
            WriteStringToTextStream(stream, "StyleBox[");
        if (isLink)
            WriteStringToTextStream(stream, "ButtonBox[");
        if (run.object)
            WriteTextObject(*run.object, stream);
        else
            WriteQuotedUnicodeToTextStream(
                stream, WithSpelledOperators(text.text(run.start, text.runs().endOf(end - 1))));
        if (isLink)
            writeLinkOptions(run);
        if (isStyled)
            writeStyle(run.styleName, style);
        ChangeTextStreamIndentLevel(stream, -levels);
    }

    void writeLinkOptions(TextRun const& run)
    {
        BoxSlot content = MakePlaceholder();
        const BoxSlot button = CreateBox(BoxTypeNumber::ButtonBox, {&content, 1},
                                         BoxOptionsRef(BoxOptionsOf(run.style, BoxTypeNumber::ButtonBox)));
        WriteBoxOptions(*button, stream, {});
        WriteStringToTextStream(stream, "]");
    }

    void writeStyle(char const* name, CellStyle const* style)
    {
        if (name) {
            WriteStringToTextStream(stream, ", ");
            WriteQuotedLinkTextToTextStream(stream, name);
        }
        bool needComma = true;
        WriteCellStyle(style, {stream, nullptr}, needComma);
        WriteStringToTextStream(stream, "]");
    }

    StyledText const& text;
    TextStream* const stream;
};

// Boxes come as a cell of their own.
class ReplacementReader final : public TextReader
{
    std::optional<StyledText> read(StyledText const& place, ExprObject const* expression) const override
    {
        if (!place.owner.notebook)
            return {};
        if (isStyledText(*expression))
            return ReadTextExpression(expression, *place.owner.notebook);
        if (!GetCellStyleBool(place.settings().style, StyleOption::AllowInlineCells))
            return {};
        const ExprRef cell = MakeFunctionExpr("Cell", MakeFunctionExpr("BoxData", ExprRef(expression)));
        return ReadTextExpression(cell.get(), *place.owner.notebook);
    }

    static bool isStyledText(ExprObject const& expression)
    {
        if (expression.isList() || expression.hasHead("StyleBox")) {
            for (int i = 1; i <= (expression.isList() ? expression.length() : 1); ++i)
                if (expression.part(i) && !expression.part(i)->isAtom() && !isStyledText(*expression.part(i)))
                    return false;
            return true;
        }
        return isValue(expression) || expression.hasHead("ButtonBox") || expression.hasHead("Cell");
    }
};

}

StyledText ReadTextExpression(ExprObject const* expression, Notebook& notebook)
{
    TextReading reading(notebook);
    reading.read(*expression, reading.text.typingFormat(0));
    return std::move(reading.text);
}

void WriteTextExpression(StyledText const& text, TextStream* stream)
{
    TextWriting(text, stream).write();
}

void ConnectTextsToCells()
{
    static Everlasting<ReplacementReader> replacementReader;
    SetTextReader(&*replacementReader);
}
