#pragma once

class SYLink;

// Writes a text as a notebook of one input cell, or as the notebook, cells or boxes that it spells.
void TextToInputNotebook(char const* linkText, SYLink* link);
