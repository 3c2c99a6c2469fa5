#include "PostScript/PostScriptPicture.h"

#include "Drawing/Graphics.h"
#include "Drawing/Pictures/PDFPicture.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Drawing/PostScript/PostScriptGraphics.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "PostScript/EPSHeader.h"
#include "PostScript/PlotPicture.h"
#include "Resources/TextResources.h"

namespace {

class ForeignPicture final : public Picture
{
public:
    explicit ForeignPicture(std::string_view text) : text(text), header(ReadEPSHeader(text)) {}

    FloatPoint size() const override;
    std::unique_ptr<PictureRun> draw(Graphics& graphics, FloatRect const& place,
                                     CellStyle const* style) const override;

    // Its size shows only then.
    void await() const override
    {
        if (size().x <= 0)
            isConverted(PictureRun::WholeRun);
    }

    // Whether its document is there, or never will be; null then.
    bool isConverted(double patience) const;
    CountedRef<PDFPicture> const& getDocument() const { return document; }
    // False for all but documents in its own language.
    bool includeIn(Graphics& graphics, FloatRect const& place) const;
    // What it is, in place of what it shows.
    void drawPlaceholder(Graphics& graphics, FloatRect const& place) const;

private:
    const std::string text;
    const EPSHeader header;
    mutable std::unique_ptr<PostScriptConversion> conversion;
    mutable CountedRef<PDFPicture> document;
    mutable bool hasConverted = false;
};

class ForeignRun final : public PictureRun
{
public:
    ForeignRun(ForeignPicture const& picture, Graphics& graphics, FloatRect const& place, bool isLeftOut)
        : picture(&picture), graphics(graphics), place(place), isEmpty(isLeftOut)
    {}

    bool drawFor(double seconds) override
    {
        if (isEmpty)
            return true;
        if (!page) {
            if (!picture->isConverted(seconds >= WholeRun ? seconds : 0))
                return false;
            if (!picture->getDocument())
                return isEmpty = true;
            if (picture->includeIn(graphics, place))
                return true;
            page = picture->getDocument()->draw(graphics, place, nullptr);
        }
        return page->goOn(seconds);
    }
    bool hasNothing() const override { return isEmpty || (page && page->isMissing()); }
    void drawPlaceholder() const override { picture->drawPlaceholder(graphics, place); }

private:
    const CountedRef<ForeignPicture const> picture;
    Graphics& graphics;
    const FloatRect place;
    std::unique_ptr<PictureRun> page;
    bool isEmpty;
};

FloatPoint ForeignPicture::size() const
{
    if (header.imageSize)
        return *header.imageSize;
    if (auto const& box = header.boundingBox)
        return {box->right - box->left, box->top - box->bottom};
    return document ? document->size() : FloatPoint{0, header.aspectRatio.value_or(1)};
}

bool ForeignPicture::isConverted(double patience) const
{
    if (hasConverted)
        return true;
    if (!conversion)
        conversion = std::make_unique<PostScriptConversion>(text);
    if (!conversion->isOver(patience))
        return false;
    hasConverted = true;
    document = PDFPicture::open(conversion->getResult().pdf);
    if (!document)
        ReportFailure(conversion->getResult());
    conversion.reset();
    return true;
}

bool ForeignPicture::includeIn(Graphics& graphics, FloatRect const& place) const
{
    auto* const document = dynamic_cast<PostScriptGraphics*>(&graphics);
    if (!document || !header.isEPS || !header.boundingBox)
        return false;
    document->includePicture(text, *header.boundingBox, place);
    return true;
}

std::unique_ptr<PictureRun> ForeignPicture::draw(Graphics& graphics, FloatRect const& place,
                                                 CellStyle const* style) const
{
    const bool isLeftOut = style && GetCellStyleBool(style, StyleOption::RenderingOptionsDrawDummyGraphics);
    return std::make_unique<ForeignRun>(*this, graphics, place, isLeftOut);
}

void ForeignPicture::drawPlaceholder(Graphics& graphics, FloatRect const& place) const
{
    std::vector<std::string> lines;
    const auto add = [&](TextResource text, std::string const& more = {}) {
        lines.push_back(String(GetTextResourceString(text)).toUTF8() + more);
    };
    if (header.isEPS) {
        add(TextResource::epsPlaceholderHeading);
        add(TextResource::epsPlaceholderTitle, header.title);
        add(TextResource::epsPlaceholderCreator, header.creator);
    } else {
        for (const TextResource text :
             {TextResource::postScriptPlaceholder1, TextResource::postScriptPlaceholder2,
              TextResource::postScriptPlaceholder3, TextResource::postScriptPlaceholder4,
              TextResource::postScriptPlaceholder5})
            add(text);
    }
    DrawPicturePlaceholder(graphics, place, lines);
}

}

CountedRef<Picture> OpenPostScriptPicture(std::string_view text)
{
    return IsPlotText(text) ? OpenPlotPicture(text)
                            : CountedRef<Picture>(CountedRef<ForeignPicture>::make(text));
}
