#include "engine/core/WallClock.h"
#include "game/data/RichText.h"
#include "game/data/StructMe.h"
#include "game/guild/GuildService.h"
#include "game/guild/view/GuildAvatar.h"
#include "game/guild/view/GuildCard.h"
#include "game/guild/view/GuildParts.h"
#include "game/guild/view/Pages.h"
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
    AddAvatar();
    AddName();
    AddRank();
    AddButtons();
}

void GuildProfileHolder::AddAvatar() {
    Rect& frame = rect.AddChild("avatarHolder").Place(8, 8, 17.5f, 3.5f);
    ui.Card(frame).corner = ui.Dp(1.7f);
    avatar = &frame.AddChild("avatar").Place(7, 7, 0.5f, 0.5f).Add<Image>();
    avatar->radius = ui.Dp(1.3f);
    OneClickRx(frame, [this] { TapAvatar(); });
}

void GuildProfileHolder::TapAvatar() {
    const auto view = WeakCallback(*this, [this] { ViewGuildAvatar(avatar->rect, guild.avatar); });
    if (!isLeader) return view();
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {"查看公会头像", view},
        {"上传新公会头像", [&app = app, &service = service] {
             ChooseGuildAvatar(app, service, [&app, &service](const std::string& name) {
                 app.loop.Run(service, service.GuildUpdateAsync(GuildService::Field::Avatar, name));
             });
         }}};
}

void GuildProfileHolder::AddName() {
    name = &rect.AddChild("name").Place(31, 3, 6, 12.5f).Add<Label>();
    name->style = ui.Font(18, UiKit::title, Align::Centre, true);
    edit = &rect.AddChild("edit").Place(4, 4, 0, 12);
    edit->Add<Image>("edit");
    OnTap(*edit, [this] { EditGuildName(app); });
}

void GuildProfileHolder::AddRank() {
    pill = &rect.AddChild("rank");
    pill->Add<Image>("", UiKit::blueLight).radius = ui.Dp(1.5f);
    rank = &pill->Add<Label>("", ui.Font(13, UiKit::title, Align::Centre));
    OneClickRx(*pill, [this] { ShowAlert(app, rank->text); });
    number = &rect.AddChild("niceId")
                  .Place(width, 3, 0, 20.4f)
                  .Add<Label>("", ui.Font(15, UiKit::faded, Align::Centre));
}

Rect& GuildProfileHolder::AddButton(const char* name, const char* text, ButtonType type) {
    Rect& button = rect.AddChild(name).Place(15, 5, 14, 25);
    ui.Button(button, text, type);
    return button;
}

void GuildProfileHolder::AddButtons() {
    gift = &AddButton("gift", "每日礼物", ButtonType::Yellow);
    OnTap(*gift, [this] { OpenGuildGifts(app); });
    war = &AddButton("pk", "公会战", ButtonType::Blue);
    OnTap(*war, [this] { OpenGuildWar(app); });
    applies = &AddButton("applies", "", ButtonType::BlueLight).Place(5, 5, 35, 25);
    applies->AddChild("icon").Place(3, 3, 1, 0.8f).Add<Image>("applies");
    OnTap(*applies, [this] { OpenGuildApplies(app); });
    apply = &AddButton("apply", "", ButtonType::Blue);
    OneClickRx(*apply, [this] {
        if (guild.applyStatus != GuildApplyStatus::None) return;
        PlaySFX(app, "tap");
        app.loop.Run(service, service.GuildApplyCreateByIdAsync(guild.id));
    });

    const auto badge = [](Rect& button, float left) -> Badge& {
        auto& badge = button.AddChild("badge").Add<Badge>();
        badge.object.Find<Rect>()->Place(3, 2, left, -0.5f);
        return badge;
    };
    auto& gifts = badge(*gift, 12.5f);
    const auto count = [this, &gifts](const auto&) {
        gifts.Set(service.CountGifts(app.Get<WallClock>().Now()));
    };
    app.Get<Data>().account.Watch(gifts, &MyAccount::myGuild, count);
    // Counts the gifts again on a new day, when new ones are available.
    app.Get<Data>().account.Watch(gifts, &StructMe::timestamp, count);
    auto& reports = badge(*war, 12.5f);
    service.pkUnreadCount.Watch(reports, [&reports](int count) { reports.Set(count); });
    auto& waiting = badge(*applies, 2.5f);
    service.newApplyCount.Watch(waiting, [&waiting](int count) { waiting.Set(count); });
}

void GuildProfileHolder::PlaceButtons(GuildRole role) {
    const bool isIn = isLeader || role == GuildRole::Member;
    gift->Show(isIn);
    war->Show(isIn);
    applies->Show(isLeader);
    apply->Show(role == GuildRole::NoGuild);
    gift->setXLeft(ui.Dp(isLeader ? 3 : 6));
    war->setXLeft(ui.Dp(isLeader ? 19 : 22));
    const bool isOpen = guild.applyStatus == GuildApplyStatus::None;
    SetButtonState(*apply, isOpen ? "申请加入" : "已申请", isOpen);
}

void GuildProfileHolder::Show(const GuildDetail& next, GuildRole role) {
    guild = next.guild;
    isLeader = role == GuildRole::Leader;
    rect.setHeight(ui.Dp(role == GuildRole::OtherGuild ? 26 : 34));
    LoadUrlAndInto(*avatar, guild.avatar, ImageType::s256Square);
    ShowGuildName(*name, guild);
    edit->Show(isLeader);
    edit->setXLeft((ui.Dp(width) + name->Preferred().x) / 2);
    rank->text =
        AttributeIcon(19) +
        (next.rank < 1 ? " 公会战暂无排名" : " 公会战第 " + std::to_string(next.rank) + " 名");
    const float wide = rank->Preferred().x / ui.unit + 3;
    pill->Place(wide, 3, (width - wide) / 2, 16.6f);
    number->text = "公会 ID：" + std::to_string(guild.niceId);
    PlaceButtons(role);
}
