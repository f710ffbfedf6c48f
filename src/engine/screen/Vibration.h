#pragma once
#include "engine/core/Storage.h"

struct _SDL_Haptic;

// Shakes the phone for a moment, if its player likes that. Nothing happens on a machine without a
// motor.
class Vibration {
public:
    explicit Vibration(Storage& storage);
    ~Vibration();
    Vibration(const Vibration&) = delete;

    void Vibrate();
    void Set(bool on);  // the player's switch, which is stored
    bool IsOn() const { return isOn; }

private:
    Storage& storage;
    bool isOn, isOpen = false;
    _SDL_Haptic* motor = nullptr;
};
