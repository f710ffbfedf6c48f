#pragma once
#include "engine/core/App.h"

// The chat, and what players are told of their account whichever scene they are in. The app has its
// scenes by the time that anything is heard.
void ProvideChat(App& app);
