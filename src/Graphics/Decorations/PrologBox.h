// Primitives that options add to a graphic, behind its content and in front of it.
#pragma once

#include "Graphics/GraphEditOptionBox.h"

class AddedPrimitivesBox : public GraphEditOptionBox
{
public:
    using GraphEditOptionBox::GraphEditOptionBox;

    void makeContent(GraphEditRootBox const& graphic, FormatInfo& info) override;
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;
    bool isEditable() const override { return true; }
    NoteCommandData optionFromContent() const override;

private:
    virtual NMenuCommand source() const = 0;
};

class PrologBox final : public ConcreteBox<PrologBox, AddedPrimitivesBox>
{
public:
    using ConcreteBox::ConcreteBox;

private:
    NMenuCommand source() const override;
};

class EpilogBox final : public ConcreteBox<EpilogBox, AddedPrimitivesBox>
{
public:
    using ConcreteBox::ConcreteBox;

private:
    NMenuCommand source() const override;
};
