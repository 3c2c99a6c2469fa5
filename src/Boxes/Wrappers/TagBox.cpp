#include "Boxes/Wrappers/TagBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatPass.h"
#include "Boxes/HitTest.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Wrappers/SyntaxForm.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Options/CellStyle.h"
#include "Options/EvaluationContext.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <string_view>

namespace {

using namespace std::string_view_literals;

// The interpretation box has the same ones.
using Option = TagBoxOption;
static_assert(int(InterpretationBoxOption::SyntaxForm) == Option::SyntaxForm &&
              OptionCountOf(BoxTypeNumber::TagBox) == OptionCountOf(BoxTypeNumber::InterpretationBox));

bool isNamed(ExprObject const* expression, std::string_view name)
{
    return expression->isSymbolOrString() && expression->text() == name;
}

// Older notations have tags of their own, which stood for styles.
BoxOptionsRef withCurrentTag(BoxOptionsRef options, ExprRef tag)
{
    constexpr std::string_view renamed[][2] = {{"NotationBoxTag", "NotationTemplateTag"},
                                               {"NotationPatternTag", "NotationPatternTag"},
                                               {"NotationMadeBoxesTag", "NotationMadeBoxesTag"}};
    for (auto const& [old, current] : renamed) {
        if (!tag->isSymbol() || tag->text() != old)
            continue;
        std::unique_ptr<BoxOptions> plain = options->clone();
        const CommandOrOption style = options->shared()->styleCommand(BoxStyleOption::DefaultBaseStyle);
        plain->slot(style) = OptionValueRef(DefaultOptionsOf(BoxTypeNumber::TagBox)->option(style));
        plain->setPresent(style, false);
        options = BoxOptions::intern(std::move(plain));
        tag = MakeStringExpr(current);
    }
    return options->withArgument(tag.get());
}

// The annotation that the tag makes of its content.
ExprObject const* annotationOf(ExprObject const* tag)
{
    ExprObject const* const body =
        tag->isCallOf(Symbol::Function) && tag->length() > 0 ? tag->part(1) : nullptr;
    return body && body->isCallOf("Annotation") && body->length() > 2 ? body : nullptr;
}

ExprRef placedAnnotation(ExprObject const* annotation, Rect const& rect)
{
    const auto points = [](FixCoord a, FixCoord b) {
        return MakeListExpr({FixCoordToPoints(a), FixCoordToPoints(b)});
    };
    return MakeListExpr(MakeListExpr(annotation->part(2), annotation->part(3)),
                        MakeListExpr(points(rect.left, rect.right), points(rect.bottom, rect.top)));
}

}

void TagBoxOptions::computeLocalValues()
{
    const auto isOn = [this](Option::Place option) {
        return indexedOption(option)->keywordValue<Toggle>() != Toggle::False;
    };
    tag = indexedOption(Option::Tag)->written();
    editable = indexedOption(Option::Editable)->keywordValue<Decision>();
    selectable = indexedOption(Option::Selectable)->keywordValue<Decision>();
    selectsWithContents = isOn(Option::SelectWithContents);
    isDeletedByEdits = isOn(Option::AutoDelete);
    stripsWrappers = isOn(Option::StripWrapperBoxes);
    warnsOfDeletion = isOn(Option::DeletionWarning);
    syntaxClass = tag->isString() && tag->text() == "CommentTag"sv
                      ? WhitespaceLexicalClass
                      : SyntaxFormClass(indexedOption(Option::SyntaxForm));
}

bool TagBoxOptions::isWrapperType() const
{
    return !syntaxClass || syntaxClass == WhitespaceLexicalClass || syntaxClass->type() == OperandToken;
}

AnnotationCollector& CurrentAnnotationCollector()
{
    static AnnotationCollector collector;
    return collector;
}

BoxSlot TagBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    BoxSlot content = arguments.readBox(arguments.reading().ofContent());
    ExprRef tag = arguments.readExpr();
    BoxOptionsRef options = arguments.readOptions();
    return CreateBox(arguments.type().number, {&content, 1},
                     withCurrentTag(std::move(options), std::move(tag)));
}

char const* TagBox::tagName() const
{
    return tag()->isString() ? tag()->text() : nullptr;
}

bool TagBox::isEventHandler() const
{
    return tag()->isCallOf("EventHandlerTag", 1);
}

CellStyle* TagBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    style = StyleWithPermission(style, StyleOption::Editable, options().editable);
    return StyleWithPermission(style, StyleOption::Selectable, options().selectable);
}

