#pragma once
#include "game/ui/view/AlertDetails.h"

// Describes a gem in an item's gem slot, with buttons to remove or to replace the gem. The buttons
// do not close the alert: their handlers must do that.
class AlertGem4Replace : public AlertDetails {
public:
    explicit AlertGem4Replace(Object& object);
    void Start() override;

    std::string textButtonReInlay, textButtonUnInlay;
    // true: the alert has only one button, which calls OnClickReInlay
    bool detailMode = false;
    std::function<void()> OnClickReInlay, OnClickUnInlay;
};
