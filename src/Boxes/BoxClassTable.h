// The classes of all types of boxes. They stand on the floor above, which hands them down at start-up.
#pragma once

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxOptionCounts.h"

#include <array>

// The options of a type whose boxes read them through no accessors of their own.
template <int OptionCount>
class PlainBoxOptions : public ConcreteBoxOptions<PlainBoxOptions<OptionCount>, OptionCount>
{
    using ConcreteBoxOptions<PlainBoxOptions, OptionCount>::ConcreteBoxOptions;
};

template <class BoxOfType>
constexpr auto BoxReaderOf() -> BoxSlot (*)(BoxArguments&)
{
    if constexpr (requires { &BoxOfType::read; })
        return &BoxOfType::read;
    else
        return nullptr;
}

// A class may make its boxes itself, by a static `create` with the arguments of BoxClass::make, read them by
// a static `read`, and have a class of option holders, by a nested type `Options`.
template <class BoxOfType, BoxTypeNumber Type>
constexpr BoxClass MakeBoxClass()
{
    return {[](std::span<BoxSlot> children, BoxOptionsRef optionValues) -> BoxSlot {
                if constexpr (requires { BoxOfType::create(children, optionValues); }) {
                    return BoxOfType::create(children, std::move(optionValues));
                } else {
                    BoxSlot box = std::make_unique<BoxOfType>(Type, std::move(optionValues));
                    box->takeChildren(children);
                    box->recomputeMarks();
                    return box;
                }
            },
            [](BoxTypeOptions const* type) -> std::unique_ptr<BoxOptions> {
                if constexpr (requires { typename BoxOfType::OwnOptions; })
                    return std::make_unique<typename BoxOfType::OwnOptions>(type);
                else
                    return std::make_unique<PlainBoxOptions<OptionCountOf(Type)>>(type);
            },
            BoxReaderOf<BoxOfType>()};
}

using BoxClassTable = std::array<BoxClass, BoxTypeCount>;

// Registers every type with its class and its options, then the names.
void RegisterBoxClasses(BoxClassTable const& classes);
