#pragma once
#include "engine/core/WeakRef.h"

// A handler that does nothing once its owner is gone: for sheets and dialogs, which may stand
// longer than the row or card that has opened them.
//
//     alert.OnClick = WhileThere(*this, [this] { Choose(); });
template <class Call>
auto WeakCallback(const WeakRefTarget& owner, Call call) {
    return [life = Lifetime(owner), call = std::move(call)](auto&&... args) {
        if (!life.HasEnded()) call(std::forward<decltype(args)>(args)...);
    };
}
