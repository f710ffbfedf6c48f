#pragma once
#include "game/kit/view/UiKit.h"
#include "game/match/MatchmakingService.h"

// The big button that leads into a battle and shows how far that has come: at home into a run, with
// anybody or the friend in the player's team, and elsewhere into a snowball fight with that friend,
// for which it invites one first. Its scene has a MatchmakingService already.
class MatchButton final : public Component {
public:
    // On a rectangle that is placed already: 22 by 6 units
    explicit MatchButton(Object& object, TeamPlayMode mode = TeamPlayMode::PVE);
    void Start() override;
    void Update() override;  // it breathes while it searches

private:
    void ClickPre();
    void Click();
    void Show(MatchLook look);
    const char* Words(MatchLook look) const;
    void Resize(float width, float widthText);
    void Pop();

    const TeamPlayMode mode;
    UiKit& ui;
    MatchmakingService& service;
    InviteService& invites;
    Rect& button;
    Label& text;
    Rect& close;
    const float middle;
    MatchLook shown{};
    double lookSince = 0, begunAt = 0;  // the latter by a tap
    Loop::TweenId tween = 0;
};
