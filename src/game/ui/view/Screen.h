#pragma once
#include "engine/screen/canvas/Label.h"
#include "engine/screen/canvas/ScrollView.h"
#include "engine/screen/canvas/Touch.h"
#include "game/ui/view/UiKit.h"

enum class VCState { NONE, SHOWING, ACTIVE, HIDING, DESTROYED };

class Screen;

// All full screens that are open over the scene. A service of the app.
class Screens : public WeakRefTarget {
public:
    explicit Screens(App& app) : app(app) {}

    std::vector<WeakRef<Screen>> ActiveVcRefs;  // the oldest first
    Event<VCState> vcState;  // each new state of each; scenes hide below an active one
    bool IsSceneCovered() const;

    // All that is open over it goes, dialogs too, but news that the player has not read.
    void CloseAll();
    Event<> allClosed;  // for what covers it in a way of its own
    // The newest first. Waits for the next frame when it is to have ended them.
    Task<> DismissAllVCs(bool anim, bool wait1Frame);

private:
    friend Screen;
    void OnStateChanged(VCState state);
    void UpdateVisibility();

    App& app;
};

// A full screen that slides in from the right over the scene. Its bar, at the bottom, has a button
// to go back, a title and perhaps one more button. The back key and a swipe to the right close it,
// too.
//
//     class CreditsScreen : public Screen {
//     public:
//         explicit CreditsScreen(Object& object) : Screen(object) { titleContent = "致谢"; }
//         void Start() override;  // calls Screen::Start and fills `holder`
//     };
//     Open<CreditsScreen>(app, "VC").Show();
class Screen : public Component {
public:
    enum class TitleType { TEXT, BUTTON, TABBAR, NONE };

    explicit Screen(Object& object);
    void Start() override;
    void OnDestroy() override;

    // To be set before Show.
    TitleType titleType = TitleType::TEXT;
    std::string titleContent;
    std::vector<std::string> tabTitles;
    bool showMore = false;
    std::string moreContent = "more";  // a picture
    bool isEasyToBeBack = true;        // false: its owner decides what going back means

    void Show();
    void OnBackClick();
    void HideAnim();
    void Dismiss();  // at once

    Event<> onButton, onMore, onBackNotEasy, onBackEasy;
    Property<int> TabBarSelectIndexRx;

    VCState State() const { return state; }
    bool IsTop() const { return state == VCState::ACTIVE && layer.IsTop(); }

    Rect& rect;
    Rect& holder;  // the content

protected:
    UiKit& ui;
    Rect &navigationBar, &more;

private:
    void SetState(VCState next);
    void SlideIn();
    void BeginClosing();
    void LayOut();
    void ShowTitle(float bar);
    void ShowTabs(float bar);

    void Swipe();
    void EndSwipe();

    Rect& back;
    Rect& inputBlocker;  // keeps fingers from all that moves, and from what it slides over

    VCState state = VCState::NONE;
    bool isLeaving = false;
    TouchLayer layer{app};
    PanGesture pan;
    Loop::TweenId slide = 0;

    enum class GestureMode { None, Quit, Other };  // quit: the finger moves the screen
    GestureMode gestureMode = GestureMode::None;
    glm::vec2 distance{0};
    std::optional<double> swipeStart;
};
