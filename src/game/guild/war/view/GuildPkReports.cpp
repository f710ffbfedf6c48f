#include "engine/core/WallClock.h"
#include "engine/screen/canvas/Markup.h"
#include "engine/screen/canvas/TableView.h"
#include "game/account/Api.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/GuildWarRequests.h"
#include "game/data/GameDay.h"
#include "game/data/RichText.h"
#include "game/guild/view/OpenGuildScreens.h"
#include "game/guild/war/GuildWarService.h"
#include "game/guild/war/view/GuildPkProgress.h"
#include "game/ui/view/Dialog.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/Pager.h"
#include "game/ui/view/PlayerName.h"
#include "game/ui/view/RunInScene.h"

static std::string FormatPoints(int icon, int points, bool isLoss) {
    return AttributeIcon(icon) + (isLoss ? " - " : " + ") + std::to_string(std::abs(points));
}
static std::string FormatPoints(int icon, int points) {
    return FormatPoints(icon, points, points < 0);
}

namespace {

// A row in the list of reports: the matchup of a day, or the fight of an attacker against one
// defender.
struct WarReportRow {
    std::optional<WarMatchup> matchup;
    GuildPkReportItem attack;  // only used if `matchup` is empty
    std::int64_t time = 0;     // day of the matchup or time of the attack, in Unix seconds
};

class GuildWarReportRow : public TableViewCell<WarReportRow> {
public:
    explicit GuildWarReportRow(Object& object) : TableViewCell(object) {}

    void UpdateContent(const WarReportRow& row) override {
        if (content) content->object.Destroy();
        content = rect.AddChild("report").Place(39, GetHeight(row), 2, 0);
        const std::int64_t now = app.Get<WallClock>().Now();
        content->AddChild("timeLine")
            .Place(39, 3, 0, 0.8f)
            .Add<Label>(TimestampToString(std::to_string(row.time * 1000), now),
                        ui.Font(10, UiKit::faded, Align::Centre));
        Rect& frame = content->AddChild("frame").Place(39, GetHeight(row) - 5, 0, 4);
        ui.Card(frame);
        if (!row.matchup)
            ShowAttack(frame, row.attack);
        else if (row.matchup->ownSide.guildId > 0 && row.matchup->opponent.guildId > 0)
            ShowMatchup(frame, *row.matchup);
        else
            ShowForfeit(frame, row.matchup->ownSide);
    }

    static float GetHeight(const WarReportRow& row) {
        return !row.matchup ? 19 : row.matchup->opponent.guildId > 0 ? 21 : 18;
    }

private:
    void ShowMatchup(Rect& frame, const WarMatchup& matchup);
    void ShowForfeit(Rect& frame, const WarSide& ownSide);  // the own guild had too few members
    void ShowAttack(Rect& frame, const GuildPkReportItem& attack);
    void AddFighter(Rect& frame, bool isMine, bool isAttacker, const GuildPkReportItem& attack);
    void AddWarResultText(Rect& frame, float top, const std::string& text, bool isPositive,
                          const std::string& reward = "");

