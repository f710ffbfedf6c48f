#pragma once
#include "game/ui/view/Alert.h"

// An alert with a second button, on the left: a way out, or another choice. It closes with either.
// The back key is a tap on "取消".
class AlertConfirm : public Alert {
public:
    explicit AlertConfirm(Object& object) : Alert(object) { stringButton = "确定"; }
    void Start() override;

    std::string stringButtonVice = "取消";
    std::function<void()> OnClickVice;

protected:
    void OnBackPressed() override;

private:
    void ClickVice();
};

// Asks before something is done.
AlertConfirm& ShowQuestion(App& app, std::string question, std::function<void()> then);
