#include "Cells/Styled/TextContent.h"

#include "Cells/CellRecord.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Styled/TextExpressions.h"
#include "Drawing/GFX.h"
#include "Drawing/Port.h"
#include "Editing/SelectionPainting.h"
#include "Editing/Undo.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Streams/NoteStream.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/NoteFont.h"
#include "Text/Editing/HotText.h"
#include "Text/Editing/TextActions.h"
#include "Text/Editing/TextEdits.h"
#include "Text/Editing/TextMotion.h"

#include <algorithm>
#include <utility>

namespace {

TextSelection& placeOf(ContentSelection& selection)
{
    return static_cast<TextContentSelection&>(selection).place;
}
TextSelection const& placeOf(ContentSelection const& selection)
{
    return static_cast<TextContentSelection const&>(selection).place;
}

}

// A double click takes words, a triple click paragraphs; movements add more of them.
class TextContent::Press final : public ContentPress
{
public:
    Press(TextContent& content, TextSelection& selection, int position, int clickCount)
        : content(content), selection(selection), clickCount(clickCount), first(spanAt(position))
    {}

    void dragTo(NPoint point) override
    {
        reach(content.characters.hitTest(content.fromCell(point)).position);
    }
    void reach(int position)
    {
        const TextSpan span = spanAt(position);
        if (span.start < first.start)
            selection.setRange(first.end, span.start);
        else
            selection.setRange(first.start, std::max(span.end, first.end));
        content.showSelection(selection);
    }

private:
    TextSpan spanAt(int position) const
    {
        if (clickCount == 2)
            return WordAround(content.characters, position);
        if (clickCount > 2)
            return ParagraphAround(content.characters, position);
        return {position, position};
    }

    TextContent& content;
    TextSelection& selection;
    int const clickCount;
    TextSpan const first;
};

// The whole text as it was, with what was selected.
class TextContent::Undo final : public UndoStep
{
public:
    explicit Undo(TextContent& content)
        : cell(content.cell), text(content.characters), range(content.selectedRange())
    {}

    void takeBack() override
    {
        if (!cell)
            return;
        const CellScope scope(*cell);
        TextContent& content = static_cast<TextContent&>(scope.shown());
        const ContentSelection::Range now = content.selectedRange();
        std::swap(content.characters, text);
        CellChanged(*cell);
        NoteSelectContent(cell->notebook(), *cell, range.start, range.end);
        range = now;
    }
    bool hasChange() const override
    {
        if (!cell)
            return false;
        const CellScope scope(*cell);
        VXRec const& now = static_cast<TextContent&>(scope.shown()).characters;
        return now.text() != text.text() ||
               !std::ranges::equal(
                   now.runs().all(), text.runs().all(), [](FormatRec const& a, FormatRec const& b) {
                       return a.start == b.start && a.styleName == b.styleName && a.style == b.style;
                   });
    }
    bool isPossible() const override { return bool(cell); }

private:
    LiveRef<cellRecord> cell;
    VXRec text;
    ContentSelection::Range range;
};

void TextContentSelection::markStylesInUse() const
{
    if (place.typing)
        MarkCellStyleInUse(place.typing->style);
}

TextContent::TextContent(cellRecord& cell, VXRec text) : CellContent(cell), characters(std::move(text))
{
    characters.owner = {nullptr, &cell.notebook(), &cell};
}

std::unique_ptr<CellContent> TextContent::read(cellRecord& cell, SYLink* link)
{
    const ExprRef expression = ReadExprFromLink(link);
    if (!expression)
        return nullptr;
    const bool hasHead = expression->hasHead("TextData") && expression->length() > 0;
    return std::make_unique<TextContent>(
        cell, ReadTextExpression(hasHead ? expression->part(1) : expression.get()));
}

std::unique_ptr<CellContent> TextContent::makeEmpty(cellRecord& cell)
{
    return std::make_unique<TextContent>(cell, VXRec({nullptr, CellStyleWithoutValues(cell.effectiveStyle)}));
}

std::unique_ptr<CellContent> TextContent::duplicate(cellRecord& target) const
{
    return std::make_unique<TextContent>(target, characters.copy(0, characters.length()));
}

std::size_t TextContent::dataSize() const
{
    return std::size_t(characters.length()) * sizeof(char16_t);
}

