#include "engine/screen/Vibration.h"

#include <SDL.h>

Vibration::~Vibration() {
    if (vibrationMotor) SDL_HapticClose(vibrationMotor);
    if (isInitialized) SDL_QuitSubSystem(SDL_INIT_HAPTIC);
}

void Vibration::Vibrate() {
    if (!isEnabled) return;
    if (!isInitialized) {
        isInitialized = true;
        SDL_InitSubSystem(SDL_INIT_HAPTIC);
        vibrationMotor = SDL_HapticOpen(0);
        if (vibrationMotor) SDL_HapticRumbleInit(vibrationMotor);
    }
    if (vibrationMotor) SDL_HapticRumblePlay(vibrationMotor, 1, 400);
}
