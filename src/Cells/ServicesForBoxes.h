// What boxes ask of the cell around them (Boxes/CellServices.h), and how they get the cells that stand among
// them.
#pragma once

#include "Options/FrontEndValues.h"

#include <set>
#include <string>

// The options in force in a cell, for what shows or reads them there.
class OptionsInCells : public OptionObjects
{
public:
    CellStyle* styleInForce(EvaluationData& data, ExprObject const* object) const override;
};

// Once at start-up.
void ConnectBoxesToCells();
// The tags to which a number refers somewhere, and which no cell had when that was laid out.
std::set<std::string> const& TagsWithoutCell();
// Before a document is laid out, whose own are wanted.
void ForgetTagsWithoutCell();
