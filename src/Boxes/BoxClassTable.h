// The classes of all types of boxes. They stand on the floor above, which hands them down at start-up.
#pragma once

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxOptionCounts.h"

#include <array>

// The options of a type whose boxes read them through no accessors of their own.
template <int OptionCount>
class PlainBoxMetaclass : public ConcreteBoxMetaclass<PlainBoxMetaclass<OptionCount>, OptionCount>
{
    using ConcreteBoxMetaclass<PlainBoxMetaclass, OptionCount>::ConcreteBoxMetaclass;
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
// a static `read`, and have a class of option holders, by a nested type `Metaclass`.
template <class BoxOfType, BoxTypeNumber Type>
constexpr BoxClass MakeBoxClass()
{
    return {[](std::span<BoxSlot> children, BoxMetaclassRef metaclass) -> BoxSlot {
                if constexpr (requires { BoxOfType::create(children, metaclass); }) {
                    return BoxOfType::create(children, std::move(metaclass));
                } else {
                    BoxSlot box = std::make_unique<BoxOfType>(Type, std::move(metaclass));
                    box->takeChildren(children);
                    box->recomputeFlags();
                    return box;
                }
            },
            [](BoxMetaclassShared const* type) -> std::unique_ptr<BoxMetaclass> {
                if constexpr (requires { typename BoxOfType::Metaclass; })
                    return std::make_unique<typename BoxOfType::Metaclass>(type);
                else
                    return std::make_unique<PlainBoxMetaclass<OptionCountOf(Type)>>(type);
            },
            BoxReaderOf<BoxOfType>()};
}

using BoxClassTable = std::array<BoxClass, BoxTypeCount>;

// Registers every type with its class and its options, then the names.
void RegisterBoxClasses(BoxClassTable const& classes);
