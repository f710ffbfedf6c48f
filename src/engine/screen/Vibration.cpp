#include "engine/screen/Vibration.h"

#include <SDL.h>

Vibration::Vibration(Storage& storage)
    : storage(storage), isEnabled(storage.GetInt("vibration", 1) == 1) {}

Vibration::~Vibration() {
    if (motor) SDL_HapticClose(motor);
    if (isInitialized) SDL_QuitSubSystem(SDL_INIT_HAPTIC);
}

void Vibration::SetEnabled(bool enabled) {
    isEnabled = enabled;
    storage.SetInt("vibration", enabled);
}

void Vibration::Vibrate() {
    if (!isEnabled) return;
    if (!isInitialized) {
        isInitialized = true;
        SDL_InitSubSystem(SDL_INIT_HAPTIC);
        motor = SDL_HapticOpen(0);
        if (motor) SDL_HapticRumbleInit(motor);
    }
    if (motor) SDL_HapticRumblePlay(motor, 1, 400);
}
