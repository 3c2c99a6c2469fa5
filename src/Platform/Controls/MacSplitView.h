// Two views side by side, with a divider that the user moves.
#pragma once

#include "Platform/MacView.h"

#include <functional>

class QSplitter;

class MacSplitView final : public MacView
{
public:
    MacSplitView(MacWindow* window, NRect const& frame, MacView* left, MacView* right);

    // The width of the left view.
    FixCoord divider() const;
    void setDivider(FixCoord position);
    // Called when the user has moved it.
    void setDividerAction(std::function<void(FixCoord position)> action);

private:
    QSplitter* const splitter_;
};
