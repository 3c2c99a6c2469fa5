#include "Drawing/BackEnds/DocumentText.h"

#include "Drawing/NGPath.h"

DocumentText& DocumentText::putPath(NGConcretePath const& path)
{
    using Kind = NGConcretePath::OperationKind;
    path.walkOperations([&](NGConcretePath::Operation const& operation, int index) {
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
