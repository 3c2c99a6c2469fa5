#include "Cells/Styled/TextContent.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/CellServices.h"
#include "Boxes/EmbeddedCell.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/Cell.h"
#include "Cells/CellPath.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/ReleasedPress.h"
#include "Cells/Styled/TextExpressions.h"
#include "Cells/Styled/TextFormulas.h"
#include "Cells/Styled/TextLinks.h"
#include "Cells/Styled/TextNames.h"
#include "Cells/Styled/TextObjects.h"
#include "Cells/Styled/TextStyles.h"
#include "Editing/SelectionStyles.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/TrustedPlaces.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/TextStream.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Platform/Sound/Speech.h"
#include "Synaptor/Handles.h"
#include "Synaptor/LinkText.h"
#include "Text/Editing/TextActions.h"
#include "Text/Editing/TextBrackets.h"
#include "Text/Editing/TextEdits.h"
#include "Text/Editing/TextPress.h"
#include "Text/Editing/TextSearch.h"
#include "Text/Editing/TextSelectionDrawing.h"
#include "Text/Editing/Typing.h"
#include "Text/TextPieces.h"

#include <algorithm>
#include <utility>

namespace {

TextContentSelection& own(ContentSelection& selection)
{
    return static_cast<TextContentSelection&>(selection);
}
TextSelection const& placeOf(ContentSelection const& selection)
{
    return static_cast<TextContentSelection const&>(selection).place;
}

// Other programs read it, to which an arrow is no ->, and which have a meaning of their own for \.14.
bool isReadByOthers(Cell const& cell, CellStyle const* style)
{
    return cell.notebook().fileKind == Notebook::FileKind::Text || IsCodeInOtherLanguage(style);
}

// To what stands between the brackets around the selection, and them.
bool selectBalanced(StyledText const& text, TextSelection& selection)
{
    const std::optional<TextSpan> around =
        ExtendToEnclosingBrackets(text.text(), {selection.start, selection.end});
    if (around)
        selection.setRange(around->start, around->end);
    return around.has_value();
}

// As in formulas, ever more of the code around it. Answers how many times it grew.
int selectPartsAround(StyledText const& text, TextSelection& selection, int count)
{
    const CharacterRange all = {0, text.length()};
    int done = 0;
    for (CharacterRange range; done < count; ++done) {
        range = {selection.start, selection.end - selection.start};
        if (range == all)
            break;
        range = PartAround(text.text(), range);
        selection.setRange(range.start, range.end());
    }
    return done;
}

bool removeBrackets(StyledText& text, TextSelection& selection)
{
    const auto [start, end] = std::pair(selection.start, selection.end);
    if (!IsSelectionBracketed(text.text(), {start, end}))
        return false;
    text.remove(end - 1, end);
    text.remove(start, start + 1);
    selection.setRange(start, end - 2);
    return true;
}

Cell* cellOf(TextRun const& run)
{
    EmbeddedCell* const inside = run.object ? run.object->cell() : nullptr;
    return inside ? &inside->cell() : nullptr;
}

// The formula that is all there is selected.
Cell* formulaAlone(StyledText const& text, TextSelection const& selected)
{
    Cell* const inside =
        selected.end == selected.start + 1 ? cellOf(text.runs().at(selected.start)) : nullptr;
    return inside && CellScope(*inside).shown().boxTree() ? inside : nullptr;
}

}

class TextContent::Press final : public ContentPress
{
public:
    Press(TextContent& content, TextSelection& selection, Point point, int clickCount, bool isExtending)
        : content(content),
          press(content.characters, selection, content.fromCell(point), clickCount, isExtending)
    {}

    void dragTo(Point point) override { press.dragTo(content.fromCell(point)); }

private:
    TextContent& content;
    TextPress press;
};

class TextContent::LinkPress final : public ReleasedPress
{
public:
    LinkPress(TextContent& content, TextSelection& selection, HotText const& link)
        : content(content), press(content.characters, selection, link)
    {}

    void dragTo(Point point) override { press.dragTo(content.fromCell(point)); }
    void release(Point point) override
    {
        if (const std::optional<HotText> clicked = press.end(content.fromCell(point)))
            FollowLink(content.cell, content.characters, *clicked);
    }

private:
    TextContent& content;
    HotTextPress press;
};

void TextContentSelection::markStylesInUse() const
{
    if (place.typing)
        MarkCellStyleInUse(place.typing->style);
}

TextContent::TextContent(Cell& cell, StyledText text) : CellContent(cell), characters(std::move(text))
{
    joinNotebook();
}

void TextContent::joinNotebook()
{
    characters.owner = {&cell.notebook(), &cell};
    CellContent::joinNotebook();
}

