// So that tests link while these are still being built.
#include "Boxes/Tokens/AutoStyle.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CodeStructure.h"
#include "Boxes/Tokens/CodeStructureContext.h"
#include "Boxes/Tokens/NumberBox.h"
#include "Boxes/Tokens/TextBox.h"
#include "Editing/Syntax/StringTokens.h"

BoxSlot TextBox::create(std::span<BoxSlot> children, BoxMetaclassRef metaclass)
{
    return RowBox::create(children, std::move(metaclass));
}
BoxSlot TextBox::createFromSource(std::u16string source)
{
    return BasicBox::create(source, TextBoxLexInfo);
}
BoxSlot TokenizeString(std::u16string_view, StringReading const&)
{
    return nullptr;
}
void NumberBox::replaceToken(BoxSlot& slot, sCellStyle*, int, FormatInfo&)
{
    static_cast<BasicBox&>(*slot).setLexInfo(NumberLexInfo);
}
sCellStyle* StyleWrittenAround(Box const&)
{
    return nullptr;
}
sCellStyle* TextBoxStyle(sCellStyle* style, bool)
{
    return style;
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
