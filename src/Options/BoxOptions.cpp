#include "Options/BoxOptions.h"

#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Assertions.h"
#include "Foundation/Hash.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/OptionValueTable.h"

namespace {

constexpr int MostOptions = 64;

std::uint64_t bitsOfRange(BoxTypeOptions const* type)
{
    const int count = type->optionCount();
    return count >= MostOptions ? ~std::uint64_t(0) : (std::uint64_t(1) << count) - 1;
}

}

BoxOptions::BoxOptions(BoxOptions const& other, std::span<OptionValueRef> slots)
    : PooledObject(), MapLink(), type(other.type), slots(slots), present(other.present),
      isFixed(other.isFixed), isDynamic(other.isDynamic), extra(other.extra)
{}

BoxOptions::~BoxOptions() = default;

OptionValueRef& BoxOptions::slot(CommandOrOption option)
{
    const int index = option - type->firstCommand;
    return slots[CheckThat(index >= 0 && index < int(slots.size())) ? std::size_t(index) : 0];
}

OptionValue const* BoxOptions::option(CommandOrOption option) const
{
    const int index = option - type->firstCommand;
    return index >= 0 && index < int(slots.size()) ? slots[std::size_t(index)].get() : nullptr;
}

bool BoxOptions::hasOption(CommandOrOption option) const
{
    const int index = BoxOptionIndex(option);
    return index >= 0 && index < MostOptions && present >> index & 1;
}

void BoxOptions::setPresent(CommandOrOption option, bool isPresent)
{
    const int index = BoxOptionIndex(option);
    if (!CheckThat(index >= 0 && index < MostOptions))
        return;
    const std::uint64_t bit = std::uint64_t(1) << index;
    present = isPresent ? present | bit : present & ~bit;
}

void BoxOptions::dispose() const
{
    auto* const own = const_cast<BoxOptions*>(this);
    if (isInterned)
        type->interned.remove(*own);
    delete own;
}

void BoxOptions::noteWhatIsFixed()
{
    isFixed = true;
    isDynamic = false;
    for (OptionValueRef const& value : slots) {
        if (!value || value->isConstant())
            continue;
        isFixed = false;
        isDynamic = isDynamic || value->written()->containsDynamic();
    }
}

void BoxOptions::noteStyles()
{
    unsigned speaking = 0, set = 0;
    for (int which = 0; which <= int(BoxStyleOption::LabelStyle); ++which) {
        const CommandOrOption command = type->styleCommand(BoxStyleOption(which));
        if (command == CommandOrOption::None)
            continue;
        OptionValue const* const value = option(command);
        const bool isEmpty = !value || (value->isConstant() && value->value()->isListOf(0));
        speaking |= unsigned(!isEmpty) << which;
        set |= unsigned(hasOption(command)) << which;
    }
    styles = speaking & 15;
    ownStyles = set & 15;
}

BoxOptionsRef BoxOptions::intern(std::unique_ptr<BoxOptions> holder)
{
    holder->noteWhatIsFixed();
    holder->noteStyles();
    std::uint64_t mixed = MixHash(holder->present, reinterpret_cast<std::uintptr_t>(holder->extra.get()));
    for (OptionValueRef const& value : holder->slots)
        mixed = MixHash(mixed, reinterpret_cast<std::uintptr_t>(value.get()));
    const std::uint32_t hash = HashWord(mixed);
    InternTable<BoxOptions>& table = holder->type->interned;
    if (BoxOptions* const same = table.find(hash, [&](BoxOptions const& other) {
            return other.present == holder->present && other.extra == holder->extra &&
                   std::ranges::equal(other.slots, holder->slots);
        }))
        return BoxOptionsRef(same);
    BoxOptions* const own = holder.release();
    own->computeLocalValues();
    own->isInterned = true;
    table.add(*own, hash);
    return BoxOptionsRef(own);
}

BoxOptionsRef BoxOptions::withExtraOptions(ExprObject const* rules) const
{
    if (extra == rules)
        return BoxOptionsRef(this);
    std::unique_ptr<BoxOptions> changed = clone();
    changed->extra = rules;
    return intern(std::move(changed));
}

