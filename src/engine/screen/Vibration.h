#pragma once
#include "engine/core/Storage.h"

struct _SDL_Haptic;

// Vibrates the phone briefly if the player has not switched this off. Does nothing on devices
// without a vibration motor.
class Vibration {
public:
    explicit Vibration(Storage& storage);
    ~Vibration();
    Vibration(const Vibration&) = delete;

    void Vibrate();                 // vibrates the phone briefly
    void SetEnabled(bool enabled);  // switches vibration on or off and saves this setting
    bool IsEnabled() const { return isEnabled; }  // whether vibration is on

private:
    Storage& storage;            // values that are saved on this device
    bool isEnabled;              // the player's setting: whether vibration is on
    bool isInitialized = false;  // true after the first search for a vibration motor
    _SDL_Haptic* vibrationMotor = nullptr;
};
