#pragma once
#include "engine/core/App.h"

class StoryGuildWar;

// Reports an attack on a guild to the game server as it ends. The player sees the result once the
// server has answered, or leaves without it.
class AttackReporter final : public Component {
public:
    explicit AttackReporter(Object& scene);  // which has its chapter already

private:
    Task<> Report();
    void TellWhyNot(const std::string& refusal);
};
