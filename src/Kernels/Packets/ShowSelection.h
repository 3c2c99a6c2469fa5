#pragma once

class Notebook;

// Brings the selection into view when the packets at hand are served, however many of them move it.
void ShowSelectionSoon(Notebook& notebook);
