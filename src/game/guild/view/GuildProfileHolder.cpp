#include "engine/core/WallClock.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/RichText.h"
#include "game/data/StructMe.h"
#include "game/guild/GuildService.h"
#include "game/guild/view/GuildAvatar.h"
#include "game/guild/view/GuildCard.h"
#include "game/guild/view/GuildParts.h"
#include "game/guild/view/OpenGuildScreens.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/Badge.h"
#include "game/ui/view/ButtonState.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/WeakCallback.h"

static constexpr float width = 43;  // layout units

GuildProfileHolder::GuildProfileHolder(Object& object) : GuildCard(object) {
    rect.AddChild("banner").Place(width, 11, 0, 0).Add<Image>("guildBanner");
    AddGuildAvatar();
    AddGuildName();
    AddGuildRank();
    AddButtons();
}

void GuildProfileHolder::AddGuildAvatar() {
    Rect& frame = rect.AddChild("avatarHolder").Place(8, 8, 17.5f, 3.5f);
    ui.Card(frame).ninePatchCornerSize = ui.Dp(1.7f);
    avatar = &frame.AddChild("avatar").Place(7, 7, 0.5f, 0.5f).Add<Image>();
    avatar->cornerRadius = ui.Dp(1.3f);
    OneClickRx(frame, [this] { OnAvatarTapped(); });
}

void GuildProfileHolder::OnAvatarTapped() {
    const auto viewAvatar =
        WeakCallback(*this, [this] { ViewGuildAvatar(avatar->rect, guild.avatar); });
    if (!isLeader) return viewAvatar();
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {"查看公会头像", viewAvatar},
        {"上传新公会头像", [&app = app, &service = service] {
             ChooseGuildAvatar(app, service, [&app, &service](const std::string& name) {
                 app.loop.Run(service, service.GuildUpdateAsync(GuildService::Field::Avatar, name));
             });
         }}};
}

void GuildProfileHolder::AddGuildName() {
    name = &rect.AddChild("name").Place(31, 3, 6, 12.5f).Add<Label>();
    name->style = ui.Font(18, UiKit::title, Align::Centre, true);
    editButton = &rect.AddChild("edit").Place(4, 4, 0, 12);
    editButton->Add<Image>("edit");
    OnTap(*editButton, [this] { EditGuildName(app); });
}

void GuildProfileHolder::AddGuildRank() {
    rankHolder = &rect.AddChild("rank");
    rankHolder->Add<Image>("", UiKit::blueLight).cornerRadius = ui.Dp(1.5f);
    rankLabel = &rankHolder->Add<Label>("", ui.Font(13, UiKit::title, Align::Centre));
    OneClickRx(*rankHolder, [this] { ShowAlert(app, rankLabel->text); });
    idLabel = &rect.AddChild("niceId")
                   .Place(width, 3, 0, 20.4f)
                   .Add<Label>("", ui.Font(15, UiKit::faded, Align::Centre));
}

Rect& GuildProfileHolder::AddButton(const char* name, const char* text, ButtonType type) {
    Rect& button = rect.AddChild(name).Place(15, 5, 14, 25);
    ui.Button(button, text, type);
    return button;
}

void GuildProfileHolder::AddButtons() {
    giftButton = &AddButton("gift", "每日礼物", ButtonType::Yellow);
    OnTap(*giftButton, [this] { OpenGuildGifts(app); });
    warButton = &AddButton("pk", "公会战", ButtonType::Blue);
    OnTap(*warButton, [this] { OpenGuildWar(app); });
    applicationsButton = &AddButton("applies", "", ButtonType::BlueLight).Place(5, 5, 35, 25);
    applicationsButton->AddChild("icon").Place(3, 3, 1, 0.8f).Add<Image>("applies");
    OnTap(*applicationsButton, [this] { OpenGuildApplies(app); });
    applyButton = &AddButton("apply", "", ButtonType::Blue);
    OneClickRx(*applyButton, [this] {
        if (guild.applyStatus != GuildApplyStatus::None) return;
        PlaySFX(app, "tap");
        app.loop.Run(service, service.GuildApplyCreateByIdAsync(guild.id));
    });

    const auto addBadge = [](Rect& button, float left) -> Badge& {
        auto& badge = button.AddChild("badge").Add<Badge>();
        badge.object.Find<Rect>()->Place(3, 2, left, -0.5f);
        return badge;
    };
    auto& giftBadge = addBadge(*giftButton, 12.5f);
    const auto updateGiftCount = [this, &giftBadge](const auto&) {
        giftBadge.Set(service.CountClaimableGifts(app.Get<WallClock>().Now()));
    };
    app.Get<Data>().account.Watch(giftBadge, &MyAccount::myGuild, updateGiftCount);
    // Counts the gifts again on a new game day, when members can claim new ones.
    app.Get<Data>().account.Watch(giftBadge, &StructMe::timestamp, updateGiftCount);
    auto& reportsBadge = addBadge(*warButton, 12.5f);
    service.unreadAttackCount.Watch(reportsBadge,
                                    [&reportsBadge](int count) { reportsBadge.Set(count); });
    auto& appliesBadge = addBadge(*applicationsButton, 2.5f);
    service.newApplyCount.Watch(appliesBadge,
                                [&appliesBadge](int count) { appliesBadge.Set(count); });
}

void GuildProfileHolder::PlaceGuildButtons(GuildRole role) {
    const bool isMember = isLeader || role == GuildRole::Member;
    giftButton->SetVisible(isMember);
    warButton->SetVisible(isMember);
    applicationsButton->SetVisible(isLeader);
    applyButton->SetVisible(role == GuildRole::NoGuild);
    giftButton->setXLeft(ui.Dp(isLeader ? 3 : 6));
    warButton->setXLeft(ui.Dp(isLeader ? 19 : 22));
    const bool canApply = guild.applyStatus == GuildApplyStatus::None;
    SetButtonState(*applyButton, canApply ? "申请加入" : "已申请", canApply);
}

void GuildProfileHolder::Show(const GuildDetail& detail, GuildRole role) {
    guild = detail.guild;
    isLeader = role == GuildRole::Leader;
    rect.setHeight(ui.Dp(role == GuildRole::OtherGuild ? 26 : 34));
    LoadUrlAndInto(*avatar, guild.avatar, ImageType::s256Square);
    ShowGuildName(*name, guild);
    editButton->SetVisible(isLeader);
    editButton->setXLeft((ui.Dp(width) + name->GetTextSize().x) / 2);
    rankLabel->text =
        AttributeIcon(TextIcon::Points) +
        (detail.rank < 1 ? " 公会战暂无排名" : " 公会战第 " + std::to_string(detail.rank) + " 名");
    const float rankWidth = rankLabel->GetTextSize().x / ui.unit + 3;
    rankHolder->Place(rankWidth, 3, (width - rankWidth) / 2, 16.6f);
    idLabel->text = "公会 ID：" + std::to_string(guild.niceId);
    PlaceGuildButtons(role);
}