std::unique_ptr<CellContent> TextContent::read(Cell& cell, SYLink* link)
{
    const ExprRef expression = ReadExprFromLink(link);
    if (!expression)
        return nullptr;
    return std::make_unique<TextContent>(cell, ReadTextExpression(expression.get(), cell.notebook()));
}

std::unique_ptr<CellContent> TextContent::makeEmpty(Cell& cell)
{
    return std::make_unique<TextContent>(cell, StyledText({nullptr, CellStyleWithNothingSet(cell.style())}));
}

bool TextContent::isTextForm() const
{
    return cell.textForm.get() == this;
}

std::unique_ptr<CellContent> TextContent::duplicate(Cell& target) const
{
    return std::make_unique<TextContent>(target, characters.copy(0, characters.length()));
}

// Names of characters are only a way to show them; what leaves the cell has the characters.
StyledText TextContent::withoutNames(StyledText text) const
{
    TextSettings settings = text.settings();
    if (settings.specialCharacters != SpecialCharacters::ByName || isTextForm())
        return text;
    settings.specialCharacters = SpecialCharacters::AsCharacters;
    text.setSettings(settings);
    TextSelection nowhere;
    ConvertEscapes(text, nowhere, 0, text.length());
    return text;
}

std::unique_ptr<CellContent> TextContent::duplicateSelected(ContentSelection const& selection,
                                                            Cell& target) const
{
    TextSelection const& selected = placeOf(selection);
    return selected.isCaret() ? nullptr
                              : std::make_unique<TextContent>(
                                    target, withoutNames(characters.copy(selected.start, selected.end)));
}

std::size_t TextContent::dataSize() const
{
    return characters.bytes();
}

std::vector<Cell*> TextContent::inlineCells() const
{
    std::vector<Cell*> cells;
    for (TextRun const& run : characters.runs().all())
        if (Cell* const inside = cellOf(run))
            cells.push_back(inside);
    return cells;
}

Cell* TextContent::inlineCellAt(Point point) const
{
    const int position = characters.cellAt(fromCell(point));
    return position < 0 ? nullptr : cellOf(characters.runs().at(position));
}

ContentSelection::Range TextContent::rangeOfInlineCell(Cell const& inside) const
{
    for (TextRun const& run : characters.runs().all())
        if (cellOf(run) == &inside)
            return {run.start, run.start + 1};
    return {};
}

void TextContent::format(ContentFormat const& format)
{
    RestyleRuns(characters, format.style);
    if (format.isForced)
        characters.invalidate(0, characters.length());
    TextSettings settings = GetTextSettings(format.style);
    settings.width = format.width;
    if (format.width == UnboundedWidth)
        settings.justification = 0;
    settings.background = format.style->font->background;
    if (isTextForm())
        settings.specialCharacters = SpecialCharacters::ByName;
    else if (settings.specialCharacters == SpecialCharacters::AsCharacters &&
             isReadByOthers(cell, format.style))
        settings.specialCharacters = SpecialCharacters::AsWritten;
    showCharactersAs(settings.specialCharacters);
    if (cell.isInline())
        alignInOwnWidth(std::move(settings));
    else
        characters.setSettings(settings);
    placeInlineCells();
}

// What is written by name in a text that has always shown characters is meant so.
void TextContent::showCharactersAs(SpecialCharacters form)
{
    const SpecialCharacters before = characters.settings().specialCharacters;
    const bool isOther = form == SpecialCharacters::ByName || before == SpecialCharacters::ByName;
    if (form == before || !isOther)
        return;
    TextSettings settings = characters.settings();
    settings.specialCharacters = form;
    characters.setSettings(settings);
    TextContentSelection* const selection = ownSelection();
    TextSelection nowhere;
    ConvertEscapes(characters, selection ? selection->place : nowhere, 0, characters.length());
}

// An inline cell is as wide as its lines, unless it is given a width.
void TextContent::alignInOwnWidth(TextSettings settings)
{
    settings.justification = 0;
    settings.alignmentWidth = characters.settings().alignmentWidth;
    characters.setSettings(settings);
    const bool hasWidth = GetCellStylePoint(cell.style(), StyleOption::CellSize).x != AutomaticLength;
    settings.alignmentWidth = settings.alignment == -1 ? 0
                              : hasWidth               ? settings.width
                                                       : characters.widthNeeded();
    characters.setSettings(settings);
}

void TextContent::placeInlineCells() const
{
    for (TextRun const& run : characters.runs().all())
        if (Cell* const inside = cellOf(run)) {
            run.object->divide(characters.divisionOf(run.start));
            const Rect rect = inCell(characters.objectRect(run.start));
            inside->inlinePlacement->place = {rect.left, rect.top};
        }
}

