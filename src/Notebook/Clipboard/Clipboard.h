// Content on its way from one place to another: copied, dragged, or handed from one command to the next. What
// it holds are copies that stand in a notebook without a window: whole cells with their groups, or one piece
// of a formula or a text, which is the content of a single cell there.
#pragma once

#include "Notebook/WindowlessDisplay.h"

#include <utility>
#include <vector>

// A caret, in content of that length.
struct CaretPlace
{
    LiveRef<Cell> cell;
    int place = 0, length = 0;
};

class Clipboard
{
public:
    bool isEmpty() const { return room->cells.isEmpty(); }
    // A piece has no style or options of its own: it takes those of the place that it goes to.
    bool holdsPiece() const { return isPiece && !isEmpty(); }
    CellList const& cells() const { return room->cells; }
    Notebook& notebook() const { return *room; }

    // What comes next is the user's own, unless it has another origin.
    void clear(ContentOriginRef origin = ContentOrigin::ofUser());
    // Copies of these, in their order.
    void setCells(std::vector<Cell*> const& cells);
    void setCopyOf(Clipboard const& other);
    // The cell or piece was made for the clipboard's notebook, whose origin stays. A piece of another
    // notebook is as trusted as that.
    void setCell(CellOwner cell);
    void setPiece(CellOwner piece, Notebook const* source = nullptr);
    // In which the piece is written, wherever it stood.
    void setLanguage(ExprRef language);
    // Cell[…], a list of them or Notebook[…]; the content of one, such as BoxData[…] or a string, is a piece.
    // Notebook["words", DefaultNaturalLanguage->"German"] is one, too.
    // False, and nothing is in it, for any other text.
    bool setExpression(std::string text);
    bool setExpression(ExprObject const* expression);
    std::string expression() const;
    // Where it was cut out: what is pasted back there is as it was.
    void setCutPlace(CaretPlace place) { cutPlace = std::move(place); }
    bool isCutFrom(CaretPlace const& caret) const;

private:
    void empty();
    void takeLookOf(Notebook const& source);
    bool setPieceFromText(std::string_view text);

    LiveOwner<Notebook> const room = LiveOwner<Notebook>::make();
    // Lines stay as wide as they were.
    WindowlessDisplay display{*room, room->cellAreaWidth()};
    bool isPiece = false;
    CaretPlace cutPlace;
};
