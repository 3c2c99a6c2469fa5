// A list of what is drawn: primitives, groups, further lists. Directives among them are no boxes but the
// style of what follows; where that is not all that follows, a style box holds it.
#pragma once

#include "Graphics/GraphicElement.h"

class BoxArguments;

class GraphicList : public GraphicElement
{
public:
    using GraphicElement::GraphicElement;

    // The arguments are the elements.
    static BoxSlot read(BoxArguments& arguments);

    std::span<BoxSlot> children() override { return slots.all(); }
    using Box::children;
    void takeChildren(std::span<BoxSlot> boxes) override;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool traverseChildren(int x, int y, int position, PlaceWalk& data) override;
    // Elements go whole. One that holds the range is edited in itself, if it can be.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;

    // A single element stands for itself.
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

protected:
    GraphicList(GraphicList const& other);

private:
    BoxSlotArray slots;
};

// Lists have a type of their own in the plane and in space.
constexpr BoxTypeNumber GraphicsListType(BoxContext context)
{
    return context == BoxContext::Graphics3D ? BoxTypeNumber::List3DBox : BoxTypeNumber::ListBox;
}

// Edits the first child of a graphic or a group. What is left there, if anything, is a list.
void ReplaceInContent(Box& owner, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                      EditReport* update);

// The next argument of a graphic, a group or the like, whose content may be a list, a single box or a lone
// directive.
BoxSlot ReadGraphicsContent(BoxArguments& arguments);
