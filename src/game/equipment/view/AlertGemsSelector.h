#pragma once
#include "game/data/Gems.h"
#include "game/ui/view/Dialog.h"

// Lists the gems that the player can put into a gem slot. The caller inserts the selected gem and
// closes the dialog.
class AlertGemsSelector : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

    std::string title;
    std::vector<GemFacade> gems;
    bool dismissWhenClickAlert = false;  // true: a tap on a gem closes the dialog
    std::function<void(const GemFacade&)> OnItemClick;

private:
    void AlertItemClick(const GemFacade& gem);
};
