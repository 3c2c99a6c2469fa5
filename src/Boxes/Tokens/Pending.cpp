// So that tests link while these are still being built.
#include "Boxes/Tokens/AutoStyle.h"
#include "Boxes/Tokens/CodeStructure.h"
#include "Boxes/Tokens/CodeStructureContext.h"

sCellStyle* StyleWrittenAround(Box const&)
{
    return nullptr;
}
RowCodeStructure::RowCodeStructure(RowBox const& row, sCellStyle*, FormatInfo& info) : row(row), info(info)
{
    (void)this->row;
    (void)this->info;
}
RowCodeStructure::~RowCodeStructure() = default;
sCellStyle* RowCodeStructure::beforeChild(int, sCellStyle* style)
{
    return style;
}
void RowCodeStructure::afterChild(int)
{}
