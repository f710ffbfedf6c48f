#pragma once
#include <vector>

class App;
struct GuildMember;

// Who defends the guild in its war. Its leader chooses them.
void ShowDefence(App& app);
void ShowDefence(App& app, std::vector<GuildMember> members);
