#include <algorithm>

#include "engine/screen/canvas/TableView.h"
#include "game/account/Api.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/GuildWarRequests.h"
#include "game/data/Data.h"
#include "game/data/GuildRules.h"
#include "game/data/RichText.h"
#include "game/data/StructUser.h"
#include "game/guild/view/OpenGuildScreens.h"
#include "game/guild/war/GuildWarSeason.h"
#include "game/ui/view/Dialog.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/PlayerName.h"
#include "game/ui/view/RunInScene.h"

namespace {

class GuildWarDefenceList : public TableView<GuildMember> {
public:
    using TableView::TableView;

    bool isGuildLeader = false;
    // The members who defend the guild today. Empty unless the list's check marks select the
    // defenders for tomorrow.
    std::vector<std::int32_t> todaysDefenders;
    void ToggleDefender(int row);
    int CountSelectedDefenders() const {
        return int(std::ranges::count(tableData, true, &GuildMember::selected));
    }

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(7.5f); }
};

// Shortens numbers from 1000 on: "1.2K".
std::string FormatContribution(int contribution) {
    if (contribution < 1000) return std::to_string(contribution);
    const int tenths = (contribution + 50) / 100;
    return std::to_string(tenths / 10) + "." + std::to_string(tenths % 10) + "K";
}

class GuildWarDefenceRow : public TableViewCell<GuildMember> {
public:
    explicit GuildWarDefenceRow(Object& object)
        : TableViewCell(object),
          ui(app.Get<UiKit>()),
          holder(rect.AddChild("holder").Place(35, 6, 4, 0)),
          avatar(holder.AddChild("avatar").Place(6, 6, 0, 0).Add<Image>()),
          name(holder.AddChild("name").Place(20, 3, 7.5f, 0.2f).Add<Label>()),
          stats(holder.AddChild("stats").Place(20, 2.5f, 7.5f, 3.25f).Add<Label>()),
          checkbox(holder.AddChild("selected").Place(3.5f, 3.5f, 30, 1.25f).Add<Image>()) {
        avatar.cornerRadius = ui.Dp(1.5f);
        name.style = ui.Font(15, UiKit::title, Align::Left, true);
        stats.style = ui.Font(13);
    }

    void UpdateContent(const GuildMember& member) override {
        auto& list = static_cast<GuildWarDefenceList&>(*tableView);
        LoadUrlAndInto(avatar, member.image, ImageType::s256Square);
        OnTap(avatar.rect, [&app = app, user = member.user] {
            OpenProfile(app, user, ItemSchemeType::GuildWar);
        });
        ShowPlayerName(name, member.name);
        stats.text = AttributeIcon(TextIcon::EquipmentScore) + " " + std::to_string(member.score) +
                     "  " + AttributeIcon(TextIcon::Contribution) + " " +
                     FormatContribution(member.contribution);
        if (std::ranges::count(list.todaysDefenders, member.user) > 0) stats.text += "  今天防守";
        checkbox.rect.SetVisible(list.isGuildLeader);
        checkbox.picture = member.selected ? "checkboxSelected" : "checkboxNormal";
        if (list.isGuildLeader)
            OneClickRx(holder, [this, &list] { list.ToggleDefender(dataIndex); });
    }

private:
    const UiKit& ui;
    Rect& holder;
    Image& avatar;
    Label& name;
    Label& stats;
    Image& checkbox;
};

void GuildWarDefenceList::ToggleDefender(int row) {
    GuildMember& member = tableData[row];
    if (!member.selected && CountSelectedDefenders() >= MaxDefenceMemberCount)
        return ToastPlayer(
            app, "最多只能选择 " + std::to_string(MaxDefenceMemberCount) + " 名成员作为防守成员");
    member.selected = !member.selected;
    UpdateOneCell(row);
}

GuildWarDefenceList::Cell& GuildWarDefenceList::MakeCell(Object& object) {
    return object.Add<GuildWarDefenceRow>();
}

class AlertGuildPkDefenceEditor : public Dialog {
public:
    AlertGuildPkDefenceEditor(Object& object, GuildPkDefenceResponse defence);
    void Start() override;
    void Update() override;

private:
    void ShowTomorrowsDefenders(const std::vector<std::int32_t>& tomorrow);
    std::vector<std::int32_t> GetSelectedIds() const;
    Task<> ConfirmDefenders();

    GuildWarDefenceList& list;
    Label& title;
    std::vector<std::int32_t> savedDefenderIds;
};

