#pragma once
// The network's form of a record: its fields one after the other, little-endian, without padding. A
// list, a text and an optional are an int32 count and that many elements.
#include "engine/records/Type.h"

namespace records {

void Serialize(std::vector<std::byte>& bytes, const Type& type, const void* value);

// Takes a value off the front of `bytes`, which may come from anyone: false when they end early, or
// hold a bool other than 0 and 1, a number that the enum does not name, a float that is not finite
// or a text that is not UTF-8.
[[nodiscard]] bool Deserialize(std::span<const std::byte>& bytes, const Type& type, void* value);

template <class T>
void Serialize(std::vector<std::byte>& bytes, const T& value) {
    Serialize(bytes, typeOf<T>, &value);
}

template <class T>
[[nodiscard]] bool Deserialize(std::span<const std::byte>& bytes, T& value) {
    return Deserialize(bytes, typeOf<T>, &value);
}

}  // namespace records
