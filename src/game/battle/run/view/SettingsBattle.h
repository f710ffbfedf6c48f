#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/kit/view/UiKit.h"

// The panel over a battle: how well the link and the phone keep up, what the player can do, a word
// about the companion, the sound, and the way out.
class SettingsBattle final : public Component {
public:
    explicit SettingsBattle(Object& object);
    void Update() override;

private:
    Label& AddTile(const char* name, const char* picture, const char* text, int column, int row);
    void ShowRtt();
    void ShowSwitches();
    void OnMusic();
    void OnSFX();
    void OnAttribute();
    void OnReport();
    void ActionSheetQuit();
    void Quit();
    void Hide();

    UiKit& ui;
    Rect& holder;
    Rect& close;
    const bool isAlone;
    Label &textRTT, &textFPS, &textMusic, &textSFX;
    TouchLayer layer{app};
    bool isButtonClicked = false;  // the player is leaving
    int frameUpdate = 0;           // pictures since the last display
    double timeLastUpdateShow;
};
