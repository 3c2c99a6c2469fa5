// A base with scripts. Sub- and superscripts stand beside it, under- and overscripts centred below and above;
// inside smaller formulas the latter move beside the base too, as the limits of a sum in a line of text do.
// A script of one character that can stretch, an arrow or a brace, becomes as wide as the base and sits close
// to it like an accent.
//
// The six types differ in the children that they have and in where these go. The base is child 0, then come
// the lower and the upper script, as far as the type has them.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/BoxOptionCounts.h"

class FormatFrame;

// What the parts that stretch are to cover.
struct StretchRequest
{
    FixCoord width = 0, ascent = 0, descent = 0;
};

class ScriptsBoxOptions final
    : public ConcreteBoxOptions<ScriptsBoxOptions, OptionCountOf(BoxTypeNumber::SubscriptBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    void computeLocalValues() override;

    bool breaksBase = true;            // the base may go on in the next line
    Decision limitsPositioning{};      // scripts move beside the base
    Decision diacriticalPositioning{}; // scripts sit close
};

class ScriptsBox final : public ConcreteBox<ScriptsBox, TypesetBox>
{
public:
    using OwnOptions = ScriptsBoxOptions;
    using ConcreteBox::ConcreteBox;

    std::span<BoxSlot> children() override { return {slots.data(), std::size_t(type().childCount)}; }
    using Box::children;
    // Null where the type has none.
    Box* child(int index) const { return index >= 0 ? slots[std::size_t(index)].get() : nullptr; }
    Box* base() const { return child(0); }
    // -1 where the type has none.
    int lowerIndex() const;
    int upperIndex() const;
    Box* lowerScript() const { return child(lowerIndex()); }
    Box* upperScript() const { return child(upperIndex()); }
    bool isLimits() const { return is(BoxFlag::UnderOverscript); }
    // Below and above the base, and not beside it.
    bool isLimitsMode() const;

    bool breaksBase() const { return options().breaksBase; }
    // Close to the base, and as large as it.
    bool isAccent(Box const* script) const;

    Point pointOffsetToChild(int index) const override;
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    FormatLimits childFormatLimits(FormatLimits const& own) const override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    bool containsStretchableSpan() const override;
    void resize(BoxSlot& slot, FixCoord width, FixCoord ascent, FixCoord descent, FormatPass* info) override;
    void recomputeMarks() override;
    Unicode structureCharacter(int gap) const override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;
    void reparse(BoxSlot& slot) override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;

    LexicalClass const* getLexicalClass() const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    static constexpr int MostChildren = 3;

    // Where each child stands.
    std::span<Point> places() { return {points.data(), std::size_t(type().childCount)}; }
    ScriptsBoxOptions const& options() const
    {
        return static_cast<ScriptsBoxOptions const&>(*optionValues());
    }
    bool replaceInBase(int left, int right, BoxSlot& replacement, CharacterRange& selected,
                       EditReport* update);
    // Nothing but placeholders.
    bool isEmpty() const override;
    void removeScripts(int left, int right, bool isDeletion);
    // Answers the style in which it was laid out.
    CellStyle* formatScript(int part, FormatFrame& frame);
    void stretchParts(StretchRequest const& request, FormatPass& info);
    void placeParts();
    void placeAboveAndBelow();
    void placeBeside();
    void writeAsRun(TextStream* stream, BoxTextWriting info, Unicode start) const;
    void writePower(TextStream* stream, BoxTextWriting const& info) const;
    void writeIndex(TextStream* stream, BoxTextWriting const& info) const;

    FixCoord naturalWidth = 0;
    std::array<FixCoord, MostChildren> naturalWidths = {}; // of each child, before it is stretched
    BoxSlots<MostChildren> slots;
    std::array<Point, MostChildren> points;
};
using SubscriptBox = ScriptsBox;
using SuperscriptBox = ScriptsBox;
using SubsuperscriptBox = ScriptsBox;
using UnderscriptBox = ScriptsBox;
using OverscriptBox = ScriptsBox;
using UnderoverscriptBox = ScriptsBox;

// Taken apart for an edit or the parser: the base, and the scripts at an empty base. Null for what is not
// there.
struct ScriptsBoxPieces
{
    BoxSlot base, scripts;
};
ScriptsBoxPieces ScriptsBoxSplit(BoxSlot box);
// Scripts whose base was deleted keep an empty one: a sign that stands before them is no base.
void ScriptsBoxKeepEmptyBase(Box& scripts);
bool ScriptsBoxHasEmptyBase(Box const& box);
void ScriptsBoxOpenEmptyBase(Box& scripts);
// Gives a box with one script the other one. `selected` comes with the caret and goes with what is to be
// selected then. A box that has both keeps them: false, and the caret goes into the one it was not in.
bool ScriptsBoxAddScript(BoxSlot& slot, BoxSlot script, CharacterRange& selected);

// For line breaking: whether the base may go on in the next line, and the box laid out with it broken.
bool ScriptsBoxBaseMayBreak(Box const& box);

// Whether a token stands close over or under something, and as large as it.
bool IsShownAsAccent(Box const& token);

// Whether a formula takes this as an operator with limits, as the style's LimitsPositioningTokens say.
bool IsLimitsPositioningToken(Box const* base);
