// What stands above and below the text of a page: headers, footers, the lines between them and the text, and
// the marks at the corners by which a page is cut.
#pragma once

#include "Foundation/Geometry.h"

#include <map>
#include <utility>
#include <vector>

class NGraphics;
class Notebook;

class RunningHeads
{
public:
    // The text has that area of the paper.
    RunningHeads(Notebook& notebook, NRect const& text);
    ~RunningHeads();

    // The notebook's display says which page it is; it is counted from 1. First it is prepared: kernels may
    // be asked for values then, and ask for drawings themselves.
    void prepare(int page);
    void draw(NGraphics& graphics, int page);

    struct Band;

private:
    class Item;

    template <class Action> // takes a band, and whether it is that of left pages
    void onEach(int page, Action const& act);
    std::vector<Item>& itemsOf(Band const& band, bool isLeft);
    void drawBand(NGraphics& graphics, Band const& band, bool isLeft);

    Notebook& notebook;
    NRect const text;
    std::map<std::pair<Band const*, bool>, std::vector<Item>> made;
};

void DrawRegistrationMarks(NGraphics& graphics, NRect const& paper);