AlertGuildPkDefenceEditor::AlertGuildPkDefenceEditor(Object& object, GuildPkDefenceResponse defence)
    : Dialog(object),
      list(holder.AddChild("membersListView").Place(43, 39.5f, 0, 4.5f).Add<GuildWarDefenceList>()),
      title(AddTitle("", 1.25f)) {
    const Data& data = app.Get<Data>();
    list.isGuildLeader = AmIOwner(*data.me, data.me->guild.Get().value_or(Guild{}));
    if (!list.isGuildLeader) {
        std::erase_if(defence.members, [](const GuildMember& member) { return !member.selected; });
        std::ranges::stable_sort(defence.members, std::greater{}, &GuildMember::score);
    }
    list.tableData = std::move(defence.members);
    list.padding = {ui.Dp(1), 0};
    if (list.isGuildLeader && !defence.tomorrow.empty()) ShowTomorrowsDefenders(defence.tomorrow);
    savedDefenderIds = GetSelectedIds();
}

void AlertGuildPkDefenceEditor::ShowTomorrowsDefenders(const std::vector<std::int32_t>& tomorrow) {
    list.todaysDefenders = GetSelectedIds();
    for (GuildMember& member : list.tableData)
        member.selected = std::ranges::count(tomorrow, member.user) > 0;
}

void AlertGuildPkDefenceEditor::Start() {
    Open(54.5f);
    list.UpdateContents();
    holder.AddChild("line").Place(43, 0.12f, 0, 44).Add<Image>("", UiKit::gray);
    AddButton("好", 46.5f).onClick = [this] {
        if (!list.isGuildLeader) return Dismiss();
        if (list.CountSelectedDefenders() != MaxDefenceMemberCount)
            return ToastPlayer(app,
                               "要选择 " + std::to_string(MaxDefenceMemberCount) + " 名防守成员……");
        if (GetSelectedIds() == savedDefenderIds) return Dismiss();
        app.loop.Run(*this, ConfirmDefenders());
    };
}

void AlertGuildPkDefenceEditor::Update() {
    title.text = (list.todaysDefenders.empty() ? "防守成员 " : "明天的防守成员 ") +
                 std::to_string(list.CountSelectedDefenders()) + " / " +
                 std::to_string(MaxDefenceMemberCount);
}

static const char* GetErrorText(std::string_view refusal) {
    if (refusal == "NoValidMembers") return "有成员离开了公会，重新选一下吧……";
    if (refusal == "NotGuildLeader") return "只有会长可以选择防守成员……";
    return nullptr;
}

std::vector<std::int32_t> AlertGuildPkDefenceEditor::GetSelectedIds() const {
    std::vector<std::int32_t> selectedIds;
    for (const GuildMember& member : list.tableData)
        if (member.selected) selectedIds.push_back(member.user);
    return selectedIds;
}

Task<> AlertGuildPkDefenceEditor::ConfirmDefenders() {
    std::optional<LoadingOverlay> loadingOverlay(app);
    auto& api = app.Get<Api>();
    const Response<> response = co_await api.Call<GuildPkDefenceSetRequest>(GetSelectedIds());
    Response<GuildPkDefenceResponse> newDefence;
    if (response) newDefence = co_await api.Call<GuildPkDefenceGetRequest>();
    loadingOverlay.reset();
    const char* refusal = GetErrorText(response.message);
    if (!response && !refusal) co_return ToastPlayer(app, noNetworkText);
    if (refusal) ToastPlayer(app, refusal);
    if (!newDefence.data.tomorrow.empty()) ToastPlayer(app, "明天生效");
    if (refusal) ShowGuildDefenders(app);
    Dismiss();
}

}  // namespace

void ShowGuildDefenders(App& app, GuildPkDefenceResponse defence) {
    Open<AlertGuildPkDefenceEditor>(app, "AlertGuildPkDefenceEditor", std::move(defence));
}

static Task<> LoadAndShowDefence(App& app) {
    auto defence =
        co_await WithLoadingOverlay(app, app.Get<Api>().Call<GuildPkDefenceGetRequest>());
    if (defence)
        ShowGuildDefenders(app, std::move(defence.data));
    else if (defence.message == "NoEnoughMembers")
        app.Get<MessageDisplay>().Alert("公会成员不足……");
    else
        ToastPlayer(app, noNetworkText);
}

void ShowGuildDefenders(App& app) { RunInScene(app, LoadAndShowDefence(app)); }
