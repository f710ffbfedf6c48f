#include "game/guild/view/GuildDetailView.h"

#include "engine/screen/canvas/ScrollView.h"
#include "game/battle/run/BattleScene.h"
#include "game/data/Data.h"
#include "game/data/GSubjects.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"
#include "game/guild/GuildService.h"

GuildDetailView::GuildDetailView(Object& object, GuildDetail detail)
    : Component(object),
      isInBattle(app.Find<BattleScene>()),
      content(object.Add<ScrollView>().content),
      guild(std::move(detail)) {
    content.size.x = GetOrAddRect(object).size.x;
    AddCard<GuildProfileHolder>("guildProfileHolder");
    AddCard<GuildRewardHolder>("guildRewardHolder");
    AddCard<GuildAnnounceHolder>("guildAnnounceHolder");
    // The members are hidden during battles, when players should not visit or remove each other.
    if (!isInBattle) AddCard<GuildMemberHolder>("guildMemberHolder");
    app.Get<GSubjects>().guildApplyAddSubject.Listen(*this, [this](const GuildApply& apply) {
        if (apply.guildId != guild.guild.id) return;
        guild.guild.applyStatus = apply.status;
        UpdateGuildCards();
    });
    app.Get<Data>().me->guild.Watch(*this, [this](const auto&) { UpdateGuildCards(); });
    app.Get<Data>().account.Watch(
        *this, &MyAccount::myGuild, [this](const std::optional<GuildDetail>& myGuild) {
            if (!myGuild || myGuild->guild.id != guild.guild.id || myGuild->members.empty()) return;
            guild = *myGuild;
            UpdateGuildCards();
        });
}

template <class Card>
void GuildDetailView::AddCard(const char* name) {
    Rect& card = content.AddChild(name).Place(43, 0, 2, 0);
    guildCards.push_back(&card.Add<Card>());
}

void GuildDetailView::UpdateGuildCards() {
    const UiKit& ui = app.Get<UiKit>();
    const GuildRole role =
        isInBattle ? GuildRole::OtherGuild : GetRoleInGuild(*app.Get<Data>().me, guild.guild);
    float top = ui.Dp(1);
    for (GuildCard* card : guildCards) {
        card->Show(guild, role);
        if (!card->object.IsSelfActive()) continue;
        card->rect.setYTop(top);
        top += card->rect.size.y + ui.Dp(1);
    }
    content.size.y = top + ui.Dp(1);
}
