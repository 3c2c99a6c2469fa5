#include "Options/OptionValue.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Hash.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Options/Dynamic/DynamicTargets.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/KeptOptionStyles.h"
#include "Options/Values/OptionConversion.h"
#include "Options/Values/OptionReports.h"
#include "Options/Values/OptionValueTable.h"

namespace {

std::size_t sizeOfData(OptionValueType type)
{
    return std::size_t(SizeOfOptionClass(OptionClassOfType[int(type)]));
}

InternTable<OptionValue>& values()
{
    static Everlasting<InternTable<OptionValue>> only;
    return *only;
}

std::size_t bytesInUse = 0;

// To be kept by the value that stays in force.
ErrorMessage invalidValueMessage(CommandOrOption option)
{
    constexpr MessageNumber number = TextResource::invalidOptionValue;
    const MessageArgument arguments[] = {OptionNameForMessages(option)};
    return MakeErrorMessage(MakeStringExprFromUnicode(ConsoleMessageText(number, arguments)), number);
}

OptionValueType typeOf(CommandOrOption option, OptionValueType given)
{
    return given == OptionValueType::Nothing ? CommandValueType(option) : given;
}

}

OptionData CopyOptionData(OptionValue const* value)
{
    OptionData data;
    std::memcpy(data.data(), value->data(), sizeOfData(value->type()));
    return data;
}

std::uint32_t OptionValueTable::hashOf(Key const& key)
{
    std::uint64_t hash = std::uint64_t(key.option) << 8 | std::uint64_t(key.type);
    hash = MixHash(hash, reinterpret_cast<std::uintptr_t>(key.written.get()));
    return HashWord(MixHash(hash, reinterpret_cast<std::uintptr_t>(key.owner)));
}

OptionValueRef OptionValueTable::intern(Key&& key, OptionData const& data)
{
    const std::uint32_t hash = hashOf(key);
    if (OptionValue* const known =
            values().find(hash, [&](OptionValue const& value) { return value.key == key; })) {
        known->stale = false;
        return OptionValueRef(known);
    }
    const std::size_t dataSize = sizeOfData(key.type);
    void* const block = AllocateBlock(sizeof(OptionValue) + dataSize);
    auto* const value = ::new (block) OptionValue(std::move(key));
    std::memcpy(static_cast<void*>(value + 1), data.data(), dataSize);
    value->relative = !IsHeldOptionValue(value->type(), value->isDelayed()) &&
                      IsRelativeOptionValue(value->option(), value->type(), value->written());
    values().add(*value, hash);
    bytesInUse += sizeof *value + dataSize;
    return OptionValueRef(value);
}

OptionValueRef OptionValueTable::findConstant(Key const& key)
{
    return OptionValueRef(values().find(hashOf(key), [&](OptionValue const& value) {
        Key const& other = value.key;
        return other.isConstant && other.hasValue && other.written == key.written &&
               other.option == key.option && other.type == key.type && other.isDelayed == key.isDelayed &&
               other.owner == key.owner;
    }));
}

void OptionValueTable::setErrors(OptionValue const* value, std::vector<ErrorMessage> errors)
{
    const_cast<OptionValue*>(value)->errorList =
        errors.empty() ? nullptr : std::make_unique<std::vector<ErrorMessage>>(std::move(errors));
}

void OptionValueTable::remove(OptionValue const* value)
{
    auto* const own = const_cast<OptionValue*>(value);
    const std::size_t size = sizeof(OptionValue) + sizeOfData(value->type());
    bytesInUse -= size;
    values().remove(*own);
    std::destroy_at(own);
    ReleaseBlock(own, size);
}

std::size_t OptionValueTable::memory()
{
    return bytesInUse;
}

OptionValue::OptionValue(Key&& key) : key(std::move(key))
{}

OptionValue::~OptionValue() = default;

void OptionValue::release() const
{
    if (--refCount == 0)
        OptionValueTable::remove(this);
}

ExprObject const* OptionValue::display() const
{
    if (!isRelative() && (isConstant() || !written() || !written()->containsDynamic()))
        return written();
    return value() ? value() : written();
}

void RetainOptionValue(OptionValue const* value)
{
    if (value)
        value->retain();
}

void ReleaseOptionValue(OptionValue const* value)
{
    if (value)
        value->release();
}

