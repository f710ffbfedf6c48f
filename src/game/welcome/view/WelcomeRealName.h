#pragma once
#include "game/welcome/view/WelcomeStep.h"

// The law wants to know who plays. Neither name nor number stays on this phone or in its log.
class WelcomeRealName : public WelcomeStep {
public:
    explicit WelcomeRealName(Object& object);
    void Start() override { name.Focus(); }

private:
    void OnButton();
    void Check();
    Task<> Submit(std::string id);
    void Refuse(const Outcome<>& outcome);
    void OfferOtherAccount();
    void Blur();

    TextField& name;
    TextField& number;
};
