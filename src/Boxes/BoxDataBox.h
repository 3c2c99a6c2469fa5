// The root of every cell's content. It knows where the content stands in its cell, which form it is in, and
// what of it has still to be redrawn; it is never less high than a line of its font.
//
// Its one child is the line-wrap box around the content.
#pragma once

#include "Boxes/BoxKinds.h"

struct cellRecord;

class BoxDataBox : public ConcreteBox<BoxDataBox, AdminBox>
{
public:
    using ConcreteBox::ConcreteBox;
    BoxDataBox(BoxDataBox const& other);

    static BoxSlot create(std::span<BoxSlot> children, BoxMetaclassRef metaclass);

    cellRecord* cell = nullptr; // null in copies
    NPoint position;            // of its top left corner in the cell

    // StandardForm, TraditionalForm, …: interned.
    char const* formatType() const;
    bool hasFormatType() const; // or it is only the default
    void setFormatType(char const* form);

    // The content inside the line-wrap box.
    Box* content() const;

    // The box that shows the cell in the one around it; null at the outermost.
    Box* enclosingCellBox() const;
    void markCellsForLayout() const;

    NPoint xyOffsetToChild(int) const override { return {position.x, position.y + ascent}; }
    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    sCellStyle* ownStyle(sCellStyle* style, FormatInfo* info) override;
    bool drawFunc(int x, int y, int position, DrawData& data) override;
    Box const* boxAtPoint(NPoint point) const override;
    Box const* pointToSelection(NPoint point, int position, Selection& selection,
                                PointToSelectionInfo& info) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;

    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    void writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                         BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    NPoint toChild(NPoint point) const { return {point.x - position.x, point.y - position.y - ascent}; }
    void setContent(BoxSlot content);
    void takeContent(BoxSlot content, CharacterRange& selected);
    void parseAgain(BoxSlot& slot, int offset, Selection* selection);
    void takeContentExtent();
    void reportChange(UpdateInfo& update);

    bool isInline = false;
};

// Whether its content is, or that of a cell in it; false for null.
bool IsBeingLaidOut(cellRecord const* cell);

// The content in the form, as a cell holds it; null is StandardForm.
BoxSlot MakeBoxDataBox(BoxSlot content, char const* form = nullptr, sCellStyle* style = nullptr);
