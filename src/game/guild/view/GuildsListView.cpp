#include "game/guild/view/GuildsListView.h"

#include "game/account/Api.h"
#include "game/account/requests/GuildRequests.h"
#include "game/data/GSubjects.h"
#include "game/data/GuildDetail.h"
#include "game/data/GuildRules.h"
#include "game/guild/GuildService.h"
#include "game/guild/view/GuildDetailScreen.h"
#include "game/guild/view/GuildParts.h"
#include "game/ui/view/ButtonState.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/PlayerName.h"

namespace {

class GuildsListCell : public TableViewCell<Guild> {
public:
    explicit GuildsListCell(Object& object);
    void UpdateContent(const Guild& newGuild) override;

private:
    const UiKit& ui;
    Guild guild;
    Rect& holder;
    Image& avatar;
    Label &name, &announce, &members;
    Rect& applyButton;
};

GuildsListCell::GuildsListCell(Object& object)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      holder(rect.AddChild("holder").Place(43, 12, 2, 0)),
      avatar(holder.AddChild("avatar").Place(8, 8, 2, 2).Add<Image>()),
      name(holder.AddChild("guildName").Place(19, 3, 11.5f, 1.8f).Add<Label>()),
      announce(holder.AddChild("announcement").Place(19, 2.5f, 11.5f, 4.9f).Add<Label>()),
      members(holder.AddChild("membersCountNice").Place(9, 2.5f, 14.5f, 7.7f).Add<Label>()),
      applyButton(holder.AddChild("applyButton").Place(10, 4, 31, 4)) {
    ui.Card(holder);
    avatar.cornerRadius = ui.Dp(1.5f);
    name.style = ui.Font(15, UiKit::title, Align::Left, true);
    announce.style = ui.Font(13, UiKit::faded);
    members.style = ui.Font(13);
    holder.AddChild("membersIcon").Place(2.5f, 2.5f, 11.5f, 7.7f).Add<Image>("friends");
    ui.Button(applyButton, "", ButtonType::Blue, 13);
    OneClickRx(applyButton, [this] {
        if (guild.applyStatus != GuildApplyStatus::None) return;
        PlaySFX(app, "tap");
        auto& service = app.Get<GuildService>();
        app.loop.Run(service, service.GuildApplyCreateByIdAsync(guild.id));
    });
    OnTap(holder, [this] { ShowGuild(app, guild.id); });
}

void GuildsListCell::UpdateContent(const Guild& newGuild) {
    guild = newGuild;
    LoadUrlAndInto(avatar, guild.avatar, ImageType::s256Square);
    ShowGuildName(name, guild);
    ShowPlayerName(announce, guild.announce);
    members.text = std::to_string(guild.members) + "/" + std::to_string(maxGuildMembers);
    const bool canApply = guild.applyStatus == GuildApplyStatus::None;
    SetButtonState(applyButton, canApply ? "申请加入" : "已申请", canApply);
}

}  // namespace

GuildsListView::GuildsListView(Object& object)
    : TableView(object),
      pager(
          object.Add<Pager>(app.Get<UiKit>().Dp(40), [this](int page) { return LoadPage(page); })),
      emptyHint(rect.AddChild("hint").Place(43, 6, 2, 24)) {
    const UiKit& ui = app.Get<UiKit>();
    padding = glm::vec2(ui.Dp(1));
    emptyHint.Add<Label>("还没有公会", ui.Font(15, UiKit::faded, Align::Centre));
    emptyHint.SetVisible(false);
    app.Get<GSubjects>().guildApplyAddSubject.Listen(*this, [this](const GuildApply& apply) {
        const auto guild = std::ranges::find(tableData, apply.guildId, &Guild::id);
        if (guild == tableData.end()) return;
        guild->applyStatus = apply.status;
        UpdateOneCell(int(guild - tableData.begin()));
    });
}

GuildsListView::Cell& GuildsListView::MakeCell(Object& object) {
    return object.Add<GuildsListCell>();
}

// Skips guilds that are listed already: a guild can move to a later page between two requests.
Task<Pager::PageResult> GuildsListView::LoadPage(int page) {
    const Response<GuildsResponse> response =
        co_await app.Get<Api>().Call<GuildsListGetRequest>(page);
    if (!response) co_return Pager::PageResult::Failed;
    for (const Guild& guild : response.data.guilds)
        if (std::ranges::find(tableData, guild.id, &Guild::id) == tableData.end())
            tableData.push_back(guild);
    emptyHint.SetVisible(tableData.empty());
    UpdateContents();
    co_return response.data.guilds.size() < listPageSize ? Pager::PageResult::Last
                                                         : Pager::PageResult::More;
}
