// The option holders of boxes. BoxTypeOptions stands for a type of box and knows its range of options;
// BoxOptions is one combination of their values. Holders are interned for each type and never change:
// boxes with equal options share one, and a change of options gives another. BoxOptionsRef owns a
// reference.
//
// Each box type derives both: its holder has one slot for each option (BoxOptionsWith), its defaults and
// its own readers.
#pragma once

#include "Containers/InternTable.h"
#include "Foundation/Everlasting.h"
#include "Options/BoxTypeNumbers.h"
#include "Options/OptionRule.h"
#include "Options/OptionValue.h"

#include <array>
#include <memory>
#include <span>

class BoxOptions;
class BoxTypeOptions;
class EvaluationContext;
struct CellStyle;

using BoxOptionsRef = CountedRef<BoxOptions const>;

// The options by which types style what they hold. Those named "Default" go below the others.
enum class BoxStyleOption
{
    DefaultBaseStyle,
    BaseStyle,
    DefaultLabelStyle,
    LabelStyle
};

// What a derived holder works out from its options once, when it is interned, takes no part in comparisons.
class BoxOptions : public PooledObject, public MapLink
{
public:
    ~BoxOptions() override;

    BoxTypeOptions const* shared() const { return type; }

    // By index in the type's range.
    OptionValue const* indexedOption(int index) const { return slots[std::size_t(index)].get(); }
    // Only on a holder that is not interned yet.
    void setIndexedOption(int index, OptionValueRef value) { slots[std::size_t(index)] = std::move(value); }
    OptionValueRef& slot(CommandOrOption option);
    OptionValue const* option(CommandOrOption option) const;

    // Whether the option is set explicitly.
    bool hasOption(CommandOrOption option) const;
    std::uint64_t optionsPresent() const { return present; }
    void setPresent(CommandOrOption option, bool isPresent = true);
    void setAllPresent(std::uint64_t options) { present = options; }
    void setExtraOptions(ExprObject const* rules) { extra = rules; }

    bool allOptionsFixed() const { return isFixed; }
    bool hasDynamicOptions() const { return isDynamic; }
    // Rules that the type does not define; they are written back.
    ExprObject const* extraOptions() const { return extra.get(); }
    BoxOptionsRef withExtraOptions(ExprObject const* rules) const;
    // With another value of the option that keeps an argument of the expression.
    BoxOptionsRef withArgument(ExprObject const* value) const;

    // A new holder equal to this one, not interned.
    virtual std::unique_ptr<BoxOptions> clone() const = 0;
    // The shared holder equal to a new one.
    static BoxOptionsRef intern(std::unique_ptr<BoxOptions> holder);

    // The options marked as set or unset; no list means all of the type.
    BoxOptionsRef markOptions(std::span<CommandOrOption const> options, bool isPresent) const;
    BoxOptionsRef markAllOptions(bool isPresent) const;
    BoxOptionsRef withPresent(std::uint64_t options) const;
    // Evaluates the expression as the option's value, without a notebook.
    void setOptionFromExpr(CommandOrOption option, ExprObject const* value);

    // For derived types.
    // The prototype's options; those of the tables unless a type knows better.
    virtual void initDefaults();
    virtual void optionsChanged() {}
    virtual void computeLocalValues() {}
    virtual ExprRef exportOptionValue(CommandOrOption option, ExprObject const* value) const;
    // Whether boxes of a lexically transparent type are so with these options.
    virtual bool isWrapperType() const { return true; }

    // The option that styles the box, or the text on it; null where it says nothing or the type has none.
    OptionValue const* styleOption(BoxStyleOption which) const;
    // Whether it is set explicitly.
    bool hasStyleOption(BoxStyleOption which) const { return ownStyles >> int(which) & 1; }

    void retain() const { ++refCount; }
    void release() const
    {
        if (--refCount == 0)
            dispose();
    }

protected:
    BoxOptions(BoxTypeOptions const* type, std::span<OptionValueRef> slots) : type(type), slots(slots) {}
    // Copies everything but the values, which the slots' owner copies.
    BoxOptions(BoxOptions const& other, std::span<OptionValueRef> slots);

private:
    friend class BoxTypeOptions;

    void dispose() const;
    void noteWhatIsFixed();
    void noteStyles();

    BoxTypeOptions const* const type;
    std::span<OptionValueRef> const slots; // in the derived holder
    mutable int refCount = 0;
    std::uint64_t present = 0; // bit k: option k of the range is set
    bool isFixed = true;       // no value needs evaluation in a context
    bool isDynamic = false;    // the written expression of some value contains Dynamic
    bool isInterned = false;
    // Bit k: style option k says something, and is set.
    std::uint8_t styles : 4 = 0, ownStyles : 4 = 0;
    ExprRef extra;
};

