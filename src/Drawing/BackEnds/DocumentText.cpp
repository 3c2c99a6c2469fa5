#include "Drawing/BackEnds/DocumentText.h"

#include "Drawing/GraphicsPath.h"

DocumentText& DocumentText::putPath(GraphicsPath const& path)
{
    using Kind = GraphicsPath::OperationKind;
    path.walkOperations([&](GraphicsPath::Operation const& operation, int index) {
        if (index > 0)
            put(' ');
        switch (operation.kind) {
        case Kind::Move:
            put("M ", operation.end());
            break;
        case Kind::Line:
            put("L ", operation.end());
            break;
        case Kind::Curve:
            put("C ", operation.points[1], ' ', operation.points[2], ' ', operation.end());
            break;
        case Kind::Close:
            put('Z');
        }
        return false;
    });
    return *this;
}
