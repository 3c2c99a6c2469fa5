#include "Editing/Syntax/TokenWindow.h"

#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/NumberBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Text/CharacterEscapes.h"

#include <algorithm>

namespace {

RowBox const* tokenOfPieces(Box const& content)
{
    if (!content.is(BoxTypeNumber::RowBox))
        return nullptr;
    auto const& row = static_cast<RowBox const&>(content);
    return row.rowKind() == RowKind::OneToken ? &row : nullptr;
}

void appendCharacters(std::u16string& text, Box const& box)
{
    Box const& content = *StripPassThroughBoxes(&box);
    if (RowBox const* const row = tokenOfPieces(content)) {
        for (BoxSlot const& piece : row->children())
            appendCharacters(text, *piece);
    } else if (content.is(BoxTypeNumber::NumberBox)) {
        text += static_cast<NumberBox const&>(content).mantissa()->characters();
    } else {
        text += content.characters();
    }
}

bool haveSameWrappers(Box const* a, Box const* b)
{
    for (; a->is(BoxFlag::PassThrough) || b->is(BoxFlag::PassThrough); a = a->child(0), b = b->child(0))
        if (!a->is(b->typeNumber()) || a->optionValues() != b->optionValues() ||
            a->ownOptions() != b->ownOptions())
            return false;
    return true;
}

// The parser makes its own choice between the forms of most classes, so a token keeps that.
bool isSameClass(LexicalClass const* scanned, LexicalClass const* standing)
{
    if (SpaceClassOf(scanned) == SpaceClassOf(standing))
        return true;
    if (scanned == NumberLexicalClass)
        return standing == MarkedNumberLexicalClass;
    if (scanned == OpenParenLexicalClass || scanned == CallParenLexicalClass)
        return standing == OpenParenLexicalClass || standing == CallParenLexicalClass;
    for (LexicalClass const* form = standing->next; form && form != standing; form = form->next)
        if (form == scanned)
            return !(standing->type() == PrefixToken && form->type() == PostfixToken);
    return false;
}

}

bool TokenWindow::isToken(Box const& box)
{
    Box const& content = *StripPassThroughBoxes(&box);
    if (content.is(BoxTypeNumber::NumberBox))
        return static_cast<NumberBox const&>(content).isPlainToken();
    return content.is(BoxFlag::StringLeaf) || tokenOfPieces(content);
}

void TokenWindow::append(BoxSlot token)
{
    const std::size_t start = text.size();
    appendCharacters(text, *token);
    parts.push_back({std::move(token), start, text.size()});
}

void TokenWindow::clear()
{
    text.clear();
    parts.clear();
    at = next = 0;
}

void TokenWindow::resolveEscapes(int& caret)
{
    if (text.find(u'\\') == text.npos)
        return;
    const auto onReplaced = [&](int position, int removed) {
        const auto place = std::size_t(position), behind = place + 1 + std::size_t(removed);
        const auto moved = [&](std::size_t end) {
            return end <= place ? end : std::max(end, behind) - std::size_t(removed);
        };
        for (Part& part : parts) {
            part.isChanged |= part.start < behind && part.end > place;
            part.start = moved(part.start);
            part.end = moved(part.end);
        }
        if (caret > position)
            caret = int(moved(std::size_t(caret)));
    };
    text.resize(std::size_t(ResolveNamedCharacterEscapes(text.data(), int(text.size()), true, onReplaced)));
}

bool TokenWindow::holdsNext(LexedToken const& token) const
{
    Part const& part = parts[next];
    return part.start == at && part.end == at + std::size_t(token.length) && !part.isChanged &&
           isSameClass(token.info, LexicalClassOf(*part.box));
}

int TokenWindow::lengthUpToSign(int length) const
{
    const std::size_t end = at + std::size_t(length);
    for (std::size_t i = next; i < parts.size() && parts[i].end < end; ++i) {
        const Unicode following = text[parts[i].end];
        if (LexicalClassOf(*parts[i].box) == MarkedNumberLexicalClass && text[parts[i].end - 1] == u'`' &&
            (following == u'-' || following == u'+'))
            return int(parts[i].end - at);
    }
    return length;
}

