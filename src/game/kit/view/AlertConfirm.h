#pragma once
#include "game/kit/view/Alert.h"

// An alert with a second button, on the left: a way out, or another choice. It closes with either.
// The back key is a tap on "取消".
class AlertConfirm : public Alert {
public:
    using Alert::Alert;
    void Start() override;

    std::string stringButtonVice;
    std::function<void()> OnClickVice;

protected:
    void PressBack() override;

private:
    void ClickVice();
};
