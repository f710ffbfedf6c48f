#include "game/home/view/HomeServices.h"

#include "game/achievements/Achievements.h"
#include "game/home/Offers.h"
#include "game/home/view/CommunityGroup.h"
#include "game/home/view/MainScene.h"
#include "game/match/MatchmakingService.h"
#include "game/ui/Scenes.h"

void AddHomeServices(App& app) {
    auto& storage = app.Get<Storage>();
    const Data& data = app.Get<Data>();
    app.Provide<AchievementService>(data);
    app.Provide<Offers>(storage, data);
    app.Provide<CommunityGroup>(app);
    app.Get<Scenes>().Register("MainScene", [](Object& scene) {
        scene.app.ProvideIn<MatchmakingService>(scene);
        scene.app.ProvideIn<MainScene>(scene);
    });
}
