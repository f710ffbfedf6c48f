#pragma once
#include "game/data/GuildRules.h"
#include "game/ui/view/UiKit.h"

// A member in a guild's list: a heart to like them or, for the leader, what can be done about them.
class GuildMemberItem : public Component {
public:
    explicit GuildMemberItem(Object& object);
    void Show(const GuildMember& next, const Guild& guild, GuildRole role);

private:
    enum class Action { Nothing, Like, Operations };
    void ShowAction(Action next, bool isSomebodyElse);
    void OnOpsBtnClick();

    const UiKit& ui;
    GuildMember member;
    int guildId = 0;
    Image& photo;
    Label &name, &numerical;
    Rect& leader;
    WeakRef<Rect> button{};
    Action offer = Action::Nothing;
};
