// Stands for an expression that could not be read, or for a box that could not be laid out, and keeps it:
// what is written is what was there. It shows as a small blank and carries the message.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Expressions/ErrorScopes.h"

class ErrorBox : public ConcreteBox<ErrorBox, LeafBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void setExpression(ExprRef expression) { expr = std::move(expression); }

    void takeChildren(std::span<BoxSlot>) override {}
    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    bool find(int position, bool isForward, FindPredicate const& predicate) const override;
    bool flattenTreeFunc(int position, FlattenTreeData& data) override;
    bool fastFlattenTreeFunc(int position, FastFlattenTreeData& data) override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    void recomputeFlags() override;

    std::u16string_view characters() const override;
    LexicalInfo const* getLexInfo() const override;
    bool equal(Box const& other, bool isStrict, bool ignoresCase) const override;
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

protected:
    // The box that it stands for, if there is one.
    virtual Box const* keptBox() const { return nullptr; }

private:
    ExprRef expr;
};

BoxSlot MakeErrorBox(ExprRef expression, ErrorMessage const& message);

// A notice in the place of what is nested too deeply to be laid out. As soon as it is not, it is back. It has
// as many characters, so that the caret behind it stays where it is.
class TooDeepBox : public ConcreteBox<TooDeepBox, ErrorBox>
{
public:
    using ConcreteBox::ConcreteBox;
    TooDeepBox(TooDeepBox const& other);

    void setContent(BoxSlot box) { content = std::move(box); }
    void measure(sCellStyle* style);

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;
    void markStylesInUse() const override;
    void recomputeFlags() override;
    std::u16string_view characters() const override;

private:
    Box const* keptBox() const override { return content.get(); }

    BoxSlot content; // null when it was never read
    std::u16string signs;
};

// Reports that the box is nested too deeply and puts the notice in its place.
void ReplaceWithMaxFormatDepthErrorBox(BoxSlot& slot, sCellStyle* style);
// For an expression that is nested too deeply to be read.
BoxSlot MakeMaxFormatDepthBox(ExprRef expression);
