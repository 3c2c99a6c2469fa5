// Styled text: what text cells, cells shown as text and text fields hold. Its characters are UTF-16, its
// styles and objects runs over them. Lines are broken when somebody asks for them; after an edit again from
// the line before it until a line begins where one began.
//
// A text holds no selection: an edit says where it takes place, and Text/Editing/TextSelection.h moves what
// is selected. Positions lie between characters, from 0 to length(). Coordinates begin at the text's top left
// corner.
#pragma once

#include "Options/Place.h"
#include "Text/FormatRuns.h"
#include "Text/LineTable.h"
#include "Text/TextCharacters.h"
#include "Text/TextPast.h"
#include "Text/TextSettings.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

class Graphics;

// What a point lies on.
struct TextHit
{
    int position = 0;   // the nearest place for a caret
    int character = -1; // the one under the point; -1 beside the text
};

class StyledText
{
public:
    // Empty, with the format of what comes first; null is the base style.
    explicit StyledText(TextFormat const& format = {});
    // All of it in one format. A text with objects is built by `insert`.
    StyledText(std::u16string text, TextFormat const& format);

    // For whom its objects are measured and drawn. Whoever holds the text sets it; a copy keeps it.
    Place owner;

    // Characters and runs.
    int length() const { return int(characters.size()); }
    bool isEmpty() const { return characters.empty(); }
    std::u16string_view text() const { return characters; }
    std::u16string_view text(int start, int end) const;
    FormatRuns const& runs() const { return formats; }
    // What a character does in this text, for whom some private ones end lines.
    CharacterRole roleAt(int position) const
    {
        return RoleOfCharacter(characters[std::size_t(position)], softSeparators);
    }
    bool hasSoftSeparators() const { return softSeparators; }
    // No caret stands between the halves of a surrogate pair.
    bool isWithinCharacter(int position) const;
    // Null for a character.
    TextObject* objectAt(int position) const;
    // Whether any of it is more than plain text in one format without a name or settings of its own.
    bool hasStyledRuns() const;

    // A range is replaced by text in that format, or by a text with its runs and copies of its objects.
    // Whether objects may go is the caller's question (`isDeletable`).
    void replace(int start, int end, std::u16string_view inserted, TextFormat const& format);
    void replace(int start, int end, StyledText const& inserted);
    void insert(int position, std::unique_ptr<TextObject> object, TextFormat const& format);
    void insert(int position, StyledText const& inserted) { replace(position, position, inserted); }
    void remove(int start, int end) { replace(start, end, std::u16string_view(), TextFormat()); }
    // With copies of the objects; laid out by nobody yet.
    StyledText copy(int start, int end) const;
    bool isDeletable(int start, int end) const;
    // The other takes the place of the range, and that the place of the other. Marks hear nothing of it: the
    // text comes back to where they know it, or goes on from there again.
    void exchange(int start, int end, StyledText& other);
    TextPast& past() { return marks; }

    // Gives every run of the range what the function makes of it.
    void changeFormat(int start, int end, std::function<void(TextRun&)> const& changeRun);
    // What is typed there looks like that.
    TextFormat typingFormat(int position) const { return formats.typingFormat(position); }
    void markStylesInUse() const;
    // Of its characters and objects.
    std::size_t bytes() const;

    // Lines.
    TextSettings const& settings() const { return textSettings; }
    void setSettings(TextSettings const& settings);
    // An object takes another room, or fonts are others.
    void invalidate(int start, int end);
    std::span<TextLine const> lines() const;
    int lineAt(int position) const;
    // For a caret; the place behind a line is the start of the next one.
    int lastPlaceInLine(int line) const;
    FixCoord height() const;
    // The widest line, or what justified lines fill.
    FixCoord widthNeeded() const;
    // Of the first line.
    FixCoord baseline() const { return lines().front().baseline(); }
    // What has to be drawn anew since the last time; empty when nothing has changed. The text below a line
    // that has moved counts.
    Rect takeChangedArea();

    // Places.
    TextHit hitTest(Point point) const;
    // As wide as a pixel, as high as its line; behind a formula of several lines, as its last one.
    Rect caretRect(int position) const;
    FixCoord xOfPosition(int position) const;
    // Of a range: its first line, those between, and its last, also of a formula; empty ones are EmptyRect.
    std::array<Rect, 3> highlightRects(int start, int end) const;
    // The position of the cell in the text that the point lies on; -1 for none.
    int cellAt(Point point) const;
    // Where an object stands.
    Rect objectRect(int position) const;
    // Nothing for one that stands on a single line.
    std::optional<ObjectDivision> divisionOf(int position) const;

    // The lines that touch the visible area, with the text's corner at the origin. The selection is painted
    // by its owner afterwards.
    void draw(Graphics& graphics, Point origin, Rect const& visible) const;

private:
    void replace(int start, int end, std::u16string_view inserted, FormatRuns runs);
    void putIn(int start, int end, std::u16string_view inserted, FormatRuns runs);

    std::u16string characters;
    FormatRuns formats;
    TextSettings textSettings;
    bool softSeparators = false;
    mutable LineTable lineTable;
    TextPast marks;
};
