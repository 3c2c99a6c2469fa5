// The content of a line-wrap box as the single long line that it is laid out as: token after token, with
// their places in it. What cannot be divided counts as one token.
#pragma once

#include "Boxes/Box.h"
#include "Boxes/RowBox.h"

#include <optional>
#include <vector>

class LinearFormBox;
struct LinearSign;

struct LineToken
{
    Box const& box;
    LexicalClass const* info;
    int start, end;    // its characters, with those of the wrappers around it
    int position;      // its first own one
    int depth;         // how deep it is nested
    FixCoord x, width; // in the long line
    FixCoord ascent, descent;
    bool isInText;       // in a string, behind its first quote
    bool isTail = false; // belongs to the token before, such as the scripts of a base that may be divided
};

// How far walks have come in a row. One that begins behind it does not begin at the row's first child again.
struct ReachedPlace
{
    Box const* row = nullptr;
    std::size_t child = 0;
    int position = 0;
    FixCoord x = 0;
    bool isInText = false;
    std::optional<LexicalSpacing> spacing;
};
// In the outermost row, in the row there, and so on.
using ReachedPlaces = std::vector<ReachedPlace>;

// A line does not end before a token of the least depth that it could end at, so nested rows stay together.
class LongLineWalk
{
public:
    enum class Detail
    {
        LineBreaks, // whatever holds no line break is one token
        Tokens
    };

    virtual ~LongLineWalk() = default;

protected:
    explicit LongLineWalk(Detail detail, ReachedPlaces* reached = nullptr) : detail(detail), reached(reached)
    {}

    virtual void take(LineToken const& token) = 0;
    // A formula that stands along the line; its signs and what its parts hold come as tokens.
    virtual void enter(LinearFormBox const& /*formula*/, int /*depth*/) {}
    // The characters up to there belong to the last token.
    virtual void extend(int /*end*/) {}

    // The tokens that begin at these characters, counted from the start of the content.
    void walk(Box const& content, int from, int to);

private:
    struct Place
    {
        int position, depth;
        FixCoord x, y; // the y is that of the baseline
    };
    void visit(Box const& box, Place place);
    void visitRow(Box const& row, Place place);
    void visitWrapper(Box const& wrapper, Place place);
    void visitBase(Box const& box, Place place);
    void visitAlongLine(LinearFormBox const& formula, Place place);
    void takeSign(LinearSign const& sign, Place place, CharacterRange characters, bool isTail);
    void takeWhole(Box const& box, Place const& place);
    bool enters(Box const& box) const;

    Detail const detail;
    ReachedPlaces* const reached;
    std::size_t rowsAround = 0;
    int from = 0, to = 0;
    int openedAt = -1; // where the wrappers begin that hold the next token
    bool isInText = false;
};
