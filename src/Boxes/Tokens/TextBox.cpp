#include "Boxes/Tokens/TextBox.h"

#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Writing/BoxText.h"
#include "Boxes/Writing/Fragments.h"
#include "Containers/CachedMap.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/StringTokens.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Assertions.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/LinkText.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <optional>

namespace {

bool showsSource(CellStyle const* style)
{
    return GetCellStyleBool(style, StyleOption::ShowStringCharacters);
}

// For a string that stands for nothing.
CellStyle* asTyped(CellStyle* style)
{
    return SetCellStyleBool(style, StyleOption::ShowStringCharacters, true);
}

// The marks of linear syntax as single characters: as backslashes they would be text that somebody typed.
std::u16string withRawMarks(std::u16string_view source)
{
    std::u16string text;
    for (std::size_t at = 0; at < source.size(); ++at) {
        const bool isEscape = source[at] == u'\\' && at + 1 < source.size();
        const Unicode mark = isEscape ? LinearSyntaxCharacterOf(source[at + 1]) : 0;
        text += mark ? mark : source[at];
        at += std::size_t(mark != 0);
        if (isEscape && !mark)
            text += source[++at];
    }
    return text;
}

// A styled piece of the source, with the characters that its escapes stand for.
BoxSlot withMeaning(Box const& piece)
{
    BoxSlot copy = piece.clone();
    Box* const token = StripPassThroughBoxes(copy.get());
    if (token->is(BoxTypeNumber::BasicBox))
        static_cast<BasicBox*>(token)->setCharacters(WithResolvedCharacterEscapes(token->characters()));
    return copy;
}

// Streams escape the blanks of a formula that are characters of it. Those in a string have their escapes.
std::u16string withBareBlanks(std::u16string text)
{
    int groups = 0;
    for (Unicode& c : text) {
        groups += int(c == RawOpen) - int(c == RawClose);
        if (c == ' ' && groups > 0)
            c = RawBlank;
    }
    return text;
}

// Around a string with line breaks. Nobody types them.
constexpr std::u16string_view LinesOpen = u"\"\\<", LinesClose = u"\\>\"";

bool hasLineBreaks(std::u16string_view text)
{
    return text.find_first_of(u"\n\r") != text.npos;
}

// A box in a string, as it is typed there.
std::u16string linearText(Box const& box)
{
    TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
    SetTextStreamStringDepth(stream.get(), false, 1);
    WriteBoxAsLinearSyntax(&box, BoxTextMode::LinearSyntax, stream.get(), true);
    const std::unique_ptr<ByteArray> text = CloseTextStream(stream.release());
    return withRawMarks(FromUTF8(text->text()));
}

}

std::u16string WithLineMarks(std::u16string text)
{
    if (hasLineBreaks(text) && text.size() > 2 && text.ends_with(u'"') && !text.starts_with(LinesOpen)) {
        text.replace(text.size() - 1, 1, LinesClose);
        text.replace(0, 1, LinesOpen);
    }
    return text;
}

std::u16string WithoutLineMarks(std::u16string text)
{
    const std::size_t marks = LinesOpen.size() + LinesClose.size();
    if (text.size() < marks || !text.starts_with(LinesOpen) || !text.ends_with(LinesClose) ||
        !hasLineBreaks(text))
        return text;
    std::u16string bare = text.substr(LinesOpen.size(), text.size() - marks);
    const std::size_t backslashes = bare.size() - (bare.find_last_not_of(u'\\') + 1);
    const bool isEscaped = backslashes % 2 == 1;
    return isEscaped ? text : u'"' + bare + u'"';
}

TextBox::TextBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : ConcreteBox(number, std::move(optionValues))
{
    setRowKind(RowKind::Text, TextBoxLexicalClass);
}

TextBox::TextBox(TextBox const& other)
    : ConcreteBox(other),
      source(other.source ? std::make_unique<std::u16string const>(*other.source) : nullptr),
      triedForm(other.triedForm)
{}

BoxSlot TextBox::create(std::span<BoxSlot> children, BoxOptionsRef optionValues)
{
    if (!CheckThat(!children.empty()))
        return MakeEmptyOperand();
    BoxSlot content;
    if (children.size() == 1 && children.front()->is(BoxTypeNumber::LineWrapBox)) {
        content = std::move(children.front()->children().front());
        children = {&content, 1};
    }
    if (!CheckThat(LexicalClassOf(*children.front()) == DoubleQuoteLexicalClass))
        return RowBox::create(children, {});
    auto box = std::make_unique<TextBox>(BoxTypeNumber::TextBox, std::move(optionValues));
    box->takeChildren(children);
    box->recomputeMarks();
    return box;
}

