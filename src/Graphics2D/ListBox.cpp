#include "Graphics2D/ListBox.h"

#include "Foundation/Streams/NoteStream.h"
#include "Synaptor/Synaptor.h"

void DummyPrimitiveBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const&) const
{
    SYPutFunction(link, "List", 0);
}

bool DummyPrimitiveBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const&) const
{
    WriteStringToNoteStream(stream, "{}");
    return false;
}
