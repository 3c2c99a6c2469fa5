// A page of a PDF document from outside.
#pragma once

#include "Drawing/Pictures/Picture.h"

#include <string>
#include <string_view>

class PDFPicture final : public Picture
{
public:
    // Null when the document is damaged or asks for a password, or when that takes seconds to tell.
    // Pages count from 0; one that there is not gives the nearest.
    static CountedRef<PDFPicture> open(std::string_view document, int page = 0);

    // Seconds of a processor. What takes longer is not drawn.
    static inline int longestDrawing = 60;

    int getPageCount() const { return pageCount; }
    std::u16string getText() const;

    FloatPoint size() const override { return pageSize; }
    // In the pixels of the screen, or 600 to an inch in documents and on paper. They are worked out
    // beside the program, as a full page takes half a second.
    std::unique_ptr<PictureRun> draw(Graphics& graphics, FloatRect const& place,
                                     CellStyle const* style) const override;

private:
    class Run;
    PDFPicture(std::string_view document, int page, int pageCount, FloatPoint const& size);

    const std::string document;
    const int page, pageCount;
    const FloatPoint pageSize;
};
