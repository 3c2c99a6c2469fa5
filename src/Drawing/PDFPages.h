// PDF documents from outside, whose pages are drawn as pictures.
#pragma once

#include "Foundation/FEObject.h"
#include "Foundation/Geometry.h"

#include <memory>
#include <string>
#include <string_view>

class NBitmap;
class NGraphics;

class PDFPages
{
public:
    // Null when the document is damaged or asks for a password.
    static std::unique_ptr<PDFPages> open(std::string_view document);
    ~PDFPages();

    int getPageCount() const;
    // In points; pages count from 0.
    FloatPoint getPageSize(int page) const;
    std::u16string getText(int page) const;
    // Transparent where nothing is drawn; null for a page that there is not, or a size that no bitmap can
    // have.
    FERef<NBitmap> render(int page, int width, int height) const;

    // Fills the rectangle with the page, in the pixels of the screen, or 600 to an inch in documents and on
    // paper. False when nothing was drawn.
    bool draw(NGraphics& graphics, int page, NRect const& bounds) const;

private:
    struct Document;
    explicit PDFPages(std::unique_ptr<Document> document);

    std::unique_ptr<Document> document;
};
