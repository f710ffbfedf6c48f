#pragma once
#include "game/battle/rooms/view/CameraManager.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/view/RunStory.h"
#include "game/kit/view/Alert.h"

// The battle as its player sees it. It enters the battle that was launched, shows each room and who
// fights in it, hands the stick to the player, and leads home at the end.
class BattleView final : public Component {
public:
    explicit BattleView(Object& scene);
    void Start() override;
    void Update() override;
    void OnDestroy() override;

private:
    void ShowRoom();
    void ShowCoin(Object& coin);
    void Walk(glm::vec3 stick);
    void GoHome();
    Task<> HideLoadingScreen();
    Task<> LeaveIfNobodyComes();

    CameraManager& camera;
    Rect& canvas;
    BattleScene& battle;
    const RunSummary& summary;
    WeakRef<Alert> alert;         // about the link
    bool isReconnecting = false;  // by a try to come back
};
