#pragma once
#include "game/ui/view/AlertDetails.h"

// Describes a gem in an item's gem slot, with buttons to remove or to replace the gem. The buttons
// do not close the alert: their handlers must do that.
class AlertGem4Replace : public AlertDetails {
public:
    explicit AlertGem4Replace(Object& object);
    void Start() override;

    std::string textButtonReInlay;
    std::string textButtonUnInlay;
    bool detailMode = false;               // true: there is no button to remove the gem
    std::function<void()> OnClickReInlay;  // replaces the gem; in `detailMode`, closes the alert
    std::function<void()> OnClickUnInlay;  // removes the gem
};
