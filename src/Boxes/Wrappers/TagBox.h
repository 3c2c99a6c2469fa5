// Attaches a meaning to what they hold. A tag says how the formula is to be read when it comes back as input;
// an interpretation is the expression that the content stands for.
#pragma once

#include "Boxes/BoxOptionCounts.h"
#include "Boxes/Wrappers/TransparentBox.h"

#include <functional>
#include <string>

class BoxArguments;

// The options of both types.
class TagBoxOptions final : public ConcreteBoxOptions<TagBoxOptions, OptionCountOf(BoxTypeNumber::TagBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    void computeLocalValues() override;
    bool isWrapperType() const override;

    ExprObject const* tag = nullptr;
    Decision editable{}, selectable{};
    bool selectsWithContents = false;
    bool isDeletedByEdits = false;
    bool stripsWrappers = false; // from what goes to the kernel
    bool warnsOfDeletion = false;
    LexicalClass const* syntaxClass = nullptr; // in code, in the place of the content's
};

class TagBox : public ConcreteBox<TagBox, TransparentBox>
{
public:
    using OwnOptions = TagBoxOptions;
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    ExprObject const* tag() const { return options().tag; }
    // Its tag holds what to do when something happens in the box.
    bool isEventHandler() const;

    char const* tagName() const override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;

    Box const* selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const override;
    bool selectsWithContents() const override { return options().selectsWithContents; }
    bool isPlaceholder() const override;
    LexicalClass const* getLexicalClass() const override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;

    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

protected:
    TagBoxOptions const& options() const { return static_cast<TagBoxOptions const&>(*optionValues()); }

private:
    ExprRef inputBehindControls() const;
};

class InterpretationBox final : public ConcreteBox<InterpretationBox, TagBox>
{
public:
    using ConcreteBox::ConcreteBox;

    char const* tagName() const override { return nullptr; }
    // Input and spaced text show what the box stands for.
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
};

// For converters that make areas of what is drawn: each annotation with its place, {{data, type},
// {{left, right}, {bottom, top}}} in points. Empty when nobody wants to know.
using AnnotationCollector = std::function<void(ExprRef annotation)>;
AnnotationCollector& CurrentAnnotationCollector();
