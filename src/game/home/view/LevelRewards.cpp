#include "game/home/view/LevelRewards.h"

#include "engine/screen/canvas/TableView.h"
#include "game/account/Account.h"
#include "game/equipment/view/EquipDex.h"
#include "game/home/Progress.h"
#include "game/kit/view/Alert.h"
#include "game/kit/view/OneClick.h"
#include "game/kit/view/PlaySFX.h"
#include "game/kit/view/Screen.h"
#include "game/kit/view/TagValue.h"
#include "game/store/view/Buying.h"

namespace {

constexpr float rowHeight = 12, headerHeight = 22;  // units

bool IsLegendTaken(const StructLevelReward& taken, int level) {
    return (level == 5 && taken.legend5) || (level == 15 && taken.legend15) ||
           (level == 25 && taken.legend25);
}

class LevelRewardRow : public TableViewCell<LevelRewardMeta> {
public:
    explicit LevelRewardRow(Object& object);
    void UpdateContent(const LevelRewardMeta& next) override;

private:
    struct Reward {
        Rect& rect;
        Image& picture;
        Label& text;
        void Show(const std::string& shown, const char* shownPicture, bool isLocked) {
            picture.picture = shownPicture;
            text.text = (isLocked ? "<sprite=\"attribute\" name=\"k18\"> " : "") + shown;
        }
    };
    Label& AddLevel();
    Reward AddReward(const char* name, float left, bool isPaid);
    bool IsLegend() const { return row.specialType == LevelRewardType::Equipment; }
    bool IsTaken(bool isPaid) const;
    void Take(bool isPaid);
    Task<> Claim(int level, bool isPaid);

    const UiKit& ui;
    const Data& data;
    Label& level;
    Reward special, general;
    LevelRewardMeta row;
};

LevelRewardRow::LevelRewardRow(Object& object)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      data(app.Get<Data>()),
      level(AddLevel()),
      special(AddReward("special", 9, true)),
      general(AddReward("general", 27, false)) {}

Label& LevelRewardRow::AddLevel() {
    Rect& bubble = rect.AddChild("level").Place(3, 3, 3.5f, 4);
    bubble.Add<Image>("", UiKit::blue).radius = ui.Dp(1.5f);
    return bubble.Add<Label>("", ui.Font(13, UiKit::white, Align::Centre, true));
}

LevelRewardRow::Reward LevelRewardRow::AddReward(const char* name, float left, bool isPaid) {
    Rect& reward = rect.AddChild(name).Place(17, 11, left, 0);
    auto& picture = reward.Add<Image>();
    auto& text = reward.AddChild("text")
                     .Place(17, 3, 0, 7.3f)
                     .Add<Label>("", ui.Font(15, UiKit::title, Align::Centre, true));
    OneClickRx(reward, [this, isPaid] { Take(isPaid); });
    return {reward, picture, text};
}

bool LevelRewardRow::IsTaken(bool isPaid) const {
    const StructLevelReward& taken = data.levelReward.Get();
    if (!isPaid) return taken.free >= row.level;
    return IsLegend() ? IsLegendTaken(taken, row.level) : taken.paid >= row.level;
}

void LevelRewardRow::UpdateContent(const LevelRewardMeta& next) {
    row = next;
    level.text = (row.level < 10 ? "0" : "") + std::to_string(row.level);
    const bool isReached = GetMyLevel(app) >= row.level;
    const bool isUnlocked = isReached && data.levelReward.Get().unlockedPaid != 0;
    const auto show = [this](Reward& reward, bool isPaid, const std::string& text,
                             const char* picture, bool isOpen) {
        if (IsTaken(isPaid)) return reward.Show("已领取", "levelRewardReceived", false);
        reward.Show(text, picture, !isOpen);
    };
    show(special, true, IsLegend() ? "自选传说" : std::to_string(row.specialAmount) + " 月尘",
         IsLegend() ? "levelRewardPaidLegend" : "levelRewardPaidMoon", isUnlocked);
    show(general, false, std::to_string(row.generalAmount) + " 月尘", "levelRewardFreeMoon",
         isReached);
}

void LevelRewardRow::Take(bool isPaid) {
    PlaySFX(app, "tap");
    if (isPaid && data.levelReward.Get().unlockedPaid == 0)
        return ToastPlayer(app, "开通进阶升级奖励来解锁吧！");
    if (GetMyLevel(app) < row.level) return ToastPlayer(app, "升级来解锁吧！");
    if (IsTaken(isPaid)) return ToastPlayer(app, "已经领过了……");
    if (isPaid && IsLegend()) return ShowEquipDex(app, TypeEquipDex::LEVELREWARD, row.level);
    app.loop.Run(*this, Claim(row.level, isPaid));
}

Task<> LevelRewardRow::Claim(int claimed, bool isPaid) {
    std::optional<std::int64_t> moon;
    {
        const PlayerWaits waits(app);
        auto asked = app.Get<Account>().ClaimLevelMoon(claimed, isPaid);
        const Outcome<BasicClass> answer = co_await asked;
        if (answer) moon = answer.data.Number();
    }
    if (!moon) co_return ToastPlayer(app, "领取失败，网络连接坏了……");
    ShowAlert(app, "获得了 <sprite name=\"moon\">" + std::to_string(*moon) + " 月尘！");
}

class LevelRewardsList : public TableView<LevelRewardMeta> {
public:
    using TableView::TableView;
    void Start() override;

private:
    Cell& MakeCell(Object& object) override { return object.Add<LevelRewardRow>(); }
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }
};

