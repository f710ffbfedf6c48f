#pragma once
#include "game/data/GuildRules.h"
#include "game/ui/view/UiKit.h"

class Badge;
class GuildMemberItem;
class GuildService;

// A card of a guild's page, which shows that guild as it stands now, as often as it is told. It
// takes the height that it needs, and hides where it has nothing to show.
class GuildCard : public Component {
public:
    explicit GuildCard(Object& object);
    virtual void Show(const GuildDetail& next, GuildRole role) = 0;

    Rect& rect;

protected:
    const UiKit& ui;
    GuildService& service;
    Image& background;
};

// Who the guild is, and the ways on from there.
class GuildProfileHolder : public GuildCard {
public:
    explicit GuildProfileHolder(Object& object);
    void Show(const GuildDetail& next, GuildRole role) override;

private:
    void AddAvatar();
    void AddName();
    void AddRank();
    void AddButtons();
    Rect& AddButton(const char* name, const char* text, ButtonType type);
    void PlaceButtons(GuildRole role);
    void TapAvatar();

    Guild guild;
    bool isLeader = false;
    Image* avatar = nullptr;
    Label *name = nullptr, *rank = nullptr, *number = nullptr;
    Rect *edit = nullptr, *pill = nullptr;
    Rect *gift = nullptr, *war = nullptr, *applies = nullptr, *apply = nullptr;
};

// What the members earn together.
class GuildRewardHolder : public GuildCard {
public:
    explicit GuildRewardHolder(Object& object);
    void Show(const GuildDetail& next, GuildRole role) override;

private:
    void Tap();
    Task<> Claim();

    int guildId = 0, rewardProgress = 0;
    Label* progress = nullptr;
    Rect* bar = nullptr;
    Badge* badge = nullptr;
};

class GuildAnnounceHolder : public GuildCard {
public:
    explicit GuildAnnounceHolder(Object& object);
    void Show(const GuildDetail& next, GuildRole role) override;

private:
    Label* content = nullptr;
    Rect* edit = nullptr;
};

class GuildMemberHolder : public GuildCard {
public:
    explicit GuildMemberHolder(Object& object);
    void Show(const GuildDetail& next, GuildRole role) override;

private:
    Label& title;
    std::vector<GuildMemberItem*> rows;
};