FixCoord TextContent::width() const
{
    FixCoord width = characters.widthNeeded();
    if (cell.isInline())
        return width + FixCoordsPerPoint;
    if (characters.settings().alignment != -1)
        for (TextLine const& line : characters.lines())
            width = std::max(width, LineLeft(characters, line) + line.width);
    return width;
}

std::vector<FixCoord> TextContent::pageBreaks() const
{
    std::vector<FixCoord> places;
    for (TextLine const& line : characters.lines())
        places.push_back(line.top);
    places.push_back(characters.height());
    return places;
}

Rect TextContent::inCell(Rect rect) const
{
    OffsetRect(rect, place.x, place.y);
    return rect;
}

void TextContent::draw(Graphics& graphics, Rect const& area, ContentSelection const* selection) const
{
    if (cell.isInline())
        drawBackground(graphics, area);
    characters.draw(graphics, place, area);
    if (selection)
        DrawTextSelection(graphics, characters, placeOf(*selection), place,
                          {static_cast<TextContentSelection const*>(selection)->isActive});
}

void TextContent::drawBackground(Graphics& graphics, Rect const& area) const
{
    TypedColor const& background = characters.settings().background;
    if (HasOwnGround(cell, background))
        FillBackgroundRect(graphics, characters.owner, area, background);
}

std::unique_ptr<ContentSelection> TextContent::makeSelection()
{
    return std::make_unique<TextContentSelection>();
}

std::unique_ptr<ContentPress> TextContent::press(ContentSelection& selection, Point point, int clickCount,
                                                 bool isExtending)
{
    TextSelection& selected = own(selection).place;
    if (const std::optional<HotText> link = FindHotText(characters, fromCell(point)); link && !isExtending)
        return std::make_unique<LinkPress>(*this, selected, *link);
    if (!IsSelectableAt(characters, characters.hitTest(fromCell(point)).position))
        return nullptr;
    return std::make_unique<Press>(*this, selected, point, clickCount, isExtending);
}

void TextContent::select(ContentSelection& selection, int start, int end)
{
    own(selection).entered = {};
    own(selection).place.setRange(std::clamp(start, 0, length()), std::clamp(end, 0, length()));
}

Rect TextContent::selectionRect(ContentSelection const& selection) const
{
    return inCell(TextSelectionArea(characters, placeOf(selection)));
}

PointedContent TextContent::pointAt(Point point) const
{
    const Point inText = fromCell(point);
    const TextHit hit = characters.hitTest(inText);
    const std::optional<HotText> link = FindHotText(characters, inText);
    CellStyle const* const style = link ? link->style : characters.runs().at(hit.position).style;
    PointedContent pointed;
    pointed.cursor = link                                       ? MouseCursor::ActiveText
                     : IsSelectableAt(characters, hit.position) ? MouseCursor::Text
                                                                : MouseCursor::Arrow;
    pointed.status = link ? NoteOfLink(cell, characters, *link) : std::u16string();
    char const* const note = GetCellStyleString(style, StyleOption::MousePointerNote);
    if (pointed.status.empty() && note)
        pointed.status = DecodeLinkText(note);
    return pointed;
}

bool TextContent::isInSelection(ContentSelection const& selection, Point point) const
{
    TextSelection const& selected = placeOf(selection);
    return IsOnText(characters, {selected.start, selected.end}, fromCell(point));
}

bool TextContent::isEditable(ContentSelection const& selection) const
{
    return IsEditable(characters, {placeOf(selection).start, placeOf(selection).end});
}

// In input, and in a cell that shows as its expression, words are names.
CompletionContext TextContent::completionContext(ContentSelection const& selection) const
{
    const TextSpan selected = {placeOf(selection).start, placeOf(selection).end};
    if (selected.start == selected.end)
        if (const CompletionContext open = FindOpenName(characters, selected.start);
            open.kind != CompletionKind::None)
            return open;
    const bool isCode = isTextForm() || cell.isOn(StyleOption::Evaluatable);
    const TextSpan name = selected.start == selected.end
                              ? NameAround(characters, selected.start, !isCode,
                                           isCode && cell.isOn(StyleOption::TraditionalFunctionNotation))
                              : selected;
    const std::u16string_view typed =
        characters.text().substr(std::size_t(name.start), std::size_t(name.end - name.start));
    if (typed.empty() || typed.find(ObjectCharacter) != typed.npos)
        return {};
    return {isCode ? CompletionKind::Name : CompletionKind::Word, {name.start, name.end - name.start}};
}

