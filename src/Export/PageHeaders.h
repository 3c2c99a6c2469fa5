// What stands above and below the text of a page: headers, footers, the lines between them and the text, and
// the marks at the corners by which a page is cut.
#pragma once

#include "Foundation/Geometry.h"

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

class ExprRef;
class Graphics;
class Notebook;
enum class StyleOption : std::uint32_t;
struct CellStyle;

// The part of the paper between its margins, which change sides on left pages.
struct TextAreas
{
    Rect right = EmptyRect, left = EmptyRect;

    Rect const& on(bool isLeftPage) const { return isLeftPage ? left : right; }
};
// Every page is a right one, unless they face each other. They are counted from 1.
bool IsLeftPage(CellStyle const* notebookStyle, int page);

// The value of PageHeaders or PageFooters in the notebook's style. Where an item is Inherited, that of its
// style sheet stands.
ExprRef PageItemsOf(Notebook& notebook, CellStyle const* style, StyleOption option);

class PrintedHeadersAndFooters
{
public:
    PrintedHeadersAndFooters(Notebook& notebook, TextAreas const& text);
    ~PrintedHeadersAndFooters();

    // The notebook's display says which page it is. First it is prepared: kernels may
    // be asked for values then, and ask for drawings themselves.
    void prepare(int page);
    void draw(Graphics& graphics, int page);

    struct Band;

private:
    class Item;

    template <class Action> // takes a band, and whether it is that of left pages
    void onEach(int page, Action const& act);
    std::vector<Item>& itemsOf(Band const& band, bool isLeft);
    void prepareBand(Band const& band, bool isLeft);
    void drawBand(Graphics& graphics, Band const& band, bool isLeft);

    Notebook& notebook;
    TextAreas const areas;
    std::map<std::pair<Band const*, bool>, std::vector<Item>> made;
};

void DrawRegistrationMarks(Graphics& graphics, Rect const& paper);
