#include "game/start/view/LegalNotices.h"

#include "engine/core/Settings.h"
#include "game/ui/view/Alert.h"

static constexpr const char* adviceText =
    "抵制不良游戏，拒绝盗版游戏。注意自我保护，谨防受骗上当。<br>"
    "适度游戏益脑，沉迷游戏伤身。合理安排时间，享受健康生活。<br>"
    "为防止未成年人沉迷网络游戏，仅面向年满 18 周岁玩家开放。";

// Returns the numbers under which the authorities have registered the game, and who owns and
// publishes it, as far as the settings contain this.
static std::string GetRegistration(const Settings& settings) {
    static constexpr std::pair<const char*, const char*> entries[] = {
        {"ApprovalNumber", "批准文号："},
        {"PublicationNumber", "出版物号："},
        {"CopyrightOwner", "著作权人："},
        {"Publisher", "出版服务单位："}};
    std::string lines;
    for (const auto& [name, title] : entries)
        if (settings.Has(name)) lines += "<br>" + (title + settings.GetText(name));
    return lines;
}

static void ShowAgeRating(App& app) {
    auto& alert =
        ShowAlert(app,
                  "本游戏是一款社交冒险玩法游戏，适用于年满 18 周岁以上用户。为严格落实防沉迷政策，"
                  "防止未成年人沉迷网络游戏，本游戏禁止 18 周岁以下未成年人进入。",
                  "温馨提示");
    alert.arg = 2;
}

void ShowLegalNotices(Rect& background) {
    const auto& ui = background.app.Get<UiKit>();
    const float top = ui.screenHeight - ui.Dp(11) - ui.getiPhoneXBottom();

    Rect& text = background.AddChild("advice");
    text.setTransform(ui.Dp(36), ui.Dp(9), ui.Dp(12.5f), top);
    text.Add<Label>(adviceText + GetRegistration(background.app.Get<Settings>()), ui.Font(8));

    Rect& cadpa = background.AddChild("cadpa").setTransform(ui.Dp(7), ui.Dp(9), ui.Dp(4), top);
    cadpa.Add<Image>("cadpa");
    cadpa.onClick = [&app = background.app] { ShowAgeRating(app); };
}
