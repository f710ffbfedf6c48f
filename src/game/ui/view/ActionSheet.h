#pragma once
#include "engine/screen/canvas/TouchLayer.h"
#include "game/ui/view/UiKit.h"

// A menu of up to four actions and a cancel button at the bottom of the dimmed screen. Callers add
// the actions right after opening the menu. Any choice closes it.
class ActionSheet : public Component {
public:
    explicit ActionSheet(Object& object) : Component(object), ui(app.Get<UiKit>()) {}
    void Start() override;

    struct Action {
        std::string content;
        std::function<void()> onClick;
    };
    std::vector<Action> actions;
    std::function<void()> ActionCancel;  // called when the player chooses none of the actions

private:
    void SlideIn(std::initializer_list<Rect*> cards);
    void Close(const std::function<void()>& then);

    UiKit& ui;
    TouchLayer layer{app};
};
