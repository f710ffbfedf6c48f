#include "game/ui/view/Screen.h"

#include "engine/core/Easing.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Touch.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/Dialog.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TabLayout.h"

static constexpr double timeAnimate = 0.3;

static void CloseDialog(Object& object) {
    if (auto* dialog = object.Find<Dialog>(); dialog && !dialog->staysOpenOnCloseAll)
        dialog->Close();
    if (object.Find<ActionSheet>()) object.Destroy();
}

void Screens::CloseAllScreens() {
    for (const auto& child : app.Get<UiKit>().GetCanvas()->object.Children()) CloseDialog(*child);
    (void)DismissAllVCs(true, false);
    allScreensClosed.Emit();
}

Task<> Screens::DismissAllVCs(bool anim, bool wait1Frame) {
    const std::vector<WeakRef<Screen>> openScreens = ActiveVcRefs;
    for (auto screen = openScreens.rbegin(); screen != openScreens.rend(); ++screen)
        if (*screen) anim ? (*screen)->HideAnim() : (*screen)->Dismiss();
    if (wait1Frame) co_await NextFrame(app.loop);
}

bool Screens::IsSceneCovered() const {
    return std::ranges::any_of(ActiveVcRefs, [](const WeakRef<Screen>& screen) {
        return screen && screen->State() == VCState::ACTIVE;
    });
}

void Screens::OnScreenStateChanged(VCState state) {
    // When a screen closes, this also makes the screens below it visible again. That is not needed
    // if the screen is destroyed together with its scene.
    if (state != VCState::DESTROYED) HideCoveredScreens();
    vcState.Emit(state);
}

// Hides the screens that are completely covered by another one, so that they are not drawn.
void Screens::HideCoveredScreens() {
    bool isCovered = false;
    for (auto screen = ActiveVcRefs.rbegin(); screen != ActiveVcRefs.rend(); ++screen) {
        if (!*screen) continue;
        (*screen)->object.SetActive(!isCovered);
        isCovered |= (*screen)->State() == VCState::ACTIVE;
    }
}

Screen::Screen(Object& object)
    : Component(object),
      rect(GetOrAddRect(object)),
      holder(rect.AddChild("holder")),
      ui(app.Get<UiKit>()),
      navigationBar(rect.AddChild("navigationBar")),
      more(navigationBar.AddChild("more")),
      back(navigationBar.AddChild("back")),
      inputBlocker(rect.AddChild("guard")),
      pan(app.Get<Window>().PixelsPerCentimetre() * 0.01f, 1) {
    pan.moved.Listen(*this, [this] { HandleBackSwipe(); });
    pan.completed.Listen(*this, [this] { HandleBackSwipeEnd(); });
}

void Screen::Start() { app.Get<Screens>().ActiveVcRefs.push_back(*this); }

void Screen::OnDestroy() {
    auto& screens = app.Get<Screens>();
    std::erase_if(screens.ActiveVcRefs, [this](const auto& s) { return !s || s.Get() == this; });
    SetState(VCState::DESTROYED);
}

void Screen::SetState(VCState next) {
    state = next;
    app.Get<Screens>().OnScreenStateChanged(next);
}

void Screen::Show() {
    CreateScreenLayout();
    more.SetVisible(showMore);
    more.onClick = [this] { onMore.Emit(); };
    back.onClick = [this] { OnBackClick(); };
    SlideIn();
    // Open this screen's layer, which handles swipes and the back key, before the screen has
    // finished sliding in. Otherwise, the layer would be above that of a dialog that opens
    // meanwhile, and until then the back key would close the previous screen.
    layer.Open([this] { OnBackClick(); });
    if (isEasyToBeBack) app.Get<Touch>().Add(pan);
}

void Screen::CreateScreenLayout() {
    const float line = ui.lineHeight, bar = ui.getTabbarHeight(), width = ui.screenWidth;
    const float top = ui.getiPhoneXTop(), bottom = ui.getiPhoneXBottom(), height = ui.screenHeight;
    // A thin strip at the left edge of the screen is only visible while the screen slides in or
    // out. Otherwise it is outside of the display.
    rect.pivot = {(width / 2 + 2 * line) / (width + 2 * line), 0.5f};
    rect.setTransform(width + 2 * line, height, width, 0);
    // the shadow falls on the screen below
    auto& shadow = rect.Add<Image>("shadow", Color(1, 1, 1, 0.6f));
    shadow.outwardMargin = {{-ui.Dp(1.1f), -ui.Dp(4)}, {0, ui.Dp(4)}};
    shadow.omitsNinePatchMiddle = true;
    rect.Add<Image>("", UiKit::page);
    holder.setTransform(width, height - top - bottom - bar, 2 * line + ui.xPad(), top);
    navigationBar.setTransform(width, bar + bottom, 2 * line, height - bottom - bar);
    navigationBar.Add<Image>("", UiKit::white);
    back.setTransform(bar, bar, 0, 0).Add<Image>("back");
    more.setTransform(bar, bar, width - bar, 0);
    const float margin = std::ceil(bar / 7);
    more.AddChild("image")
        .setTransform(bar - 2 * margin, bar - 2 * margin, margin, margin)
        .Add<Image>(moreContent);
    navigationBar.AddChild("line").setTransform(width, 2 * line, 0, 0).Add<Image>("", UiKit::gray);
    rect.AddChild("lineVertical").setTransform(2 * line, height, 0, 0).Add<Image>("", UiKit::page);
    inputBlocker.setTransform(2 * width, height, -width, 0).onClick = [] {};
    ShowScreenTitle(bar);
}