    const UiKit& ui = app.Get<UiKit>();
    WeakRef<Rect> content{};
};

void GuildWarReportRow::AddWarResultText(Rect& frame, float top, const std::string& text,
                                         bool isPositive, const std::string& reward) {
    frame.AddChild("line").Place(35, 0.12f, 2, top).Add<Image>("", UiKit::gray);
    frame.AddChild("resultText")
        .Place(reward.empty() ? 35 : 25, 3, 2, top + 0.9f)
        .Add<Label>(text, ui.Font(15, isPositive ? UiKit::greenDeep : UiKit::red))
        .shrinksToFit = true;
    frame.AddChild("resultRewardText")
        .Place(10, 3, 27, top + 0.9f)
        .Add<Label>(reward, ui.Font(15, UiKit::black, Align::Right));
}

void GuildWarReportRow::ShowMatchup(Rect& frame, const WarMatchup& matchup) {
    frame.AddChild("meeting").Place(39, 9, 0, 1).Add<GuildPkProgress>().Show(matchup);
    const std::string points = FormatPoints(TextIcon::Points, matchup.ownSide.scoreDelta,
                                            matchup.result == GuildSeasonResult::LOSE);
    switch (matchup.result) {
        case GuildSeasonResult::NONE:
            return AddWarResultText(frame, 11.2f, "公会战进行中", true);
        case GuildSeasonResult::WIN:
            return AddWarResultText(frame, 11.2f, "你的公会获得了胜利", true, points);
        case GuildSeasonResult::LOSE:
            return AddWarResultText(frame, 11.2f, "你的公会被打败了", false, points);
        case GuildSeasonResult::DRAW:
            return AddWarResultText(frame, 11.2f, "你的公会与对方战成了平局", true, points);
    }
}

void GuildWarReportRow::ShowForfeit(Rect& frame, const WarSide& ownSide) {
    auto& icon = frame.AddChild("pkNoOpponentGuildIcon").Place(5, 5, 2, 1.6f).Add<Image>();
    icon.cornerRadius = ui.Dp(1);
    LoadUrlAndInto(icon, ownSide.avatar, ImageType::s256Square);
    auto& name = frame.AddChild("pkNoOpponentGuildName").Place(28, 3, 8.5f, 2.6f).Add<Label>();
    name.style = ui.Font(15, UiKit::title, Align::Left, true);
    ShowPlayerName(name, ownSide.name);
    AddWarResultText(frame, 8.2f, "成员不足，本轮自动弃权", false,
                     FormatPoints(TextIcon::Points, ownSide.scoreDelta, true));
}

void GuildWarReportRow::AddFighter(Rect& frame, bool isMine, bool isAttacker,
                                   const GuildPkReportItem& attack) {
    const int user = isAttacker ? attack.attackUserId : attack.defenseUserId;
    auto& icon = frame.AddChild(isMine ? "partnerIcon" : "opponentIcon")
                     .Place(5, 5, isMine ? 2 : 32, 1.7f)
                     .Add<Image>();
    icon.cornerRadius = ui.Dp(1);
    LoadUrlAndInto(icon, isAttacker ? attack.attackAvatar : attack.defenseAvatar,
                   ImageType::s256Square);
    OnTap(icon.rect, [&app = app, user] { OpenProfile(app, user, ItemSchemeType::GuildWar); });
    const float left = isMine ? 8 : 23;
    const Align align = isMine ? Align::Left : Align::Right;
    frame.AddChild("scoreTitle")
        .Place(8, 2.5f, left, 1.7f)
        .Add<Label>(isAttacker ? "进攻分" : "防守分", ui.Font(13, UiKit::faded, align));
    frame.AddChild("scoreDetail")
        .Place(8, 2.5f, left, 4.2f)
        .Add<Label>(isAttacker ? FormatPoints(TextIcon::GuildAttack, attack.attackScore)
                               : FormatPoints(TextIcon::GuildDefence, attack.defenseScore),
                    ui.Font(13, UiKit::title, align, true));
}

void GuildWarReportRow::ShowAttack(Rect& frame, const GuildPkReportItem& attack) {
    const bool isOwnAttack = attack.attackGuild == app.Get<GuildWarService>().MyGuildId();
    AddFighter(frame, true, isOwnAttack, attack);
    AddFighter(frame, false, !isOwnAttack, attack);
    auto& arrow = frame.AddChild("attackArrow").Place(4, 4, 17.5f, 2.2f).Add<Image>("arrow");
    if (!isOwnAttack) arrow.rect.rotation = 180;
    const std::string attacker = EscapeMarkup(attack.attackName),
                      defender = EscapeMarkup(attack.defenseName);
    const std::string& ownFighter = isOwnAttack ? attacker : defender;
    const std::string& otherFighter = isOwnAttack ? defender : attacker;
    const bool hasWon = attack.isSuccess == isOwnAttack;
    AddWarResultText(
        frame, 8.8f,
        hasWon ? ownFighter + "打败了" + otherFighter : ownFighter + "被" + otherFighter + "打败了",
        hasWon);
}

class GuildWarReportList : public TableView<WarReportRow> {
public:
    explicit GuildWarReportList(Object& object);
    void Start() override;
    void AddWarReport(const GuildPkReport& report);

private:
    Cell& MakeCell(Object& object) override { return object.Add<GuildWarReportRow>(); }
    float CellHeightAtIndex(int index) const override {
        return app.Get<UiKit>().Dp(GuildWarReportRow::GetHeight(tableData[index]));
    }
    Task<Pager::PageResult> LoadPage(int page);

    Pager& pager;
};

GuildWarReportList::GuildWarReportList(Object& object)
    : TableView(object),
      pager(
          object.Add<Pager>(app.Get<UiKit>().Dp(60), [this](int page) { return LoadPage(page); })) {
    padding = {app.Get<UiKit>().Dp(1), app.Get<UiKit>().Dp(2)};
}

void GuildWarReportList::Start() {
    UpdateContents();
    pager.Restart();
}

void GuildWarReportList::AddWarReport(const GuildPkReport& report) {
    const std::int32_t myGuildId = app.Get<GuildWarService>().MyGuildId();
    if (report.daily)
        tableData.push_back({GetWarMatchup(*report.daily, myGuildId), {}, report.daily->time});
    for (const GuildPkReportItem& attack : report.logs)
        tableData.push_back({{}, attack, attack.time});
}

// Loads the report of an earlier match. The list already contains the latest one, so the first page
// is the one before it.
Task<Pager::PageResult> GuildWarReportList::LoadPage(int page) {
    const auto report = co_await app.Get<Api>().Call<GuildPkReportGetRequest>(page + 1);
    if (!report)
        co_return report.message == "NoValidLog" ? Pager::PageResult::Last
                                                 : Pager::PageResult::Failed;
    AddWarReport(report.data);
    UpdateContents();
    co_return page + 1 >= GuildPkReportGetRequest::maxOffset ? Pager::PageResult::Last
                                                             : Pager::PageResult::More;
}

class AlertGuildPkReport : public Dialog {
public:
    AlertGuildPkReport(Object& object, const GuildPkReport& latestReport)
        : Dialog(object),
          list(holder.AddChild("reportsListView").Place(43, 68, 0, 0).Add<GuildWarReportList>()) {
        list.AddWarReport(latestReport);
    }

    void Start() override {
        card.color = UiKit::page;
        Open(68);
    }

private:
    GuildWarReportList& list;
};

}  // namespace

void ShowReport(App& app, const GuildPkReport& latest) {
    Open<AlertGuildPkReport>(app, "AlertGuildPkReport", latest);
}

static Task<> LoadAndShowWarReport(App& app) {
    const auto report =
        co_await WithLoadingOverlay(app, app.Get<Api>().Call<GuildPkReportGetRequest>(0));
    if (report)
        ShowReport(app, report.data);
    else if (report.message == "NoValidLog")
        app.Get<MessageDisplay>().Alert("还没有战报……");
    else
        ToastPlayer(app, noNetworkText);
}

void ShowReport(App& app) { RunInScene(app, LoadAndShowWarReport(app)); }
