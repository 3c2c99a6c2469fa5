// A table whose rows lie one after the other in one array.
#pragma once

#include "Containers/Array.h"

template <class T, class Policy = DefaultPolicy<T>>
class Array2D : public Array<T, Policy>
{
public:
    int rowWidth = 1;

    // Sets width and number of the rows. Entries that come in are T().
    void setShape(int rows, int width)
    {
        rowWidth = width;
        this->setSize(rows * width);
    }
    auto& at(int row, int column) { return (*this)[row * rowWidth + column]; }
    T const& at(int row, int column) const { return (*this)[row * rowWidth + column]; }
};