void TextContent::format(ContentFormat const& format)
{
    if (RestyleRuns(characters, format.style) || format.isForced)
        characters.invalidate(0, characters.length());
    TextSettings settings = GetTextSettings(format.style);
    settings.width = format.width;
    settings.background = format.style->font->background;
    characters.setSettings(settings);
}

std::vector<FixCoord> TextContent::pageBreaks() const
{
    std::vector<FixCoord> places;
    for (LineRec const& line : characters.lines())
        places.push_back(line.top);
    places.push_back(characters.height());
    return places;
}

NRect TextContent::inCell(NRect rect) const
{
    OffsetNRect(rect, place.x, place.y);
    return rect;
}

void TextContent::draw(NRect const& area, ContentSelection const* selection) const
{
    characters.draw(place, area);
    if (!selection)
        return;
    TextSelection const& selected = placeOf(*selection);
    if (selected.isCaret())
        return PaintCaret(inCell(characters.caretRect(selected.start)), 1);
    for (NRect const& rect : characters.highlightRects(selected.start, selected.end))
        if (!rect.isEmpty())
            GFXHighlightRect(GetCurrentGraphics(), inCell(rect));
}

std::unique_ptr<ContentSelection> TextContent::makeSelection()
{
    return std::make_unique<TextContentSelection>();
}

std::unique_ptr<ContentPress> TextContent::press(ContentSelection& selection, NPoint point, int clickCount,
                                                 bool isExtending)
{
    TextSelection& selected = placeOf(selection);
    const int position = characters.hitTest(fromCell(point)).position;
    auto press =
        std::make_unique<Press>(*this, selected, isExtending ? selected.fixedEnd() : position, clickCount);
    press->reach(position);
    return press;
}

void TextContent::select(ContentSelection& selection, int start, int end)
{
    placeOf(selection).setRange(std::clamp(start, 0, length()), std::clamp(end, 0, length()));
}

NRect TextContent::selectionRect(ContentSelection const& selection) const
{
    TextSelection const& selected = placeOf(selection);
    if (selected.isCaret())
        return inCell(characters.caretRect(selected.start));
    NRect all = EmptyRect;
    for (NRect const& rect : characters.highlightRects(selected.start, selected.end))
        UnionNRect(all, all, rect);
    return inCell(all);
}

bool TextContent::isInSelection(ContentSelection const& selection, NPoint point) const
{
    TextSelection const& selected = placeOf(selection);
    const int character = characters.hitTest(fromCell(point)).character;
    return character >= selected.start && character < selected.end;
}

bool TextContent::isEditable(ContentSelection const& selection) const
{
    TextSelection const& selected = placeOf(selection);
    return selected.isCaret() ? IsEditableAt(characters, selected.start)
                              : IsEditable(characters, {selected.start, selected.end});
}

void TextContent::showSelection(TextSelection const&) const
{
    cell.notebook().invalidate(cell, {place.x, place.y, place.x + width(), place.y + height()});
}

ContentSelection::Range TextContent::selectedRange() const
{
    NoteSelection const& selection = cell.notebook().selection;
    const bool isHere = selection.type == NoteSelection::Content && selection.theCell == &cell;
    return isHere ? selection.content->range() : ContentSelection::Range();
}

std::unique_ptr<UndoStep> TextContent::recordUndo()
{
    return std::make_unique<Undo>(*this);
}

void TextContent::typeText(ContentSelection& selection, std::u16string_view typed)
{
    TypeText(characters, placeOf(selection), typed);
    showSelection(placeOf(selection));
}

int TextContent::doCommand(ContentSelection& selection, NMenuCommand command, int count)
{
    const int left = count - RunTextAction(command, characters, placeOf(selection), count);
    showSelection(placeOf(selection));
    return left;
}

int TextContent::moveSelection(ContentSelection& selection, NMenuCommand command, int count)
{
    return doCommand(selection, command, count);
}

void TextContent::write(sNoteStreamOrSYLink& target, PutFileOptions const& options) const
{
    const bool isPlain = !characters.hasStyledRuns();
    if (!isPlain)
        WriteStringToNoteStream(target.theStream, "TextData[");
    WriteTextExpression(characters, target.theStream, options);
    if (!isPlain)
        WriteStringToNoteStream(target.theStream, "]");
}
