#pragma once
#include "game/kit/view/Alert.h"

// An alert with a second button, on the left: a way out, or another choice. It closes with either.
class AlertConfirm : public Alert {
public:
    using Alert::Alert;
    void Start() override;

    std::string stringButtonVice;
    std::function<void()> OnClickVice;
};
