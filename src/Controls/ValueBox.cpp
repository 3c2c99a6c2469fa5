#include "Controls/ValueBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/HarmlessContent.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/SelectionInLayout.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluation/EvaluatorFunctions.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <set>
#include <string>

namespace {

// Whole numbers are shown without a point, those that come as text too.
ExprRef withoutPoint(ExprRef value)
{
    constexpr double tolerance = 1e-6;
    if (!value)
        return value;
    if (value->isMachineReal()) {
        const double number = value->realValue(), whole = std::floor(number + 0.1);
        const bool isWhole =
            std::abs(whole - number) <= tolerance && std::abs(number) < std::numeric_limits<int>::max();
        return isWhole ? MakeIntegerExpr(int(whole)) : value;
    }
    if (!value->isString())
        return value;
    int whole = 0;
    char const* const text = value->text();
    char const* const end = text + std::strlen(text);
    const auto [rest, error] = std::from_chars(text, end, whole);
    const bool isWhole = error == std::errc() && rest + 1 == end && *rest == '.';
    return isWhole ? MakeIntegerExpr(whole) : value;
}

// A tag, or a file, a tag and a number.
bool isReference(ExprObject const& argument)
{
    return argument.isSymbolOrString() || (argument.isList() && argument.length() <= 3);
}

// Once, however many numbers ask for it.
void reportUnknownFunction(ExprObject const& function)
{
    if (FindEvaluatorFunction(&function)) // which has no answer for that number
        return;
    static std::set<std::string> reported;
    const std::string name(ExprToInputText(&function)->text());
    if (reported.insert(name).second)
        RecordErrorQuietly(TextResource::unknownNumberFunction, name);
}

// Written again before the rules.
BoxOptionsRef withRefused(BoxOptions const& options, ExprRef const& argument)
{
    std::vector<ExprRef> refused = {argument};
    ExprObject const* const extra = options.extraOptions();
    for (int i = 1; extra && i <= extra->part(1)->length(); ++i)
        refused.push_back(extra->part(1)->part(i));
    const ExprRef rules = MakeListExpr(std::span(refused));
    const bool hasErrors = extra && extra->length() == 2;
    return options.withExtraOptions(
        (hasErrors ? MakeListExpr(rules, ExprRef(extra->part(2))) : MakeListExpr(rules)).get());
}

}

static_assert(int(CounterBoxOption::Evaluator) == ValueBoxOption::Evaluator &&
              int(OptionValueBoxOption::Evaluator) == ValueBoxOption::Evaluator);

BoxSlot ValueBox::create(std::span<BoxSlot>, BoxOptionsRef optionValues)
{
    const auto type = BoxTypeNumber(optionValues->shared()->typeNumber);
    BoxSlot box = std::make_unique<ValueBox>(type, std::move(optionValues));
    box->setChild(0, MakePlaceholder());
    box->recomputeMarks();
    return box;
}

BoxSlot ValueBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    const ExprRef name = arguments.readExpr();
    const ExprRef reference = arguments.count() > 0 && !arguments.isAtRule() ? arguments.readExpr() : nullptr;
    BoxOptionsRef given = arguments.readOptions();
    if (reference && !isReference(*reference)) {
        given = withRefused(*given, reference);
        return CreateBox(arguments.type().number, {}, given->withArgument(name.get()));
    }
    std::unique_ptr<BoxOptions> options = given->clone();
    const auto set = [&](Option::Place which, ExprObject const* value) {
        options->setOptionFromExpr(options->shared()->firstCommand + which, value);
    };
    set(Option::OptionName, name.get());
    if (reference && reference->isList())
        for (int i = 1; i <= reference->length(); ++i)
            set(Option::Place(Option::OptionName + i), reference->part(i));
    else if (reference)
        set(Option::ReferenceTag, reference.get());
    return CreateBox(arguments.type().number, {}, BoxOptions::intern(std::move(options)));
}

bool ValueBox::isGiven(Option::Place which) const
{
    const auto type = typeNumber();
    return option(which).written() != DefaultOptionsOf(type)->indexedOption(which)->written();
}

