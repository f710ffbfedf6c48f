#pragma once
#include "engine/core/Storage.h"

struct _SDL_Haptic;

// Vibrates the phone briefly if the player has not switched this off. Does nothing on devices
// without a vibration motor.
class Vibration {
public:
    explicit Vibration(Storage& storage)
        : storage(storage), isEnabled(storage.GetInt("vibration", 1) == 1) {}
    ~Vibration();
    Vibration(const Vibration&) = delete;

    void Vibrate();
    void SetEnabled(bool enabled) {  // also saves this setting
        isEnabled = enabled;
        storage.SetInt("vibration", enabled);
    }
    bool IsEnabled() const { return isEnabled; }

private:
    Storage& storage;
    bool isEnabled;
    bool isInitialized = false;  // true after the first search for a vibration motor
    _SDL_Haptic* vibrationMotor = nullptr;
};
