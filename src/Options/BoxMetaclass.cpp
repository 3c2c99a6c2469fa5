#include "Options/BoxMetaclass.h"

#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Assertions.h"
#include "Foundation/Hash.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/OptionValueTable.h"

namespace {

constexpr int MostOptions = 64;

std::uint64_t bitsOfRange(BoxMetaclassShared const* type)
{
    const int count = type->optionCount();
    return count >= MostOptions ? ~std::uint64_t(0) : (std::uint64_t(1) << count) - 1;
}

}

BoxMetaclass::BoxMetaclass(BoxMetaclass const& other, std::span<OptionValueRef> slots)
    : FEObject(), MapLink(), type(other.type), slots(slots), present(other.present), isFixed(other.isFixed),
      isDynamic(other.isDynamic), extra(other.extra)
{}

BoxMetaclass::~BoxMetaclass() = default;

OptionValueRef& BoxMetaclass::slot(NMenuCommand option)
{
    const int index = option - type->firstCommand;
    return slots[FEAssert(index >= 0 && index < int(slots.size())) ? std::size_t(index) : 0];
}

FullFormPlusCache const* BoxMetaclass::option(NMenuCommand option) const
{
    const int index = option - type->firstCommand;
    return index >= 0 && index < int(slots.size()) ? slots[std::size_t(index)].get() : nullptr;
}

bool BoxMetaclass::hasOption(NMenuCommand option) const
{
    const int index = BoxOptionIndex(option);
    return index >= 0 && index < MostOptions && present >> index & 1;
}

void BoxMetaclass::setPresent(NMenuCommand option, bool isPresent)
{
    const int index = BoxOptionIndex(option);
    if (!FEAssert(index >= 0 && index < MostOptions))
        return;
    const std::uint64_t bit = std::uint64_t(1) << index;
    present = isPresent ? present | bit : present & ~bit;
}

void BoxMetaclass::dispose() const
{
    auto* const own = const_cast<BoxMetaclass*>(this);
    if (isInterned)
        type->interned.remove(*own);
    delete own;
}

void BoxMetaclass::noteWhatIsFixed()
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

void BoxMetaclass::noteStyles()
{
    unsigned speaking = 0, set = 0;
    for (int which = 0; which <= int(BoxStyleOption::LabelStyle); ++which) {
        const NMenuCommand command = type->styleCommand(BoxStyleOption(which));
        if (command == NMenuCommand::None)
            continue;
        FullFormPlusCache const* const value = option(command);
        const bool isEmpty = !value || (value->isConstant() && value->value()->isListOf(0));
        speaking |= unsigned(!isEmpty) << which;
        set |= unsigned(hasOption(command)) << which;
    }
    styles = speaking & 15;
    ownStyles = set & 15;
}

BoxMetaclassRef BoxMetaclass::intern(std::unique_ptr<BoxMetaclass> holder)
{
    holder->noteWhatIsFixed();
    holder->noteStyles();
    std::uint64_t mixed = MixHash(holder->present, reinterpret_cast<std::uintptr_t>(holder->extra.get()));
    for (OptionValueRef const& value : holder->slots)
        mixed = MixHash(mixed, reinterpret_cast<std::uintptr_t>(value.get()));
    const std::uint32_t hash = HashWord(mixed);
    InternTable<BoxMetaclass>& table = holder->type->interned;
    if (BoxMetaclass* const same = table.find(hash, [&](BoxMetaclass const& other) {
            return other.present == holder->present && other.extra == holder->extra &&
                   std::ranges::equal(other.slots, holder->slots);
        }))
        return BoxMetaclassRef(same);
    BoxMetaclass* const own = holder.release();
    own->computeLocalValues();
    own->isInterned = true;
    table.add(*own, hash);
    return BoxMetaclassRef(own);
}

BoxMetaclassRef BoxMetaclass::withExtraOptions(ExprObject const* rules) const
{
    if (extra == rules)
        return BoxMetaclassRef(this);
    std::unique_ptr<BoxMetaclass> changed = clone();
    changed->extra = rules;
    return intern(std::move(changed));
}

BoxMetaclassRef BoxMetaclass::withArgument(ExprObject const* value) const
{
    std::unique_ptr<BoxMetaclass> changed = clone();
    changed->setOptionFromExpr(type->argumentOption, value);
    return intern(std::move(changed));
}

BoxMetaclassRef BoxMetaclass::markOptions(std::span<NMenuCommand const> options, bool isPresent) const
{
    if (options.empty() || !type->hasOptions())
        return BoxMetaclassRef(this);
    std::unique_ptr<BoxMetaclass> marked = clone();
    for (const NMenuCommand option : options)
        marked->setPresent(option, isPresent);
    return intern(std::move(marked));
}

BoxMetaclassRef BoxMetaclass::markAllOptions(bool isPresent) const
{
    return withPresent(isPresent ? bitsOfRange(type) : 0);
}

BoxMetaclassRef BoxMetaclass::withPresent(std::uint64_t options) const
{
    if (present == options)
        return BoxMetaclassRef(this);
    std::unique_ptr<BoxMetaclass> marked = clone();
    marked->present = options;
    return intern(std::move(marked));
}

void BoxMetaclass::setOptionFromExpr(NMenuCommand option, ExprObject const* value)
{
    EvaluationContext context;
    SetCacheFromFullForm(context, slot(option), option, value);
    setPresent(option);
}

void BoxMetaclass::initDefaults()
{
    for (int index = 0; index < int(slots.size()); ++index)
        slots[std::size_t(index)] = OptionValueRef(DefaultOptionValue(type->firstCommand + index));
}

ExprRef BoxMetaclass::exportOptionValue(NMenuCommand, ExprObject const* value) const
{
    return value;
}

