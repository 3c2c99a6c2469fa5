// So that tests link while these are still being built. Whoever lands one of them deletes it here.
#include "Boxes/BoxMakers.h"
#include "Boxes/ExpressionBox.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CodeStructure.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Tokens/TextBox.h"
#include "Editing/BoxSplit.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/MakeExpr.h"
#include "Layout/Lines/LineWrapBox.h"

BoxSlot BasicBox::create(std::u16string_view characters, LexicalInfo const*, sCellStyle* style)
{
    BoxSlot box = MakeExpressionBox(BoxTypeNumber::CharBox, MakeStringExprFromUnicode(characters));
    FormatBox(box, style);
    return box;
}
void BasicBox::setCharacters(std::u16string_view)
{}
BoxSlot MakeEmptyOperand()
{
    return MakePlaceholder();
}
BoxSlot MakeScriptBase()
{
    return MakePlaceholder();
}
BoxSlot MakePlaceholderToken(bool)
{
    return MakePlaceholder();
}
BoxSlot TokenizeAndCreate(std::u16string_view text, sCellStyle* style, TextReading const&,
                          LexicalInfo const* previous, bool*)
{
    return BasicBox::create(text, previous, style);
}
BoxSlot TextBox::createFromSource(std::u16string source)
{
    return BasicBox::create(source, nullptr);
}
BoxSlot JuxtapositionOperator(Box const*, LexicalInfo const*, BoxSlot&, Box const&, LexicalInfo const*, bool)
{
    return nullptr;
}
void SetLexicalClassToPartner(BoxSlot&, LexicalType)
{}

sCellStyle* TextBoxStyle(sCellStyle* style, bool)
{
    return style;
}

class CodeStructureContext
{};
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

ParseSettings::ParseSettings(sCellStyle* style) : style(style)
{}
BoxSlot Parse(LineDEQueue& line, ParseSettings const&, int*)
{
    return line.popRight();
}

void LineWrapIfNeeded(BoxSlot&, FormatInfo*)
{}
void BoxSplit(BoxSlot& slot, int, int, BoxSlot replacement, CharacterRange& selected, UpdateInfo*,
              sCellStyle* style)
{
    slot = replacement ? std::move(replacement) : MakeEmptyOperand();
    selected = {slot->nChars, 0};
    FormatBox(slot, style);
}
BoxSlot BoxSplitLeft(BoxSlot, int, LineDEQueue&, BoxSlot replacement, SplitInfo const&)
{
    return replacement;
}
BoxSlot BoxSplitRight(BoxSlot, int, LineDEQueue&, BoxSlot replacement, bool, bool, SplitInfo const&)
{
    return replacement;
}
void SetLexicalClass(BoxSlot&, LexicalInfo const*)
{}
BoxSlot CreateBoxFromCString(std::u16string_view text, sCellStyle* style, bool, bool)
{
    return BasicBox::create(text, nullptr, style);
}
