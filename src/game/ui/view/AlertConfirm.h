#pragma once
#include "game/ui/view/Alert.h"

// An alert with a second button on the left, for cancelling or for another choice. Both buttons
// close it. If the second button is "取消", the back key has the same effect as that button.
class AlertConfirm : public Alert {
public:
    explicit AlertConfirm(Object& object) : Alert(object) { stringButton = "确定"; }
    void Start() override;

    std::string stringButtonVice = "取消";  // text of the second button
    std::function<void()> OnClickVice;

protected:
    void OnBackPressed() override;

private:
    void ClickSecondaryButton();
};

// Asks the player to confirm something, and calls `then` if they do.
AlertConfirm& ShowQuestion(App& app, std::string question, std::function<void()> then);
