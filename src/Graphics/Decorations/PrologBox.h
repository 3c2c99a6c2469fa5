// Primitives that options add to a graphic, behind its content and in front of it.
#pragma once

#include "Graphics/GraphicDecoration.h"

class AddedPrimitivesBox : public GraphicDecoration
{
public:
    using GraphicDecoration::GraphicDecoration;

    void makeContent(GraphicRoot const& graphic, FormatPass& info) override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    bool isEditable() const override { return true; }
    OptionRule optionFromContent() const override;

private:
    virtual CommandOrOption source() const = 0;
};

class PrologBox final : public ConcreteBox<PrologBox, AddedPrimitivesBox>
{
public:
    using ConcreteBox::ConcreteBox;

private:
    CommandOrOption source() const override;
};

class EpilogBox final : public ConcreteBox<EpilogBox, AddedPrimitivesBox>
{
public:
    using ConcreteBox::ConcreteBox;

private:
    CommandOrOption source() const override;
};