// A holder with room for a type's options.
template <int OptionCount>
class BoxOptionsWith : public BoxOptions
{
public:
    explicit BoxOptionsWith(BoxTypeOptions const* type) : BoxOptions(type, values) {}
    BoxOptionsWith(BoxOptionsWith const& other) : BoxOptions(other, values), values(other.values) {}

private:
    std::array<OptionValueRef, std::size_t(OptionCount)> values;
};

// What every class of holders would write the same way.
template <class Self, int OptionCount>
class ConcreteBoxOptions : public BoxOptionsWith<OptionCount>
{
public:
    using BoxOptionsWith<OptionCount>::BoxOptionsWith;

    std::unique_ptr<BoxOptions> clone() const override
    {
        return std::make_unique<Self>(static_cast<Self const&>(*this));
    }
};

// A type of box, as far as its options go; one object for each type, for the whole run.
class BoxTypeOptions : public PooledObject
{
public:
    BoxTypeOptions(char const* name, int typeNumber, CommandOrOption firstOption, CommandOrOption lastOption,
                   CommandOrOption argumentOption = {});
    ~BoxTypeOptions() override;

    char const* const name; // the head of its expressions
    int const typeNumber;
    // The inclusive range of its options; both None when it has none.
    CommandOrOption const firstCommand, lastCommand;
    // The internal option that keeps an argument of the expression, or None.
    CommandOrOption const argumentOption;

    bool hasOptions() const { return firstCommand != CommandOrOption{}; }
    int optionCount() const { return hasOptions() ? lastCommand - firstCommand + 1 : 0; }
    CommandOrOption groupCommand() const { return CommandGroup(firstCommand); }
    // None where the type has none.
    CommandOrOption styleCommand(BoxStyleOption which) const { return styleCommands[std::size_t(which)]; }

    // The base with the rules applied. The first rule for an option counts, and one whose value is Inherited
    // changes nothing. A rule whose value is invalid is reported, changes nothing either, and goes to
    // `refused`.
    BoxOptionsRef optionsFromRules(EvaluationContext& context, BoxOptions const* base,
                                   std::span<OptionRule const> rules,
                                   OptionRuleArray* refused = nullptr) const;
    // Evaluates again what is not fixed.
    BoxOptionsRef resolveInContext(BoxOptions const* holder, EvaluationContext& context) const;

    enum class ValueForm
    {
        Written,
        Display,
        Resolved
    };
    // Appends the values as rules: one option; all of the type for its group's command; the set ones when
    // `option` is None and no flags are asked for.
    void appendRules(BoxOptions const* holder, CommandOrOption option, OptionRuleArray& rules,
                     Array<bool>* presentFlags, ValueForm form = ValueForm::Written) const;

    // How many holders there are, and how often they are used.
    int holderCount() const { return interned.getSize(); }
    int useCount() const;

private:
    friend class BoxOptions;
    std::array<CommandOrOption, 4> styleCommands = {};
    mutable InternTable<BoxOptions> interned;
};

inline OptionValue const* BoxOptions::styleOption(BoxStyleOption which) const
{
    return styles >> int(which) & 1 ? option(type->styleCommand(which)) : nullptr;
}

// A box's own options merged into what the style gives its type. The modes are those of CombineCellStyles.
BoxOptionsRef MergeBoxOptions(EvaluationContext* context, BoxOptions const* below, BoxOptions const* own,
                              BoxOptions const* reference, int mode, bool resolve);

// The holders of every type with the defaults, by type number; filled once by the box types' registration.
std::array<BoxOptionsRef, BoxTypeCount>& DefaultBoxOptionsTable();
// Gives the prototype its defaults, records the type's range of options and enters both.
void RegisterBoxOptions(std::unique_ptr<BoxOptions> prototype);
// Called when all types are registered: the base style holds their defaults from now on.
void FinishBoxOptions();

// The type whose range an option stands in; null for none, or before registration.
BoxTypeOptions const* BoxTypeOfOption(CommandOrOption option);

// The box options of a style: one holder for each type, interned.
struct StyleBoxOptions : MapLink
{
    std::array<BoxOptionsRef, BoxTypeCount> optionsByType;
    bool isConstant = true, hasValues = false;
    mutable bool isInUse = false;
};
StyleBoxOptions* StyleBoxOptionsWith(StyleBoxOptions const* boxOptions, BoxOptions const* holder);
