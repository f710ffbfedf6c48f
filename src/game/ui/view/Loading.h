#pragma once
#include "game/ui/view/UiKit.h"

// Shows an overlay over the whole screen while something loads. It blocks touches immediately, and
// shows a spinner if loading takes longer. There is only one overlay: a second call changes
// nothing.
void ShowLoading(App& app, const std::string& text = "加载中");
void ShowLoading(Rect& canvas, const std::string& text);
void HideLoading(App& app);

// Shows a spinner inside a rectangle, in place of content that is loading. It does not block
// touches. The caller destroys it when the content has arrived.
Rect& AddSpinner(Rect& parent);
