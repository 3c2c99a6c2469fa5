#include "Foundation/String.h"

#include "Foundation/Assertions.h"
#include "Foundation/ByteArray.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Memory.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/UTF8.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <new>

namespace {

constexpr int kLongestString = std::numeric_limits<int>::max() / int(sizeof(Unicode));

Unicode foldedUnless(bool caseSensitive, Unicode c)
{
    return caseSensitive ? c : Unicode(ASCIIToLower(c));
}

bool equalFolded(const Unicode* a, const Unicode* b, std::size_t n)
{
    for (std::size_t i = 0; i < n; ++i)
        if (ASCIIToLower(a[i]) != ASCIIToLower(b[i]))
            return false;
    return true;
}

// Long texts are searched with a table of how far the pattern may move on when its last character stands
// before a character with this low byte.
std::size_t findWithSkips(std::u16string_view text, std::u16string_view pattern, std::size_t start,
                          bool caseSensitive)
{
    const std::size_t last = pattern.size() - 1;
    std::size_t skips[256];
    std::fill(std::begin(skips), std::end(skips), pattern.size());
    for (std::size_t i = 0; i < last; ++i)
        skips[foldedUnless(caseSensitive, pattern[i]) & 0xFF] = last - i;
    for (std::size_t i = start; i + pattern.size() <= text.size();) {
        const std::u16string_view candidate = text.substr(i, pattern.size());
        if (caseSensitive ? candidate == pattern
                          : equalFolded(candidate.data(), pattern.data(), pattern.size()))
            return i;
        i += skips[foldedUnless(caseSensitive, candidate[last]) & 0xFF];
    }
    return text.npos;
}

std::size_t findIn(std::u16string_view text, std::u16string_view pattern, std::size_t start,
                   bool caseSensitive)
{
    constexpr std::size_t mostForPlainSearch = 65534;
    if (start > text.size() || pattern.size() > text.size() - start)
        return text.npos;
    if (pattern.empty())
        return start;
    if (text.size() * pattern.size() > mostForPlainSearch)
        return findWithSkips(text, pattern, start, caseSensitive);
    if (caseSensitive)
        return text.find(pattern, start);
    for (std::size_t i = start; i + pattern.size() <= text.size(); ++i)
        if (equalFolded(text.data() + i, pattern.data(), pattern.size()))
            return i;
    return text.npos;
}

int compareText(std::u16string_view a, std::u16string_view b, bool caseSensitive)
{
    const std::size_t n = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < n; ++i) {
        const int difference =
            int(foldedUnless(caseSensitive, a[i])) - int(foldedUnless(caseSensitive, b[i]));
        if (difference != 0)
            return difference;
    }
    return int(a.size()) - int(b.size());
}

int clampedIndex(int theIndex, int length_, SourcePlace where = SourcePlace::here())
{
    if (theIndex < 0)
        AssertionFailed("theIndex >= 0", where);
    if (theIndex > length_)
        AssertionFailed("theIndex <= length_", where);
    return std::clamp(theIndex, 0, length_);
}

}

String::String(std::u16string_view characters)
{
    setString(characters);
}

String::String(const char* linkText, int n)
{
    setFromLinkText(linkText, n);
}

String::String(std::string_view linkText)
{
    setFromLinkText(linkText.data(), int(linkText.size()));
}

String::String(int value, int base)
{
    setString(value, base);
}

String::String(const char* bytes, int n, bool resolveEscapes)
{
    setFromBytes(bytes, n);
    if (resolveEscapes)
        resolveCharacterEscapes();
}

String::~String()
{
    ReleaseBlock(characters_, std::size_t(capacity_) * sizeof(Unicode));
}

String& String::operator=(String const& other)
{
    setString(other.view());
    return *this;
}

String& String::operator=(String&& other) noexcept
{
    swap(other);
    return *this;
}

void String::swap(String& other) noexcept
{
    std::swap(characters_, other.characters_);
    std::swap(length_, other.length_);
    std::swap(capacity_, other.capacity_);
}

std::string String::toLinkText() const
{
    constexpr std::size_t longestCharacter = 6;
    std::string text(std::size_t(length_) * longestCharacter, '\0');
    char* cursor = text.data();
    for (const Unicode c : view())
        SYConvertCharacter(c, &cursor);
    text.resize(std::size_t(cursor - text.data()));
    return text;
}

const char* String::toInternedLinkText() const
{
    return InternText(toLinkText().c_str());
}

std::string String::toUTF8() const
{
    return ToUTF8(view());
}

