#pragma once
#include "game/ui/view/UiKit.h"

// Lets the player choose and crop a picture for their guild, and tells the name under which it is
// stored. It does so only as long as its owner is there.
void ChooseGuildAvatar(App& app, const WeakRefTarget& owner,
                       std::function<void(const std::string& name)> then);

// On the whole screen, grown out of the small one.
void ViewGuildAvatar(const Rect& small, const std::string& name);
