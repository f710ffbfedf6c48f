#pragma once
#include "game/ui/view/UiKit.h"

// Lets the player choose and crop a picture for their guild. Then calls `onChosen` with the name
// under which the picture is stored, unless `owner` has been destroyed.
void ChooseGuildAvatar(App& app, const WeakRefTarget& owner,
                       std::function<void(const std::string& name)> onChosen);

// Shows the guild's picture full-screen, growing out of the small one.
void ViewGuildAvatar(const Rect& thumbnail, const std::string& name);
