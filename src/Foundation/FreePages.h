// Small blocks that are freed wait to be used again, and so would the memory of a large notebook long after
// it was closed. This gives the pages that hold nothing else back to the system.
#pragma once

class FreePages
{
public:
    // Of the calling thread's blocks. A gigabyte takes a good part of a second.
    static void giveBack();
    // For idle passes: only when much less is in use than there was.
    static void giveBackAfterPeak();
};
