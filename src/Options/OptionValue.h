// One option value: the expression as written, what it evaluated to, and its typed form ready to read.
//
// Values are interned and never change: equal values are one object, compared by address. OptionValueRef
// holds one reference. A slot is an OptionValueRef of a style, a box optionValues or a box; the functions
// below store into it. Only a value with an owner changes in place, and only in its stale and settled marks.
#pragma once

#include "Containers/MapBuckets.h"
#include "Expressions/ErrorScopes.h"
#include "Foundation/CountedObject.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Geometry.h"
#include "Options/CommandTable.h"
#include "Options/KeywordTypes.h"
#include "Options/TypedColor.h"

#include <cassert>
#include <cstring>
#include <memory>
#include <span>
#include <vector>

class EvaluationContext;
class KeptOptionStyles;
struct CellStyle;

// Keywords in the place of a number are codes far below any sane number. These stand for the same in all
// lists that have them.
namespace OptionCode {

// In lengths and whole numbers, which are stored in sixteenths.
constexpr int NoMargin = int(MarginName::None), AutomaticMargin = int(MarginName::Automatic);
constexpr int TinyMargin = int(MarginName::Tiny), SmallMargin = int(MarginName::Small);
constexpr int MediumMargin = int(MarginName::Medium), LargeMargin = int(MarginName::Large);
constexpr int AutomaticSize = int(WindowSizeName::Automatic), FitSize = int(WindowSizeName::Fit);
constexpr int AllSize = int(WindowSizeName::All), FullSize = int(WindowSizeName::Full);
constexpr int ScaledSize = int(WindowSizeName::Scaled);
constexpr int InfiniteCount = int(::InfiniteCount::Infinity);

// In doubles.
constexpr double All = double(PlotRangeName::All);
constexpr double Automatic = double(AutomaticNumber::Automatic);
constexpr double Infinity = double(InfiniteNumber::Infinity);
constexpr double MinusInfinity = double(InfiniteNumber::MinusInfinity);
constexpr double ImageAll = double(ImageSizeName::All), ImageFull = double(ImageSizeName::Full);
constexpr double ImageTiny = double(ImageSizeName::Tiny), ImageSmall = double(ImageSizeName::Small);
constexpr double ImageMedium = double(ImageSizeName::Medium), ImageLarge = double(ImageSizeName::Large);

}

struct GroupingValue
{
    GroupingRule rule = GroupingRule::NormalGrouping;
    double number = 0;

    friend bool operator==(GroupingValue const&, GroupingValue const&) = default;
};

struct AppearanceValue
{
    AppearanceSize size = AppearanceSize::Automatic;
    ButtonFrame frame = ButtonFrame::Automatic;
    AppearanceState state = AppearanceState::Normal;

    friend bool operator==(AppearanceValue const&, AppearanceValue const&) = default;
};

// A length in graphics: points, a fraction of the plot width, and user units, added up.
struct LengthValue
{
    double points = 0, scaled = 0, user = 0;

    friend bool operator==(LengthValue const&, LengthValue const&) = default;
};

// The values that a control runs through.
struct FloatIterator
{
    // A list of them, or of {value, width}; with `isNested` its only element is that list. Held by the option
    // value. Null for plain numbers.
    ExprObject const* values = nullptr;
    bool isNested = false;
    double minimum = 0, maximum = 1;
    double step = 0; // 0 is continuous
    bool isInteger = false, isExact = false;

    friend bool operator==(FloatIterator const&, FloatIterator const&) = default;
};

enum class CoordinatePart : std::uint8_t
{
    Plain = 1,
    Scaled = 2,
    Offset = 4,
    ImageScaled = 8
};

// A point of a graphic: any of a plain, a scaled and an offset vector. With ImageScaled the scaled one refers
// to the image.
struct GraphicCoordinate
{
    std::uint8_t parts = 0; // of CoordinatePart
    std::uint8_t dimension = 2;
    double plain[3] = {}, scaled[3] = {}, offset[3] = {};

    bool has(CoordinatePart part) const { return parts & std::uint8_t(part); }
    friend bool operator==(GraphicCoordinate const&, GraphicCoordinate const&) = default;
};

struct GroupOpenValue
{
    int state = 0;     // 0 closed, 1 open
    int position = -1; // the one that stays shown when there is one
    ExprObject const* positions = nullptr;

    friend bool operator==(GroupOpenValue const&, GroupOpenValue const&) = default;
};

