// A fraction or a root that is wider than its line stands along it: its parts on one baseline, with signs
// between them where the formula has characters of its own, as in (a+b)/c. So lines can end in it. Only its
// layout is another one. The tree and all places in it stay as they are: what is edited, selected and written
// is always the formula.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Foundation/Temporarily.h"

#include <array>
#include <memory>
#include <utility>
#include <vector>

class FormatFrame;
struct FontMetrics;

struct LinearSign
{
    BoxSlot box;
    int gap;        // the part that it stands before, or one more than the last
    bool opensPart; // a line that ends in the gap ends before it
    FixCoord x;
};

// What each formula says: its signs, in their order.
class LinearSigns
{
public:
    explicit LinearSigns(Box const& formula) : formula(formula) {}

    void add(int gap, Unicode character, LexicalClass const* lexicalClass, bool opensPart = false);
    // Brackets around a part that binds less tightly than that.
    void open(int part, int precedence);
    void close(int part, int precedence);

    std::vector<LinearSign> take() { return std::move(signs); }

private:
    Box const& formula;
    std::vector<LinearSign> signs;
};

// While it lives, formulas that stand along the line stay there: the line needs them so. At other times each
// layout tries first how wide they are by themselves.
class KeptLinearForms
{
public:
    explicit KeptLinearForms(bool isKept) : setting(areKept, isKept) {}

    static bool isInForce() { return areKept; }

private:
    static inline bool areKept = false;
    Temporarily<bool> const setting;
};

class LinearFormBox : public TypesetBox
{
public:
    using TypesetBox::TypesetBox;
    LinearFormBox(LinearFormBox const& other);

    // Null for a box that does not stand along its line at present.
    static LinearFormBox const* alongLine(Box const& box);
    // From the next layout of what is around it on, if that keeps those that there are; or by itself again.
    static void changeForm(Box const& box, Box const* around);
    // All in the box: it goes where there may be more room.
    static void takeFromLines(Box& box);

    std::vector<LinearSign> const& signs() const { return linear->signs; }
    FixCoord widthByItself() const { return linear->widthByItself; }
    // Characters of its own, counted in the box.
    CharacterRange gapCharacters(int gap) const;

    std::span<BoxSlot> children() final { return {slots.data(), std::size_t(type().childCount)}; }
    using Box::children;
    Point pointOffsetToChild(int index) const final;
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) final;
    void recomputeMarks() final;
    bool draw(int x, int y, int position, DrawingWalk& data) final;
    void drawSigns(int x, int y, DrawingWalk& data) const final;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;

protected:
    bool isAlongLine() const { return linear != nullptr; }

    virtual void addLinearSigns(LinearSigns& signs) const = 0;
    // The formula as it stands by itself.
    virtual void layOut(FontMetrics const& font) = 0;
    virtual Point placeOfPart(int index) const = 0;
    virtual void drawOwnSigns(int x, int y, DrawingWalk& data) const = 0;

    BoxSlots<2> slots;

private:
    struct Linear
    {
        FixCoord widthByItself; // unbounded when nobody has tried
        std::vector<LinearSign> signs;
        std::array<FixCoord, 2> places = {}; // of the parts
    };
    int placeOf(LinearSign const& sign) const;
    bool isLongFor(FormatFrame const& frame) const;
    bool formatAlongLine(FormatFrame& frame);
    void placeAlongLine(FormatPass& info);

    std::unique_ptr<Linear> linear;
};
