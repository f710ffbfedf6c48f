#pragma once
#include <doctest/doctest.h>

#include <optional>
#include <vector>

// Included into all tests by the compiler's options, so that failed checks print lists and optional
// values.
template <class T>
struct doctest::StringMaker<std::vector<T>> {
    static String convert(const std::vector<T>& list) {
        String text = "{";
        for (std::size_t i = 0; i < list.size(); ++i)
            text += (i > 0 ? ", " : "") + toString(static_cast<const T&>(list[i]));
        return text + "}";
    }
};

template <class T>
struct doctest::StringMaker<std::optional<T>> {
    static String convert(const std::optional<T>& value) {
        return value ? toString(*value) : "nullopt";
    }
};
