#include "Synaptor/Tokens/TokenArrival.h"

#include "Synaptor/LinkText.h"
#include "Synaptor/NumberText.h"
#include "Synaptor/Synaptor.h"

#include <utility>

namespace {

constexpr int IsCut = -1;
// A token without contents of its own block is never longer.
constexpr std::size_t LongestCutToken = LongestTokenHead + OwnBlockSize;

bool IsSymbolName(std::string_view name)
{
    if (name.empty() || name.size() > LongestSymbol || name.find('\0') != std::string_view::npos)
        return false;
    return name.find('\\') == std::string_view::npos || CanonicalLinkText(name) == name;
}

bool IsIntegerText(std::string_view text)
{
    if (text.starts_with('-'))
        text.remove_prefix(1);
    return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
}

bool IsRealText(std::string_view text)
{
    NumberSyntax number;
    return !text.starts_with('+') && ParseNumberSyntax(text, number) && number.base == 10;
}

bool AreContentsSound(TokenKind kind, std::string_view contents)
{
    switch (kind) {
    case TokenKind::Symbol:
        return IsSymbolName(contents);
    case TokenKind::LongInteger:
        return IsIntegerText(contents);
    case TokenKind::PreciseReal:
        return IsRealText(contents);
    default:
        return true;
    }
}

}

int TokenArrival::add(std::string_view bytes)
{
    while (!bytes.empty()) {
        int error;
        if (isInContents()) {
            const std::span<char> room = contentsRoom();
            const std::size_t taken = std::min(room.size(), bytes.size());
            std::copy_n(bytes.data(), taken, room.data());
            bytes.remove_prefix(taken);
            error = addContents(taken);
        } else {
            error = cutToken.empty() ? storeToken(bytes) : addToCutToken(bytes);
        }
        if (error == IsCut) {
            cutToken.append(bytes);
            return SYErrorNone;
        }
        if (error)
            return error;
    }
    return SYErrorNone;
}

int TokenArrival::addToCutToken(std::string_view& bytes)
{
    const std::size_t before = cutToken.size();
    std::string whole = cutToken;
    whole.append(bytes.substr(0, LongestCutToken));
    std::string_view rest = whole;
    const int error = storeToken(rest);
    if (error)
        return error;
    cutToken.clear();
    bytes.remove_prefix(whole.size() - rest.size() - before);
    return SYErrorNone;
}

int TokenArrival::storeToken(std::string_view& bytes)
{
    TokenHead head;
    switch (ReadTokenHead(bytes.data(), bytes.data() + bytes.size(), head)) {
    case HeadReading::Whole:
        break;
    case HeadReading::Cut:
        return IsCut;
    case HeadReading::Damaged:
        return SYErrorDamaged;
    case HeadReading::TooLarge:
        return SYErrorTooLarge;
    }
    if (store.unfinishedSize() + head.length + head.contents > LargestExpression)
        return SYErrorTooLarge;

    if (head.hasOwnBlock()) {
        if (head.kind == TokenKind::Symbol && head.contents > std::uint64_t(LongestSymbol))
            return SYErrorDamaged;
        store.append(bytes.data(), head.length);
        bytes.remove_prefix(head.length);
        contents = {head, head.contents, 0, AllocateTokenBytes(head.contents)};
        return SYErrorNone;
    }
    const std::size_t size = head.length + head.contents;
    if (bytes.size() < size)
        return IsCut;
    if (!AreContentsSound(head.kind, bytes.substr(head.length, head.contents)))
        return SYErrorDamaged;
    store.append(bytes.data(), size);
    bytes.remove_prefix(size);
    return finishToken(head);
}

int TokenArrival::finishToken(TokenHead const& head)
{
    if (head.kind == TokenKind::Function)
        return open.begin(std::int64_t(head.number) + 1) ? SYErrorNone : SYErrorTooDeep;
    if (open.finishPart())
        store.completeExpression();
    return SYErrorNone;
}

int TokenArrival::addContents(std::size_t arrived)
{
    contents.arrived += arrived;
    if (contents.arrived < contents.size)
        return SYErrorNone;
    Contents whole = std::exchange(contents, {});
    if (!AreContentsSound(whole.head.kind, {whole.bytes.get(), whole.size}))
        return SYErrorDamaged;
    store.appendContents(std::move(whole.bytes), whole.size);
    return finishToken(whole.head);
}

void TokenArrival::dropUnfinished()
{
    store.dropUnfinished(true);
    open.reset();
    cutToken.clear();
    contents = {};
}
