// The forms in which other programs get what a clipboard holds.
#pragma once

#include "Notebook/Clipboard/SystemClipboard.h"
#include "Platform/Exchange/MacDrag.h"
#include "Resources/FileFormats.h"

// The best comes first: readers take the first that they understand.
std::vector<Flavor> FlavorsOf(Clipboard const& clipboard);
// Nothing for a flavour that it can't be given in.
std::optional<std::string> RenderFlavor(Clipboard const& clipboard, Flavor flavor);

struct RenderedForm
{
    std::optional<Flavor> flavor; // none for what only goes into files
    std::string data;
};
std::optional<RenderedForm> RenderForm(Clipboard const& clipboard, ClipboardFormat format);
// What is offered where people choose a form for a file.
struct SavedForm
{
    ClipboardFormat format;
    FileFormat file;
};
std::vector<SavedForm> SavedForms();
// Any form. None for what has no file.
std::optional<SavedForm> SavedFormOf(ClipboardFormat format);

// What a paste in that form puts in: a text, as a piece. False, after a message, when there is none.
bool ConvertClipboard(Clipboard const& clipboard, Clipboard& converted, ClipboardFormat format);
