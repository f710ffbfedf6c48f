// Coroutines that could refer to deleted objects. They must not compile: clang's option -verify
// compares its errors with those that the comments expect.
#include <string>
#include <string_view>

#include "engine/core/Task.h"

// expected-error@engine/core/Task.h:* 5 {{A coroutine must take this parameter by value}}
Task<> TakeReference(int, const std::string&) { co_return; }  // expected-note {{requested here}}
Task<> TakeTemporary(std::string&&) { co_return; }            // expected-note {{requested here}}
Task<> TakeView(std::string_view) { co_return; }              // expected-note {{requested here}}
Task<> TakeList(std::initializer_list<int>) { co_return; }    // expected-note {{requested here}}

struct Name {
    std::string text;
    Task<> Print() const { co_return; }  // expected-note {{requested here}}
};

// expected-error@engine/core/Task.h:* 2 {{A lambda that is a coroutine must not capture anything}}
// expected-note@engine/core/Task.h:* 2 {{requested here}}
inline void CreateLambdas(int number) {
    auto byReference = [&]() -> Task<int> { co_return number; };
    auto byValue = [number]() mutable -> Task<int> { co_return ++number; };
}
