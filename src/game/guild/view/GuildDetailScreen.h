#pragma once
#include "game/data/Guild.h"
#include "game/ui/view/Screen.h"

// Opens the page of a guild, or tells the player why that is not possible.
void ShowGuild(App& app, int guildId);

// The bar of a guild's page. Members can open the guild's chat there. Its menu is for reporting and
// leaving the guild or, for the leader, for disbanding it.
class GuildBar : public Component {
public:
    explicit GuildBar(Object& object);  // `object`: the screen's navigation bar
    void Show(const Guild& guild);      // the chat button is only visible for members
    void ShowGuildMenu();

    std::function<void()> onGuildLeft;  // called after the player has left or disbanded the guild

private:
    void ConfirmLeave(int guildId, bool isLeader);
    Task<> LeaveGuild(int guildId, bool isLeader);

    Rect& chatButton;
    Guild guild;
};
