#pragma once
#include "engine/core/App.h"

class StorySeasonRank;

// Reports a ranked duel to the game server as it ends. The player sees the result once the server
// has answered, or leaves without it.
class DuelReporter final : public Component {
public:
    explicit DuelReporter(Object& scene);  // which has its chapter already

private:
    Task<> Report(int medals);  // that the player had before the duel
    void TellWhyNot(const std::string& refusal);

    StorySeasonRank& duel;
};
