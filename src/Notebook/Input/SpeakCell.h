// People who listen hear which cell they have come to.
#pragma once

struct cellRecord;

// When its style asks for it. The kernel turns the content into words.
void NoteSpeakCell(cellRecord& cell);
