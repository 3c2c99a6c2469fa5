// Texts for tests: styles of the default sheet, a made-up object, and pages of words.
#pragma once

#include "Foundation/Text/UTF8.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/Boxes.h"
#include "Text/StyledText.h"

#include <random>

namespace test {

inline CellStyle* textStyle()
{
    loadBoxes();
    return DefaultSheetStyle("Text");
}

inline CellStyle* hyphenatedStyle()
{
    return SetCellStyleBool(textStyle(), StyleOption::Hyphenation, true);
}

// A square that can say no, or some in a row, between which a line may end.
class Square final : public TextObject
{
public:
    explicit Square(FixCoord side = 20 * FixCoordsPerPoint, bool isDeletable = true, int count = 1)
        : side(side), mayGo(isDeletable), count(count)
    {}

    std::unique_ptr<TextObject> clone() const override { return std::make_unique<Square>(*this); }
    bool equals(TextObject const& other) const override
    {
        auto const* const square = dynamic_cast<Square const*>(&other);
        return square && square->side == side && square->count == count;
    }
    TextObjectMetrics metrics(TextObjectPlace const&) const override { return {count * side, side, 0}; }
    std::vector<ObjectBreak> breaks() const override
    {
        std::vector<ObjectBreak> all;
        for (int i = 1; i < count; ++i)
            all.push_back({i, {i * side, side, 0}, {(count - i) * side, side, 0}, i % 3 == 0});
        return all;
    }
    void draw(Graphics&, TextObjectPlace const&, Point, bool, FixCoord, FixCoord) const override {}
    bool isDeletable() const override { return mayGo; }
    Style shownStyle(TextRun const& run) const override { return {run.styleName, run.style}; }
    CellStyle* plainTextStyle(TextRun const& run) const override { return run.style; }
    CellStyle* styleLayer(TextObjectPlace const&) const override { return GetBaseCellStyle(); }
    bool restyle(TextObjectPlace const&) override { return false; }

private:
    FixCoord side;
    bool mayGo;
    int count;
};

// A text within a text.
class Inset final : public TextObject
{
public:
    explicit Inset(StyledText content) : content(std::move(content)) {}

    std::unique_ptr<TextObject> clone() const override { return std::make_unique<Inset>(*this); }
    bool equals(TextObject const& other) const override
    {
        auto const* const inset = dynamic_cast<Inset const*>(&other);
        return inset && inset->content.text() == content.text();
    }
    TextObjectMetrics metrics(TextObjectPlace const&) const override
    {
        return {content.widthNeeded(), content.height(), 0};
    }
    void draw(Graphics& graphics, TextObjectPlace const&, Point place, bool, FixCoord,
              FixCoord) const override
    {
        content.draw(graphics, {place.x, place.y - content.height()}, LargeRect);
    }
    Style shownStyle(TextRun const& run) const override { return {run.styleName, run.style}; }
    CellStyle* plainTextStyle(TextRun const& run) const override { return run.style; }
    CellStyle* styleLayer(TextObjectPlace const&) const override { return GetBaseCellStyle(); }
    bool restyle(TextObjectPlace const&) override { return false; }

private:
    StyledText content;
};

inline TextSettings pageSettings(CellStyle* style, int points)
{
    TextSettings settings = GetTextSettings(style);
    settings.width = points * FixCoordsPerPoint;
    return settings;
}

inline std::u16string randomWords(std::mt19937& random, int count)
{
    static constexpr std::u16string_view words[] = {u"integral",
                                                    u"a",
                                                    u"the",
                                                    u"representation",
                                                    u"of",
                                                    u"well-known",
                                                    u"characteristically",
                                                    u"is",
                                                    u"and",
                                                    u"(which",
                                                    u"equation)",
                                                    u"\u03B1\u03B2",
                                                    u"\U0001D49C",
                                                    u"understanding",
                                                    u"it",
                                                    u"1234.5",
                                                    u"AVATAR",
                                                    u"To"};
    std::u16string text;
    for (int i = 0; i < count; ++i)
        text.append(words[random() % std::size(words)]).append(random() % 40 ? u" " : u"\n");
    return text;
}

}
