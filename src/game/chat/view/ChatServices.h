#pragma once
#include "engine/core/App.h"

// Adds the chat to the app and shows notices about the account in every scene. The app's Scenes
// must exist before the first notice arrives.
void AddChatServices(App& app);
