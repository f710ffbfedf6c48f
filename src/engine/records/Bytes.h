#pragma once
// The binary format of records on the network: their fields one after the other, little-endian,
// without padding. A list, a map, a text or an optional is an int32 count, followed by that many
// elements.
#include "engine/records/Type.h"

namespace records {

void Serialize(std::vector<std::byte>& bytes, const Type& type, const void* value);

// Reads a value from the start of `bytes` and removes the bytes that it has read. The bytes may
// come from an attacker. Returns false if they end too early or contain an invalid value, such as a
// bool other than 0 and 1, a number that the enum does not define, a float that is infinite or not
// a number, or text that is not UTF-8.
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
