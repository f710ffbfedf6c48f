#pragma once
#include "game/battle/fighters/MountType.h"
#include "game/battle/fighters/view/AttackView.h"
#include "game/battle/fighters/view/BodyEffects.h"
#include "game/battle/fighters/view/HealthView.h"
#include "game/battle/fighters/view/Mount.h"
#include "game/battle/fighters/view/TalkBubble.h"

class Player;
class DressedFigure;
struct StructUser;

// Adds all views of a fighter, and shows how players leave a room and arrive in the next one.
class FighterView final : public Component {
public:
    using Component::Component;
    void Start() override;

private:
    void CreateFighterView();
    void ShowEnemy();
    void ShowBoss();
    DressedFigure& AddDressedFigure(const StructUser& user);
    void AddPlayerFigure(Player& player);
    void ShowPlayer(Player& player);
    void ShowMount(MountType type);
    void LetCameraFollowPlayer(Player& player);
    void ListenToRoomChanges(Player& player);  // to play effects for all players
    void ShowRage(bool isRaging);
    void ShowTalkMessage(const Player& player, const std::string& content);

    void PlayLeaveEffect();
    void PlayArriveEffect();
    void AnimateScale(float from, float to, double seconds);

    bool isFighterShown = false;
    float normalFighterScale = 1;
    WeakRef<Mount> mount;
    WeakRef<RunningEffect> rageEffect;
    WeakRef<TalkBubble> talkBubble;
};
