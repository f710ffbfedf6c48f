#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/ui/view/UiKit.h"

// Up to four actions to choose from, at the bottom of a dimmed screen, above one to cancel. Whoever
// opens it adds the actions at once. It closes with any choice.
class ActionSheet : public Component {
public:
    explicit ActionSheet(Object& object) : Component(object), ui(app.Get<UiKit>()) {}
    void Start() override;

    struct Action {
        std::string content;
        std::function<void()> call;
    };
    std::vector<Action> actions;
    std::function<void()> ActionCancel;

private:
    void SlideIn(std::initializer_list<Rect*> cards);
    void Close(const std::function<void()>& then);

    UiKit& ui;
    TouchLayer layer{app};
};