OptionValueRef MakeOptionValue(EvaluationContext& context, ExprObject const* expression,
                               OptionValueRequest const& request)
{
    if (!expression)
        return {};
    OptionValueTable::Key key;
    key.option = request.option;
    key.type = typeOf(request.option, request.type);
    key.isDelayed = request.isDelayed;
    key.written = expression;
    key.owner = request.owner;
    if (OptionValueRef known = OptionValueTable::findConstant(key))
        return known;

    // A relative value is settled when it is laid over another one.
    const bool isHeld = IsHeldOptionValue(key.type, key.isDelayed);
    const bool isRelative = !isHeld && IsRelativeOptionValue(key.option, key.type, expression);
    WorkedOutOption result;
    if (isHeld) {
        result.value = expression;
        result.isConstant = true;
        result.outcome = ReadOptionData(key.option, key.type, result.value, result.data)
                             ? WorkedOutOption::Valid
                             : WorkedOutOption::Invalid;
    } else if (!isRelative) {
        result = WorkOutOptionValue(context, OptionUse::Read, key.option, key.type, expression,
                                    request.kernelAllowed);
    }
    switch (result.outcome) {
    case WorkedOutOption::Valid:
        key.take(std::move(result.value), result.isConstant);
        break;
    case WorkedOutOption::Pending:
        // Until it has a value of its own, the default shows.
        if (OptionValue const* const standard = DefaultOptionValue(key.option))
            if (standard->type() == key.type)
                result.data = CopyOptionData(standard);
        break;
    case WorkedOutOption::Invalid:
        if (request.reportErrors)
            ReportInvalidOptionValue(key.option, expression);
        return {};
    }
    return OptionValueTable::intern(std::move(key), result.data);
}

bool CanOptionBe(CommandOrOption option, ExprObject const* expression)
{
    const OptionOwner owner = CommandOwner(option);
    if (owner != OptionOwner::Style && owner != OptionOwner::Font && owner != OptionOwner::Box)
        return true;
    EvaluationContext context;
    OptionValueRequest request;
    request.option = option;
    request.kernelAllowed = false;
    request.reportErrors = false;
    return bool(MakeOptionValue(context, expression, request));
}

bool SetOptionValue(EvaluationContext& context, OptionValueRef& slot, CommandOrOption option,
                    ExprObject const* expression, OptionChange const& change)
{
    if (change.throughDynamic && slot && slot->written() && slot->written()->isCallOf(Symbol::Dynamic)) {
        const OptionValueRef before = slot;
        if (SetThroughDynamic(context, slot->written(), expression, change.isContinuous, change.phase)) {
            StoreEvaluatedValue(slot, expression, false);
        } else {
            OptionValueTable::wantEvaluation(slot.get());
            RefreshOptionValue(context, context.valueNumber, slot, option, change.type);
        }
        return !(before == slot);
    }
    OptionValueRequest request;
    request.option = option;
    request.type = change.type;
    request.isDelayed = change.isDelayed;
    request.owner = slot ? slot->owner() : nullptr;
    OptionValueRef value = MakeOptionValue(context, expression, request);
    if (value && !value->errors().empty())
        OptionValueTable::setErrors(value.get(), {});
    if (!value && slot && slot->owner())
        OptionValueTable::setErrors(slot.get(), {invalidValueMessage(option)});
    if (!value && !slot)
        value = OptionValueRef(DefaultOptionValue(option));
    if (!value || value == slot)
        return false;
    slot = std::move(value);
    return true;
}

void MakeOptionValuePlain(OptionValueRef& slot, EvaluationContext* context, CommandOrOption option,
                          OptionValueType type)
{
    if (!slot)
        return;
    if (context) {
        OptionValueTable::wantEvaluation(slot.get());
        RefreshOptionValue(*context, context->valueNumber, slot, option, type);
    }
    if (!slot->hasValue())
        return;
    slot = OptionValueTable::withKey(slot.get(), [](OptionValueTable::Key& key) {
        key.written = key.value;
        key.isConstant = true;
    });
}

void MarkOptionValueStale(OptionValueRef& slot, void const* owner)
{
    if (!slot)
        return;
    if (!slot->owner())
        SetOptionValueOwner(slot, owner);
    OptionValueTable::setStale(slot.get(), true);
}

void RefreshOptionValue(EvaluationContext& context, int valueNumber, OptionValueRef& slot,
                        CommandOrOption option, OptionValueType type, RefreshMode mode)
{
    if (!slot || slot->isRelative() || (slot->hasValue() && (!slot->isStale() || slot->isSettled())))
        return;
    const OptionValueType valueType = typeOf(option, type);
    context.valueNumber = valueNumber;
    WorkedOutOption result =
        WorkOutOptionValue(context, OptionUse::Show, option, valueType, slot->written(), true, int(mode));
    // While an answer is on its way, and after an invalid one, the old form stays.
    OptionValueTable::setStale(slot.get(), false);
    if (result.outcome == WorkedOutOption::Invalid)
        ReportInvalidOptionValue(option, result.value.get());
    if (result.outcome != WorkedOutOption::Valid)
        return;
    OptionValueTable::Key key = OptionValueTable::keyOf(slot.get());
    key.option = option;
    key.type = valueType;
    key.take(std::move(result.value), result.isConstant);
    slot = OptionValueTable::intern(std::move(key), result.data);
}

