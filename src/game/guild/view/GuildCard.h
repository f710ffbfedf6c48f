#pragma once
#include "game/data/GuildDetail.h"
#include "game/data/GuildRules.h"
#include "game/ui/view/UiKit.h"

class Badge;
class GuildMemberItem;
class GuildService;

// A card on a guild's page. The card sets its own height, and hides itself if it has nothing to
// show.
class GuildCard : public Component {
public:
    explicit GuildCard(Object& object);
    virtual void Show(const GuildDetail& detail, GuildRole role) = 0;

    Rect& rect;

protected:
    const UiKit& ui;
    GuildService& service;
    Image& background;
};

// Shows the guild's picture, name and rank, with buttons for gifts, war and applications.
class GuildProfileHolder : public GuildCard {
public:
    explicit GuildProfileHolder(Object& object);
    void Show(const GuildDetail& detail, GuildRole role) override;

private:
    void AddGuildAvatar();
    void AddGuildName();
    void AddGuildRank();
    void AddButtons();
    Rect& AddButton(const char* name, const char* text, ButtonType type);
    void PlaceGuildButtons(GuildRole role);
    void OnAvatarTapped();

    Guild guild;
    bool isLeader = false;
    Image* avatar = nullptr;
    Label *name = nullptr, *rankLabel = nullptr, *idLabel = nullptr;
    Rect *editButton = nullptr, *rankHolder = nullptr;
    Rect *giftButton = nullptr, *warButton = nullptr, *applicationsButton = nullptr,
         *applyButton = nullptr;
};

// Shows the player's progress towards their next reward. All members contribute to it.
class GuildRewardHolder : public GuildCard {
public:
    explicit GuildRewardHolder(Object& object);
    void Show(const GuildDetail& detail, GuildRole role) override;

private:
    void ClaimOrExplainReward();
    Task<> ClaimGuildReward();

    int guildId = 0, rewardProgress = 0;
    Label* rewardProgressLabel = nullptr;
    Rect* rewardProgressBar = nullptr;
    Badge* badge = nullptr;
};

class GuildAnnounceHolder : public GuildCard {
public:
    explicit GuildAnnounceHolder(Object& object);
    void Show(const GuildDetail& detail, GuildRole role) override;

private:
    Label* content = nullptr;
    Rect* editButton = nullptr;
};

class GuildMemberHolder : public GuildCard {
public:
    explicit GuildMemberHolder(Object& object);
    void Show(const GuildDetail& detail, GuildRole role) override;

private:
    Label& title;
    std::vector<GuildMemberItem*> rows;
};
