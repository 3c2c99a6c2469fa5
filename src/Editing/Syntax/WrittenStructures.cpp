#include "Editing/Syntax/WrittenStructures.h"

#include "Boxes/Box.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/PrivateCharacters.h"

#include <vector>

namespace {

using Parts = std::vector<Box const*>;

Parts partsOf(Box const& row)
{
    Parts parts;
    for (BoxSlot const& child : row.children())
        if (child->getLexicalClass()->type() != WhitespaceToken)
            parts.push_back(child.get());
    return parts;
}

bool isToken(Box const& box, std::u16string_view text)
{
    return box.is(BoxFlag::Leaf) && box.characters() == text;
}

class StructureWriter
{
public:
    explicit StructureWriter(std::u16string_view found) : found(found) {}

    // Strings are no formulas.
    bool hasStructures() const { return isFormula && isStructured; }

    std::u16string textOf(Box const& box)
    {
        if (!box.is(BoxTypeNumber::RowBox)) {
            isFormula = isFormula && box.is(BoxFlag::Leaf);
            return std::u16string(box.characters());
        }
        if (const std::u16string structure = structureOf(partsOf(box)); !structure.empty()) {
            isStructured = true;
            return group(structure);
        }
        std::u16string text;
        for (BoxSlot const& child : box.children())
            text += textOf(*child);
        return text;
    }

private:
    static std::u16string group(std::u16string const& text) { return RawOpen + text + RawClose; }

    bool isStructure(Box const& sign, std::u16string_view text) const
    {
        return isToken(sign, text) && found.find(text) == found.npos;
    }
    // Of (a + b)/c it is a + b.
    std::u16string operandOf(Box const& box)
    {
        const Parts parts = box.is(BoxTypeNumber::RowBox) ? partsOf(box) : Parts();
        const bool isInBrackets = parts.size() == 3 && isToken(*parts[0], u"(") && isToken(*parts[2], u")");
        return group(textOf(isInBrackets ? *parts[1] : box));
    }
    std::u16string structureOf(Parts const& parts)
    {
        if (parts.size() == 3 && isStructure(*parts[1], u"^"))
            return textOf(*parts[0]) + RawSuperscript + operandOf(*parts[2]);
        if (parts.size() == 3 && isStructure(*parts[1], u"/"))
            return operandOf(*parts[0]) + RawFraction + operandOf(*parts[2]);
        if (parts.size() != 4 || !isToken(*parts[1], u"["))
            return {};
        if (isStructure(*parts[0], u"Sqrt"))
            return RawRadical + operandOf(*parts[2]);
        const Parts arguments = parts[2]->is(BoxTypeNumber::RowBox) ? partsOf(*parts[2]) : Parts();
        if (!isStructure(*parts[0], u"Subscript") || arguments.size() != 3 || !isToken(*arguments[1], u","))
            return {};
        return textOf(*arguments[0]) + RawSubscript + operandOf(*arguments[2]);
    }

    std::u16string_view const found;
    bool isFormula = true, isStructured = false;
};

}

std::u16string WithRawStructures(std::u16string_view typed, std::u16string_view found)
{
    StructureWriter writer(found);
    const std::u16string text = writer.textOf(*TokenizeAndCreate(typed));
    return writer.hasStructures() ? std::u16string{RawInterpret, RawOpen} + text + RawClose
                                  : std::u16string(typed);
}