void StoreEvaluatedValue(OptionValueRef& slot, ExprObject const* value, bool isSettled)
{
    if (!slot || !value)
        return;
    ExprRef given = value;
    OptionData data;
    if (!ReadOptionData(slot->option(), slot->type(), given, data)) {
        ReportInvalidOptionValue(slot->option(), value);
        return;
    }
    OptionValueTable::Key key = OptionValueTable::keyOf(slot.get());
    key.take(std::move(given), key.isConstant);
    slot = OptionValueTable::intern(std::move(key), data);
    OptionValueTable::setSettled(slot.get(), isSettled);
}

OptionValueRef OptionValueWithOwner(OptionValue const* value, void const* owner)
{
    if (!value)
        return {};
    OptionValueRef copy =
        OptionValueTable::withKey(value, [owner](OptionValueTable::Key& key) { key.owner = owner; });
    if (value->isStale())
        OptionValueTable::setStale(copy.get(), true);
    return copy;
}

void SetOptionValueOwner(OptionValueRef& slot, void const* owner)
{
    slot = OptionValueWithOwner(slot.get(), owner);
}

OptionValueRef CombineOptionValues(EvaluationContext* context, OptionValue const* below,
                                   OptionValue const* own)
{
    if (!own)
        return OptionValueRef(below);
    // Without anything below it, a relative value keeps what it came to before.
    if (own->isConstant() || (own->isRelative() && !below))
        return OptionValueRef(own);

    OptionValueTable::Key key = OptionValueTable::keyOf(own);
    WorkedOutOption result;
    if (own->isRelative() ? below->value() != nullptr : context != nullptr) {
        const ExprRef expression = own->isRelative()
                                       ? SubstituteValueBelow(own->option(), own->written(), below)
                                       : ExprRef(own->written());
        EvaluationContext plain;
        result = WorkOutOptionValue(context ? *context : plain, OptionUse::Show, own->option(), own->type(),
                                    expression.get());
        if (context && result.outcome == WorkedOutOption::Invalid)
            ReportInvalidOptionValue(own->option(), result.value.get());
    }
    if (result.outcome == WorkedOutOption::Valid) {
        key.take(std::move(result.value), result.isConstant && !own->isRelative());
        return OptionValueTable::intern(std::move(key), result.data);
    }
    // Until it comes to something, what lies below shows.
    if (own->hasValue() || !below || below->type() != own->type())
        return OptionValueRef(own);
    key.value = below->value();
    return OptionValueTable::intern(std::move(key), CopyOptionData(below));
}

ExprRef ReportedOptionValue(OptionValue const* value)
{
    return value ? ExprRef(value->display()) : ExprRef();
}

namespace {

bool isResultConstant = true;

}

void NoteChangingResult()
{
    isResultConstant = false;
}

ConstantResultScope::ConstantResultScope() : outer(std::exchange(isResultConstant, true))
{}

ConstantResultScope::~ConstantResultScope()
{
    isResultConstant = isResultConstant && outer;
}

bool ConstantResultScope::isConstant() const
{
    return isResultConstant;
}

namespace {

OptionValueRef joinOptionValues(OptionValue const* below, OptionValue const* own)
{
    OptionValueRef value = CombineOptionValues(nullptr, below, own);
    if (!own->isRelative() || !below)
        return value;
    const bool isOpen = !below->isConstant() && !below->isRelative();
    ExprRef together;
    if (isOpen || below->isRelative())
        together = JoinRelativeExprs(own->written(), below->written());
    // What cannot be said over a value that has yet to come gives way to it.
    if (!together && isOpen)
        return OptionValueRef(below);
    if (!together)
        together = value->value();
    if (!together)
        return value;
    return OptionValueTable::withKey(value.get(), [&together, below](OptionValueTable::Key& key) {
        key.written = std::move(together);
        key.isConstant = below->isConstant();
    });
}

}

OptionValueRef LayOptionValue(EvaluationContext* context, OptionValue const* below, OptionValue const* own,
                              bool isSameLevel)
{
    if (isSameLevel && !context)
        return joinOptionValues(below, own);
    OptionValueRef value = CombineOptionValues(context, below, own);
    if (!context || value->isConstant())
        return value;
    // Relative values follow from what lies below them alone.
    if (!value->isRelative() || value->written()->containsDynamic())
        NoteChangingResult();
    MakeOptionValuePlain(value, nullptr, value->option());
    return value;
}
