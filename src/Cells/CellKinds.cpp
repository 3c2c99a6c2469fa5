#include "Cells/CellKinds.h"

#include "Cells/Cell.h"
#include "Cells/ExpressionContent.h"
#include "Cells/OutputFormContent.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Styled/TextContent.h"
#include "Cells/StyleDataContent.h"
#include "Cells/Typeset/TypesetContent.h"

#include <algorithm>
#include <iterator>

namespace {

template <class Content>
constexpr CellKind kindOf(CellType type)
{
    return {type, Content::read, Content::makeEmpty};
}

constexpr CellKind Kinds[] = {
    kindOf<OutputFormContent>(CellType::OutputForm),
    kindOf<TypesetContent>(CellType::Typeset),
    kindOf<TextContent>(CellType::Text),
    kindOf<StyleDataContent>(CellType::StyleData),
};
// Whatever of it can be drawn.
constexpr CellKind PictureKind = kindOf<PictureContent>(CellType::Bitmap);
constexpr CellKind Kept = {CellType::Bitmap, ExpressionContent::read, ExpressionContent::makeEmpty};

struct TypeName
{
    std::string_view name;
    CellType type;
};

// The first row of a type gives the name that is written.
constexpr TypeName DataHeads[] = {
    {"BoxData", CellType::Typeset},     {"TextData", CellType::Text},
    {"StyleData", CellType::StyleData}, {"OutputFormData", CellType::OutputForm},
    {"GraphicsData", CellType::Bitmap}, {"OLEData", CellType::OLE},
    {"JavaApplet", CellType::Applet},   {"RawData", CellType::Text},
};
constexpr TypeName GraphicsFormats[] = {
    {"Bitmap", CellType::Bitmap},
    {"CompressedBitmap", CellType::Bitmap},
    {"PostScript", CellType::PostScript},
    {"PICT", CellType::PICT},
    {"PDF", CellType::PDF},
    {"Metafile", CellType::Metafile},
    {"QuickTime", CellType::Movie},
};

template <std::size_t Count>
CellType typeOf(TypeName const (&rows)[Count], std::string_view name, CellType otherwise)
{
    auto const row = std::ranges::find(rows, name, &TypeName::name);
    return row == std::end(rows) ? otherwise : row->type;
}

template <std::size_t Count>
std::string_view nameOf(TypeName const (&rows)[Count], CellType type)
{
    auto const row = std::ranges::find(rows, type, &TypeName::type);
    return row == std::end(rows) ? std::string_view() : row->name;
}

}

CellKind const& KindOfCellType(CellType type)
{
    auto const kind = std::ranges::find(Kinds, type, &CellKind::type);
    if (kind != std::end(Kinds))
        return *kind;
    return IsGraphicsType(type) || type == CellType::OLE ? PictureKind : Kept;
}

std::string_view DataHeadOfCellType(CellType type)
{
    return IsGraphicsType(type) && type != CellType::Applet ? "GraphicsData" : nameOf(DataHeads, type);
}

CellType CellTypeFromDataHeadOrDefault(std::string_view head)
{
    return typeOf(DataHeads, head, CellType::Typeset);
}

CellType CellTypeFromGraphicsFormat(std::string_view name)
{
    return typeOf(GraphicsFormats, name, CellType::Bitmap);
}
