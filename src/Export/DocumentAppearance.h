// How a copied notebook looks to others, whatever its window is like.
#pragma once

#include "Notebook/WindowlessDisplay.h"

#include <optional>

class Graphics;

enum class DocumentLook : std::uint8_t
{
    Window,   // that is light and neither enlarged nor made smaller
    Document, // the same, as large as on paper, with the lines that the window has
    Paper
};

class DocumentCopy
{
public:
    DocumentCopy(Notebook& original, DocumentLook look);

    // Null when the original has closed meanwhile.
    Notebook* notebook() const { return copy.get(); }
    bool isFromDarkScreen() const { return wasDark; }

private:
    LiveOwner<Notebook> const copy;
    std::optional<WindowlessDisplay> display;
    bool wasDark = false;
};

// A display comes after.
void LookAsOnPaper(Notebook& copy);
// True when it was light on dark.
bool LookAsOnLightDesktop(Notebook& copy);
// With the notebook's own colour; cells only fill what they take of it.
void FillPage(Graphics& graphics, Notebook& copy, Rect const& page);
