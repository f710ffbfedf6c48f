#pragma once
#include "engine/core/WeakRef.h"

// Wraps a callback, so that it does nothing after `owner` has been destroyed. Needed for callbacks
// of dialogs, which can outlive the row or card that opened them.
//
//     alert.OnClick = WeakCallback(*this, [this] { Choose(); });
template <class Call>
auto WeakCallback(const WeakRefTarget& owner, Call callback) {
    return [lifetime = Lifetime(owner), call = std::move(callback)](auto&&... args) {
        if (!lifetime.HasEnded()) call(std::forward<decltype(args)>(args)...);
    };
}
