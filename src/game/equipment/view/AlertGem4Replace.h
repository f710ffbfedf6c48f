#pragma once
#include "game/ui/view/AlertDetails.h"

// A gem in its place on a piece: take it out, or put another in. Neither button closes the alert;
// who opened it does, once the game server has agreed.
class AlertGem4Replace : public AlertDetails {
public:
    explicit AlertGem4Replace(Object& object);
    void Start() override;

    std::string textButtonReInlay, textButtonUnInlay;
    bool detailMode = false;  // only one button, in the middle: `OnClickReInlay`
    std::function<void()> OnClickReInlay, OnClickUnInlay;
};
