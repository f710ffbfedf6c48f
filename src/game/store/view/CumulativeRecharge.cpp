#include "game/store/view/CumulativeRecharge.h"

#include <algorithm>

#include "engine/core/Rounding.h"
#include "engine/screen/canvas/TableView.h"
#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/equipment/view/EquipmentCodex.h"
#include "game/store/Recharge.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/PanelDialog.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TextOutline.h"

static std::string FenToYuan(int fen) { return std::to_string(RoundToDecimals(fen / 100.0)); }

namespace {

class PaymentRewardRow : public TableViewCell<int> {
public:
    explicit PaymentRewardRow(Object& object);
    void UpdateContent(const int& sum) override;

private:
    void HandleRechargeRewardClick();

    const UiKit& ui;
    const Data& data;
    Rect& holder;
    Label *title, *progress, *content, *buttonText;
    Image* progressBar;
    UiButton* button;
    int sum = 0;  // total payment for this reward, in fen
};

PaymentRewardRow::PaymentRewardRow(Object& object)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      data(app.Get<Data>()),
      holder(rect.AddChild("holder").Place(39, 26, 2, 0)) {
    holder.Add<Image>("corner", UiKit::whiteLight);
    title = &holder.AddChild("title")
                 .Place(39, 3, 0, 4)
                 .Add<Label>("", ui.Font(18, UiKit::title, Align::Centre, true));
    Rect& track = holder.AddChild("progressHolder").Place(20, 2, 9.5f, 9);
    track.Add<Image>("", UiKit::gray).cornerRadius = ui.Dp(1);
    progressBar = &track.AddChild("progressCurrent").Place(20, 2, 0, 0).Add<Image>("", UiKit::blue);
    progressBar->cornerRadius = ui.Dp(1);
    progressBar->fillMode = Image::FillMode::FromLeft;
    progress = &track.AddChild("progressText")
                    .Place(20, 2, 0, 0)
                    .Add<Label>("", ui.Font(13, UiKit::title, Align::Centre, true));
    AddWhiteOutline(*progress);
    content = &holder.AddChild("content")
                   .Place(39, 3, 0, 13)
                   .Add<Label>("", ui.Font(15, UiKit::black, Align::Centre));
    Rect& action = holder.AddChild("textButton").Place(15, 5, 12, 18);
    buttonText = &ui.Button(action, "");
    button = action.object.Find<UiButton>();
    OneClickRx(action, [this] { HandleRechargeRewardClick(); });
}

void PaymentRewardRow::UpdateContent(const int& next) {
    sum = next;
    const auto [total, received] = data.account.Get().recharge;
    const bool isReached = total >= sum, isClaimed = isReached && received >= sum;
    const int paid = std::min(total, sum);
    title->text = "累充 ￥" + FenToYuan(sum);
    progressBar->fillAmount = float(paid) / float(sum);
    progress->text = FenToYuan(paid) + "/" + FenToYuan(sum);
    content->text = isReached ? "已解锁 <color=#FFA867>自选传说</color>"
                              : "还差 ￥" + FenToYuan(sum - total) +
                                    " 可选 <color=#FFA867>任意传说（含武器）</color>";
    buttonText->text = !isReached ? "充值" : isClaimed ? "已领取" : "领取";
    button->SetTypeButton(isClaimed ? ButtonType::Dark : ButtonType::Blue);
}

void PaymentRewardRow::HandleRechargeRewardClick() {
    const auto [total, received] = data.account.Get().recharge;
    PlaySFX(app, "tap");
    if (total < sum) {
        OpenMoonDustOffers(app);
        return;
    }
    if (received >= sum) return ToastPlayer(app, "已经领过啦");
    if (sum != GetNextRewardedPaymentTotal(received)) return ToastPlayer(app, "先领取上方的奖励！");
    ShowEquipmentCodex(app, CodexPurpose::CUMULATIVE);
}

class PaymentRewardList : public TableView<int> {
public:
    explicit PaymentRewardList(Object& object);
    void Start() override;

private:
    Cell& MakeCell(Object& object) override { return object.Add<PaymentRewardRow>(); }
    float CellHeightAtIndex(int) const override { return ui.Dp(27); }

    const UiKit& ui;
};

PaymentRewardList::PaymentRewardList(Object& object) : TableView(object), ui(app.Get<UiKit>()) {
    padding = glm::vec2(ui.Dp(2));
    app.Get<Data>().account.Watch(*this, &StructMe::recharge,
                                  [this](const StructRecharge& recharge) {
                                      tableData = GetPaymentTotalsOfVisibleRewards(recharge.total);
                                      UpdateContents();
                                  });
}

// Scrolls to the reward that was claimed last.
void PaymentRewardList::Start() {
    const auto lastClaimed =
        std::ranges::find(tableData, app.Get<Data>().account.Get().recharge.received);
    if (lastClaimed == tableData.end()) return;
    rectScroll.SetOffset(std::min(CellHeightAtIndex(0) * float(lastClaimed - tableData.begin()),
                                  rectScroll.GetMaxScrollOffset()));
}

}  // namespace

void ShowPaymentRewards(App& app) {
    constexpr float height = 60;
    Open<PanelDialog<PaymentRewardList>>(app, "CumulativeRecharge", height);
}
