#pragma once
#include "game/data/Gems.h"
#include "game/ui/view/Dialog.h"

// The gems that could go into a place of a piece. Whoever opened it puts the chosen one there, and
// dismisses it.
class AlertGemsSelector : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

    std::string title;
    std::vector<GemFacade> gems;
    bool dismissWhenClickAlert = false;
    std::function<void(const GemFacade&)> OnItemClick;

private:
    void AlertItemClick(const GemFacade& gem);
};