BoxOptionsRef BoxOptions::withArgument(ExprObject const* value) const
{
    std::unique_ptr<BoxOptions> changed = clone();
    changed->setOptionFromExpr(type->argumentOption, value);
    return intern(std::move(changed));
}

BoxOptionsRef BoxOptions::markOptions(std::span<CommandOrOption const> options, bool isPresent) const
{
    if (options.empty() || !type->hasOptions())
        return BoxOptionsRef(this);
    std::unique_ptr<BoxOptions> marked = clone();
    for (const CommandOrOption option : options)
        marked->setPresent(option, isPresent);
    return intern(std::move(marked));
}

BoxOptionsRef BoxOptions::markAllOptions(bool isPresent) const
{
    return withPresent(isPresent ? bitsOfRange(type) : 0);
}

BoxOptionsRef BoxOptions::withPresent(std::uint64_t options) const
{
    if (present == options)
        return BoxOptionsRef(this);
    std::unique_ptr<BoxOptions> marked = clone();
    marked->present = options;
    return intern(std::move(marked));
}

void BoxOptions::setOptionFromExpr(CommandOrOption option, ExprObject const* value)
{
    EvaluationContext context;
    SetOptionValue(context, slot(option), option, value);
    setPresent(option);
}

void BoxOptions::initDefaults()
{
    for (int index = 0; index < int(slots.size()); ++index)
        slots[std::size_t(index)] = OptionValueRef(DefaultOptionValue(type->firstCommand + index));
}

ExprRef BoxOptions::exportOptionValue(CommandOrOption, ExprObject const* value) const
{
    return value;
}

BoxTypeOptions::BoxTypeOptions(char const* name, int typeNumber, CommandOrOption firstOption,
                               CommandOrOption lastOption, CommandOrOption argumentOption)
    : name(name), typeNumber(typeNumber), firstCommand(firstOption), lastCommand(lastOption),
      argumentOption(argumentOption)
{
    constexpr std::string_view names[] = {"DefaultBaseStyle", "BaseStyle", "DefaultLabelStyle", "LabelStyle"};
    for (int index = 0; index < optionCount(); ++index)
        for (std::size_t which = 0; which < std::size(names); ++which)
            if (CommandOwnName(firstOption + index) == names[which])
                styleCommands[which] = firstOption + index;
}

BoxTypeOptions::~BoxTypeOptions() = default;

int BoxTypeOptions::useCount() const
{
    int uses = 0;
    interned.forEach([&](BoxOptions const& holder) { uses += holder.refCount; });
    return uses;
}

BoxOptionsRef BoxTypeOptions::optionsFromRules(EvaluationContext& context, BoxOptions const* base,
                                               std::span<OptionRule const> rules,
                                               OptionRuleArray* refused) const
{
    if (!hasOptions())
        return BoxOptionsRef(base);
    std::unique_ptr<BoxOptions> changed = base->clone();
    std::uint64_t handled = 0;
    for (OptionRule const& rule : rules) {
        const int index = rule.command - firstCommand;
        if (index < 0 || index >= optionCount() || handled >> index & 1 || rule.value == Symbol::Inherited)
            continue;
        handled |= std::uint64_t(1) << index;
        OptionValueRequest request;
        request.option = rule.command;
        request.isDelayed = rule.isDelayed;
        if (OptionValueRef value = MakeOptionValue(context, rule.value.get(), request)) {
            changed->slots[std::size_t(index)] = std::move(value);
            changed->present |= std::uint64_t(1) << index;
        } else if (refused) {
            refused->add(rule);
        }
    }
    changed->optionsChanged();
    return BoxOptions::intern(std::move(changed));
}

