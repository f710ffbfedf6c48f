#include "engine/core/WallClock.h"
#include "engine/screen/canvas/TableView.h"
#include "game/account/Api.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/GameDay.h"
#include "game/data/RichText.h"
#include "game/guild/view/Pages.h"
#include "game/guild/war/GuildWarService.h"
#include "game/guild/war/view/GuildPkProgress.h"
#include "game/profile/view/ProfileScreen.h"
#include "game/ui/view/Dialog.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/Pager.h"
#include "game/ui/view/PlayerName.h"
#include "game/ui/view/RunInScene.h"

static std::string PointsText(int icon, int points, bool isLoss) {
    return AttributeIcon(icon) + (isLoss ? " - " : " + ") + std::to_string(std::abs(points));
}
static std::string PointsText(int icon, int points) { return PointsText(icon, points, points < 0); }

namespace {

// A row in the list of reports: the matchup of a day, or a single attack.
struct ReportRow {
    std::optional<WarMatchup> meeting;
    GuildPkReportItem attack;
    std::int64_t time = 0;
};

class GuildPkReportRow : public TableViewCell<ReportRow> {
public:
    explicit GuildPkReportRow(Object& object) : TableViewCell(object) {}

    void UpdateContent(const ReportRow& row) override {
        if (shown) shown->object.Destroy();
        shown = rect.AddChild("report").Place(39, HeightOf(row), 2, 0);
        const std::int64_t now = app.Get<WallClock>().Now();
        shown->AddChild("timeLine")
            .Place(39, 3, 0, 0.8f)
            .Add<Label>(TimestampToString(std::to_string(row.time * 1000), now),
                        ui.Font(10, UiKit::faded, Align::Centre));
        Rect& frame = shown->AddChild("frame").Place(39, HeightOf(row) - 5, 0, 4);
        ui.Card(frame);
        if (!row.meeting)
            ShowAttack(frame, row.attack);
        else if (row.meeting->mine.guild > 0 && row.meeting->other.guild > 0)
            ShowMeeting(frame, *row.meeting);
        else
            ShowForfeit(frame, row.meeting->mine);
    }

    static float HeightOf(const ReportRow& row) {
        return !row.meeting ? 19 : row.meeting->other.guild > 0 ? 21 : 18;
    }

private:
    void ShowMeeting(Rect& frame, const WarMatchup& meeting);
    void ShowForfeit(Rect& frame, const WarSide& mine);
    void ShowAttack(Rect& frame, const GuildPkReportItem& attack);
    void AddFighter(Rect& frame, bool isMine, bool isAttacker, const GuildPkReportItem& attack);
    void AddResult(Rect& frame, float top, const std::string& text, bool isGood,
                   const std::string& reward = "");

