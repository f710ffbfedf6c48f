#pragma once
#include "engine/screen/canvas/TouchLayer.h"
#include "game/ui/view/UiKit.h"

// The settings panel of a battle: network delay and frame rate, the player's attributes, reporting
// the companion, music and sound, and the button to quit.
class SettingsBattle final : public Component {
public:
    explicit SettingsBattle(Object& object);
    void Update() override;

private:
    Label& AddSettingsTile(const char* name, const char* imageName, const char* text, int column,
                           int row);
    void ShowRtt();
    void ShowSoundSettings();
    void OnMusic();
    void OnSFX();
    void OnAttribute();
    void OnReport();
    void ActionSheetQuit();  // asks whether to quit
    void Quit();
    void Hide();

    UiKit& ui;
    Rect& holder;
    Rect& close;
    const bool isSinglePlayer;
    Label& textRTT;
    Label& textFPS;
    Label& textMusic;
    Label& textSFX;
    TouchLayer layer{app};
    bool isButtonClicked = false;  // the player has chosen to quit
    int frameUpdate = 0;           // frames since `timeLastUpdateShow`
    double timeLastUpdateShow;     // when the frame rate was last shown
};