void String::setString(std::u16string_view characters)
{
    if (characters.data() == characters_ && int(characters.size()) == length_)
        return;
    if (int(characters.size()) > capacity_) {
        // The new characters may stand in the old block.
        String fresh;
        fresh.reserve(int(characters.size()));
        std::memcpy(fresh.characters_, characters.data(), characters.size() * sizeof(Unicode));
        fresh.length_ = int(characters.size());
        swap(fresh);
        return;
    }
    if (!characters.empty())
        std::memmove(characters_, characters.data(), characters.size() * sizeof(Unicode));
    length_ = int(characters.size());
}

void String::setString(const Unicode* characters, int n)
{
    setString(characters && n > 0 ? std::u16string_view(characters, std::size_t(n)) : std::u16string_view());
}

void String::setString(int value, int theNumberBase)
{
    CheckThat(theNumberBase >= kSmallestNumberBase);
    CheckThat(theNumberBase <= kLargestNumberBase);
    const unsigned base = unsigned(std::clamp(theNumberBase, kSmallestNumberBase, kLargestNumberBase));
    Unicode text[33];
    Unicode* first = std::end(text);
    unsigned magnitude = value < 0 ? 0u - unsigned(value) : unsigned(value);
    do {
        *--first = u"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ"[magnitude % base];
        magnitude /= base;
    } while (magnitude > 0);
    if (value < 0)
        *--first = '-';
    setString(first, int(std::end(text) - first));
}

void String::setFromLinkText(const char* linkText, int n)
{
    if (linkText && n < 0)
        n = int(std::strlen(linkText));
    length_ = 0;
    if (!linkText || n <= 0)
        return;
    setLength(n);
    const char* const end = linkText + n;
    const char* cursor = linkText;
    int length = 0;
    for (int c; (c = SYStringCharacter(cursor, end)) >= 0; SYNextCharacter(&cursor, end))
        characters_[length++] = Unicode(c);
    length_ = length;
}

void String::setFromBytes(const char* bytes, int n)
{
    const std::size_t length = bytes ? strnlen(bytes, n < 0 ? SIZE_MAX : std::size_t(n)) : 0;
    setLength(int(length));
    for (std::size_t i = 0; i < length; ++i)
        characters_[i] = static_cast<unsigned char>(bytes[i]);
}

void String::setFromUTF8(std::string_view text)
{
    setString(FromUTF8(text));
}

void String::reserve(int capacity)
{
    if (capacity <= capacity_)
        return;
    characters_ = static_cast<Unicode*>(ResizeBlock(characters_, std::size_t(capacity_) * sizeof(Unicode),
                                                    std::size_t(capacity) * sizeof(Unicode)));
    capacity_ = capacity;
}

// Appending makes room for as much again, so that a run of appends costs constant time for each character.
void String::growFor(int additional)
{
    if (additional > kLongestString - length_)
        throw std::bad_alloc();
    if (length_ + additional > capacity_)
        reserve(std::max(length_ + additional, std::min(capacity_, kLongestString / 2) * 2));
}

void String::setLength(int length, bool shrink)
{
    length = std::max(length, 0);
    if (length < length_ && !shrink)
        return;
    reserve(length);
    length_ = length;
}

String& String::append(std::u16string_view characters)
{
    return insert(characters, length_);
}

String& String::insert(std::u16string_view characters, int index)
{
    index = clampedIndex(index, length_);
    if (characters.empty())
        return *this;
    if (std::less_equal<>()(characters_, characters.data()) && std::less<>()(characters.data(), end()))
        return insert(String(characters).view(), index);
    if (characters.size() > std::size_t(kLongestString))
        throw std::bad_alloc();
    const int n = int(characters.size());
    growFor(n);
    Unicode* const place = characters_ + index;
    std::memmove(place + n, place, std::size_t(length_ - index) * sizeof(Unicode));
    std::memcpy(place, characters.data(), characters.size() * sizeof(Unicode));
    length_ += n;
    return *this;
}

String& String::replaceAll(std::u16string_view pattern, std::u16string_view replacement, bool caseSensitive)
{
    if (pattern.empty())
        return *this;
    std::size_t found = findIn(view(), pattern, 0, caseSensitive);
    if (found == view().npos)
        return *this;
    StringBuffer result(length_);
    std::size_t copied = 0;
    for (; found != view().npos; found = findIn(view(), pattern, copied, caseSensitive)) {
        result.append(view().substr(copied, found - copied));
        result.append(replacement);
        copied = found + pattern.size();
    }
    result.append(view().substr(copied));
    swap(result);
    return *this;
}

String& String::resolveCharacterEscapes()
{
    length_ = ResolveNamedCharacterEscapes(characters_, length_);
    return *this;
}

int String::compare(std::u16string_view other, bool caseSensitive) const
{
    return compareText(view(), other, caseSensitive);
}
