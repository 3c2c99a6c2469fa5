// Making boxes by type. Each class of boxes stands in the row of its type (resources/boxes.tsv, column
// "header"), from which the build makes the table of makers; a type without a class yet is made as an
// ExpressionBox, which keeps the expression.
#pragma once

#include "Boxes/Box.h"

class BoxArguments;

// A box of the type around the children, which are moved out of the span. Missing and null ones become
// placeholders and surplus ones go. Without an option holder it gets the type's own. With a style it is laid
// out, and what stands there then is the answer.
BoxSlot CreateBox(BoxTypeNumber type, std::span<BoxSlot> children, BoxOptionsRef optionValues = {},
                  CellStyle* style = nullptr);
template <class... Children>
BoxSlot CreateBoxAround(BoxTypeNumber type, Children... children)
{
    BoxSlot slots[] = {std::move(children)...};
    return CreateBox(type, slots);
}

// The options of a type as long as nobody sets any.
BoxOptions const* DefaultOptionsOf(BoxTypeNumber type);

// The type with this name in a context; null when there is none. With Any the contexts are asked in turn,
// typeset content first.
BoxType const* FindBoxType(std::string_view name, BoxContext context);

// What the table holds of a type.
struct BoxClass
{
    // The children are as many as the type takes, none of them null.
    BoxSlot (*make)(std::span<BoxSlot> children, BoxOptionsRef optionValues);
    std::unique_ptr<BoxOptions> (*makeOptionValues)(BoxTypeOptions const* type);
    // Null for a type that is read as its children and options; see Boxes/Reading/BoxReader.h.
    BoxSlot (*read)(BoxArguments& arguments);
};
BoxClass const& BoxClassOf(BoxTypeNumber type);

// A copy of the token that stands wherever a box is required and none exists.
BoxSlot MakePlaceholder();
// Stands for a box's own characters in searches (Box::find).
Box const& StructureToken();
