// Gives its content a style of its own: a style of the style sheet by its name, and over it options. Whoever
// works on the content looks through the box, and it lives only as long as it carries something.
#pragma once

#include "Boxes/BoxKinds.h"

class BoxArguments;
struct StyleAsDirectives;

class StyleBox final : public ConcreteBox<StyleBox, PassThroughBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);
    static BoxSlot read(BoxArguments& arguments);

    // Interned; null without one.
    char const* styleName() const;
    void setStyleName(char const* name);
    // A style that sets just these options.
    CellStyle* ownOptions() const override { return options; }
    bool hasOwnStyle() const { return options != nullptr; }
    void setOwnOptions(CellStyle* style);
    // Lays further ones over those that are there.
    void addOwnOptions(CellStyle* style);
    // Takes those out that the style sets, and the name when it sets StyleNames.
    void mergeOwnOptions(CellStyle const* style);
    bool carriesNothing() const { return !options && !styleName(); }

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    CellStyle* ownStyle(CellStyle* style, FormatPass* info) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    bool traverseChildren(int x, int y, int position, PlaceWalk& data) override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;

    std::vector<ExprRef> writtenArguments() const override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
    bool isStrippedOnInput() const override;
    void markStylesInUse() const override;

    // When the content is a style box, this one takes over what that carries.
    void joinContent();

private:
    void changed();
    // No directives outside of graphics; the rest is null without any.
    StyleAsDirectives inGraphic() const;
    // False where it is written as everywhere.
    bool writeInGraphic(TextStream* stream, BoxTextWriting const& info) const;

    CellStyle* options = nullptr;
};

// The content with the options, null for none, and the name that the option holder has. Where that is
// nothing the content itself comes back, and a style box in a style box joins it where that looks the same.
// With a style the answer is laid out.
BoxSlot MakeStyleBox(BoxSlot content, CellStyle* options, BoxOptionsRef optionValues = {},
                     CellStyle* style = nullptr);
// An option holder with this name; null is none.
BoxOptionsRef OptionsWithStyleName(char const* name);