// How much room the typed form takes.
constexpr int SizeOfOptionClass(OptionClass valueClass)
{
    switch (valueClass) {
    case OptionClass::None:
    case OptionClass::Group:
        return 0;
    case OptionClass::Boolean:
        return 1;
    case OptionClass::Booleans:
        return 4;
    case OptionClass::Enumeration:
    case OptionClass::Integer:
    case OptionClass::BitSet:
        return sizeof(int);
    case OptionClass::Double:
        return sizeof(double);
    case OptionClass::String:
        return sizeof(char const*);
    case OptionClass::Expression:
    case OptionClass::Style:
        return sizeof(ExprObject const*);
    case OptionClass::Pair:
        return sizeof(Point);
    case OptionClass::Rectangle:
        return sizeof(Rect);
    case OptionClass::DoublePair:
        return sizeof(FloatPoint);
    case OptionClass::DoubleRectangle:
        return sizeof(FloatRect);
    case OptionClass::ThreeDoubles:
        return 3 * sizeof(double);
    case OptionClass::FourDoubles:
        return 4 * sizeof(double);
    case OptionClass::SixDoubles:
        return 6 * sizeof(double);
    case OptionClass::Color:
        return sizeof(TypedColor);
    case OptionClass::Grouping:
        return sizeof(GroupingValue);
    case OptionClass::Codes:
        return sizeof(AppearanceValue);
    case OptionClass::StringPair:
        return 2 * sizeof(char const*);
    case OptionClass::FloatIterator:
        return sizeof(FloatIterator);
    case OptionClass::Coordinate:
        return sizeof(GraphicCoordinate);
    case OptionClass::GroupState:
        return sizeof(GroupOpenValue);
    }
    return 0;
}

// Room for any typed form, while a value is made.
class OptionData
{
public:
    template <class T>
    void set(T const& value)
    {
        static_assert(sizeof(T) <= sizeof bytes && std::is_trivially_copyable_v<T>);
        std::memcpy(bytes, &value, sizeof value);
    }
    std::byte* data() { return bytes; }
    std::byte const* data() const { return bytes; }

private:
    alignas(8) std::byte bytes[sizeof(GraphicCoordinate)] = {};
};

// What a floor above made of a value and keeps with it: a dependency record, a set of lights.
class OptionValueAttachment
{
public:
    virtual ~OptionValueAttachment() = default;
};

class OptionValue : public MapLink
{
public:
    OptionValue(OptionValue const&) = delete;
    OptionValue& operator=(OptionValue const&) = delete;
    ~OptionValue();

    CommandOrOption option() const { return key.option; }
    OptionValueType type() const { return key.type; }
    OptionClass valueClass() const { return OptionClassOfType[int(key.type)]; }

    // As given, Dynamic and relative parts included: what is written back.
    ExprObject const* written() const { return key.written.get(); }
    // The evaluated expression; null when the evaluation gave nothing, or has yet to come.
    ExprObject const* value() const { return key.value.get(); }
    // The value in force, without Dynamic and relative parts.
    ExprObject const* display() const;

    bool isDelayed() const { return key.isDelayed; } // the rule had ":>"
    bool hasValue() const { return key.hasValue; }
    // Needs no evaluation in any context.
    bool isConstant() const { return key.isConstant; }
    // A part of it stands for the value below, so it is worked out when values are combined.
    bool isRelative() const { return relative; }
    bool isStale() const { return stale; }
    bool isSettled() const { return settled; }
    // The box, coordinate, cell or notebook whose value this is, or null.
    void const* owner() const { return key.owner; }

    // The typed form. Which of these a value has follows from its class.
    bool boolValue() const { return typed<std::uint8_t>() != 0; }
    int intValue() const { return typed<int>(); } // sixteenths, or the code of a keyword
    template <class Keyword>
    Keyword keywordValue() const
    {
        assert(valueClass() == OptionClass::Enumeration || valueClass() == OptionClass::Integer);
        assert(CommandKeywordList(option()) == KeywordTypeOf<Keyword>.list);
        return Keyword(typed<int>());
    }
    template <class Keyword>
    KeywordSet<Keyword> keywordsValue() const
    {
        assert(valueClass() == OptionClass::BitSet);
        assert(CommandKeywordList(option()) == KeywordTypeOf<Keyword>.list);
        return KeywordSet<Keyword>::fromBits(typed<std::uint32_t>());
    }
    double doubleValue() const { return typed<double>(); }
    char const* textValue() const { return typed<char const*>(); } // interned; null for None
    Point const& pairValue() const { return typed<Point>(); }
    Rect const& rectValue() const { return typed<Rect>(); }
    FloatPoint const& doublePairValue() const { return typed<FloatPoint>(); }
    FloatRect const& doubleRectValue() const { return typed<FloatRect>(); }
    double const* doubleValues() const { return &typed<double>(); } // three, four or six
    std::uint8_t const* boolValues() const { return &typed<std::uint8_t>(); }
    TypedColor const& colorValue() const { return typed<TypedColor>(); }
    AppearanceValue const& appearanceValue() const { return typed<AppearanceValue>(); }
    GroupingValue const& groupingValue() const { return typed<GroupingValue>(); }
    FloatIterator const& iteratorValue() const { return typed<FloatIterator>(); }
    GraphicCoordinate const& coordinateValue() const { return typed<GraphicCoordinate>(); }
    // The typed form as bytes, as many as its class takes.
    void const* data() const { return this + 1; }

