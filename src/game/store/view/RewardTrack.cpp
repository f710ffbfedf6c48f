#include "game/store/view/RewardTrack.h"

#include "engine/screen/canvas/TableView.h"
#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/RichText.h"
#include "game/store/PayService.h"
#include "game/store/view/Buying.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/Reward.h"
#include "game/ui/view/TagValue.h"
#include "game/ui/view/TextOutline.h"

static constexpr float rowHeight = 12, headerHeight = 22;  // layout units

class RewardTrack::Cell : public TableViewCell<Row> {
public:
    Cell(Object& object, RewardTrack& track);
    void UpdateContent(const Row& next) override;

private:
    struct Reward {
        Image& picture;
        Label& text;
    };
    Label& AddNumberLabel();
    Reward AddReward(const char* name, float left, bool isPaid);
    // Updates the picture and text of a reward. `isPaid`: only buyers of the paid rewards get it.
    void Show(const Reward& reward, bool isPaid);

    const UiKit& ui;
    RewardTrack& track;
    Label& number;
    const Reward paid, free;
    Row row;
};

RewardTrack::Cell::Cell(Object& object, RewardTrack& track)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      track(track),
      number(AddNumberLabel()),
      paid(AddReward("special", 9, true)),
      free(AddReward("general", track.GetFreeColumnLeft(), false)) {}

Label& RewardTrack::Cell::AddNumberLabel() {
    const bool isWide = track.rows.back().number >= 100;
    Rect& bubble = rect.AddChild("level").Place(isWide ? 4 : 3, 3, isWide ? 3 : 3.5f, 4);
    bubble.Add<Image>("", UiKit::blue).cornerRadius = ui.Dp(1.5f);
    return AddOutline(bubble.Add<Label>("", ui.Font(13, UiKit::white, Align::Centre, true)),
                      UiKit::blue);
}

RewardTrack::Cell::Reward RewardTrack::Cell::AddReward(const char* name, float left, bool isPaid) {
    Rect& reward = rect.AddChild(name).Place(17, 11, left, 0);
    reward.SetVisible(!isPaid || track.arePaidRewardsShown);
    auto& picture = reward.Add<Image>();
    auto& text = reward.AddChild("text")
                     .Place(17, 3, 0, 7.3f)
                     .Add<Label>("", ui.Font(15, UiKit::title, Align::Centre, true));
    OneClickRx(reward, [this, isPaid] { track.TryClaimReward(row, isPaid); });
    return {picture, text};
}

void RewardTrack::Cell::UpdateContent(const Row& next) {
    row = next;
    number.text = (row.number < 10 ? "0" : "") + std::to_string(row.number);
    Show(paid, true);
    Show(free, false);
}

void RewardTrack::Cell::Show(const Reward& reward, bool isPaid) {
    if (track.IsClaimed(row, isPaid)) {
        reward.picture.picture = "levelRewardReceived";
        reward.text.text = "已领取";
        return;
    }
    const bool isLegend = isPaid && row.isLegend;
    const bool isOpen = track.GetRewardTrackProgress() >= row.number &&
                        (!isPaid || track.IsPaidRewardTrackBought());
    reward.picture.picture = isLegend ? "levelRewardPaidLegend"
                             : isPaid ? "levelRewardPaidMoon"
                                      : "levelRewardFreeMoon";
    reward.text.text = isOpen ? "" : AttributeIcon(TextIcon::Locked) + " ";
    reward.text.text +=
        isLegend ? "自选传说"
                 : std::to_string(isPaid ? row.paidMoonDust : row.freeMoonDust) + " 月尘";
}

class RewardTrack::List : public TableView<Row> {
public:
    List(Object& object, RewardTrack& track) : TableView(object), track(track) {}
    void Start() override;

private:
    Cell& MakeCell(Object& object) override { return object.Add<RewardTrack::Cell>(track); }
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }

    RewardTrack& track;
};

void RewardTrack::List::Start() {
    const UiKit& ui = app.Get<UiKit>();
    tableData = track.rows;
    padding = {ui.Dp(1), ui.Dp(2.5f)};
    SetScrollView();
    rectScroll.content.AddChild("line")
        .setTransform(2 * ui.lineHeight, ui.Dp(rowHeight) * float(tableData.size() - 1),
                      ui.Dp(5) - ui.lineHeight, ui.Dp(6))
        .Add<Image>("", UiKit::blue);
    UpdateContents();
    if (const int firstVisibleRow = track.GetFirstVisibleRow(); firstVisibleRow > 0)
        rectScroll.SetOffset(
            std::min(ui.Dp(rowHeight) * float(firstVisibleRow), rectScroll.GetMaxScrollOffset()));
}