BoxSlot TextBox::createFromSource(std::u16string text)
{
    auto box = std::make_unique<TextBox>(BoxTypeNumber::TextBox, nullptr);
    box->setSource(std::move(text));
    box->recomputeMarks();
    return box;
}

void TextBox::setSource(std::u16string text)
{
    source = std::make_unique<std::u16string const>(std::move(text));
}

std::u16string_view TextBox::characters() const
{
    return source ? std::u16string_view(*source) : std::u16string_view();
}

std::u16string TextBox::writtenText() const
{
    if (source)
        return *source;
    const bool isSource = formOfChildren() == Form::Source;
    std::u16string text;
    for (BoxSlot const& child : children()) {
        const std::u16string_view characters = child->characters();
        text += !IsStringText(*child) ? linearText(isSource ? *withMeaning(*child) : *child)
                : isSource            ? std::u16string(characters)
                                      : StringSourceOf(characters, !text.empty());
    }
    return isSource ? WithLineMarks(std::move(text)) : text;
}

// Layout.

TextBox::Form TextBox::formOfChildren() const
{
    if (isCollapsed())
        return Form::Unknown;
    return child(0)->characters().starts_with(u'"') ? Form::Source : Form::Meaning;
}

bool TextBox::isClosed() const
{
    const std::span<BoxSlot const> all = children();
    return all.size() > 1 && LexicalClassOf(*all.back()) == DoubleQuoteLexicalClass &&
           all.front()->characters() == all.back()->characters();
}

void TextBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    const Form wanted = showsSource(style) ? Form::Source : Form::Meaning;
    const bool isAsWanted = formOfChildren() == wanted;
    // One that an edit has left without its end stands for nothing any more.
    const bool isCut = formOfChildren() == Form::Meaning && !isClosed();
    if (!isCut && (isAsWanted || triedForm == wanted)) {
        RowBox::format(slot, isAsWanted ? style : asTyped(style), offset, info);
        return;
    }
    BoxSlot other = isCut ? nullptr : converted(wanted, offset, *info);
    if (!other) {
        if (!isCut)
            ReportErrorOfObject(TextResource::linearSyntaxError, 0, ToUTF8(writtenText()));
        style = asTyped(style);
        other = converted(Form::Source, offset, *info);
    }
    if (other->is(BoxTypeNumber::TextBox))
        static_cast<TextBox&>(*other).triedForm = wanted;
    ReplaceFormattedBox(slot, std::move(other), *info);
    slot->format(slot, style, offset, info);
}

BoxSlot TextBox::converted(Form wanted, int position, FormatPass& info) const
{
    const std::u16string text = writtenText();
    CellStyle* const style = inheritedStyle;
    if (wanted == Form::Source)
        return TokenizeAndCreate(WithoutLineMarks(text), style);
    StringReading reading;
    reading.position = position;
    reading.keepsLines = !source;
    reading.style = style;
    reading.info = &info;
    BoxSlot box =
        text.starts_with(u'"') ? ScanAndTokenizeString(text, reading) : TokenizeString(text, reading);
    if (box && source && box->is(BoxTypeNumber::TextBox))
        static_cast<TextBox&>(*box).setSource(text);
    return box;
}

void TextBox::reparse(BoxSlot&)
{
    // What is in quotes is no code.
    MarkBoxesForReparsing(*this, false);
}

// Content.

void TextBox::recomputeMarks()
{
    RowBox::recomputeMarks();
    if (isCollapsed())
        characterCount = int(characters().size());
}

bool TextBox::find(int position, bool isForward, FindPredicate const& predicate) const
{
    return !isCollapsed() && RowBox::find(position, isForward, predicate);
}

bool TextBox::equal(Box const& other, BoxComparison how) const
{
    if (!other.is(BoxTypeNumber::TextBox))
        return RowBox::equal(other, how);
    auto const& text = static_cast<TextBox const&>(other);
    if (isCollapsed() || text.isCollapsed())
        return writtenText() == text.writtenText();
    return RowBox::equal(other, how);
}

bool TextBox::flatten(int position, FlatteningWalk& data)
{
    if (!isCollapsed())
        return RowBox::flatten(position, data);
    data.padTo(position);
    data.append(characters());
    return false;
}

bool TextBox::flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data)
{
    return isCollapsed() ? flatten(position, data) : RowBox::flattenUntilLineFull(position, data);
}

// Writing.

void TextBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const&) const
{
    const std::u16string text = writtenText();
    SYPutUnicodeString(link, text.data(), int(text.size()));
}

