// Highlights the partner of a bracket just typed, for a moment or until something else happens. It keeps the
// place of the bracket alone, since each layout may put other boxes there.
#pragma once

#include "Foundation/System/CallbackTimer.h"
#include "Options/Place.h"

#include <functional>
#include <optional>

class Box;
class Graphics;
class Selection;
struct CellStyle;

class DelimiterFlash
{
public:
    // When the caret stands behind a bracket that has one, and the style at it asks for flashes. `isOver` is
    // called on the main loop when the time has come to end it.
    void start(Selection const& caret, CellStyle const* style, std::function<void()> isOver);
    void end();
    bool isShown() const { return bracket.has_value(); }
    // While the content is drawn.
    void draw(Graphics& graphics) const;

private:
    struct Bracket
    {
        Box* root;
        Place place;
        int end; // behind it
    };
    std::optional<Bracket> bracket;
    std::optional<CallbackTimer> timer;

    static std::optional<Selection> partnerOf(Bracket const& bracket);
};
