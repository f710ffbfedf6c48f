#pragma once
#include "engine/screen/canvas/TextField.h"
#include "game/account/Api.h"
#include "game/kit/view/UiKit.h"
#include "game/welcome/view/WelcomeScene.h"

// What the screens of a new player's first steps have in common.
class WelcomeStep : public Component {
public:
    explicit WelcomeStep(Object& object);

protected:
    // Units from the top, below what a phone keeps for itself.
    Rect& AddCard(float height);
    void AddTitle(std::string text);
    void AddContent(std::string text, float top);
    void AddButton(std::string text, float top, std::function<void()> press);
    TextField& AddField(const char* name, const char* placeholder, float top, std::size_t limit);

    // The player sees that we wait; false once they have been told what went wrong.
    Task<bool> Succeeds(Task<Outcome<>> asked, std::string refusal);
    void Next() { app.Get<WelcomeScene>().NextStep(); }

    UiKit& ui;
    Rect& rect;
    Rect& page;  // the column of the screen

private:
    Rect& AddText(const char* name, float top);
};
