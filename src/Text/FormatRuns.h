// The styles of a text: runs that each reach to the start of the next one, the last one to the end of the
// text.
#pragma once

#include "Foundation/Types.h"
#include "Text/TextObject.h"

#include <functional>
#include <span>
#include <vector>

// Stands in the text for an object.
inline constexpr Unicode ObjectCharacter = 0xFFFC;

// Owns an object; a copy of it owns a copy.
class TextObjectSlot
{
public:
    TextObjectSlot() = default;
    TextObjectSlot(std::unique_ptr<TextObject> object) : object(std::move(object)) {}
    TextObjectSlot(TextObjectSlot const& other) : object(other.object ? other.object->clone() : nullptr) {}
    TextObjectSlot(TextObjectSlot&&) noexcept = default;
    TextObjectSlot& operator=(TextObjectSlot other) noexcept
    {
        object.swap(other.object);
        return *this;
    }

    explicit operator bool() const { return object != nullptr; }
    TextObject* get() const { return object.get(); }
    TextObject* operator->() const { return object.get(); }
    TextObject& operator*() const { return *object; }

private:
    std::unique_ptr<TextObject> object;
};

// What characters look like.
struct TextFormat
{
    char const* styleName = nullptr; // interned; null for none
    CellStyle* style = nullptr;      // resolved: with all that holds around it

    friend bool operator==(TextFormat const&, TextFormat const&) = default;
};

struct TextRun : TextFormat
{
    int start = 0;
    TextObjectSlot object; // of one character, ObjectCharacter
};

// Runs begin at 0 and rise; none is empty, but the only one of an empty text; neighbours differ. An object
// has a run of its own.
class FormatRuns
{
public:
    // Null is the base style.
    explicit FormatRuns(TextFormat const& format = {}, int length = 0);

    int count() const { return int(runs.size()); }
    TextRun const& operator[](int index) const { return runs[std::size_t(index)]; }
    std::span<TextRun const> all() const { return runs; }
    int endOf(int index) const
    {
        return index + 1 < count() ? runs[std::size_t(index) + 1].start : textLength;
    }

    // Of the run with the character behind that position; at the end of the text the last one.
    int indexAt(int position) const;
    TextRun const& at(int position) const { return runs[std::size_t(indexAt(position))]; }

    void append(TextFormat const& format, std::unique_ptr<TextObject> object);

    // What typed text takes on at a position: the format of the character before it, without objects.
    TextFormat typingFormat(int position) const;

    void insert(int position, FormatRuns inserted);
    void remove(int start, int end);
    void replace(int start, int end, FormatRuns inserted);
    FormatRuns copy(int start, int end) const;
    // Changes every run of the range, and gives it runs of its own first.
    void change(int start, int end, std::function<void(TextRun&)> const& changeRun);

    void markStylesInUse() const;

private:
    // A run starts at the position afterwards; its index.
    int splitAt(int position);
    // Joins neighbours that are alike.
    void joinAround(int first, int last);

    std::vector<TextRun> runs;
    int textLength = 0;
};
