#include "game/store/view/AlertLegendWishSelector.h"

#include "game/account/Account.h"
#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/store/Chests.h"
#include "game/store/StoreChanges.h"
#include "game/store/view/LegendWishList.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"

static std::string GetDrawsLeftText(const StructDream& dream) {
    const int left = GetMoonChestsUntilWishedItem(dream);
    return left == 1 ? "本次" : std::to_string(left) + " 次内";
}

void AlertLegendWishSelector::Start() {
    Open(68, BackKeyHandling::Never);
    Rect& suits = holder.AddChild("legendSuitTVC").Place(43, 57, 0, 0);
    suits.Add<Image>("topCorner", UiKit::page).ninePatchCornerSize = ui.Dp(1.5f);
    legendSuitTVC = &suits.Add<LegendWishList>();
    legendSuitTVC->UpdateContents();

    // The title and the description scroll together with the suits.
    Rect& top = legendSuitTVC->rectScroll.content;
    top.AddChild("title")
        .Place(43, 3, 0, 3)
        .Add<Label>("添加心愿", ui.Font(18, UiKit::title, Align::Centre, true));
    auto& description = top.AddChild("description")
                            .Place(43, 6, 0, 7)
                            .Add<Label>("", ui.Font(15, UiKit::black, Align::Centre));
    app.Get<Data>().account.Watch(
        description, &StructMe::dream, [&description](const StructDream& dream) {
            description.text =
                "选择你的心愿套装\n" + GetDrawsLeftText(dream) + "必出套装内一件装备";
        });
    OneClickRx(AddButton("好", 59), [this] { app.loop.Run(*this, SaveWishedSuit()); });
}

Task<> AlertLegendWishSelector::SaveWishedSuit() {
    const int suit = legendSuitTVC->SelectedSuitIdRx.Get();
    const Response<> response = co_await app.Get<Account>().Execute<UpdateWishSuitIdRequest>(suit);
    if (response) PlaySFX(app, "confirm");
    ToastPlayer(app, response ? "心愿已更新" : "更新心愿失败");
    Dismiss();
}
