#pragma once
#include "engine/core/App.h"

// Adds the chat to the app, and shows messages to the player after notices about the account.
void AddChatServices(App& app);