// The player's level is the third from the top.
void LevelRewardsList::Start() {
    const UiKit& ui = app.Get<UiKit>();
    tableData = app.Get<Tables>().GetLevelRewards();
    padding = {ui.Dp(1), ui.Dp(2.5f)};
    SetScrollView();
    rectScroll.content.AddChild("line")
        .setTransform(2 * ui.lineHeight, ui.Dp(rowHeight) * float(tableData.size() - 1),
                      ui.Dp(5) - ui.lineHeight, ui.Dp(6))
        .Add<Image>("", UiKit::blue);
    app.Get<Data>().levelReward.Watch(*this, [this](const auto&) { UpdateContents(); });
    const int level = GetMyLevel(app);
    const auto first = std::ranges::find_if(
        tableData, [=](const LevelRewardMeta& row) { return row.level >= level; });
    const float above = float(first - tableData.begin()) - 2;
    if (above > 0)
        rectScroll.SetOffset(std::min(ui.Dp(above * rowHeight + 0.5f), rectScroll.Range()));
}

class LevelRewardsScreen : public Screen {
public:
    explicit LevelRewardsScreen(Object& object) : Screen(object) { titleContent = "升级奖励"; }
    void Start() override;

private:
    void AddHeader();
};

void LevelRewardsScreen::Start() {
    Screen::Start();
    AddHeader();
    const float top = ui.Dp(headerHeight + 4);
    holder.AddChild("TVC")
        .setTransform(ui.screenWidthPad(), holder.size.y - top, ui.xPad(), top)
        .Add<LevelRewardsList>();
}

void LevelRewardsScreen::AddHeader() {
    const IapProduct& track = *GetIapProductByPackId(PackLevelReward);
    Rect& header = holder.AddChild("header").setTransform(ui.Dp(43), ui.Dp(19),
                                                          ui.Dp(2) + ui.xPad(), ui.Dp(1));
    ui.Card(header).corner = ui.Dp(1.5f);
    header.AddChild("image").Place(6, 6, 2.5f, 2.2f).Add<Image>("commercializeLevel");
    header.AddChild("title")
        .Place(16, 3, 10, 2.5f)
        .Add<Label>(track.title, ui.Font(18, UiKit::title, Align::Left, true));
    auto& state = header.AddChild("description").Place(16, 2.5f, 10, 6).Add<Label>("", ui.Font(13));
    Rect& buy = header.AddChild("buy").Place(14, 5, 26.5f, 3);
    ui.Button(buy, "      ￥" + std::to_string(track.amount / 100));
    AddDiscount(buy, "910");
    buy.takesTouch = false;
    auto& tag = header.AddChild("TagValue").Add<TagValue>();
    float top = 10.5f;
    for (const char* right :
         {"升级再领一份月尘，直到 30 级", "第 5、15、25 级各自选一件传说装备"}) {
        header.AddChild("rights").Place(39, 3.3f, 3, top).Add<Label>(right, ui.Font(15));
        top += 3.4f;
    }
    const auto name = [&](const char* text, float left) {
        holder.AddChild("nav")
            .setTransform(ui.Dp(17), ui.Dp(3), ui.Dp(left) + ui.xPad(), ui.Dp(headerHeight))
            .Add<Label>(text, ui.Font(15, UiKit::blue, Align::Centre, true));
    };
    name("进阶升级奖励", 9);
    name("免费奖励", 27);
    OneClickRx(header, [this, &track] {
        if (app.Get<Data>().levelReward.Get().unlockedPaid == 0) Buy(app, track);
    });
    app.Get<Data>().levelReward.Watch(header, [&](const StructLevelReward& reward) {
        const bool isLocked = reward.unlockedPaid == 0;
        state.text = isLocked ? "未解锁" : "已解锁";
        buy.Show(isLocked);
        isLocked ? tag.Show("928%\n超值", 39, -1) : tag.Hide();
    });
}

}  // namespace

void OpenLevelRewards(App& app) { Open<LevelRewardsScreen>(app, "VCLevelRewards").Show(); }
