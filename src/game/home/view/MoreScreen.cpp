#include "game/home/view/MoreScreen.h"

#include "game/data/Data.h"
#include "game/equipment/view/EquipDex.h"
#include "game/home/view/Later.h"
#include "game/home/view/SettingsCell.h"
#include "game/home/view/SettingsScreen.h"
#include "game/kit/view/AlertConfirm.h"
#include "game/kit/view/PlaySFX.h"
#include "game/kit/view/Screen.h"

static void OnGroup(App& app) {
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.stringContent = "要打开 QQ 吗？";
    alert.stringButton = "确定";
    alert.stringButtonVice = "取消";
    alert.OnClick = [&app] { JumpToQQGroup(app); };
}

namespace {

class MoreScreen : public Screen {
public:
    explicit MoreScreen(Object& object) : Screen(object) { titleContent = "更多"; }
    void Start() override;

private:
    void AddLater(SettingsRows& rows, const char* name, const char* text, const char* picture);
};

void MoreScreen::Start() {
    Screen::Start();
    SettingsRows rows(holder);
    if (!app.Get<Data>().inReview) {
        AddLater(rows, "addFriend", "添加好友", "friends");
        rows.AddButton("group", "玩家 QQ 群", [&app = app] { OnGroup(app); });
        rows.EndGroup();
    }
    AddLater(rows, "rank", "等级排行榜", "seasonRankScore");
    AddLater(rows, "rankEquip", "装备排行榜", "seasonRankScore");
    rows.EndGroup();
    rows.AddButton("equipDex", "装备图鉴", [&app = app] {
        PlaySFX(app, "tap");
        ShowEquipDex(app);
    });
    rows.EndGroup();
}

void MoreScreen::AddLater(SettingsRows& rows, const char* name, const char* text,
                          const char* picture) {
    rows.AddButton(name, text, [&app = app, text, picture] {
        PlaySFX(app, "tap");
        ShowLater(app, picture, text);
    });
}

}  // namespace

void OpenMore(App& app) { Open<MoreScreen>(app, "VCMore").Show(); }
