#include "game/devtools/view/UIGallery.h"

#include "engine/core/AssetGroups.h"
#include "engine/screen/canvas/GridLayout.h"
#include "engine/screen/canvas/ScrollView.h"
#include "game/account/Account.h"
#include "game/data/StructMe.h"
#include "game/devtools/view/GalleryItems.h"
#include "game/ui/Scenes.h"
#include "game/ui/view/UiKit.h"

static void BuildGalleryScene(Object& scene) {
    App& app = scene.app;
    auto& ui = app.Get<UiKit>();
    const glm::vec2 cell(ui.Dp(13.6f), ui.Dp(3));
    Rect& page = scene.AddChild("Gallery").Add<Rect>();
    ui.SetCanvas(page);
    page.AddChild("background")
        .setTransform(ui.screenWidth, ui.screenHeight, 0, 0)
        .Add<Image>("", UiKit::page);

    const float top = ui.getiPhoneXTop();
    auto& scroll = page.AddChild("items")
                       .setTransform(ui.screenWidthPad(), ui.screenHeight - top, ui.xPad(), top)
                       .Add<ScrollView>();
    for (const GalleryItem& item : GetGalleryItems()) {
        Rect& button = scroll.content.AddChild(item.name);
        button.size = cell;
        ui.Button(button, item.name, ButtonType::White);
        button.onClick = [&app, &item] { item.open(app); };
    }
    auto& grid = scroll.content.Add<GridLayout>(3, cell, ui.Dp(1) * glm::vec2(1, 0.5f));
    grid.padding = {ui.Dp(2), ui.Dp(1)};
    scroll.content.size = {ui.screenWidthPad(), grid.ArrangeChildren() + ui.Dp(2)};
}

void StartUIGallery(App& app, const ClientOptions& options) {
    AddGameServices(app, options);
    auto& assets = app.Get<AssetGroups>();
    assets.InitDependence();
    assets.LoadABFromMainScene();
    assets.LoadABFromBattleScene(0);
    // Many screens need an account. This one is banned, because the client does not connect such
    // accounts to the chat: without a game server, that would only show an error.
    app.Get<Account>().SetAccount({.profile = {.banned = 1}, .dream = {.onboarding = "00000000"}});
    auto& scenes = app.Get<Scenes>();
    scenes.Register("Gallery", BuildGalleryScene);
    scenes.Load("Gallery");
}
