#pragma once
#include "game/account/Api.h"

// A gift or a purchase whose answer was lost may be there all the same. By the time that the
// outcome of its deed is known, the account has been asked for.
//
//     const LostAnswer before(app);
//     ...
//     if (!moon) co_return ToastPlayer(app, before.WordsFor(moon, "领取失败，网络连接坏了……"));
class LostAnswer {
public:
    explicit LostAnswer(const App& app) : account(app.Get<Data>().account), before(account.Get()) {}

    template <class T>
    std::string_view WordsFor(const Outcome<T>& outcome, std::string_view failed) const {
        return outcome.message.empty() && HasCome() ? "网络刚才断了，不过东西已经收到啦！" : failed;
    }

private:
    bool HasCome() const {
        const StructMe& now = account.Get();
        return now.item != before.item || now.gems != before.gems ||
               now.profile.moon > before.profile.moon || now.profile.star > before.profile.star ||
               now.dream.moonChest0 > before.dream.moonChest0 ||
               now.achievements != before.achievements;
    }

    const Property<StructMe>& account;
    const StructMe before;
};