int TokenWindow::lengthUpToUnknownName(int length) const
{
    const auto isSeam = [this](std::size_t place) {
        return std::ranges::any_of(parts, [place](Part const& part) { return part.end == place; });
    };
    const std::size_t end = at + std::size_t(length);
    for (std::size_t sign = at; (sign = text.find(u"\\[", sign)) < end; ++sign) {
        const std::size_t name = UnknownCharacterNameLength(std::u16string_view(text).substr(sign));
        if (name > 0 && sign > at && isSeam(sign))
            return int(sign - at);
        if (name > 0 && isSeam(sign + name))
            return int(sign + name - at);
    }
    return length;
}

int TokenWindow::lengthInOneStyle(int length)
{
    const std::size_t end = at + std::size_t(length);
    openTokensOfPieces(end);
    return int(endOfStyle(end) - at);
}

void TokenWindow::advance(std::size_t end)
{
    at = end;
    for (; next < parts.size() && parts[next].end <= end; ++next)
        parts[next].box.reset();
}

BoxSlot TokenWindow::take(LexedToken const& token)
{
    const std::size_t end = at + std::size_t(token.length);
    if (holdsNext(token)) {
        BoxSlot box = std::move(parts[next].box);
        advance(end);
        return box;
    }
    openTokensOfPieces(end);
    if (endOfStyle(end) == end)
        return takePiece(end, token.info);
    std::vector<BoxSlot> pieces;
    while (at < end)
        pieces.push_back(takePiece(endOfStyle(end), TokenPieceLexicalClass));
    return MakeRowBoxWithLexicalClass(pieces, token.info, nullptr);
}

// What was one token may now be parts of several.
void TokenWindow::openTokensOfPieces(std::size_t end)
{
    for (std::size_t i = next; i < parts.size() && parts[i].start < end; ++i) {
        if (!tokenOfPieces(*StripPassThroughBoxes(parts[i].box.get())))
            continue;
        Part whole = std::move(parts[i]);
        SpreadWrapper(whole.box);
        std::vector<Part> pieces;
        std::size_t start = whole.start;
        for (BoxSlot& piece : whole.box->children()) {
            const std::size_t pieceEnd = std::min(start + std::size_t(piece->characterCount), whole.end);
            pieces.push_back({std::move(piece), start, pieceEnd, whole.isChanged});
            start = pieceEnd;
        }
        pieces.back().end = whole.end;
        parts.erase(parts.begin() + std::ptrdiff_t(i));
        parts.insert(parts.begin() + std::ptrdiff_t(i), std::make_move_iterator(pieces.begin()),
                     std::make_move_iterator(pieces.end()));
    }
}

// How far the characters from here on are styled alike.
std::size_t TokenWindow::endOfStyle(std::size_t end) const
{
    std::size_t last = next;
    while (parts[last].end < end && haveSameWrappers(parts[next].box.get(), parts[last + 1].box.get()))
        ++last;
    return std::min(parts[last].end, end);
}

BoxSlot TokenWindow::takePiece(std::size_t end, LexicalClass const* info)
{
    BoxSlot piece = MakeScannedToken(std::u16string_view(text).substr(at, end - at), info);
    RewrapLike(piece, *parts[next].box);
    advance(end);
    return piece;
}

void TokenWindow::replaceNext(std::size_t length, BoxSlot& replacement)
{
    RewrapLike(replacement, *parts[next].box);
    advance(at + length);
}

std::vector<BoxSlot> TokenWindow::takeRest()
{
    std::vector<BoxSlot> rest;
    while (next < parts.size()) {
        Part& part = parts[next];
        if (part.start < at || part.isChanged) {
            rest.push_back(takePiece(part.end, DefaultLexicalClass));
        } else {
            rest.push_back(std::move(part.box));
            advance(part.end);
        }
    }
    clear();
    return rest;
}