// A part without formulas is a string; any other is a cell of texts and formulas.
void TextBox::writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const
{
    start = std::clamp(start, 0, characterCount);
    end = std::clamp(end, start, characterCount);
    if (isCollapsed()) {
        SYPutUnicodeString(link, characters().data() + start, end - start);
        return;
    }
    struct Piece
    {
        std::u16string text;
        std::optional<ChildFragment> formula; // in the place of text
    };
    std::vector<Piece> pieces;
    for (ChildFragment const& fragment : FragmentsOfChildren(*this, start, end)) {
        const std::u16string_view text = fragment.box->characters();
        if (text == std::u16string_view(&InvisibleQuoteCharacter, 1))
            continue;
        if (!IsStringText(*fragment.box)) {
            pieces.push_back({{}, fragment});
            continue;
        }
        if (pieces.empty() || pieces.back().formula)
            pieces.push_back({});
        pieces.back().text +=
            text.substr(std::size_t(fragment.start), std::size_t(fragment.end - fragment.start));
    }
    const auto putText = [link](std::u16string_view text) {
        SYPutUnicodeString(link, text.data(), int(text.size()));
    };
    if (pieces.empty() || (pieces.size() == 1 && !pieces.front().formula)) {
        putText(pieces.empty() ? std::u16string_view() : pieces.front().text);
        return;
    }
    SYPutFunction(link, "Cell", 1);
    SYPutFunction(link, "TextData", 1);
    SYPutFunction(link, "List", int(pieces.size()));
    for (Piece const& piece : pieces) {
        if (!piece.formula) {
            putText(piece.text);
            continue;
        }
        SYPutFunction(link, "Cell", 1);
        SYPutFunction(link, "BoxData", 1);
        piece.formula->box->writeFragmentToLink(link, piece.formula->start, piece.formula->end, info);
    }
}

bool TextBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (info.isExpression()) {
        WriteQuotedUnicodeToTextStream(stream, writtenText());
        return false;
    }
    // Code keeps its strings as they are.
    if (info.isReadable() && info.mode != BoxTextMode::InputText && !isCollapsed()) {
        for (BoxSlot const& child : children())
            if (child->characters() != std::u16string_view(&InvisibleQuoteCharacter, 1))
                child->writeToTextStream(stream, info);
        return false;
    }
    const std::u16string text = writtenText();
    const bool isQuoted = text.size() > 1 && text.ends_with(u'"') && IsUnescaped(text, text.size() - 1);
    if (!info.isLinearSyntax()) {
        WriteUnicodeToTextStream(stream, withBareBlanks(text));
        return false;
    }
    // In linear syntax only a whole string is one; any other text is an expression.
    const int limit = isQuoted ? SymbolLexicalClass->precedence : RawBoxLexicalClass->precedence;
    const LinearGroup group(stream, info, info.precedence > limit);
    if (isQuoted) {
        WriteUnicodeToTextStream(stream, text);
    } else {
        WriteEscapedCharacter(stream, RawBox);
        WriteQuotedUnicodeToTextStream(stream, text);
    }
    return false;
}

bool IsStringText(Box const& child)
{
    // A quote belongs to the string, however it looks, but not with what stands above it.
    return child.is(BoxFlag::StringLeaf) ||
           (child.getLexicalClass() == DoubleQuoteLexicalClass && !child.characters().empty());
}

// The style of strings.

CellStyle* TextBoxStyle(CellStyle* style, bool isText)
{
    static CachedPairMap<CellStyle*, bool, CellStyle*> styles([](CellStyle* outer, bool isPlainText) {
        using enum StyleOption;
        CellStyle* inner = outer;
        for (const StyleOption option : {AutoSpacing, SingleLetterItalics, MultiLetterItalics})
            inner = SetCellStyleBool(inner, option, false);
        for (const StyleOption option : {SingleLetterStyle, MultiLetterStyle, LowerCaseStyle, GreekStyle})
            inner = SetCellStyleExpr(inner, option, ExprRef(Symbol::None).get(), true);
        inner = SetCellStyleBool(inner, ZeroWidthTimes, true);
        if (!showsSource(outer))
            inner = SetCellStyleBool(inner, ShowAutoStyles, false);
        if (!isPlainText)
            return inner;
        inner = SetCellStyleBool(inner, NumberMarks, true);
        if (!showsSource(outer))
            inner = SetCellStyleKeyword(inner, ShowSpecialCharacters, Decision::Automatic);
        if (GetCellStyleInteger(inner, ScriptLevel) <= 0)
            inner = SetCellStyleInt(inner, ScriptLevel, FixCoordsPerPoint);
        return inner;
    });
    return styles.lookup(style, isText);
}
