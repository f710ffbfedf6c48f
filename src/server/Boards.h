#pragma once
#include <cstdint>
#include <vector>

class GameServer;

// The boards of the level and of the equipment stand from one morning to the next. The game's first
// are made when somebody looks at them. The file keeps them; who looks finds them here, so that a
// page takes no longer with 50,000 players.
class Boards {
public:
    struct Standing {
        std::int32_t player, province, value;
        bool isListed = true;
    };
    using Board = std::vector<Standing>;  // the best first, of equals who came first to the game

    explicit Boards(GameServer& server) : server(server) {}

    const Board& ByMedal() { return Load(), byMedal; }
    const Board& ByScore() { return Load(), byScore; }

    void Settle();                    // between two requests: those of a new morning
    void Renew(std::int32_t player);  // who has moved to another province, or is found no more

private:
    void Load();

    GameServer& server;
    std::int64_t morning = 0;  // of those that lie here
    Board byMedal, byScore;
};