ExprRef ValueBox::value(FormatPass const& info)
{
    const bool isReferring = isGiven(Option::ReferenceFile) || isGiven(Option::ReferenceTag);
    const Place place = isReferring ? GetCellServices().referencedCell(
                                          info.place, {option(Option::ReferenceFile).textValue(),
                                                       option(Option::ReferenceTag).textValue(),
                                                       option(Option::Index).intValue() / FixCoordsPerPoint})
                                    : info.place;
    // What this document says runs as its own, whoever trusts the one that it asks.
    EvaluationContext context(place.at(*this)), own(info.place.at(*this));
    OptionEvaluation settings;
    settings.kernelAllowed = isGiven(Option::Evaluator);
    EvaluationData asking(&own);
    ExprObject const* const name = option(Option::OptionName).written();
    if (place.notebook != info.place.notebook && !name->isAtom() &&
        !GetFrontEndServices().mayRun(asking, name))
        return nullptr;
    // Where no cell is found, neither is any other value.
    const bool isCounted = is(BoxTypeNumber::CounterBox) || (isReferring && !place.cell);
    ExprRef value = isCounted ? GetCellServices().counterValue(context, name) : namedValue(context, settings);
    if (isCounted && !value && !BoxIsEmptyPlaceholderToken(child()))
        return shownValue;
    if (isCounted && (!value || value == Symbol::Failed))
        value = MakeStringExpr("XXX");
    // Words of another notebook would act here.
    if (value && isGiven(Option::ReferenceFile) && !IsHarmless(*value))
        return nullptr;
    if (value && isGiven(Option::DisplayFunction)) {
        const ExprRef call = MakeFunctionExpr(ExprRef(option(Option::DisplayFunction).written()), value);
        const ExprRef shown = EvaluateForOption(own, call.get(), settings);
        const BoxSlot content = BoxFromExpression(shown.get(), info.targetContext);
        if (content && !content->is(BoxTypeNumber::ErrorBox))
            value = shown;
        else if (isCounted && value->isMachineInteger() && !settings.kernelAllowed)
            reportUnknownFunction(*option(Option::DisplayFunction).written());
    }
    return is(BoxTypeNumber::OptionValueBox) ? value : withoutPoint(std::move(value));
}

// Null while nobody answers.
ExprRef ValueBox::namedValue(EvaluationContext& context, OptionEvaluation const& settings) const
{
    char const* const question = is(BoxTypeNumber::ValueBox) ? "FrontEndValue" : "CurrentValue";
    const ExprRef name = option(Option::OptionName).written();
    const ExprRef asked = name->isAtom() ? MakeFunctionExpr(question, name) : name;
    const ExprRef answer = EvaluateForOption(context, asked.get(), settings);
    return answer == asked ? nullptr : answer;
}

void ValueBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    const ExprRef newValue = value(*info);
    if (newValue != shownValue) {
        // A value that is no box leaves the content as it was.
        if (BoxSlot content = BoxFromExpression(newValue.get(), info->targetContext)) {
            KeepSelection(*info, offset + characterOffsetToChild(0), child()->characterCount,
                          content->characterCount);
            info->replacedBoxes.push_back(std::move(slots[0]));
            setChild(0, std::move(content));
        }
        shownValue = newValue;
    }
    FormatPart(frame, *this, 0, childStyle(frame.style(), 0, info));
    recomputeMarks();
    takeMetrics(*child());
}

CellStyle* ValueBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    return SetCellStyleBool(style, StyleOption::Editable, false);
}

void ValueBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    if (!info.isInput) {
        TypesetBox::writeUnnumberedToLink(link, info);
        return;
    }
    SYPutFunction(link, type().name, 1);
    option(Option::OptionName).written()->putToLink(link);
}

bool ValueBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    const bool isShown = info.mode == BoxTextMode::PlainText || info.mode == BoxTextMode::RichText;
    return isShown ? child()->writeToTextStream(stream, info) : IsolationBox::writeToTextStream(stream, info);
}

std::vector<ExprRef> ValueBox::writtenArguments() const
{
    const ExprRef name = option(Option::OptionName).written(), tag = option(Option::ReferenceTag).written();
    if (isGiven(Option::Index))
        return {name, MakeListExpr(ExprRef(option(Option::ReferenceFile).written()), tag,
                                   ExprRef(option(Option::Index).written()))};
    if (isGiven(Option::ReferenceFile))
        return {name, MakeListExpr(ExprRef(option(Option::ReferenceFile).written()), tag)};
    return isGiven(Option::ReferenceTag) ? std::vector{name, tag} : std::vector{name};
}
