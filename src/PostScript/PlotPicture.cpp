#include "PostScript/PlotPicture.h"

#include "Drawing/Graphics.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "PostScript/EPSHeader.h"
#include "PostScript/PostScriptInterpreter.h"
#include "Resources/TextResources.h"

namespace {

class PlotPicture final : public Picture
{
public:
    explicit PlotPicture(std::string_view text) : text(text), header(ReadEPSHeader(text)) {}

    FloatPoint size() const override;
    std::unique_ptr<PictureRun> draw(Graphics& graphics, FloatRect const& place,
                                     CellStyle const* style) const override;

    // Where the program's coordinates lie on a page: those of its box, or points from the lower left corner.
    Transform2D placeOn(FloatPoint const& page) const;
    void report(PostScriptException const& error) const;

    const std::string text;
    const EPSHeader header;

private:
    double measure() const;

    mutable std::optional<double> measured;
    mutable bool isReported = false;
};

PostScriptInterpreter::Settings settingsOf(CellStyle const* style)
{
    PostScriptInterpreter::Settings settings;
    if (!style)
        return settings;
    settings.fillsAreas = GetCellStyleBool(style, StyleOption::RenderingOptionsRenderFilledAreas);
    settings.drawsLines = GetCellStyleBool(style, StyleOption::RenderingOptionsRenderLines);
    settings.hasThickness = GetCellStyleBool(style, StyleOption::RenderingOptionsRenderThickness);
    settings.keepsAspectRatio = GetCellStyleBool(style, StyleOption::AspectRatioFixed);
    return settings;
}

class PlotRun final : public PictureRun, private StyleHolder
{
public:
    PlotRun(PlotPicture const& picture, Graphics& graphics, FloatRect const& place, CellStyle const* style)
        : picture(&picture), graphics(graphics), page{place.right - place.left, place.bottom - place.top},
          program(picture.text, &graphics, page, settingsOf(style))
    {
        program.graphics->ctm = picture.placeOn(page);
        graphics.gsave();
        Transform2D corner;
        corner.translate(place.left, place.top);
        graphics.concatTransform(corner);
    }
    ~PlotRun() override { finish(); }

    bool drawFor(double seconds) override
    {
        if (!isFinished && program.run(seconds, seconds >= WholeRun)) {
            finish();
            if (program.getError())
                picture->report(*program.getError());
        }
        return isFinished;
    }

    std::vector<PicturePart> parts() const override { return program.plot.parts; }

private:
    void forgetStyles() override { program.graphics.forgetFonts(); }
    void finish()
    {
        if (std::exchange(isFinished, true))
            return;
        program.graphics.finish();
        graphics.grestore();
    }

    const CountedRef<PlotPicture const> picture;
    Graphics& graphics;
    const FloatPoint page;
    PostScriptInterpreter program;
    bool isFinished = false;
};

// What a text without any comment about it shows in this time tells its shape.
double PlotPicture::measure() const
{
    constexpr double patience = 0.05;
    constexpr FloatPoint page{360, 360};
    PostScriptInterpreter::Settings settings;
    settings.onlyMeasures = true;
    PostScriptInterpreter program(text, nullptr, page, settings);
    program.graphics->ctm = placeOn(page);
    program.run(patience, false);
    return program.plot.aspectRatio;
}

FloatPoint PlotPicture::size() const
{
    if (header.imageSize)
        return *header.imageSize;
    if (auto const& box = header.boundingBox)
        return {box->right - box->left, box->top - box->bottom};
    if (header.aspectRatio)
        return {0, *header.aspectRatio};
    if (!measured)
        measured = measure();
    return {0, *measured};
}

Transform2D PlotPicture::placeOn(FloatPoint const& page) const
{
    const FloatRect box = header.boundingBox.value_or(FloatRect{0, page.x, 0, page.y});
    Transform2D transform;
    transform.translate(0, page.y);
    transform.scale(page.x / (box.right - box.left), -page.y / (box.top - box.bottom));
    transform.translate(-box.left, -box.bottom);
    return transform;
}

// Once, however often it is drawn.
void PlotPicture::report(PostScriptException const& error) const
{
    if (std::exchange(isReported, true))
        return;
    const MessageArgument name[] = {error.name};
    const std::string format = GetTextResourceString(TextResource(error.error));
    ReportError(TextResource::postScriptError, String(FormatMessageText(format, name)).toUTF8());
}

std::unique_ptr<PictureRun> PlotPicture::draw(Graphics& graphics, FloatRect const& place,
                                              CellStyle const* style) const
{
    return std::make_unique<PlotRun>(*this, graphics, place, style);
}

}

bool IsPlotText(std::string_view text)
{
    return IsOwnPostScript(text) &&
           (text.find("QuorPictureStart") != text.npos || text.find("Qpstart") != text.npos);
}

CountedRef<Picture> OpenPlotPicture(std::string_view text)
{
    return CountedRef<PlotPicture>::make(text);
}
