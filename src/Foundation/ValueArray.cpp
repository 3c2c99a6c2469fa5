#include "Foundation/ValueArray.h"

#include "Containers/InternTable.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"

namespace {

InternTable<ValueArray>& sharedArrays()
{
    static Everlasting<InternTable<ValueArray>> only;
    return *only;
}

}

ValueArrayRef ValueArray::create(std::span<char const* const> source)
{
    NArray<char const*> names(int(source.size()));
    for (char const* const name : source)
        names.add(InternCString(name));

    const std::uint32_t hash = HashBytes(names.data(), std::size_t(names.getSize()) * sizeof(char const*));
    const auto isSame = [&names](ValueArray const& other) {
        return std::equal(names.begin(), names.end(), other.begin(), other.end());
    };
    if (ValueArray* const shared = sharedArrays().find(hash, isSame))
        return ValueArrayRef(shared);
    auto created = FERef<ValueArray>::make(std::move(names));
    sharedArrays().add(*created, hash);
    return created;
}

ValueArray::~ValueArray()
{
    sharedArrays().remove(*this);
}

ValueArrayRef ValueArray::with(char const* name) const
{
    NArray<char const*> all(names);
    all.add(name);
    return create(all);
}

ValueArrayRef ValueArray::without(char const* name) const
{
    NArray<char const*> rest(names);
    return rest.remove(name) ? create(rest) : ValueArrayRef(this);
}

ValueArrayRef ValueArray::joined(ValueArray const& other) const
{
    NArray<char const*> all(names);
    all.addAll(other.names);
    return create(all);
}
