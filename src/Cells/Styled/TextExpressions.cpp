#include "Cells/Styled/TextExpressions.h"

#include "Expressions/ExprObject.h"
#include "Expressions/WriteExpr.h"
#include "Files/PutFileOptions.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/NString.h"
#include "Foundation/Streams/NoteStream.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionStyles.h"

#include <vector>

namespace {

constexpr int MostLevels = 256;

// Each level of the expression adds what it says to the format of what is in it.
class TextReading
{
public:
    void read(ExprObject const& expression, TextFormat const& format, int depth = 0)
    {
        if (expression.isAtom() || depth > MostLevels)
            append(ExprToNoteString(&expression).view(), format);
        else if (expression.isList() || expression.hasHead("RowBox"))
            readAll(expression, format, depth);
        else if (expression.hasHead("StyleBox") || expression.hasHead("StyleForm"))
            readStyled(expression, format, depth);
        else
            append(ExprToNoteString(&expression).view(), format);
    }

    VXRec text{TextFormat{nullptr, CellStyleWithoutValues(GetBaseCellStyle())}};

private:
    void append(std::u16string_view characters, TextFormat const& format)
    {
        if (!characters.empty())
            text.replace(text.length(), text.length(), characters, format);
    }
    void readAll(ExprObject const& list, TextFormat const& format, int depth)
    {
        for (int i = 1; i <= list.length(); ++i)
            if (ExprObject const* const part = list.part(i))
                read(*part, format, depth + 1);
    }
    void readStyled(ExprObject const& box, TextFormat format, int depth)
    {
        if (box.length() < 1)
            return;
        int next = 2;
        if (ExprObject const* const name = box.part(2); name && name->isString()) {
            format.styleName = InternCString(name->text());
            ++next;
        }
        std::vector<ExprObject const*> options;
        for (; next <= box.length(); ++next)
            options.push_back(box.part(next));
        if (!options.empty())
            format.style = ReadCellStyleFromExprs(options, format.style);
        read(*box.part(1), format, depth + 1);
    }
};

bool isPlain(FormatRec const& run)
{
    return !run.object && !run.styleName && !CellStyleHasValues(run.style);
}

void writeQuoted(sNoteStream* stream, std::u16string_view characters)
{
    WriteQuotedUnicodeToNoteStream(stream, characters);
}

void writeRun(VXRec const& text, int index, sNoteStream* stream, PutFileOptions const& options)
{
    FormatRec const& run = text.runs()[index];
    const std::u16string_view characters = text.text(run.start, text.runs().endOf(index));
    if (isPlain(run))
        return writeQuoted(stream, characters);
    WriteStringToNoteStream(stream, "StyleBox[");
    writeQuoted(stream, characters);
    if (run.styleName) {
        WriteStringToNoteStream(stream, ", ");
        WriteQuotedStringToNoteStream(stream, run.styleName);
    }
    bool needComma = true;
    StyleWriting writing;
    writing.maintainDynamicCaches = options.maintainDynamicCaches;
    WriteCellStyleToNoteStream(run.style, {stream, nullptr}, needComma, writing);
    WriteStringToNoteStream(stream, "]");
}

}

VXRec ReadTextExpression(ExprObject const* expression)
{
    TextReading reading;
    reading.read(*expression, reading.text.typingFormat(0));
    return std::move(reading.text);
}

void WriteTextExpression(VXRec const& text, sNoteStream* stream, PutFileOptions const& options)
{
    const int count = text.runs().count();
    if (count == 1)
        return writeRun(text, 0, stream, options);
    WriteStringToNoteStream(stream, "{\n");
    AdvanceNoteStreamPosition(stream, 1);
    for (int run = 0; run < count; ++run) {
        if (run > 0)
            WriteStringToNoteStream(stream, ",\n");
        writeRun(text, run, stream, options);
    }
    AdvanceNoteStreamPosition(stream, -1);
    WriteStringToNoteStream(stream, "\n}");
}

bool RestyleRuns(VXRec& text, sCellStyle* around)
{
    bool hasChanged = false;
    EvaluationContext context(nullptr, &text.owner);
    text.changeFormat(0, text.length(), [&](FormatRec& run) {
        sCellStyle* below = around;
        if (run.styleName) {
            const NamedStyleRequest request{text.owner.window, text.owner.notebook, text.owner.cell,
                                            run.styleName};
            if (sCellStyle* const named = GetNamedCellStyle(request))
                below =
                    CombineCellStyles(&context, below, named, nullptr, StyleCombination::BothValues, false);
        }
        sCellStyle* const style =
            CombineCellStyles(&context, below, run.style, nullptr, StyleCombination::OverlayValues, true);
        hasChanged |= style != run.style;
        run.style = style;
        if (run.object)
            hasChanged |= run.object->restyle({text, run});
    });
    return hasChanged;
}