bool TextContent::findNext(ContentSelection& selection, ContentQuery const& query)
{
    TextSelection const& selected = placeOf(selection);
    const TextSpan range = query.isForward ? TextSpan{selected.end, length()} : TextSpan{0, selected.start};
    const std::optional<TextSpan> found =
        FindText(characters, range, {query.text, query.ignoresCase, query.isForward});
    if (found)
        select(selection, found->start, found->end);
    return found.has_value();
}

TextContentSelection* TextContent::ownSelection() const
{
    NotebookSelection const& selection = cell.notebook().selection;
    const bool isHere = selection.type == NotebookSelection::Content && selection.anchorCell == &cell;
    return isHere ? dynamic_cast<TextContentSelection*>(selection.content.get()) : nullptr;
}

std::unique_ptr<UndoStep> TextContent::recordUndo()
{
    return RecordText([place = CellPath(cell)]() -> UndoableText* {
        Cell* const found = place.find();
        return found ? dynamic_cast<TextContent*>(&CellScope(*found).shown()) : nullptr;
    });
}

TextSelection TextContent::undoableSelection() const
{
    TextContentSelection const* const selection = ownSelection();
    return selection ? selection->place : TextSelection();
}

void TextContent::exchangeText(int start, int end, StyledText& text, TextSelection const& selection)
{
    const CellScope scope(cell);
    DeselectAll(cell.notebook()); // it may lie in a cell that goes
    characters.exchange(start, end, text);
    CellChanged(cell);
    LayoutCell(cell);
    SelectContent(cell.notebook(), cell, std::make_unique<TextContentSelection>(selection));
}

void TextContent::invalidateChanges()
{
    const Rect changed = characters.takeChangedArea();
    if (!changed.isEmpty())
        cell.notebook().invalidate(cell, inCell(changed));
}

void TextContent::typeText(ContentSelection& selection, std::u16string_view typed)
{
    own(selection).entered = {};
    TypeText(characters, own(selection).place, typed);
    invalidateChanges();
}

// How many repetitions were left. Where it came upon a cell, that is where the selection goes on.
int TextContent::runAction(TextContentSelection& selection, CommandOrOption command, int count)
{
    selection.entered = {};
    const int left = count - RunTextAction(command, characters, selection.place, count);
    const TextLimit limit = selection.place.limit;
    if (limit == TextLimit::CellAhead)
        selection.entered = {cellOf(characters.runs().at(selection.place.end)), false};
    else if (limit == TextLimit::CellBehind)
        selection.entered = {cellOf(characters.runs().at(selection.place.start - 1)), true};
    return left;
}

int TextContent::doCommand(ContentSelection& selection, CommandOrOption command, int count)
{
    if (IsFormulaCommand(command))
        return count - TypeFormulaInText(cell, characters, own(selection).place, command, count);
    // Its characters have names anyway.
    if (command == CommandOrOption::ShortNameDelimiter && isTextForm())
        return count;
    const bool isUnbracketing = command == CommandOrOption::CellUnbracket;
    const int left = isUnbracketing ? count - removeBrackets(characters, own(selection).place)
                                    : runAction(own(selection), command, count);
    invalidateChanges();
    return left;
}

int TextContent::moveSelection(ContentSelection& selection, CommandOrOption command, int count)
{
    const TextSelection before = placeOf(selection);
    cell.notebook().invalidate(cell, selectionRect(selection));
    const bool isInCode = command == CommandOrOption::ExpandSelection && cell.isOn(StyleOption::Evaluatable);
    const int left = command == CommandOrOption::CellBalance
                         ? count - selectBalanced(characters, own(selection).place)
                     : isInCode ? count - selectPartsAround(characters, own(selection).place, count)
                                : runAction(own(selection), command, count);
    cell.notebook().invalidate(cell, selectionRect(selection));
    speakMotion(before, placeOf(selection));
    return left;
}

void TextContent::speakMotion(TextSelection const& before, TextSelection const& after) const
{
    // It starts a kernel, for which documents of others can't ask.
    const bool isWanted =
        MayReachOut(cell.notebook()) || GetCellStyleBool(GetGlobalCellStyle(), StyleOption::SpeechNavigation);
    if (!isWanted || !cell.isOn(StyleOption::SpeechNavigation) ||
        !cell.isOn(StyleOption::SpeechNavigationOptionsMotion))
        return;
    const std::u16string_view passed = TextPassedOver(characters, before, after);
    if (passed.empty())
        return;
    SpeechEngine::shared().stop();
    const EvaluationContext context(cell);
    GetEvaluationServices().runAction(context,
                                      MakeFunctionExpr("Speak", MakeStringExprFromUnicode(passed)).get(),
                                      CodeAuthor::Program, {"Automatic"});
}

