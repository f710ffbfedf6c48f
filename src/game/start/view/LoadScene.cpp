#include "game/start/view/LoadScene.h"

#include "engine/core/AssetGroups.h"
#include "engine/core/Easing.h"
#include "engine/core/Storage.h"
#include "game/kit/view/Alert.h"

static constexpr const char* canvasName = "LoadSceneCanvas";

// So long the notice can be read, however quick the start.
static constexpr double noticeSeconds = 1.5;

static constexpr const char* advice =
    "抵制不良游戏，拒绝盗版游戏。注意自我保护，谨防受骗上当。<br>"
    "适度游戏益脑，沉迷游戏伤身。合理安排时间，享受健康生活。<br>"
    "为防止未成年人沉迷网络游戏，仅面向年满 18 周岁玩家开放。";

static Rect& NewCanvas(App& app) {
    LoadScene::DestroyCanvas(app);
    return app.root.AddChild(canvasName).Add<Rect>();
}

void LoadScene::DestroyCanvas(App& app) {
    if (Object* kept = app.root.Child(canvasName)) kept->Destroy();
}

LoadScene::LoadScene(Object& scene)
    : Component(scene), ui(app.Get<UiKit>()), canvas(NewCanvas(app)), widthProgress(ui.Dp(20)) {
    ui.SetCanvas(canvas);
    SetupUI(!app.Get<Data>().isFirstLaunch);
    app.Get<AssetGroups>().opened.Listen(*this, [this] { AddFillAmount(0.1f); });
}

void LoadScene::Start() { app.loop.Run(*this, StartAsync()); }

Task<> LoadScene::StartAsync() {
    Data& data = app.Get<Data>();
    if (std::exchange(data.isFirstLaunch, false)) {
        Advice();
        co_await NextFrame(app.loop);  // the player sees something before the long part
        app.Get<AssetGroups>().InitDependence();
        co_await Seconds(app.loop, noticeSeconds);
    }
    if (app.Get<Storage>().GetString("token").empty()) data.nextScene = LoadType::LOGIN;
    co_await LoadClient();
}

Task<> LoadScene::LoadClient() {
    static constexpr const char* names[] = {"MainScene", "BattleScene", "LoginScene",
                                            "WelcomeScene"};
    const LoadType target = app.Get<Data>().nextScene;
    AssetGroups& assets = app.Get<AssetGroups>();
    if (target == LoadType::BATTLE) {
        assets.UnloadABFromMainScene();
        co_await NextFrame(app.loop);
        assets.LoadABFromBattleScene(0);
    } else {
        assets.LoadABFromMainScene();
    }
    co_await NextFrame(app.loop);
    AddFillAmount(1);

    Scenes& scenes = app.Get<Scenes>();
    scenes.Load(names[static_cast<int>(target)]);
    scenes.isLoading = false;
}

void LoadScene::SetupUI(bool isProgressOnBottom) {
    const float bottom = ui.screenHeight - ui.getiPhoneXBottom();

    Rect& background = canvas.AddChild("background");
    background.setTransform(ui.screenWidthPad(), ui.screenHeight, ui.xPad(), 0);
    background.Add<Image>("loginBackground");

    Rect& logo = background.AddChild("logo");
    logo.setTransform(ui.Dp(34), ui.Dp(10), ui.Dp(6.5f), ui.Dp(23) + ui.getiPhoneXTop());
    logo.Add<Image>("logo");

    Rect& progress = background.AddChild("progress");
    progress.setTransform(widthProgress, ui.Dp(2), ui.Dp(13.5f),
                          bottom - ui.Dp(isProgressOnBottom ? 10 : 17));
    progress.Add<Image>("", UiKit::white).radius = ui.Dp(1);
    progressCurrent = &progress.AddChild("progressCurrent").setTransform(0, ui.Dp(2), 0, 0);
    progressCurrent->Add<Image>("", UiKit::blue).radius = ui.Dp(1);
}

void LoadScene::Advice() {
    Rect& background = *canvas.object.Child("background")->Find<Rect>();
    const float top = ui.screenHeight - ui.Dp(11) - ui.getiPhoneXBottom();

    Rect& text = background.AddChild("advice");
    text.setTransform(ui.Dp(36), ui.Dp(9), ui.Dp(12.5f), top);
    text.Add<Label>(advice, ui.Font(8));

    Rect& cadpa = background.AddChild("cadpa").setTransform(ui.Dp(7), ui.Dp(9), ui.Dp(4), top);
    cadpa.Add<Image>("cadpa");
    cadpa.onClick = [this] {
        auto& alert = Open<Alert>(app, "Alert");
        alert.stringTitle = "温馨提示";
        alert.stringContent =
            "本游戏是一款社交冒险玩法游戏，适用于年满 16 周岁以上用户。为严格落实防沉迷政策，"
            "防止未成年人沉迷网络游戏，本游戏禁止 18 周岁以下未成年人进入。";
        alert.stringButton = "好";
        alert.showCloseButton = true;
        alert.arg = 2;
    };
}

// Only the last call, with 1, fills the bar.
void LoadScene::AddFillAmount(float amount) {
    app.loop.Stop(filling);
    fillAmount = amount == 1 ? 1 : std::min(fillAmount + amount, 0.9f);
    const float width = fillAmount * widthProgress;
    if (amount == 1) {
        progressCurrent->setWidth(width);
        return;
    }
    filling = Change<float>(app.loop, *this, progressCurrent->size.x, width, 5,
                            [this](float now) { progressCurrent->setWidth(now); });
}
