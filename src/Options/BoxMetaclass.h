// The option holders of boxes. BoxMetaclassShared stands for a type of box and knows its range of options;
// BoxMetaclass is one combination of their values. Holders are interned for each type and never change:
// boxes with equal options share one, and a change of options gives another. BoxMetaclassRef owns a
// reference.
//
// Each box type derives both: its holder has one slot for each option (BoxMetaclassWith), its defaults and
// its own readers.
#pragma once

#include "Containers/InternTable.h"
#include "Foundation/Everlasting.h"
#include "Options/BoxTypeNumbers.h"
#include "Options/NoteCommandData.h"
#include "Options/OptionValue.h"

#include <array>
#include <memory>
#include <span>

class BoxMetaclass;
class BoxMetaclassShared;
class EvaluationContext;
struct sCellStyle;

using BoxMetaclassRef = FERef<BoxMetaclass const>;

// The options by which types style what they hold. Those named "Default" go below the others.
enum class BoxStyleOption
{
    DefaultBaseStyle,
    BaseStyle,
    DefaultLabelStyle,
    LabelStyle
};

// What a derived holder works out from its options once, when it is interned, takes no part in comparisons.
class BoxMetaclass : public FEObject, public MapLink
{
public:
    ~BoxMetaclass() override;

    BoxMetaclassShared const* shared() const { return type; }

    // By index in the type's range.
    FullFormPlusCache const* indexedOption(int index) const { return slots[std::size_t(index)].get(); }
    // Only on a holder that is not interned yet.
    void setIndexedOption(int index, OptionValueRef value) { slots[std::size_t(index)] = std::move(value); }
    OptionValueRef& slot(NMenuCommand option);
    FullFormPlusCache const* option(NMenuCommand option) const;

    // Whether the option is set explicitly.
    bool hasOption(NMenuCommand option) const;
    std::uint64_t optionsPresent() const { return present; }
    void setPresent(NMenuCommand option, bool isPresent = true);
    void setAllPresent(std::uint64_t options) { present = options; }
    void setExtraOptions(ExprObject const* rules) { extra = rules; }

    bool allOptionsFixed() const { return isFixed; }
    bool hasDynamicOptions() const { return isDynamic; }
    // Rules that the type does not define; they are written back.
    ExprObject const* extraOptions() const { return extra.get(); }
    BoxMetaclassRef withExtraOptions(ExprObject const* rules) const;
    // With another value of the option that keeps an argument of the expression.
    BoxMetaclassRef withArgument(ExprObject const* value) const;

    // A new holder equal to this one, not interned.
    virtual std::unique_ptr<BoxMetaclass> clone() const = 0;
    // The shared holder equal to a new one.
    static BoxMetaclassRef intern(std::unique_ptr<BoxMetaclass> holder);

    // The options marked as set or unset; no list means all of the type.
    BoxMetaclassRef markOptions(std::span<NMenuCommand const> options, bool isPresent) const;
    BoxMetaclassRef markAllOptions(bool isPresent) const;
    BoxMetaclassRef withPresent(std::uint64_t options) const;
    // Evaluates the expression as the option's value, without a notebook.
    void setOptionFromExpr(NMenuCommand option, ExprObject const* value);

    // For derived types.
    // The prototype's options; those of the tables unless a type knows better.
    virtual void initDefaults();
    virtual void optionsChanged() {}
    virtual void computeLocalValues() {}
    virtual ExprRef exportOptionValue(NMenuCommand option, ExprObject const* value) const;
    // Whether boxes of a lexically transparent type are so with these options.
    virtual bool isWrapperType() const { return true; }

    // The option that styles the box, or the text on it; null where it says nothing or the type has none.
    FullFormPlusCache const* styleOption(BoxStyleOption which) const;
    // Whether it is set explicitly.
    bool hasStyleOption(BoxStyleOption which) const { return ownStyles >> int(which) & 1; }

    void retain() const { ++refCount; }
    void release() const
    {
        if (--refCount == 0)
            dispose();
    }

protected:
    BoxMetaclass(BoxMetaclassShared const* type, std::span<OptionValueRef> slots) : type(type), slots(slots)
    {}
    // Copies everything but the values, which the slots' owner copies.
    BoxMetaclass(BoxMetaclass const& other, std::span<OptionValueRef> slots);

private:
    friend class BoxMetaclassShared;

    void dispose() const;
    void noteWhatIsFixed();
    void noteStyles();

