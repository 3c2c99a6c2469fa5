// An area that still has to be drawn, as rectangles that do not overlap. It may be changed while somebody
// walks over it: what comes meanwhile is done when the last walk is over.
#pragma once

#include "Foundation/Geometry.h"

#include <vector>

class InvalidRectList
{
public:
    void add(NRect const& rect) { process(rect, true); }
    void remove(NRect const& rect) { process(rect, false); }
    void clear() { rects.clear(); }
    bool isEmpty() const { return rects.empty(); }

    template <class Visit>
    void forEach(Visit visit)
    {
        const Walk walk(*this);
        for (NRect const& rect : rects)
            visit(rect);
    }

private:
    struct Change
    {
        NRect rect;
        bool isAdded;
    };
    class Walk
    {
    public:
        explicit Walk(InvalidRectList& list) : list(list) { ++list.walks; }
        ~Walk()
        {
            if (--list.walks == 0)
                list.applyChanges();
        }
        Walk(Walk const&) = delete;
        Walk& operator=(Walk const&) = delete;

    private:
        InvalidRectList& list;
    };

    void process(NRect const& rect, bool isAdded);
    void applyChanges();

    std::vector<NRect> rects;
    std::vector<Change> changes;
    int walks = 0;
};