bool TextContent::applyStyle(ContentSelection& selection, CellStyle* options, char const* styleName)
{
    TextStyleChange change;
    change.removesName = styleName && styleName == cell.styleName;
    change.name = change.removesName ? nullptr : styleName;
    change.style = options;
    change.around = cell.formattedStyle ? cell.formattedStyle : cell.style();
    if (!styleName && !options)
        return false;
    TextSelection& selected = own(selection).place;
    if (!styleName && IsSlantAlone(options) && formulaAlone(characters, selected)) {
        characters.changeFormat(selected.start, selected.end,
                                [options](TextRun& run) { ApplyStyleToContent(*cellOf(run), options); });
        return true;
    }
    StyleSelectedText(characters, selected, change);
    return true;
}

void TextContent::removeStyle(ContentSelection& selection, CellStyle const* options)
{
    ChangeSelectedFormat(characters, own(selection).place, [&](TextRun& run) {
        run.style = CellStyleWithoutOptions(run.style, options);
        if (Cell* const inside = cellOf(run))
            RemoveStylesFromCell(*inside, options);
    });
}

void TextContent::forEachSelectedStyle(ContentSelection const& selection,
                                       std::function<void(CellStyle*)> const& visit) const
{
    TextSelection const& selected = placeOf(selection);
    if (selected.isCaret())
        return visit(TypingFormat(characters, selected).style);
    if (Cell* const formula = formulaAlone(characters, selected);
        formula && HasItalicLetters(*CellScope(*formula).shown().boxTree()))
        return visit(StyleWithItalicSlant(formula->ownStyle()));
    FormatRuns const& runs = characters.runs();
    for (int i = runs.indexAt(selected.start); i < runs.count() && runs[i].start < selected.end; ++i)
        visit(runs[i].object ? runs[i].object->shownStyle(runs[i]).style : runs[i].style);
}

bool TextContent::insertBoxes(ContentSelection& selection, BoxSlot boxes)
{
    TextSelection& selected = own(selection).place;
    return MayHoldCells(cell) &&
           InsertObject(
               characters, selected,
               MakeCellInText(MakeFormulaCell(cell, TypingFormat(characters, selected), std::move(boxes))));
}

Cell* TextContent::insertCell(ContentSelection& selection, CellOwner inside)
{
    TextSelection& selected = own(selection).place;
    Cell* const inserted = inside.get();
    const bool isInserted = MayHoldCells(cell) && IsOnlyCharacters(characters, selected) &&
                            InsertObject(characters, selected, MakeCellInText(std::move(inside)));
    return isInserted ? inserted : nullptr;
}

std::unique_ptr<CellContent> TextContent::splitOff(ContentSelection& selection, Cell& target)
{
    TextSelection& selected = own(selection).place;
    const auto isBreak = [&](int position) { return characters.text()[std::size_t(position)] == u'\n'; };
    // The new cell begins where a line would: the break between the two is in neither.
    const int rest = selected.end + (selected.start == 0 && selected.end < length() && isBreak(selected.end));
    const int cut = selected.start - (selected.start > 0 && isBreak(selected.start - 1));
    auto behind = std::make_unique<TextContent>(target, characters.copy(rest, length()));
    characters.remove(cut, length());
    selected.setCaret(cut);
    return behind;
}

int TextContent::putInFront(CellContent const& other)
{
    StyledText const& text = static_cast<TextContent const&>(other).characters;
    characters.insert(0, text);
    return text.length();
}

void TextContent::write(StreamOrLink& target, WritingOptions const& options) const
{
    const bool showsNames =
        !isTextForm() && characters.settings().specialCharacters == SpecialCharacters::ByName;
    const StyledText converted = showsNames ? withoutNames(characters) : StyledText();
    StyledText const& written = showsNames ? converted : characters;
    const auto writeTo = [&](TextStream* stream) {
        char const* const head = isTextForm() ? "RawData[" : written.hasStyledRuns() ? "TextData[" : "";
        WriteStringToTextStream(stream, head);
        WriteTextExpression(written, stream);
        if (*head)
            WriteStringToTextStream(stream, "]");
    };
    if (target.theStream)
        writeTo(target.theStream);
    if (!target.theLink)
        return;
    SYLink* parsed = nullptr;
    ParseTextToLink(WriteToText(options, writeTo), ParseMode::All, nullptr, &parsed);
    if (const SYLinkHandle source(parsed); source)
        SYTransferExpression(target.theLink, source.get());
}
