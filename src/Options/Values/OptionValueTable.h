// The table of option values, and how one is made. For the sources of option values alone.
#pragma once

#include "Containers/InternTable.h"
#include "Foundation/Everlasting.h"
#include "Options/OptionValue.h"

OptionData CopyOptionData(OptionValue const* value);

class OptionValueTable
{
public:
    using Key = OptionValue::Key;

    // The value with this key; made, with this typed form, when there is none.
    static OptionValueRef intern(Key&& key, OptionData const& data);
    // A constant value that was made of this expression before: making it again would give the same.
    static OptionValueRef findConstant(Key const& key);
    // The same value, changed in its key.
    template <class Change>
    static OptionValueRef withKey(OptionValue const* value, Change change)
    {
        Key key = value->key;
        change(key);
        return intern(std::move(key), CopyOptionData(value));
    }
    static Key const& keyOf(OptionValue const* value) { return value->key; }
    static void setStale(OptionValue const* value, bool isStale) { value->stale = isStale; }
    static void setSettled(OptionValue const* value, bool isSettled) { value->settled = isSettled; }
    // At the next refresh, whatever it came to before.
    static void wantEvaluation(OptionValue const* value)
    {
        setStale(value, true);
        setSettled(value, false);
    }
    static void setErrors(OptionValue const* value, std::vector<ErrorMessage> errors);
    static void remove(OptionValue const* value);
    static std::size_t memory();

private:
    static std::uint32_t hashOf(Key const& key);
};

// The value of an option that nobody sets. Null for what is no option.
OptionValue const* DefaultOptionValue(CommandOrOption option);
// An expression text of the tables or of code.
ExprRef ParseOptionText(char const* text);

// What an expression comes to as the value of an option.
struct WorkedOutOption
{
    enum
    {
        Valid,
        Pending, // nobody can say it here, or yet
        Invalid
    } outcome = Pending;
    ExprRef value;
    OptionData data;
    bool isConstant = false;
};

// Reading evaluates nothing but numbers: neither does it act nor ask, whatever a document holds. What is more
// than data waits until an object of a document shows it.
enum class OptionUse
{
    Read,
    Show
};
WorkedOutOption WorkOutOptionValue(EvaluationContext& context, OptionUse use, CommandOrOption option,
                                   OptionValueType type, ExprObject const* expression,
                                   bool kernelAllowed = true, int updateMode = 1);

// Whether the expression stands for itself: only the values of functions and the like do, what ":>" says
// about others is evaluated all the same.
inline bool IsHeldOptionValue(OptionValueType type, bool isDelayed)
{
    return isDelayed && OptionClassOfType[int(type)] == OptionClass::Expression;
}
// Whether a part of the expression stands for the value below it.
bool IsRelativeOptionValue(CommandOrOption option, OptionValueType type, ExprObject const* expression);
// The expression with the value below in the place of what stands for it.
ExprRef SubstituteValueBelow(CommandOrOption option, ExprObject const* expression, OptionValue const* below);
// What a relative expression over another one says about the value below both; null where no expression can
// say it.
ExprRef JoinRelativeExprs(ExprObject const* expression, ExprObject const* below);

// The own value laid over the one below, as layers of styles do it. Without a context it stays as written for
// the next layer; with one, what is not constant is evaluated and stored plain. A level can write only one
// value: two that are set at the same one become the value that says what they mean together.
OptionValueRef LayOptionValue(EvaluationContext* context, OptionValue const* below, OptionValue const* own,
                              bool isSameLevel = false);
// A result depends on more than the values that went into it.
void NoteChangingResult();
// Whether a layer made since then depended on more than its values, so that it must not be remembered.
class ConstantResultScope
{
public:
    ConstantResultScope();
    ~ConstantResultScope();
    bool isConstant() const;

private:
    bool outer;
};
