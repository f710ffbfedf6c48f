#pragma once
#include "game/ui/view/UiKit.h"

// The veil over everything while the game waits: it blocks all touches at once, and shows a turning
// ring when the wait lasts. There is one at a time; a second call changes nothing.
void ShowLoading(App& app, const std::string& text = "加载中");
void ShowLoading(Rect& canvas, const std::string& text);
void HideLoading(App& app);

// The same ring in the place of what is on its way, and no veil. Who has asked for it destroys it.
Rect& AddSpinner(Rect& place);
