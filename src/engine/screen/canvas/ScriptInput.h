#pragma once
#include <glm/glm.hpp>
#include <string>
#include <vector>

#include "engine/core/Task.h"
#include "engine/screen/InputEvents.h"

class App;

// These functions send the input of a script to the game, and end when it has arrived. In a
// browser, it takes the same way as the input of a player: the browser itself reports it to the
// page.

// Moves one or two fingers.
Task<> SendTouches(App& app, FingerEvent::Phase phase, std::vector<glm::vec2> positions);
// Presses and releases a key.
Task<> SendKey(App& app, int key, bool isCommandHeld = false);
Task<> SendText(App& app, std::string text);
// Shows a text as an input method does before the player accepts it.
Task<> SendUncommittedText(App& app, std::string text);
