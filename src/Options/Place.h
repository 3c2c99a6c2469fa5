// Where something takes place: in a notebook, in a cell of it, at a box of that. Layout, drawing, editing and
// evaluation hand it down. This floor knows the objects only as pointers; a place that outlasts calls is a
// LivePlace (Cells/LivePlace.h).
#pragma once

#include <concepts>
#include <utility>

class Box;
class Notebook;
struct Cell;

struct Place
{
    // Nowhere.
    constexpr Place() = default;
    constexpr Place(Notebook* notebook, Cell* cell = nullptr, Box* box = nullptr)
        : notebook(notebook), cell(cell), box(box)
    {}
    Place(Notebook& notebook) : Place(&notebook) {}
    // A cell knows its notebook. A template, since only who sees the type can ask it.
    template <std::same_as<Cell> CompleteCell>
    Place(CompleteCell& cell) : Place(&cell.notebook(), &cell)
    {}
    // A box stands where the operation in progress does.
    Place(Box const& box) : Place(current().at(box)) {}

    // At a box of the same cell.
    Place at(Box const& other) const { return {notebook, cell, const_cast<Box*>(&other)}; }

    // Of the innermost operation in progress.
    static Place const& current() { return innermost; }

    Notebook* notebook = nullptr;
    Cell* cell = nullptr;
    Box* box = nullptr;

private:
    friend class PlaceScope;
    static Place innermost;
};

inline constinit Place Place::innermost;

// Makes a place the current one for as long as this lives.
class PlaceScope
{
public:
    explicit PlaceScope(Place const& place) : outer(std::exchange(Place::innermost, place)) {}
    ~PlaceScope() { Place::innermost = outer; }
    PlaceScope(PlaceScope const&) = delete;
    PlaceScope& operator=(PlaceScope const&) = delete;

private:
    Place const outer;
};
