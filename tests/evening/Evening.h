#pragma once
#include <nlohmann/json.hpp>

#include "tests/evening/Pair.h"

// What is lost on an evening: the n-th request of a phone to a path, or its answer, and perhaps all
// that follows for a while.
struct Loss {
    std::string phone, path;
    int time = 0;
    Fate fate{};
    bool isLineDead = false;

    std::string Name() const {
        return phone + " " + path + " " + std::to_string(time) +
               (fate == Fate::IsLost ? " request" : " answer") + (isLineDead ? " onwards" : "");
    }
};

// They do what friends do, step by step.
struct Evening : Pair {
    explicit Evening(Loss loss = {}) : loss(std::move(loss)) {
        for (Guest* who : {&ann, &bob}) {
            TestPlayer(world, who->name).Edit([](PlayerRecord& record) {
                StructMe& me = record.me;
                me.profile.star = me.profile.moon = 5000;
                me.dream.moonChest0 = me.dream.gemChest = 1;
                me.achievements = {{1}};
                for (const LookMeta& hat : AllTables().GetLooks(ItemType::HEAD))
                    if (hat.level == 1)
                        me.item.push_back({.itemId = hat.id, .count = 1, .type = ItemType::HEAD});
            });
            who->line.fateOf = [this, who](const std::string& path) {
                world.server.random = RandomSource(1);  // whatever was asked before
                return FateOf(*who, path);
            };
        }
        world.server.database.Execute("INSERT INTO photo VALUES ('badge', 1, x'', x'')");
        world.server.Commit();
    }

    void Play();

    // --- for its steps, each of which waits for so many frames at most

    // Insists, but while the line is cut, they go on with what comes next.
    template <class Tap>
    void Do(Guest& who, Tap tap, std::function<bool()> hasIt = {}, int line = __builtin_LINE()) {
        who.wishes.push_back(who.Insist(std::move(tap), std::move(hasIt)));
        const double soon = who.Now() + 1;
        Wait([&] { return HasAll(who) || (who.Now() >= soon && who.line.IsCut()); }, line);
    }
    // Both look on until they have all that they want, and it is so.
    void Await(
        const std::function<bool()>& isSo = [] { return true; }, int line = __builtin_LINE()) {
        Wait([&] { return HasAll(ann) && HasAll(bob) && isSo(); }, line);
    }
    // Both look for a battle until they are in the same, win it, and come home.
    void Fight(void (*search)(Guest&), int line = __builtin_LINE()) {
        for (Guest* who : {&ann, &bob})
            who->wishes.push_back(who->Insist([=, this] { return Meet(this, who, search); }));
        Await([] { return true; }, line);
        EndBattles(RunOutcome::Won);
        for (Guest* who : {&ann, &bob}) who->scenes.GoScene(LoadType::MAIN);
        Await([&] { return ann.scenes.IsHome() && bob.scenes.IsHome(); }, line);
    }

    // --- how it goes on

    static bool HasAll(const Guest& who) { return std::ranges::all_of(who.wishes, &Task<>::Done); }

    void Wait(const std::function<bool()>& isDue, int line) {
        if (!Happens(isDue, 150))
            throw std::runtime_error("waits in vain on line " + std::to_string(line));
    }

    Fate FateOf(Guest& who, const std::string& path) {
        const int time = ++who.asked[path];
        if (who.name != loss.phone || path != loss.path || time != loss.time) return Fate::Arrives;
        if (loss.isLineDead) who.line.cutUntil = Outside::now + 12;
        return loss.fate;
    }

    // --- battles, in which nobody fights

    // Who waits there alone for too long comes home.
    static Task<bool> Meet(Evening* evening, Guest* who, void (*search)(Guest&)) {
        search(*who);
        if (!co_await who->Sees([who] { return who->IsInBattle(); })) co_return false;
        const double latest = who->Now() + BattleData::timeWaitForFriend;
        const auto haveMet = [evening] {
            const Guest &ann = evening->ann, &bob = evening->bob;
            return ann.IsInBattle() && bob.IsInBattle() && ann.Room() == bob.Room();
        };
        co_await Until(who->app.loop, [&] { return haveMet() || who->Now() >= latest; });
        if (haveMet()) co_return true;
        evening->EndBattles(RunOutcome::Lost);
        who->scenes.GoScene(LoadType::MAIN);
        co_return false;
    }

    void EndBattles(RunOutcome end) {
        for (BattleReport& battle : std::exchange(battles, {})) {
            const bool isTheirs = battle.matchRoomId == ann.Room();  // or they have given it up
            for (const Guest* who : {&ann, &bob})
                battle.ends.push_back({who->Id(), isTheirs ? end : RunOutcome::Lost});
            Report(battle, 0);
        }
    }

    const Loss loss;
};

// All that phones and server know in the end, by its place, but for times.
nlohmann::json EndOf(Evening& evening);
