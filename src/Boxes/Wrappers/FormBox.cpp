#include "Boxes/Wrappers/FormBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Writing/BoxText.h"
#include "Editing/Syntax/LexToken.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Synaptor.h"

#include <string>
#include <string_view>

namespace {

using namespace std::string_view_literals;

// Null for None.
char const* formIn(BoxOptions const& optionValues)
{
    return optionValues.option(BoxTypeOf(BoxTypeNumber::FormBox).argumentOption)->textValue();
}

// Files hold the names of forms without quotes.
bool isSymbolName(std::string_view name)
{
    return !name.empty() && TrailingSymbolStart(std::u16string(name.begin(), name.end())) == 0;
}

}

BoxSlot FormBox::create(std::span<BoxSlot> children, BoxOptionsRef optionValues)
{
    if (char const* const form = formIn(*optionValues); form && form == "InputForm"sv)
        return std::move(children[0]);
    BoxSlot box = std::make_unique<FormBox>(BoxTypeNumber::FormBox, std::move(optionValues));
    box->takeChildren(children);
    box->recomputeMarks();
    return box;
}

BoxSlot MakeFormBox(BoxSlot content, char const* form, CellStyle* style)
{
    Box* const parent = content->parent;
    BoxOptions const* const standard = DefaultOptionsOf(BoxTypeNumber::FormBox);
    BoxSlot box =
        CreateBox(BoxTypeNumber::FormBox, {&content, 1},
                  form ? standard->withArgument(MakeSymbolExpr(form).get()) : BoxOptionsRef(standard), style);
    box->parent = parent;
    return box;
}

BoxSlot FormBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    BoxSlot content = arguments.readBox(arguments.reading().ofContent());
    const ExprRef form = arguments.readExpr();
    if (!form->isSymbolOrString())
        BoxArguments::fail(TextResource::MEFormBoxBadForm);
    return CreateBox(BoxTypeNumber::FormBox, {&content, 1},
                     arguments.readOptions()->withArgument(form.get()));
}

char const* FormBox::form() const
{
    return formIn(*optionValues());
}

char const* FormBoxForm(Box const& box)
{
    if (!box.is(BoxTypeNumber::FormBox) || !box.child(0))
        return nullptr;
    char const* const form = static_cast<FormBox const&>(box).form();
    return form && form != "Automatic"sv ? form : nullptr;
}

bool IsPlainFormBox(Box const& box)
{
    return box.is(BoxTypeNumber::FormBox) && box.child(0) && CountOptionsToWrite(box) == 0;
}

CellStyle* FormBox::ownStyle(CellStyle* style, FormatPass* info)
{
    char const* const name = FormBoxForm(*this);
    if (!name)
        return style;
    EvaluationContext context(info->place.at(*this));
    return SetCellStyleString(CombineNamedStyle(context, style, name), StyleOption::FormatType, name);
}

ExprRef FormNameExpression(char const* name)
{
    return isSymbolName(name) ? MakeSymbolExpr(name) : MakeStringExpr(name);
}

std::vector<ExprRef> FormBox::writtenArguments() const
{
    return {FormNameExpression(form() ? form() : "None")};
}

void FormBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    SYPutFunction(link, type().name, 2 + CountOptionsToWrite(*this));
    child()->writeToLink(link, info);
    SYPutString(link, form() ? form() : "None");
    PutBoxOptions(*this, link);
}

// In text the form itself is what one sees; where others follow it is TraditionalForm\` … as one types it.
bool FormBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    char const* const name = form();
    const bool isTyped = info.mode == BoxTextMode::SpacedText || info.mode == BoxTextMode::InputText;
    if (info.isReadable() && (!isTyped || !name || name == "StandardForm"sv))
        return child()->writeToTextStream(stream, info);
    const bool isLinear = info.isLinearSyntax() || (isTyped && info.isReadable());
    if (!isLinear || !name || !isSymbolName(name) || CountOptionsToWrite(*this) > 0)
        return TransparentBox::writeToTextStream(stream, info);

    BoxTextWriting inside = info;
    if (isTyped) {
        inside.mode = BoxTextMode::LinearSyntax;
        inside.precedence = NeedsGroup;
        WriteEscapedCharacter(stream, RawInterpret);
    }
    const bool isGroup = NeedsPrecedenceParentheses(*this, inside);
    const LinearGroup group(stream, inside, isGroup);
    WriteStringToTextStream(stream, name);
    WriteEscapedCharacter(stream, RawForm);
    inside.precedence = std::int16_t(BoxTypePrecedence(typeNumber()));
    inside.isArgument = false;
    inside.followsOperand = false;
    const bool endsInOperand = child()->writeToTextStream(stream, inside);
    return endsInOperand && !isGroup;
}
