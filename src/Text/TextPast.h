// What a text was like before its last changes, for those who may take it back there. Each of them holds a
// mark; the newest one keeps what is replaced. Whoever lets go of his leaves what it kept to the one before.
#pragma once

#include <memory>
#include <vector>

class StyledText;

// One stretch of the text that holds all changes since the mark, as it was before them.
struct TextMark
{
    TextMark();
    ~TextMark();
    // So many characters will stand in the place of that range.
    void textChanges(StyledText const& text, int start, int end);
    // What has changed since the later mark has changed since this one.
    void join(TextMark& later, StyledText const& text);

    std::unique_ptr<StyledText> before; // null without a change
    int ahead = 0, behind = 0;          // how much of the text lies around it
};

class TextPast
{
public:
    TextPast() = default;
    // A copy of a text begins anew.
    TextPast(TextPast const&) {}
    TextPast& operator=(TextPast const&) { return *this; }

    void add(std::shared_ptr<TextMark> mark) { marks.push_back(std::move(mark)); }
    bool isNewest(TextMark const& mark) const { return !marks.empty() && marks.back().get() == &mark; }
    // It holds all changes up to now, and hears of no more.
    void end(TextMark& mark, StyledText const& text);
    void textChanges(StyledText const& text, int start, int end);

private:
    void endNewest(StyledText const& text);
    void dropUnheld(StyledText const& text);

    std::vector<std::shared_ptr<TextMark>> marks; // the newest is the last
};
