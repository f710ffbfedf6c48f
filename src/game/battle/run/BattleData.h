#pragma once
#include "engine/core/App.h"
#include "game/battle/rooms/TerrainMain.h"
#include "game/battle/run/BattleKind.h"
#include "game/battle/run/Config.h"
#include "game/battle/run/MatchData.h"
#include "game/battle/run/NetworkData.h"
#include "game/battle/run/RunResult.h"
#include "game/data/Data.h"

constexpr int countPassMax = 20;

// Who plays, and what that brings.
struct BattleParticipants {
    std::shared_ptr<StructUser> userDataP1, userDataP2;  // the second may be missing
    // Whose equipment drives the boss, room by room; the last one's in all that follow.
    std::vector<std::shared_ptr<StructUser>> bosses;
    RunReward reward;  // by winning; once the battle is over, as it has ended
};

struct StructInfos;
BattleParticipants MakeParticipants(const Tables& tables, const StructInfos& infos);

struct BattleDataStruct : BattleParticipants {
    int map = 0;       // 1 to 6
    int levelMap = 1;  // makes the enemies strong
    std::vector<std::int32_t> listPassID;
    std::vector<PassGrid> listTerrain;  // the room of each pass

    Role role;
    const BattleKind* kind = nullptr;
    int story = 0;  // 0: none

    ResultUIType resultClient{};
    std::string dialogueFriend;  // what the companion has said, for a report
    int willDoorActive = -1;     // the pass whose door was opened: built again, it opens at once
};

// The battle that is prepared or played, the same on each of its peers.
class BattleData {
public:
    explicit BattleData(App& app);  // which has its data, match, config, tables and grids already

    // Prepares the next battle. Throws when the tables lack what it needs.
    void Init(BattleParticipants room, Role role, int story = 0);
    BattleDataStruct info;

    // The pass that is played. The server moves on; the network tells the clients.
    Property<int> indexPass;
    bool IsInLastPass() const;
    std::int32_t GetCurrentPassID() const { return info.listPassID.at(indexPass.Get()); }
    TerrainType GetCurrentPassType() const;
    RoomDefinition GetRoomDefinition(int pass) const;

    const BattleKind& Kind() const { return *info.kind; }
    bool IsMap(int map) const { return info.map == map; }

    bool IsP1() const;                             // the player of this client
    const StructUser* GetFriendUserData() const {  // also while the other is away
        return (IsP1() ? info.userDataP2 : info.userDataP1).get();
    }
    const StructUser* GetPlayerBoss() const;  // of the current pass
    // One of the players of this battle, as they were when it began.
    std::shared_ptr<StructUser> FindParticipant(const StructUser& user) const;
    bool HasLaterBoss() const;

    static constexpr double timeWaitForFriend = 30;  // seconds, as all of these
    static constexpr double timeServerLife = 900;
    static constexpr double timeServerLifeCountDown = 120;

private:
    int LevelOf(const StructUser& user) const;
    int DetermineMapDifficultyLevel() const;
    int DetermineMapType() const;
    void GetTerrainList();
    void Log() const;

    const Data& data;
    const MatchData& match;
    const Config& config;
    const Tables& tables;
    const PassGrids& grids;
    const Logger& log;
};
