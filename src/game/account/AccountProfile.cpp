#include "game/account/Account.h"
#include "game/data/GSubjects.h"
#include "game/data/Tables.h"
#include "game/data/UserData.h"

// Waits for the answer to what shows already.
Task<Outcome<>> Account::OrUndo(Task<Outcome<>> asked, std::function<void()> undo) {
    const auto work = [](const Data& data, Task<Outcome<>> asked,
                         std::function<void()> undo) -> Task<Outcome<>> {
        const std::weak_ptr<StructUser> player = data.me;
        const Outcome<> outcome = co_await asked;
        if (!outcome && data.IsSignedIn(player)) undo();
        co_return outcome;
    };
    return Entrust(app.loop, *this, work(data, std::move(asked), std::move(undo)));
}

Task<Outcome<>> Account::WearAchievement(int id) {
    auto& worn = data.me->wearingAchievementId;
    const int before = worn.Get(), next = before == id ? 0 : id;
    worn.Set(next);
    return OrUndo(api.WearAchievement(id), [&worn, before, next] {
        if (worn.Get() == next) worn.Set(before);
    });
}

// --- what they tell of themselves

void Account::Write(ProfileText which, std::string text) {
    static constexpr struct {
        const char* key;
        std::string StructProfileAfter::*text;
        Event<const std::string&> GSubjects::*changed;
    } fields[] = {
        {"name", &StructProfileAfter::name, &GSubjects::nickNameSubject},
        {"me", &StructProfileAfter::me, &GSubjects::profileMeSubject},
        {"daily", &StructProfileAfter::daily, &GSubjects::profileDailySubject},
        {"dream", &StructProfileAfter::dream, &GSubjects::profileDreamSubject},
    };
    const auto& field = fields[int(which)];
    (void)Then(api.InfoMeUpdate(field.key, text), [this, &field, text](Nothing) {
        data.me->profile.*field.text = text;
        (app.Get<GSubjects>().*field.changed).Emit(text);
    });
}

void Account::ChooseGender(std::string gender) {
    const auto show = [this](const std::string& chosen) {
        data.me->profile.gender = chosen;
        app.Get<GSubjects>().profileGenderSubject.Emit(chosen);
    };
    const std::string before = data.me->profile.gender;
    show(gender);
    (void)OrUndo(api.InfoMeUpdate("gender", gender == "男" ? "1" : "2"),
                 [this, show, gender, before] {
                     if (data.me->profile.gender == gender) show(before);
                 });
}

void Account::ChooseCity(int city) {
    const auto show = [this](int chosen) {
        data.me->profile.city = chosen;
        app.Get<GSubjects>().profileCitySubject.Emit(InfoDataCity(tables, chosen));
    };
    const int before = data.me->profile.city;
    show(city);
    (void)OrUndo(api.InfoMeUpdate("city", std::to_string(city)), [this, show, city, before] {
        if (data.me->profile.city == city) show(before);
    });
}

// --- other players

Task<Outcome<>> Account::Relate(int userId, RelationshipType next, RelationshipType before,
                                Task<Outcome<>> asked) {
    const auto work = [](const Data& data, Relation& relation, int userId, RelationshipType next,
                         RelationshipType before, Task<Outcome<>> asked) -> Task<Outcome<>> {
        const std::weak_ptr<StructUser> player = data.me;
        const Outcome<> outcome = co_await asked;
        const bool stands = outcome || outcome.message == "Existed";
        if (!stands && data.IsSignedIn(player) && relation.Get(userId).Get() == next)
            relation.Set(userId, before);
        co_return outcome;
    };
    Relation& relation = app.Get<GSubjects>().relation;
    relation.Set(userId, next);
    return Entrust(app.loop, *this, work(data, relation, userId, next, before, std::move(asked)));
}

Task<Outcome<>> Account::Like(int userId) {
    const bool isLiked =
        app.Get<GSubjects>().relation.Get(userId).Get() == RelationshipType::LIKEME;
    return Relate(userId, isLiked ? RelationshipType::FRIEND : RelationshipType::MELIKE,
                  isLiked ? RelationshipType::LIKEME : RelationshipType::NONE, api.Like(userId));
}

Task<Outcome<>> Account::Dislike(int userId) {
    const bool isFriend =
        app.Get<GSubjects>().relation.Get(userId).Get() == RelationshipType::FRIEND;
    return Relate(userId, isFriend ? RelationshipType::LIKEME : RelationshipType::NONE,
                  isFriend ? RelationshipType::FRIEND : RelationshipType::MELIKE,
                  api.Dislike(userId));
}

Task<Outcome<>> Account::NameInviter(int userId) {
    constexpr int moon = 100;
    return Then(api.DiffuseInput(userId), [this](Nothing) { AddDust(0, moon); });
}