RewardTrack::RewardTrack(Object& object, const IapProduct& product, RewardTrackTexts texts,
                         std::vector<Row> rows)
    : Screen(object), product(product), texts(std::move(texts)), rows(std::move(rows)) {}

void RewardTrack::Start() {
    Screen::Start();
    arePaidRewardsShown = IsPaidRewardTrackBought() || HasPaymentService(app.Get<Data>());
    if (arePaidRewardsShown) AddRewardTrackHeader();
    const float titlesTop = arePaidRewardsShown ? headerHeight : 1;
    AddColumnTitles(titlesTop);
    const float top = ui.Dp(titlesTop + 4);
    list = &holder.AddChild("TVC")
                .setTransform(ui.screenWidthPad(), holder.size.y - top, 0, top)
                .Add<List>(*this);
    Refresh();
}

void RewardTrack::AddRewardTrackHeader() {
    Rect& header = holder.AddChild("header").Place(43, 19, 2, 1);
    ui.Card(header).ninePatchCornerSize = ui.Dp(1.5f);
    header.AddChild("image").Place(6, 6, 2.5f, 2.2f).Add<Image>(texts.picture);
    title = &header.AddChild("title")
                 .Place(16, 3, 10, 2.5f)
                 .Add<Label>(texts.title, ui.Font(18, UiKit::title, Align::Left, true));
    statusLabel =
        &header.AddChild("description").Place(16, 2.5f, 10, 6).Add<Label>("", ui.Font(13));
    buyButton = &header.AddChild("buy").Place(14, 5, 26.5f, 3);
    ui.Button(*buyButton, GetDiscountButtonText(product));
    AddDiscountTag(*buyButton, texts.priceBefore);
    buyButton->acceptsTouches = false;
    discountTag = &header.AddChild("TagValue").Add<TagValue>();
    float top = 10.5f;
    for (const char* right : texts.benefits) {
        header.AddChild("rights").Place(39, 3.3f, 3, top).Add<Label>(right, ui.Font(15));
        top += 3.4f;
    }
    OneClickRx(header, [this] {
        if (CanBuyPaidRewardTrack()) Buy(app, product);
    });
}

void RewardTrack::AddColumnTitles(float top) {
    const auto add = [&](const char* text, float width, float left) {
        holder.AddChild("nav")
            .Place(width, 3, left, top)
            .Add<Label>(text, ui.Font(15, UiKit::blue, Align::Centre, true));
    };
    add(texts.numberColumnTitle, 6, 2);
    if (arePaidRewardsShown) add(texts.paidColumnTitle, 17, 9);
    add("免费奖励", 17, GetFreeColumnLeft());
}

void RewardTrack::Refresh() {
    if (!list) return;
    list->UpdateContents();
    if (!arePaidRewardsShown) return;
    statusLabel->text = GetStatusText();
    buyButton->SetVisible(CanBuyPaidRewardTrack());
    CanBuyPaidRewardTrack() ? discountTag->Show(texts.value, 39, -1) : discountTag->Hide();
}

void RewardTrack::TryClaimReward(const Row& row, bool isPaid) {
    PlaySFX(app, "tap");
    if (isPaid && !IsPaidRewardTrackBought()) return ToastPlayer(app, texts.notBoughtText);
    if (GetRewardTrackProgress() < row.number) return ToastPlayer(app, texts.notReachedText);
    if (IsClaimed(row, isPaid)) return ToastPlayer(app, "已经领过了……");
    if (isPaid && row.isLegend) return OpenLegendItemChoice(row.number);
    app.loop.Run(*this, Claim(row.number, isPaid));
}

Task<> RewardTrack::Claim(int number, bool isPaid) {
    const auto response = co_await WithLoadingOverlay(app, ClaimMoonDust(number, isPaid));
    if (!response) co_return ToastPlayer(app, "领取失败，网络连接坏了……");
    const auto moon = response.data.ToNumber();
    if (!moon) co_return app.log.LogError("月尘奖励解析失败：" + response.data.content);
    ShowRewardAlert(app, "获得了 <sprite name=\"moon\">" + std::to_string(*moon) + " 月尘！");
}
