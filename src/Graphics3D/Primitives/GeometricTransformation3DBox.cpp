#include "Graphics3D/Primitives/GeometricTransformation3DBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Drawing/Space/SceneBuilder.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicList.h"
#include "Graphics/GraphicsMessages.h"

namespace {

// {x, y, z} moves; a matrix is linear; {matrix, {x, y, z}} does both. With anything else the content stays
// where it was.
void readTransformation(ExprObject const* value, Matrix4& matrix)
{
    Matrix4 read;
    const auto readLinear = [&read](ExprObject const* rows) {
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                read[i][std::size_t(j)] = rows->partReal(i + 1, j + 1);
    };
    const auto readShift = [&read](ExprObject const* shift) {
        for (int i = 0; i < 3; ++i)
            read[i][3] = shift->partReal(i + 1);
    };
    ExprObject const* const first = value->isList() ? value->part(1) : nullptr;
    if (value->isVector(3)) {
        readShift(value);
    } else if (value->isMatrix(3, 3)) {
        readLinear(value);
    } else if (value->isListOf(1) && first->isVector(3)) {
        readShift(first);
    } else if (first && first->isMatrix(3, 3) && value->length() <= 2) {
        readLinear(first);
        if (value->length() == 2 && value->part(2)->isVector(3))
            readShift(value->part(2));
        else if (value->length() == 2)
            ReportAboutExpression(TextResource::GETransform3DBadTranslation, value->part(2));
    } else {
        return ReportAboutExpression(TextResource::GETransform3DBadTransform, value);
    }
    matrix = read;
}

}

BoxSlot GeometricTransformation3DBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    BoxSlot content = ReadGraphicsContent(arguments);
    ExprRef transformation = arguments.readExpr();
    BoxSlot box = CreateBox(arguments.type().number, {&content, 1}, arguments.readOptions());
    static_cast<GeometricTransformation3DBox&>(*box).written.setWritten(std::move(transformation));
    return box;
}

void GeometricTransformation3DBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    written.update(*this, *info);
    if (written.value())
        readTransformation(written.value(), matrix);
    frame.formatChildren();
}

void GeometricTransformation3DBox::addTo(SceneBuilder& builder) const
{
    builder.beginTransformation(matrix);
    GraphicElement::addTo(builder);
    builder.endTransformation();
}
