#pragma once
#include <string>
#include <string_view>

class Data;
class Storage;

// Values that this phone stores for its players. Most exist once for each player, and code accesses
// those of the player who is signed in.
class GPlayerPrefs {
public:
    GPlayerPrefs(Storage& storage, const Data& data) : storage(storage), data(data) {}
    GPlayerPrefs(const GPlayerPrefs&) = delete;

    template <class T>  // std::int32_t, bool or std::string
    class Value {
    public:
        // If the name starts with a colon, each player has a value of their own. Otherwise, all
        // players of this phone share it.
        Value(const GPlayerPrefs& prefs, std::string_view name, T defaultValue = {})
            : prefs(prefs), name(name), defaultValue(std::move(defaultValue)) {}

        T Get() const;
        void Set(const T& value) const;
        std::string GetStorageKey() const { return prefs.GetStorageKey(name); }

    private:
        const GPlayerPrefs& prefs;
        const std::string_view name;
        const T defaultValue;
    };
    using Number = Value<std::int32_t>;

    // The equipment scores of the four loadouts that were last sent to the game server, and the
    // number of the loadout that was in use then.
    const Number lastSentScoreOfLoadoutA{*this, ":LookScoreKeyA"},
        lastSentScoreOfLoadoutB{*this, ":LookScoreKeyB"},
        lastSentScoreOfLoadoutC{*this, ":LookScoreKeyC"},
        lastSentScoreOfLoadoutD{*this, ":LookScoreKeyD"}, lastSentLoadout{*this, ":LookScheme"};

    const Number seenAchievementCount{*this, ":AchievementHasReadCount"};
    const Number unreadPvpRecordCount{*this, ":PvpRecordsUnReadCount"};
    // The player's level when they last opened the screen with rewards for levels.
    const Number levelAtLastRewardsVisit{*this, ":LevelRewardsLastAccessLevel"};

    // How often the player has started the tutorial battle since they last won or quit it.
    const Number firstRunStartCount{*this, ":FirstDream"};

    // Result of a ranked duel that the game server has not confirmed yet, as JSON.
    const Value<std::string> unconfirmedDuelReport{*this, ":DuelReport"};
    // A ranked duel that the player has paid for, but whose battle has not started yet, as JSON.
    const Value<std::string> paidDuel{*this, ":PaidDuel"};

    // Unread applications to the player's guild, and the id of the newest application that was
    // read.
    const Number unreadGuildApplicationCount{*this, ":NewGuildApplyCountKey"};
    const Number lastReadGuildApplicationId{*this, ":LastGuildApplyReadId"};
    // The time of the day's first application to a guild, as yyyy-MM-dd HH:mm:ss, and the number of
    // applications on that day, which is limited. Applications by Guild::niceId are not counted.
    const Value<std::string> firstDailyGuildApplicationTime{*this, ":GuildApplyDate"};
    const Number dailyGuildApplicationCount{*this, ":GuildApplyCount"};

    // Result of an attack in the guild war that the game server has not confirmed yet, as JSON.
    const Value<std::string> unconfirmedAttackReport{*this, ":GuildAttackReport"};
    // A request to start an attack in the guild war whose battle has not loaded yet: the ids of the
    // match between the two guilds and of the request, as JSON.
    const Value<std::string> unconfirmedAttackStart{*this, ":GuildAttackStart"};

    const Value<bool> sortsItemsByType{*this, "SortByPosition"};  // false: by suit
    const Value<bool> musicOn{*this, "music", true}, sfxOn{*this, "sfx", true};

private:
    std::string GetStorageKey(std::string_view name) const;

    Storage& storage;
    const Data& data;
};
