#include "engine/screen/Vibration.h"

#include <SDL.h>

Vibration::Vibration(Storage& storage)
    : storage(storage), isOn(storage.GetInt("vibration", 1) == 1) {}

Vibration::~Vibration() {
    if (motor) SDL_HapticClose(motor);
    if (isOpen) SDL_QuitSubSystem(SDL_INIT_HAPTIC);
}

void Vibration::Set(bool on) {
    isOn = on;
    storage.SetInt("vibration", on);
}

void Vibration::Vibrate() {
    if (!isOn) return;
    if (!isOpen) {
        isOpen = true;
        SDL_InitSubSystem(SDL_INIT_HAPTIC);
        motor = SDL_HapticOpen(0);
        if (motor) SDL_HapticRumbleInit(motor);
    }
    if (motor) SDL_HapticRumblePlay(motor, 1, 400);
}
