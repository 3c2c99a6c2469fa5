#include "Graphics2D/ListBox.h"

#include "Foundation/Streams/TextStream.h"
#include "Synaptor/Synaptor.h"

void DummyPrimitiveBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const&) const
{
    SYPutFunction(link, "List", 0);
}

bool DummyPrimitiveBox::writeToTextStream(TextStream* stream, BoxTextWriting const&) const
{
    WriteStringToTextStream(stream, "{}");
    return false;
}
