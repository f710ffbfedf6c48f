#pragma once
#include "engine/screen/canvas/Rect.h"
#include "game/battle/rooms/view/CameraManager.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/view/RunSummary.h"

// Shows a battle to its player. It joins the battle on its server, or starts it on this client if
// the player is alone. It shows each room with its fighters, passes joystick input to the player,
// and returns to the home screen at the end.
class BattleView final : public Component {
public:
    explicit BattleView(Object& scene);
    void Start() override;
    void Update() override;
    void OnDestroy() override;

private:
    void ShowRoom();
    void ShowCoin(Object& coin);
    void MovePlayer(glm::vec3 stick);
    void GoHome();
    Task<> HideLoadingScreen();
    Task<> LeaveIfFriendNeverJoins();

    CameraManager& camera;
    Rect& canvas;
    BattleScene& battle;
    const RunSummary& runSummary;
};