bool TagBox::draw(int x, int y, int position, DrawingWalk& data)
{
    const bool isStopped = TransparentBox::draw(x, y, position, data);
    if (AnnotationCollector const& collect = CurrentAnnotationCollector())
        if (ExprObject const* const annotation = annotationOf(tag()))
            collect(placedAnnotation(annotation, boundingRect(x, y)));
    return isStopped;
}

bool TagBox::isPlaceholder() const
{
    return isNamed(tag(), "GeneralizedPlaceholder");
}

LexicalClass const* TagBox::getLexicalClass() const
{
    return options().syntaxClass && !options().isDeletedByEdits ? options().syntaxClass
                                                                : TransparentBox::getLexicalClass();
}

Box const* TagBox::selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const
{
    if (!isPlaceholder())
        return TransparentBox::selectAtPoint(point, position, selection, info);
    selection.type = Rectangle;
    selection.segments.set(position, position + characterCount);
    selection.motionSide = point.x < width / 2 ? Selection::BeforeBox : Selection::BehindBox;
    selection.highlightSuppressed = !IsFreelySelectable(resolvedStyle);
    if (selection.highlightSuppressed)
        info.cursor = PointerCursor::BoxSelection;
    return this;
}

bool TagBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                     EditReport* update)
{
    const bool isInside = left > 0 && right < characterCount;
    const bool isInLockedText = resolvedStyle && !GetCellStyleBool(resolvedStyle, StyleOption::Editable);
    const bool isContent = left == 1 && right == characterCount - 1 && !replacement;
    // The tag of nothing goes.
    if (isContent && !isInLockedText && options().editable != Decision::False)
        return false;
    if (isInside && left < right && options().warnsOfDeletion && !GetCellServices().agreesToBreak(*this)) {
        selected = {right, 0};
        if (update)
            update->setRange(left, right);
        return true;
    }
    if (!TransparentBox::replace(slot, left, right, replacement, selected, update))
        return false;
    const bool isUnchanged = update && update->valid == ContentUnchanged;
    if (!options().isDeletedByEdits || isUnchanged)
        return true;
    --selected.start;
    const BoxSlot self = SwitchOutBox(slot, std::move(slots[0]));
    slot->invalidateFormat();
    if (update) {
        --update->replacedStart;
        update->valid = NothingReported;
    }
    return true;
}

BoxSlot TagBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                            int& shift, SplitOptions const& info)
{
    const bool isInside = left > 0 && left < characterCount && right > left;
    const bool isContent = left == 1 && right == characterCount - 1 && !replacement;
    if (!isInside || isContent || !options().isDeletedByEdits)
        return TransparentBox::splitAround(std::move(self), left, right, line, std::move(replacement), shift,
                                           info);
    BoxSlot content = TakeOnlyChild(std::move(self));
    Box& split = *content;
    const int end = content->characterCount;
    replacement = split.splitAround(std::move(content), std::min(left - 1, end), std::min(right - 1, end),
                                    line, std::move(replacement), shift, info);
    --shift;
    return replacement;
}

void TagBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    BoxLinkWriting inside = info;
    inside.isInput = info.isInput && options().stripsWrappers;
    TransparentBox::writeUnnumberedToLink(link, inside);
}

// The input that made an output of Manipulate, which shows controls: only a kernel can tell it. Null as long
// as it has not.
ExprRef TagBox::inputBehindControls() const
{
    if (!tag()->isCallOf("Manipulate`InterpretManipulate"))
        return nullptr;
    EvaluationContext context(*this);
    const ExprRef question =
        MakeFunctionExpr("ToExpression", ExpressionFromBox(*this), MakeSymbolExpr("StandardForm"));
    ExprRef answer =
        EvaluateForOption(context, question.get(), {.frontEndFirst = false, .withoutDependencies = true});
    return answer == question || answer->isSymbol() ? nullptr : answer;
}

bool TagBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (const ExprRef input = info.isPlainText() ? inputBehindControls() : nullptr) {
        WriteUnicodeToTextStream(stream, ExprToUnicode(input.get()).view());
        return false;
    }
    // Spaced and input text keep the tag.
    BoxTextWriting inside = info;
    inside.keepsStructure =
        info.keepsStructure || info.mode == BoxTextMode::SpacedText || info.mode == BoxTextMode::InputText;
    return TransparentBox::writeToTextStream(stream, inside);
}

bool InterpretationBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (info.mode != BoxTextMode::SpacedText && info.mode != BoxTextMode::InputText)
        return TagBox::writeToTextStream(stream, info);
    WriteMarkToTextStream(stream, "(");
    tag()->writeText(stream);
    WriteMarkToTextStream(stream, ")");
    return true;
}
