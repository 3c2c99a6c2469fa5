// Values that several holders need, each made once and gone with its last holder.
#pragma once

#include <algorithm>
#include <map>
#include <memory>

template <class Key, class Value>
class SharedValues
{
public:
    // The one under the key; `make` answers a new one when nobody holds it.
    template <class Make>
    std::shared_ptr<Value> get(Key const& key, Make&& make)
    {
        if (const auto known = values_.find(key); known != values_.end())
            if (std::shared_ptr<Value> value = known->second.lock())
                return value;
        std::shared_ptr<Value> value = make();
        // Places of values that have gone are given up now and then.
        if (values_.size() >= mostPlaces_) {
            std::erase_if(values_, [](auto const& place) { return place.second.expired(); });
            mostPlaces_ = std::max(LeastPlaces, 2 * values_.size());
        }
        values_[key] = value;
        return value;
    }
    void clear() { values_.clear(); }

private:
    static constexpr std::size_t LeastPlaces = 64;

    std::map<Key, std::weak_ptr<Value>> values_;
    std::size_t mostPlaces_ = LeastPlaces;
};
