#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/kit/view/UiKit.h"

// The panel over a battle: how well the link and the phone keep up, and the way out.
class SettingsBattle final : public Component {
public:
    explicit SettingsBattle(Object& object);
    void Update() override;

private:
    Label& AddTile(const char* name, const char* text, int column);
    void ActionSheetQuit();
    void Quit();
    void Hide();

    UiKit& ui;
    Rect& holder;
    Rect& close;
    Label &textRTT, &textFPS;
    TouchLayer layer{app};
    bool isButtonClicked = false;  // the player is leaving
    int frameUpdate = 0;
    double timeLastUpdateShow;
};
