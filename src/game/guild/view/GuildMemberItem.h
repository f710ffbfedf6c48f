#pragma once
#include "game/data/GuildDetail.h"
#include "game/data/GuildRules.h"
#include "game/ui/view/UiKit.h"

// A row in a guild's list of members: with a heart to like the member or, for the leader, a menu.
class GuildMemberItem : public Component {
public:
    explicit GuildMemberItem(Object& object);
    void Show(const GuildMember& shownMember, const Guild& guild, GuildRole myRole);

private:
    enum class Action { Nothing, Like, MemberMenu };
    void ShowMemberAction(Action newAction, bool isOtherMember);
    void OpenMemberMenu();

    const UiKit& ui;
    GuildMember member;
    int guildId = 0;
    Image& photo;
    Label &name, &memberStatsLabel;
    Rect& leaderTag;
    WeakRef<Rect> button{};
    Action shownMemberAction = Action::Nothing;
};
