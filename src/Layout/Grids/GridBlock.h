// Places of a grid and rectangles of them. Rows and columns count from 0.
#pragma once

struct GridPlace
{
    int row = 0, column = 0;

    friend bool operator==(GridPlace, GridPlace) = default;
};

// Its last row and column belong to it.
struct GridBlock
{
    int firstRow = 0, lastRow = 0, firstColumn = 0, lastColumn = 0;

    GridPlace first() const { return {firstRow, firstColumn}; }
    GridPlace last() const { return {lastRow, lastColumn}; }
    int rowCount() const { return lastRow - firstRow + 1; }
    int columnCount() const { return lastColumn - firstColumn + 1; }
    bool isOnePlace() const { return first() == last(); }
    bool holds(GridPlace place) const
    {
        return place.row >= firstRow && place.row <= lastRow && place.column >= firstColumn &&
               place.column <= lastColumn;
    }

    friend bool operator==(GridBlock const&, GridBlock const&) = default;
};
