#pragma once
#include "game/kit/view/UiKit.h"
#include "game/match/MatchmakingService.h"

// The big button of the home screen that looks for a companion and shows how far that has come.
// Its scene has a MatchmakingService already.
class MatchButton final : public Component {
public:
    explicit MatchButton(Object& object);  // a rectangle, placed already: 22 by 6 units
    void Start() override;

private:
    void ClickPre();
    void Click();
    void Show(MatchLook look);
    void Resize(float width, float widthText);

    UiKit& ui;
    MatchmakingService& service;
    InviteService& invites;
    Rect& button;
    Label& text;
    Rect& close;
    const float middle;
    MatchLook shown{};
    Loop::TweenId tween = 0;
};
