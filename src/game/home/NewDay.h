#pragma once
#include "engine/core/App.h"

// Asks for what a new game day has brought, when one begins while the player is at home.
class NewDay : public Component {
public:
    using Component::Component;
    void Update() override;

private:
    Task<> Ask();

    bool isAsking = false;
};
