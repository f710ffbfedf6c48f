#pragma once

class App;
struct GuildPkDefenceResponse;

// Who defends the guild in its war. Its leader chooses them: for today, or once somebody has
// attacked it, for tomorrow.
void ShowDefence(App& app);
void ShowDefence(App& app, GuildPkDefenceResponse defence);
