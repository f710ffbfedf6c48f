#include "game/guild/view/GuildCard.h"

#include "engine/core/Unicode.h"
#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/RichText.h"
#include "game/data/UserData.h"
#include "game/guild/GuildChanges.h"
#include "game/guild/GuildService.h"
#include "game/guild/view/GuildMemberItem.h"
#include "game/guild/view/GuildParts.h"
#include "game/guild/view/OpenGuildScreens.h"
#include "game/store/PayService.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/Badge.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"

GuildCard::GuildCard(Object& object)
    : Component(object),
      rect(GetOrAddRect(object)),
      ui(app.Get<UiKit>()),
      service(app.Get<GuildService>()),
      background(ui.Card(rect)) {}

// Background of the reward's card while the reward can be claimed.
static constexpr Color claimableColor{0.886f, 0.984f, 0.918f, 1};

GuildRewardHolder::GuildRewardHolder(Object& object) : GuildCard(object) {
    rect.setHeight(ui.Dp(11));
    rect.AddChild("title")
        .Place(20, 3, 5, 2)
        .Add<Label>("<sprite name=\"moon\"> 公会奖励",
                    ui.Font(15, UiKit::title, Align::Left, true));
    rewardProgressLabel = &rect.AddChild("progress")
                               .Place(15, 3, 23, 2)
                               .Add<Label>("", ui.Font(15, UiKit::title, Align::Right, true));
    Rect& track = rect.AddChild("progressBar").Place(33, 2, 5, 6.5f);
    track.Add<Image>("", UiKit::gray).cornerRadius = ui.Dp(1);
    track.clipsChildren = true;
    rewardProgressBar = &track.AddChild("fill").Place(33, 2, 0, 0);
    rewardProgressBar->Add<Image>("", UiKit::purple).cornerRadius = ui.Dp(1);
    badge = &rect.AddChild("badge").Add<Badge>();
    badge->object.Find<Rect>()->Place(3, 2, 40.5f, -0.5f);
    OneClickRx(rect, [this] { ClaimOrExplainReward(); });
}

void GuildRewardHolder::Show(const GuildDetail& detail, GuildRole role) {
    rect.SetVisible(role == GuildRole::Leader || role == GuildRole::Member);
    guildId = detail.guild.id;
    rewardProgress = detail.stats.rewardProgress;
    rewardProgressLabel->text =
        std::to_string(rewardProgress) + "/" + std::to_string(fullGuildProgress);
    const float progressFraction = std::min(1.0f, float(rewardProgress) / fullGuildProgress);
    rewardProgressBar->SetVisible(progressFraction > 0);
    const bool isFull = rewardProgress >= fullGuildProgress;
    rewardProgressBar->object.Find<Image>()->color = isFull ? UiKit::green : UiKit::purple;
    background.color = isFull ? claimableColor : UiKit::white;
    badge->Set(isFull);
    rewardProgressBar->setWidth(std::max(ui.Dp(2), ui.Dp(33) * progressFraction));
}

void GuildRewardHolder::ClaimOrExplainReward() {
    if (rewardProgress >= fullGuildProgress) {
        PlaySFX(app, "tap");
        return app.loop.Run(*this, ClaimGuildReward());
    }
    const std::string contribution = AttributeIcon(TextIcon::Contribution);
    std::string text =
        "100 公会奖励可兑换 <sprite name=\"moon\">10 月尘\n\n每个匹配胜场或排位对局\n将获得 " +
        contribution + "1 贡献\n为所有公会成员提供 1 公会奖励\n每天最多 10 次";
    if (HasPaymentService(app.Get<Data>()))
        text += "\n\n开通公会月卡将获得 " + contribution + "200 贡献\n公会所有成员公会奖励 + 200";
    ShowAlert(app, std::move(text), "公会奖励");
}

Task<> GuildRewardHolder::ClaimGuildReward() {
    const auto response = co_await WithLoadingOverlay(
        app, app.Get<Account>().Execute<GuildRewardProgressClaimRequest>(guildId));
    if (!response) co_return ToastPlayer(app, "公会奖励领取失败！");
    ShowAlert(app, "获得了 <sprite name=\"moon\"> " + response.data.content + " 月尘！");
}

GuildAnnounceHolder::GuildAnnounceHolder(Object& object) : GuildCard(object) {
    AddCardTitle(rect, "公告");
    content = &rect.AddChild("content").Place(32, 3, 4, 7).Add<Label>("", ui.Font(15));
    content->spacing = {ui.Dp(0.7f), ui.Dp(0.7f)};
    content->usesMarkup = false;
    content->verticalAlign = 0;
    editButton = &rect.AddChild("edit").Place(4, 4, 37, 6.25f);
    editButton->Add<Image>("edit");
    OnTap(*editButton, [this] { EditGuildAnnounce(app); });
}

void GuildAnnounceHolder::Show(const GuildDetail& detail, GuildRole role) {
    const std::string& text = detail.guild.announce;
    content->text = IsBlank(text) ? notEnteredText : text;
    const float height = content->GetTextSize(content->rect.size.x).y;
    content->rect.setHeight(height);
    rect.setHeight(ui.Dp(10) + height);
    editButton->SetVisible(role == GuildRole::Leader);
}

GuildMemberHolder::GuildMemberHolder(Object& object)
    : GuildCard(object), title(AddCardTitle(rect, "")) {}

void GuildMemberHolder::Show(const GuildDetail& detail, GuildRole role) {
    // position of the first row, and distance from row to row, in layout units
    constexpr float firstRow = 7.5f, pitch = 7.5f;
    std::vector<GuildMember> members = detail.members;
    const auto sortKey = [&](const GuildMember& member) {
        return std::tuple(member.user != detail.guild.user, -member.score, member.user);
    };
    std::ranges::sort(members, {}, sortKey);
    title.text =
        "成员（" + std::to_string(members.size()) + "/" + std::to_string(maxGuildMembers) + "）";
    for (; rows.size() > members.size(); rows.pop_back()) rows.back()->object.Destroy();
    while (rows.size() < members.size())
        rows.push_back(&rect.AddChild("GuildMemberItem")
                            .Place(37.5f, 6, 4, firstRow + pitch * float(rows.size()))
                            .Add<GuildMemberItem>());
    for (std::size_t i = 0; i < members.size(); ++i) rows[i]->Show(members[i], detail.guild, role);
    rect.setHeight(ui.Dp(11.25f + pitch * float(members.size()) - 1.5f));
    rect.SetVisible(!members.empty());
}
