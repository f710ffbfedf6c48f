#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/ui/view/UiKit.h"

// The settings panel of a battle: network delay and frame rate, the player's attributes, reporting
// the companion, music and sound, and the button to quit.
class SettingsBattle final : public Component {
public:
    explicit SettingsBattle(Object& object);  // the settings panel of a battle
    void Update() override;

private:
    Label& AddSettingsTile(const char* name, const char* imageName, const char* text, int column,
                           int row);
    void ShowRtt();  // shows the network delay
    void ShowSoundSettings();
    void OnMusic();          // turns the music on or off
    void OnSFX();            // turns the sound effects on or off
    void OnAttribute();      // shows the player's health, attack and so on
    void OnReport();         // lets the player report the companion
    void ActionSheetQuit();  // asks whether to quit
    void Quit();
    void Hide();

    UiKit& ui;
    Rect& holder;  // contains the whole panel
    Rect& close;   // button that closes the panel
    const bool isSinglePlayer;
    Label& textRTT;    // network delay
    Label& textFPS;    // frame rate
    Label& textMusic;  // whether the music is on
    Label& textSFX;    // whether the sound effects are on
    TouchLayer layer{app};
    bool isButtonClicked = false;  // the player has chosen to quit
    int frameUpdate = 0;           // frames since `timeLastUpdateShow`
    double timeLastUpdateShow;     // when the network delay and frame rate were last shown
};
