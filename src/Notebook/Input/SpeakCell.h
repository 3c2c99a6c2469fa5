// People who listen hear which cell they have come to.
#pragma once

struct Cell;

// When its style asks for it. The kernel turns the content into words.
void SpeakCell(Cell& cell);
