// What every layout begins and ends with, so that a box's `format` is its typography and nothing else:
//
//     void SomeBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
//     {
//         FormatFrame frame(slot, style, offset, info);
//         if (!frame.needsFormat())
//             return;
//         frame.formatChildren();
//         ... places the children, from frame.metrics() ...
//         setMetrics(width, ascent, descent);
//     }
//
// Making the frame converts the box when it belongs to another context, stops nesting without end, defers
// what waits for a later pass, resolves the style from the box's BaseStyle options, merges its option holder
// into the style's, and records what the box is laid out for. The errors reported while the frame lives are
// the box's. At its end everything in FormatPass::handed is as it was.
#pragma once

#include "Boxes/BoxErrors.h"
#include "Boxes/FormatPass.h"
#include "Drawing/Fonts/FontMetrics.h"

// How many layouts are nested at present. The limit keeps the stack from running out.
constexpr int FormatDepthLimit = 768;
class FormatDepth
{
public:
    FormatDepth() { ++depth; }
    ~FormatDepth() { --depth; }
    FormatDepth(FormatDepth const&) = delete;
    FormatDepth& operator=(FormatDepth const&) = delete;

    static bool isExceeded() { return depth > FormatDepthLimit; }

private:
    static inline int depth = 0;
};

class FormatFrame
{
public:
    FormatFrame(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info);
    ~FormatFrame();
    FormatFrame(FormatFrame const&) = delete;
    FormatFrame& operator=(FormatFrame const&) = delete;

    // Nothing is left to do: another box stands here, laid out, or this one waits.
    bool isDone() const { return state == State::Done; }
    // Whether the children must be laid out. When they need not and the frame is not done, they are as
    // before.
    bool needsFormat() const { return state == State::NeedsFormat; }

    // The resolved style, which is the box's resolvedStyle from now on.
    CellStyle* style() const { return box.resolvedStyle; }
    Font* font() const;
    FontMetrics const& metrics() const { return GetFontMetrics(font()); }
    int offset() const { return boxOffset; }
    // The limits that the box itself has.
    FormatLimits const& extent() const { return handedIn.extent; }
    FormatPass& info() const { return *formatPass; }

    // Lays out one child at its place in the sequence of characters, within childFormatLimits and with
    // childStyle, or what is given.
    void formatChild(int index);
    void formatChild(int index, CellStyle* style);
    void formatChild(int index, CellStyle* style, FormatLimits const& extent);
    // All of them, then recomputeMarks.
    void formatChildren();

private:
    enum class State : std::uint8_t
    {
        Done,
        Unchanged,
        NeedsFormat
    };
    State begin(BoxSlot& slot, CellStyle* style);
    CellStyle* resolveStyle(CellStyle* style);
    int offsetOfChild(int index, BoxSlot const& slot);

    FormatDepth depth;
    Box& box;
    FormatPass* const formatPass;
    int const boxOffset;
    // Where the child that was laid out last begins, so that the next one is found without counting again.
    int lastChild = -1, lastChildOffset = 0;
    FormatPass::Handed const handedIn;
    BoxErrorScope errors;
    State state;
};