    BoxMetaclassShared const* const type;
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
class BoxMetaclassWith : public BoxMetaclass
{
public:
    explicit BoxMetaclassWith(BoxMetaclassShared const* type) : BoxMetaclass(type, values) {}
    BoxMetaclassWith(BoxMetaclassWith const& other) : BoxMetaclass(other, values), values(other.values) {}

private:
    std::array<OptionValueRef, std::size_t(OptionCount)> values;
};

// What every class of holders would write the same way.
template <class Self, int OptionCount>
class ConcreteBoxMetaclass : public BoxMetaclassWith<OptionCount>
{
public:
    using BoxMetaclassWith<OptionCount>::BoxMetaclassWith;

    std::unique_ptr<BoxMetaclass> clone() const override
    {
        return std::make_unique<Self>(static_cast<Self const&>(*this));
    }
};

// A type of box, as far as its options go; one object for each type, for the whole run.
class BoxMetaclassShared : public FEObject
{
public:
    BoxMetaclassShared(char const* name, int typeNumber, NMenuCommand firstOption, NMenuCommand lastOption,
                       NMenuCommand argumentOption = {});
    ~BoxMetaclassShared() override;

    char const* const name; // the head of its expressions
    int const typeNumber;
    // The inclusive range of its options; both None when it has none.
    NMenuCommand const firstCommand, lastCommand;
    // The internal option that keeps an argument of the expression, or None.
    NMenuCommand const argumentOption;

    bool hasOptions() const { return firstCommand != NMenuCommand{}; }
    int optionCount() const { return hasOptions() ? lastCommand - firstCommand + 1 : 0; }
    NMenuCommand groupCommand() const { return CommandParentOption(firstCommand); }
    // None where the type has none.
    NMenuCommand styleCommand(BoxStyleOption which) const { return styleCommands[std::size_t(which)]; }

    // The base with the rules applied. The first rule for an option counts, and one whose value is Inherited
    // changes nothing. A rule whose value is invalid is reported, changes nothing either, and goes to
    // `refused`.
    BoxMetaclassRef metaclassFromOptions(EvaluationContext& context, BoxMetaclass const* base,
                                         std::span<NoteCommandData const> rules,
                                         NoteCommandDataArray* refused = nullptr) const;
    // Evaluates again what is not fixed.
    BoxMetaclassRef resolveInContext(BoxMetaclass const* holder, EvaluationContext& context) const;

    enum class ValueForm
    {
        Written,
        Display,
        Resolved
    };
    // Appends the values as rules: one option; all of the type for its group's command; the set ones when
    // `option` is None and no flags are asked for.
    void metaGet(BoxMetaclass const* holder, NMenuCommand option, NoteCommandDataArray& rules,
                 NArray<bool>* presentFlags, ValueForm form = ValueForm::Written) const;

    // How many holders there are, and how often they are used.
    int holderCount() const { return interned.getSize(); }
    int useCount() const;

private:
    friend class BoxMetaclass;
    std::array<NMenuCommand, 4> styleCommands = {};
    mutable InternTable<BoxMetaclass> interned;
};

inline FullFormPlusCache const* BoxMetaclass::styleOption(BoxStyleOption which) const
{
    return styles >> int(which) & 1 ? option(type->styleCommand(which)) : nullptr;
}

// A box's own options merged into what the style gives its type. The modes are those of CombineCellStyles.
BoxMetaclassRef MergeBoxMetaclasses(EvaluationContext* context, BoxMetaclass const* below,
                                    BoxMetaclass const* own, BoxMetaclass const* reference, int mode,
                                    bool resolve);

// The holders of every type with the defaults, by type number; filled once by the box types' registration.
std::array<BoxMetaclassRef, BoxTypeCount>& BoxNumberToMetaclassTable();
// Gives the prototype its defaults, records the type's range of options and enters both.
void RegisterBoxMetaclass(std::unique_ptr<BoxMetaclass> prototype);
// Called when all types are registered: the base style holds their defaults from now on.
void FinishBoxMetaclasses();

// The type whose range an option stands in; null for none, or before registration.
BoxMetaclassShared const* BoxTypeOfOption(NMenuCommand option);

// The box options of a style: one holder for each type, interned.
struct BoxCellStyle : MapLink
{
    std::array<BoxMetaclassRef, BoxTypeCount> metaclasses;
    bool isConstant = true, hasValues = false;
    mutable bool isInUse = false;
};
BoxCellStyle* BoxCellStyleSetMetaclass(BoxCellStyle const* boxOptions, BoxMetaclass const* holder);
