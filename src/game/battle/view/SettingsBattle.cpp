#include "game/battle/view/SettingsBattle.h"

#include "engine/net/NetSession.h"
#include "game/kit/view/ActionSheet.h"
#include "game/kit/view/PlaySFX.h"
#include "game/match/InviteService.h"
#include "game/session/BattleNetClient.h"

static constexpr double timeUpdateShowDelta = 0.5;

SettingsBattle::SettingsBattle(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      holder(RectOf(object).AddChild("holder")),
      close(holder.AddChild("close")),
      textRTT(AddTile("RTT", "0ms", 0)),
      textFPS(AddTile("FPS", "60fps", 1)),
      timeLastUpdateShow(app.loop.clock.real) {
    Rect& rect = RectOf(object);
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    ui.Dim(rect);
    rect.onClick = [this] { Hide(); };
    holder.setTransform(ui.Dp(43), ui.Dp(31), ui.Dp(2) + ui.xPad(),
                        (ui.screenHeight - ui.Dp(31)) / 2);
    ui.Card(holder);
    holder.onClick = [] {};
    close.Place(4, 4, 40, -1).Add<Image>("close");
    close.onClick = [this] { Hide(); };
    Rect& button = holder.AddChild("button").Place(20, 5, 11.5f, 22);
    ui.Button(button, "退出游戏");
    button.onClick = [this] { ActionSheetQuit(); };
    layer.Take([this] { Hide(); });

    const auto& session = app.Get<NetSession>();
    if (!session.IsHost()) textRTT.text = std::to_string(int(session.RoundTrip() * 1000)) + "ms";
}

Label& SettingsBattle::AddTile(const char* name, const char* text, int column) {
    Rect& tile = holder.AddChild(name).Place(15, 7, 6 + 16.0f * float(column), 7);
    return tile.Add<Label>(text, ui.Font(18, UiKit::black, Align::Centre));
}

void SettingsBattle::Update() {
    ++frameUpdate;
    const double now = app.loop.clock.real, passed = now - timeLastUpdateShow;
    if (passed < timeUpdateShowDelta) return;
    textFPS.text = std::to_string(int(frameUpdate / passed)) + "fps";
    frameUpdate = 0;
    timeLastUpdateShow = now;
}

void SettingsBattle::ActionSheetQuit() {
    if (isButtonClicked) return;
    Open<ActionSheet>(app, "ActionSheet").actions = {{"退出游戏", [this] { Quit(); }}};
}

void SettingsBattle::Quit() {
    isButtonClicked = true;
    close.Show(false);
    app.Get<InviteService>().InviteQuit();
    app.Get<BattleNetClient>().ForceQuit();
}

void SettingsBattle::Hide() {
    if (isButtonClicked) return;
    PlaySFX(app, "close");
    object.Destroy();
}
