#pragma once
#include "game/data/Guild.h"
#include "game/ui/view/Screen.h"

// The page of any guild, or a word that it is gone.
void ShowGuild(App& app, int guildId);

// What the bar of a guild's page offers: members talk, leave or, as leader, end the guild.
class GuildBar : public Component {
public:
    explicit GuildBar(Object& object);  // of the screen's navigation bar
    void Show(const Guild& guild);      // without one it hides
    void ShowMenu();

    std::function<void()> onGuildLeft;  // the player has

private:
    void ConfirmLeave(int guildId, bool isLeader);
    Task<> LeaveGuild(int guildId, bool isLeader);

    Rect& chat;
    Guild guild;
};
