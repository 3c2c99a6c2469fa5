// The program's string: a counted run of 16-bit characters. A text passed to a function that only reads it is
// a std::u16string_view, which an String turns into by itself.
//
// "Link text" is the 8-bit form that the link library reads and writes (Synaptor/Synaptor.h): Latin-1 bytes,
// and escapes for every other character.
#pragma once

#include "Foundation/Types.h"

#include <compare>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

constexpr int kSmallestNumberBase = 2;
constexpr int kLargestNumberBase = 36;

// Which characters escapeNamedCharacters writes by name.
enum class EscapedCharacters : int
{
    PrivateUse = 1, // U+E000 to U+F8FF
    Printable = 2,  // below 255
    Control = 4,
    Others = 8,
    All = 15
};
constexpr EscapedCharacters operator|(EscapedCharacters a, EscapedCharacters b)
{
    return EscapedCharacters(int(a) | int(b));
}

class String
{
public:
    String() = default;
    String(std::u16string_view characters);
    // From link text; n < 0 means up to the terminating zero.
    explicit String(const char* linkText, int n = -1);
    explicit String(std::string_view linkText);
    // The number written in this base.
    String(int value, int base);
    // Bytes as the characters of their codes; with resolveEscapes the character escapes in them are resolved.
    String(const char* bytes, int n, bool resolveEscapes);
    String(String const& other) : String(other.view()) {}
    String(String&& other) noexcept { swap(other); }
    ~String();
    String& operator=(String const& other);
    String& operator=(String&& other) noexcept;
    void swap(String& other) noexcept;

    int length() const { return length_; }
    bool isEmpty() const { return length_ == 0; }
    const Unicode* characters() const { return characters_; }
    Unicode* characters() { return characters_; }
    std::u16string_view view() const { return {characters_, std::size_t(length_)}; }
    operator std::u16string_view() const { return view(); }
    const Unicode* begin() const { return characters_; }
    const Unicode* end() const { return characters_ + length_; }
    Unicode& operator[](int index) { return characters_[index]; }
    Unicode operator[](int index) const { return characters_[index]; }

    // Conversions out.
    std::string toLinkText() const;         // link text
    const char* toInternedLinkText() const; // the shared copy of it
    std::string toUTF8() const;

    // These replace the whole text.
    void setString(std::u16string_view characters);
    void setString(const Unicode* characters, int n);
    void setString(int value, int base);
    void setFromLinkText(const char* linkText, int n = -1);
    // Bytes become the characters of their codes.
    void setFromBytes(const char* bytes, int n = -1);
    void setFromUTF8(std::string_view text);

    // Without `shrink` a shorter length changes nothing. New characters hold no particular value.
    void setLength(int length, bool shrink = true);
    String& append(std::u16string_view characters);
    String& insert(std::u16string_view characters, int index);
    String& replaceAll(std::u16string_view pattern, std::u16string_view replacement,
                       bool caseSensitive = true);
    // Replaces \[Name], \:hhhh and \.hh by the characters they stand for.
    String& resolveCharacterEscapes();

    // Without caseSensitive the ASCII letters count as their lower case, here and in replaceAll.
    int compare(std::u16string_view other, bool caseSensitive = true) const;

    friend bool operator==(String const& a, String const& b) { return a.view() == b.view(); }
    friend bool operator==(String const& a, std::u16string_view b) { return a.view() == b; }
    friend std::strong_ordering operator<=>(String const& a, String const& b)
    {
        return a.view() <=> b.view();
    }

protected:
    void reserve(int capacity);

private:
    void growFor(int additional);

    Unicode* characters_ = nullptr;
    int length_ = 0;
    int capacity_ = 0;
};

// A string with room for what will be appended.
class StringBuffer : public String
{
public:
    explicit StringBuffer(int capacity = 0) { reserve(capacity); }
};

template <>
struct std::hash<String>
{
    std::size_t operator()(String const& text) const { return std::hash<std::u16string_view>()(text.view()); }
};
