#pragma once
#include "game/ui/view/Alert.h"

// Shows problems with the connection to the battle: a loading overlay while the client reconnects,
// or an alert.
class ConnectionLost final : public Component {
public:
    using Component::Component;
    void Update() override;

private:
    WeakRef<Alert> connectionAlert;  // null if none is shown
    bool isReconnecting = false;     // whether the overlay "reconnecting" is shown
};