BoxMetaclassShared::BoxMetaclassShared(char const* name, int typeNumber, NMenuCommand firstOption,
                                       NMenuCommand lastOption, NMenuCommand argumentOption)
    : name(name), typeNumber(typeNumber), firstCommand(firstOption), lastCommand(lastOption),
      argumentOption(argumentOption)
{
    constexpr std::string_view names[] = {"DefaultBaseStyle", "BaseStyle", "DefaultLabelStyle", "LabelStyle"};
    for (int index = 0; index < optionCount(); ++index)
        for (std::size_t which = 0; which < std::size(names); ++which)
            if (CommandOwnName(firstOption + index) == names[which])
                styleCommands[which] = firstOption + index;
}

BoxMetaclassShared::~BoxMetaclassShared() = default;

int BoxMetaclassShared::useCount() const
{
    int uses = 0;
    interned.forEach([&](BoxMetaclass const& holder) { uses += holder.refCount; });
    return uses;
}

BoxMetaclassRef BoxMetaclassShared::metaclassFromOptions(EvaluationContext& context, BoxMetaclass const* base,
                                                         std::span<NoteCommandData const> rules,
                                                         NoteCommandDataArray* refused) const
{
    if (!hasOptions())
        return BoxMetaclassRef(base);
    std::unique_ptr<BoxMetaclass> changed = base->clone();
    std::uint64_t handled = 0;
    for (NoteCommandData const& rule : rules) {
        const int index = rule.command - firstCommand;
        if (index < 0 || index >= optionCount() || handled >> index & 1 || rule.value == Symbol::Inherited)
            continue;
        handled |= std::uint64_t(1) << index;
        OptionValueRequest request;
        request.option = rule.command;
        request.isDelayed = rule.isDelayed;
        if (OptionValueRef value = CreateOptionCache(context, rule.value.get(), request)) {
            changed->slots[std::size_t(index)] = std::move(value);
            changed->present |= std::uint64_t(1) << index;
        } else if (refused) {
            refused->add(rule);
        }
    }
    changed->optionsChanged();
    return BoxMetaclass::intern(std::move(changed));
}

BoxMetaclassRef BoxMetaclassShared::resolveInContext(BoxMetaclass const* holder,
                                                     EvaluationContext& context) const
{
    if (!hasOptions() || holder->allOptionsFixed())
        return BoxMetaclassRef(holder);
    std::unique_ptr<BoxMetaclass> resolved = holder->clone();
    for (OptionValueRef& value : resolved->slots)
        value = CombineOptionCaches(&context, nullptr, value.get());
    return BoxMetaclass::intern(std::move(resolved));
}

void BoxMetaclassShared::metaGet(BoxMetaclass const* holder, NMenuCommand option, NoteCommandDataArray& rules,
                                 NArray<bool>* presentFlags, ValueForm form) const
{
    if (!hasOptions())
        return;
    const bool isWhole = option == NMenuCommand::None || option == groupCommand();
    NMenuCommand first = firstCommand, last = lastCommand;
    if (!isWhole) {
        const bool isOwn = FEAssert(firstCommand <= option && option <= lastCommand);
        first = last = isOwn ? option : firstCommand;
    }
    for (NMenuCommand each = first; each <= last; each = each + 1) {
        // An interpretation box keeps this one to itself.
        if (each == NMenuCommand::InterpretationBoxOptionsNOTStripWrapperBoxes)
            continue;
        if (option == NMenuCommand::None && !presentFlags && !holder->hasOption(each))
            continue;
        FullFormPlusCache const* const value = holder->option(each);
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

BoxMetaclassRef MergeBoxMetaclasses(EvaluationContext* context, BoxMetaclass const* below,
                                    BoxMetaclass const* own, BoxMetaclass const* reference, int mode,
                                    bool resolve)
{
    BoxMetaclassShared const* const type = below->shared();
    const auto combination = StyleCombination(mode);
    if (!type->hasOptions())
        return BoxMetaclassRef(below);
    const bool isNeeded =
        (below != own && own->optionsPresent() != 0) ||
        ((combination == StyleCombination::OverlayValues || combination == StyleCombination::NoValues) &&
         below->optionsPresent() != 0) ||
        reference || own->extraOptions() || below->extraOptions() || !below->allOptionsFixed();
    if (!isNeeded)
        return BoxMetaclassRef(below);

    std::unique_ptr<BoxMetaclass> merged = below->clone();
    EvaluationContext* const place = resolve ? context : nullptr;
    std::uint64_t both = below->optionsPresent();
    for (int index = 0; index < type->optionCount(); ++index) {
        FullFormPlusCache const* const belowValue = below->indexedOption(index);
        const std::uint64_t bit = std::uint64_t(1) << index;
        if (own->optionsPresent() & bit) {
            FullFormPlusCache const* const ownValue = own->indexedOption(index);
            const bool isSameLevel =
                combination == StyleCombination::BothValues && below->optionsPresent() & bit;
            merged->setIndexedOption(index, place
                                                ? CombineOptionCaches(place, belowValue, ownValue)
                                                : LayOptionValue(nullptr, belowValue, ownValue, isSameLevel));
            const bool isAsInReference =
                reference && reference->indexedOption(index)->written() == ownValue->written();
            both = isAsInReference ? both & ~bit : both | bit;
        } else if (place && !belowValue->isConstant()) {
            merged->setIndexedOption(index, CombineOptionCaches(place, nullptr, belowValue));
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
    BoxMetaclassRef result = BoxMetaclass::intern(std::move(merged));
    if (place && !result->allOptionsFixed())
        NoteChangingResult();
    return result;
}