    const UiKit& ui = app.Get<UiKit>();
    WeakRef<Rect> shown{};
};

void GuildPkReportRow::AddResult(Rect& frame, float top, const std::string& text, bool isGood,
                                 const std::string& reward) {
    frame.AddChild("line").Place(35, 0.12f, 2, top).Add<Image>("", UiKit::gray);
    frame.AddChild("resultText")
        .Place(reward.empty() ? 35 : 25, 3, 2, top + 0.9f)
        .Add<Label>(text, ui.Font(15, isGood ? UiKit::greenDeep : UiKit::red))
        .shrinks = true;
    frame.AddChild("resultRewardText")
        .Place(10, 3, 27, top + 0.9f)
        .Add<Label>(reward, ui.Font(15, UiKit::black, Align::Right));
}

void GuildPkReportRow::ShowMeeting(Rect& frame, const WarMatchup& meeting) {
    frame.AddChild("meeting").Place(39, 9, 0, 1).Add<GuildPkProgress>().Show(meeting);
    const std::string points =
        PointsText(19, meeting.mine.scoreDelta, meeting.result == GuildSeasonResult::LOSE);
    switch (meeting.result) {
        case GuildSeasonResult::NONE:
            return AddResult(frame, 11.2f, "公会战进行中", true);
        case GuildSeasonResult::WIN:
            return AddResult(frame, 11.2f, "你的公会获得了胜利", true, points);
        case GuildSeasonResult::LOSE:
            return AddResult(frame, 11.2f, "你的公会被打败了", false, points);
        case GuildSeasonResult::DRAW:
            return AddResult(frame, 11.2f, "你的公会与对方战成了平局", true, points);
    }
}

void GuildPkReportRow::ShowForfeit(Rect& frame, const WarSide& mine) {
    auto& icon = frame.AddChild("pkNoOpponentGuildIcon").Place(5, 5, 2, 1.6f).Add<Image>();
    icon.radius = ui.Dp(1);
    LoadUrlAndInto(icon, mine.avatar, ImageType::s256Square);
    auto& name = frame.AddChild("pkNoOpponentGuildName").Place(28, 3, 8.5f, 2.6f).Add<Label>();
    name.style = ui.Font(15, UiKit::title, Align::Left, true);
    ShowPlayerName(name, mine.name);
    AddResult(frame, 8.2f, "成员不足，本轮自动弃权", false, PointsText(19, mine.scoreDelta, true));
}

void GuildPkReportRow::AddFighter(Rect& frame, bool isMine, bool isAttacker,
                                  const GuildPkReportItem& attack) {
    const int user = isAttacker ? attack.attackUserId : attack.defenseUserId;
    auto& icon = frame.AddChild(isMine ? "partnerIcon" : "opponentIcon")
                     .Place(5, 5, isMine ? 2 : 32, 1.7f)
                     .Add<Image>();
    icon.radius = ui.Dp(1);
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
        .Add<Label>(
            isAttacker ? PointsText(35, attack.attackScore) : PointsText(36, attack.defenseScore),
            ui.Font(13, UiKit::title, align, true));
}

void GuildPkReportRow::ShowAttack(Rect& frame, const GuildPkReportItem& attack) {
    const bool isOurs = attack.attackGuild == app.Get<GuildWarService>().MyGuildId();
    AddFighter(frame, true, isOurs, attack);
    AddFighter(frame, false, !isOurs, attack);
    auto& arrow = frame.AddChild("attackArrow").Place(4, 4, 17.5f, 2.2f).Add<Image>("arrow");
    if (!isOurs) arrow.rect.rotation = 180;
    const std::string attacker = EscapeMarkup(attack.attackName),
                      defender = EscapeMarkup(attack.defenseName);
    const std::string& ours = isOurs ? attacker : defender;
    const std::string& theirs = isOurs ? defender : attacker;
    const bool isGood = attack.isSuccess == isOurs;
    AddResult(frame, 8.8f, isGood ? ours + "打败了" + theirs : ours + "被" + theirs + "打败了",
              isGood);
}

class GuildPkReportList : public TableView<ReportRow> {
public:
    explicit GuildPkReportList(Object& object);
    void Start() override;
    void Add(const GuildPkReport& report);

private:
    Cell& MakeCell(Object& object) override { return object.Add<GuildPkReportRow>(); }
    float CellHeightAtIndex(int index) const override {
        return app.Get<UiKit>().Dp(GuildPkReportRow::HeightOf(tableData[index]));
    }
    Task<Pager::PageResult> Load(int page);

    Pager& pager;
};

GuildPkReportList::GuildPkReportList(Object& object)
    : TableView(object),
      pager(object.Add<Pager>(app.Get<UiKit>().Dp(60), [this](int page) { return Load(page); })) {
    padding = {app.Get<UiKit>().Dp(1), app.Get<UiKit>().Dp(2)};
}

void GuildPkReportList::Start() {
    UpdateContents();
    pager.Restart();
}

void GuildPkReportList::Add(const GuildPkReport& report) {
    const std::int32_t mine = app.Get<GuildWarService>().MyGuildId();
    if (report.daily)
        tableData.push_back({GetWarMatchup(*report.daily, mine), {}, report.daily->time});
    for (const GuildPkReportItem& attack : report.logs)
        tableData.push_back({{}, attack, attack.time});
}

// The first day is in the list already, so the pager starts with the second.
Task<Pager::PageResult> GuildPkReportList::Load(int page) {
    const auto report = co_await app.Get<Api>().Call<GuildPkReportGetRequest>(page + 1);
    if (!report)
        co_return report.message == "NoValidLog" ? Pager::PageResult::Last
                                                 : Pager::PageResult::Failed;
    Add(report.data);
    UpdateContents();
    co_return page + 1 >= GuildPkReportGetRequest::oldest ? Pager::PageResult::Last
                                                          : Pager::PageResult::More;
}

class AlertGuildPkReport : public Dialog {
public:
    AlertGuildPkReport(Object& object, const GuildPkReport& first)
        : Dialog(object),
          list(holder.AddChild("reportsListView").Place(43, 68, 0, 0).Add<GuildPkReportList>()) {
        list.Add(first);
    }

    void Start() override {
        card.color = UiKit::page;
        Open(68);
    }

private:
    GuildPkReportList& list;
};

}  // namespace

void ShowReport(App& app, const GuildPkReport& latest) {
    Open<AlertGuildPkReport>(app, "AlertGuildPkReport", latest);
}

static Task<> Load(App& app) {
    const auto report =
        co_await WithLoadingOverlay(app, app.Get<Api>().Call<GuildPkReportGetRequest>(0));
    if (report)
        ShowReport(app, report.data);
    else if (report.message == "NoValidLog")
        app.Get<MessageDisplay>().Alert("还没有战报……");
    else
        ToastPlayer(app, noNetwork);
}

void ShowReport(App& app) { RunInScene(app, Load(app)); }
