// The answers for boxes that stand in no cell, as in tests, tools and the editor of a single formula: widths
// are unbounded, nothing is drawn anew. Who has more to say derives from this.
#pragma once

#include "Boxes/CellServices.h"

class BoxesAlone : public CellServices
{
public:
    bool isInline(Cell const*) const override { return false; }
    Cell* parentCell(Cell const*) const override { return nullptr; }
    Box* boxOfInlineCell(Cell const*) const override { return nullptr; }
    bool mayDeleteInlineCell(Box const&) const override { return true; }
    ExprRef cellExpression(Place const&) const override { return nullptr; }
    ExprRef notebookExpression(Place const&) const override { return nullptr; }

    char const* cellStyleName(Place const&) const override { return nullptr; }
    CellStyle* environmentStyle(Place const&) const override;
    CellStyle* namedStyle(Place const&, char const*) const override { return nullptr; }
    std::vector<CellStyle*> outerStyles(Place const&) const override;
    TypedColor background(Place const&) const override { return {}; }
    bool isMisspelled(std::u16string_view, CellStyle const*) const override { return false; }
    int spellingGeneration(CellStyle const*) const override { return 0; }

    FixCoord formatWidth(Place const&) const override { return UnboundedWidth; }
    Point mostPictureSize(Place const&) const override { return {UnboundedWidth, UnboundedWidth}; }
    void markForLayout(Cell*) const override {}

    void contentEdited(Place const&) const override {}
    void valueShown(Place const&) const override {}
    bool agreesToBreak(Box const&) const override { return true; }
    std::u16string spokenText(Box const&) const override { return {}; }

    Rect visibleContentRect(Place const&) const override { return LargeRect; }
    void invalidateRect(Place const&, Rect const&) const override {}
    WindowFrame windowFrame(Place const&) const override { return WindowFrame{1}; }

    Place referencedCell(Place const& from, CellReference const&) const override { return from; }
    ExprRef counterValue(EvaluationContext const&, ExprObject const*) const override { return nullptr; }
    bool isNotebookVariable(EvaluationContext const&, std::string_view) const override { return false; }
    Box* notebookModule(Place const&) const override { return nullptr; }
};