void Screen::ShowScreenTitle(float barHeight) {
    const float width = ui.screenWidth;
    if (titleType == TitleType::TEXT) {
        Rect& title = navigationBar.AddChild("title").setTransform(width - 2 * barHeight, barHeight,
                                                                   barHeight, 0);
        title.Add<Label>(titleContent, ui.Font(18, UiKit::title, Align::Centre, true))
            .shrinksToFit = true;
    } else if (titleType == TitleType::BUTTON) {
        Rect& button = navigationBar.AddChild("button").setTransform(
            ui.Dp(20), ui.Dp(5), (width - ui.Dp(20)) / 2, ui.Dp(1));
        ui.Button(button, titleContent);
        button.onClick = [this] {
            PlaySFX(app, "confirm");
            onButton.Emit();
        };
    } else if (titleType == TitleType::TABBAR) {
        ShowTabs(barHeight);
    }
}

void Screen::ShowTabs(float barHeight) {
    const auto count = float(tabTitles.size());
    Rect& tabBar = navigationBar.AddChild("tabBar").setTransform(
        ui.Dp(1) + count * ui.Dp(16), ui.Dp(5), barHeight + ui.xPad(), (barHeight - ui.Dp(5)) / 2);
    auto& tabs = tabBar.Add<TabLayout>(tabTitles);
    tabs.currentTab.Watch(*this, [this](int selected) { TabBarSelectIndexRx.Set(selected); });
    TabBarSelectIndexRx.Watch(*this, [&tabs](int selected) { tabs.SetCurrentTab(selected); });
}

void Screen::SlideIn() {
    if (state == VCState::SHOWING) return;
    SetState(VCState::SHOWING);
    inputBlocker.SetVisible(true);
    slideTween = AnimateValue<float>(
        app.loop, *this, rect.position.x, ui.screenWidth / 2, timeAnimate,
        [this](float x) { rect.position.x = x; },
        [this] {
            inputBlocker.SetVisible(false);
            SetState(VCState::ACTIVE);
        });
}

void Screen::OnBackClick() {
    if (state == VCState::SHOWING || isClosing) return;
    PlaySFX(app, "close");
    if (!isEasyToBeBack) return onBackNotEasy.Emit();
    HideAnim();
    onBackEasy.Emit();
}

// Closes the dialogs that were opened after a screen, which is now closing.
static void CloseDialogsAbove(const Object& screen) {
    bool isAbove = false;
    for (const auto& other : screen.parent->Children()) {
        if (isAbove) CloseDialog(*other);
        isAbove |= other.get() == &screen;
    }
}

// Closes the dialogs above the screen, and stops handling touches and the back key.
void Screen::BeginClosingScreen() {
    isClosing = true;
    CloseDialogsAbove(object);
    rect.acceptsTouches = false;
    app.loop.Stop(slideTween);
    layer.Close();
    app.Get<Touch>().Remove(pan);
    SetState(VCState::HIDING);
}

void Screen::HideAnim() {
    if (isClosing) return;
    BeginClosingScreen();
    const float x = rect.position.x;
    slideTween = AnimateValue<float>(
        app.loop, *this, x, x + ui.screenWidth, timeAnimate,
        [this](float newX) { rect.position.x = newX; }, [this] { object.Destroy(); });
}

void Screen::Dismiss() {
    if (!isClosing) BeginClosingScreen();
    object.Destroy();
}

void Screen::HandleBackSwipe() {
    if (state == VCState::SHOWING || !layer.IsTopmost()) return;
    if (!swipeStartedAt) swipeStartedAt = app.loop.clock.realTime;
    distance += pan.deltaTranslation;
    // The direction is decided once, when the finger has moved too far for a tap. A vertical scroll
    // that later drifts sideways remains a scroll.
    const float tapTolerance = maxTapDriftCentimetres * app.Get<Window>().PixelsPerCentimetre();
    if (gestureMode == GestureMode::None && glm::length(distance) > tapTolerance) {
        // If the finger is selecting text or turning a player's figure, the screen does not move.
        const bool isToTheRight =
            distance.x > std::abs(distance.y) &&
            !app.Get<Canvas>().touchDispatcher.IsDragging(DragAxis::Horizontal);
        gestureMode = isToTheRight ? GestureMode::Quit : GestureMode::Other;
        if (isToTheRight) {
            // The element under the finger must be neither clicked nor scrolled.
            app.Get<Touch>().ReleaseButtonsWithoutClick();
            SetState(VCState::HIDING);
        }
    }
    if (gestureMode == GestureMode::Quit)
        rect.position.x = ui.screenWidth / 2 + std::max(0.0f, distance.x - tapTolerance);
}

void Screen::HandleBackSwipeEnd() {
    if (!swipeStartedAt) return;
    const double seconds = std::max(app.loop.clock.realTime - *swipeStartedAt, minFlickSeconds);
    const glm::vec2 moved = std::exchange(distance, {});
    swipeStartedAt.reset();
    if (std::exchange(gestureMode, GestureMode::None) != GestureMode::Quit) return;
    const bool isFlicked = moved.x / seconds > ui.screenWidth;
    const bool isFarEnough = isFlicked || moved.x >= ui.screenWidth / 2;
    if (layer.IsTopmost() && isFarEnough && moved.x > std::abs(moved.y)) {
        HideAnim();
        onBackEasy.Emit();
    } else {
        SlideIn();
    }
}