BoxOptionsRef BoxTypeOptions::resolveInContext(BoxOptions const* holder, EvaluationContext& context) const
{
    if (!hasOptions() || holder->allOptionsFixed())
        return BoxOptionsRef(holder);
    std::unique_ptr<BoxOptions> resolved = holder->clone();
    for (OptionValueRef& value : resolved->slots)
        value = CombineOptionValues(&context, nullptr, value.get());
    return BoxOptions::intern(std::move(resolved));
}

void BoxTypeOptions::appendRules(BoxOptions const* holder, CommandOrOption option, OptionRuleArray& rules,
                                 Array<bool>* presentFlags, ValueForm form) const
{
    if (!hasOptions())
        return;
    const bool isWhole = option == CommandOrOption::None || option == groupCommand();
    CommandOrOption first = firstCommand, last = lastCommand;
    if (!isWhole) {
        const bool isOwn = CheckThat(firstCommand <= option && option <= lastCommand);
        first = last = isOwn ? option : firstCommand;
    }
    for (CommandOrOption each = first; each <= last; each = each + 1) {
        // An interpretation box keeps this one to itself.
        if (each == CommandOrOption::InterpretationBoxOptionsNOTStripWrapperBoxes)
            continue;
        if (option == CommandOrOption::None && !presentFlags && !holder->hasOption(each))
            continue;
        OptionValue const* const value = holder->option(each);
        if (!value)
            continue;
        ExprRef expression = form == ValueForm::Display    ? ExprRef(value->display())
                             : form == ValueForm::Resolved ? ReportedOptionValue(value)
                                                           : ExprRef(value->written());
        rules.add({each, value->isDelayed(), holder->exportOptionValue(each, expression.get())});
        if (presentFlags)
            presentFlags->add(holder->hasOption(each));
    }
}

BoxOptionsRef MergeBoxOptions(EvaluationContext* context, BoxOptions const* below, BoxOptions const* own,
                              BoxOptions const* reference, int mode, bool resolve)
{
    BoxTypeOptions const* const type = below->shared();
    const auto combination = StyleCombination(mode);
    if (!type->hasOptions())
        return BoxOptionsRef(below);
    const bool isNeeded =
        (below != own && own->optionsPresent() != 0) ||
        ((combination == StyleCombination::OverlayValues || combination == StyleCombination::NoValues) &&
         below->optionsPresent() != 0) ||
        reference || own->extraOptions() || below->extraOptions() || !below->allOptionsFixed();
    if (!isNeeded)
        return BoxOptionsRef(below);

    std::unique_ptr<BoxOptions> merged = below->clone();
    EvaluationContext* const place = resolve ? context : nullptr;
    std::uint64_t both = below->optionsPresent();
    for (int index = 0; index < type->optionCount(); ++index) {
        OptionValue const* const belowValue = below->indexedOption(index);
        const std::uint64_t bit = std::uint64_t(1) << index;
        if (own->optionsPresent() & bit) {
            OptionValue const* const ownValue = own->indexedOption(index);
            const bool isSameLevel =
                combination == StyleCombination::BothValues && below->optionsPresent() & bit;
            merged->setIndexedOption(index, place
                                                ? CombineOptionValues(place, belowValue, ownValue)
                                                : LayOptionValue(nullptr, belowValue, ownValue, isSameLevel));
            const bool isAsInReference =
                reference && reference->indexedOption(index)->written() == ownValue->written();
            both = isAsInReference ? both & ~bit : both | bit;
        } else if (place && !belowValue->isConstant()) {
            merged->setIndexedOption(index, CombineOptionValues(place, nullptr, belowValue));
        }
    }
    if (own->extraOptions())
        merged->setExtraOptions(own->extraOptions());
    switch (combination) {
    case StyleCombination::BaseValues:
        break;
    case StyleCombination::OverlayValues:
        merged->setAllPresent(own->optionsPresent());
        break;
    case StyleCombination::BothValues:
        merged->setAllPresent(both);
        break;
    case StyleCombination::NoValues:
        merged->setAllPresent(0);
        break;
    }
    BoxOptionsRef result = BoxOptions::intern(std::move(merged));
    if (place && !result->allOptionsFixed())
        NoteChangingResult();
    return result;
}
