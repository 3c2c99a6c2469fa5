// A cell inside of boxes or text, as they see it: something that is laid out, drawn, clicked at and written.
// Who shows it owns it.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/Transform2D.h"
#include "Options/NotebookEnvironment.h"

#include <memory>

class ExprObject;
struct BoxToSynaptorInfo;
class SYLink;
struct FormatInfo;
struct sCellStyle;
struct sNoteStream;

class EmbeddedCell
{
public:
    virtual ~EmbeddedCell() = default;
    virtual std::unique_ptr<EmbeddedCell> clone() const = 0;

    // What surrounds it. Whoever shows the cell tells this before each layout.
    struct Surroundings
    {
        NotebookEnvStruct environment; // with the cell around it
        sCellStyle* style = nullptr;   // that it inherits
        FixCoord width = UnboundedWidth;
        int position = -1;  // of its middle character in the content around it
        Box* box = nullptr; // that shows it, when boxes do
    };
    struct Extent
    {
        FixCoord width = 0, ascent = 0, descent = 0;
    };
    virtual Extent format(Surroundings const& surroundings, bool isForced) = 0;
    virtual Extent extent() const = 0;
    // With its baseline's left end there, under the transform in force.
    virtual void draw(NPoint place, NRect const& area, Transform2D const& transform) = 0;

    virtual cellRecord& cell() const = 0;
    virtual bool isDeletable() const = 0;
    virtual bool equals(EmbeddedCell const& other) const = 0;
    virtual std::size_t dataSize() const = 0;
    virtual void markStylesInUse() = 0;

    virtual void writeToLink(SYLink* link, BoxToSynaptorInfo const& info) const = 0;
    virtual void writeToStream(sNoteStream* stream) const = 0;
};
