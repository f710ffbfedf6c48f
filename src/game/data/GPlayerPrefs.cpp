#include "game/data/GPlayerPrefs.h"

#include "engine/core/Storage.h"
#include "game/data/Data.h"

// A screen may read a value while the player is being signed out. The key then has the user id 0,
// which belongs to nobody.
std::string GPlayerPrefs::GetStorageKey(std::string_view name) const {
    const bool isPerPlayer = name.starts_with(':');
    return (isPerPlayer ? std::to_string(data.MyUserId()) : "") + std::string(name);
}

template <class T>
T GPlayerPrefs::Value<T>::Get() const {
    return prefs.storage.GetInt(GetStorageKey(), defaultValue);
}

template <>
bool GPlayerPrefs::Value<bool>::Get() const {
    return prefs.storage.GetInt(GetStorageKey(), defaultValue) == 1;
}

template <>
std::string GPlayerPrefs::Value<std::string>::Get() const {
    const std::string text = prefs.storage.GetString(GetStorageKey());
    return text.empty() ? defaultValue : text;
}

template <class T>
void GPlayerPrefs::Value<T>::Set(const T& value) const {
    prefs.storage.SetInt(GetStorageKey(), value);
}

template <>
void GPlayerPrefs::Value<std::string>::Set(const std::string& value) const {
    prefs.storage.SetString(GetStorageKey(), value);
}

template class GPlayerPrefs::Value<std::int32_t>;
template class GPlayerPrefs::Value<bool>;
template class GPlayerPrefs::Value<std::string>;