    // The messages about an invalid value, kept where the value has an owner.
    std::span<ErrorMessage const> errors() const
    {
        return errorList ? std::span<ErrorMessage const>(*errorList) : std::span<ErrorMessage const>();
    }

    void retain() const { ++refCount; }
    void release() const;

    // What a floor above keeps with the value; it goes with the value.
    mutable std::unique_ptr<OptionValueAttachment> attachment;

private:
    friend class OptionValueTable;
    friend class KeptOptionStyles;

    // Two values with equal keys are one object.
    struct Key
    {
        CommandOrOption option{};
        OptionValueType type = OptionValueType::Nothing;
        bool isDelayed = false, hasValue = false, isConstant = false;
        ExprRef written, value;
        void const* owner = nullptr;

        void take(ExprRef newValue, bool constant)
        {
            value = std::move(newValue);
            hasValue = true;
            isConstant = constant;
        }
        friend bool operator==(Key const&, Key const&) = default;
    };

    explicit OptionValue(Key&& key);

    // The typed form stands behind the record.
    template <class T>
    T const& typed() const
    {
        return *reinterpret_cast<T const*>(this + 1);
    }

    Key const key;
    mutable int refCount = 0;
    mutable bool stale = false, settled = false;
    bool relative = false;
    std::unique_ptr<std::vector<ErrorMessage>> errorList;
    mutable std::unique_ptr<KeptOptionStyles> styles; // that the value names
};

using OptionValueRef = CountedRef<OptionValue const>;

void RetainOptionValue(OptionValue const* value);
void ReleaseOptionValue(OptionValue const* value);

struct OptionValueRequest
{
    CommandOrOption option{};
    // The row's own type when it is Nothing.
    OptionValueType type = OptionValueType::Nothing;
    void const* owner = nullptr;
    bool isDelayed = false;
    bool kernelAllowed = true;
    bool reportErrors = true;
};
// Null when the expression is invalid for the option; the report has then been made.
OptionValueRef MakeOptionValue(EvaluationContext& context, ExprObject const* expression,
                               OptionValueRequest const& request);

// For a value that somebody types. What needs an evaluation may become one.
bool CanOptionBe(CommandOrOption option, ExprObject const* expression);

// How far a control's change has come.
enum class ChangePhase
{
    Start = 0,
    Drag = 1,
    End = 2,
    AllAtOnce = 3
};

struct OptionChange
{
    OptionValueType type = OptionValueType::Nothing;
    // A slot whose written expression is a Dynamic keeps it, and the value goes to its target.
    bool throughDynamic = false;
    bool isDelayed = false;
    bool isContinuous = false;
    ChangePhase phase = ChangePhase::AllAtOnce;
};
// Whether the slot now holds another value. An invalid one leaves the slot as it was, or gives it the
// option's default when it was empty.
bool SetOptionValue(EvaluationContext& context, OptionValueRef& slot, CommandOrOption option,
                    ExprObject const* expression, OptionChange const& change = {});

bool SetOptionValueFromText(EvaluationContext& context, OptionValueRef& slot, CommandOrOption option,
                            char const* value);

// Makes the value plain: what it evaluated to becomes what is written. With a context it is evaluated first.
void MakeOptionValuePlain(OptionValueRef& slot, EvaluationContext* context, CommandOrOption option,
                          OptionValueType type = OptionValueType::Nothing);

// The next refresh evaluates the value again. It becomes the owner's own when it had none: others may hold
// the same one, and have yet to follow.
void MarkOptionValueStale(OptionValueRef& slot, void const* owner);

enum class RefreshMode
{
    Synchronous = 1,
    Asynchronous = 2
};
// Evaluates the written expression again when there is no value yet, or the value is stale and not settled.
// An asynchronous value that needs the kernel keeps its old form until the answer arrives.
void RefreshOptionValue(EvaluationContext& context, int valueNumber, OptionValueRef& slot,
                        CommandOrOption option, OptionValueType type = OptionValueType::Nothing,
                        RefreshMode mode = RefreshMode::Synchronous);
// Stores a value that arrived.
void StoreEvaluatedValue(OptionValueRef& slot, ExprObject const* value, bool isSettled);

// The same value as that of another owner.
OptionValueRef OptionValueWithOwner(OptionValue const* value, void const* owner);
void SetOptionValueOwner(OptionValueRef& slot, void const* owner);

// The own value laid over the one below: what stands for the value below gets it, a Toggle its opposite.
OptionValueRef CombineOptionValues(EvaluationContext* context, OptionValue const* below,
                                   OptionValue const* own);

// The display form where the written one is dynamic or relative, else the written one.
ExprRef ReportedOptionValue(OptionValue const* value);
