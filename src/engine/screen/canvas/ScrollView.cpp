#include "engine/screen/canvas/ScrollView.h"

#include <cmath>

#include "engine/core/Easing.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"

// Seconds per frame in real time. Game time stops while the game is paused, but lists still scroll.
static constexpr auto frameSeconds = float(Clock::frameDuration);
// Fraction of the speed that is left after a second.
static constexpr float speedLeftAfterSecond = 0.12f;

ScrollView::ScrollView(Object& object)
    : Component(object), rect(GetOrAddRect(object)), content(rect.AddChild("content")) {
    content.pivot = {0, 1};
    content.size = rect.size;
    rect.clipsChildren = true;
    rect.dragAxis = DragAxis::Vertical;
    rect.onPossibleDrag = [this](const TouchEvent& touch) {
        if (!isEnabled) return;
        // A touch that stops a scrolling list is not meant as a click on a row.
        if (std::abs(scrollVelocity) > app.Get<Window>().PixelsPerCentimetre())
            app.Get<Canvas>().touchDispatcher.SuppressClick(touch.fingerId);
        StopScrolling();
    };
    rect.onDragStart = [this] { isDragged = isEnabled; };
    rect.onDrag = [this](const TouchEvent& touch) {
        if (isDragged) pendingDragMovement += touch.movement.y;
    };
    rect.onScroll = [this](const TouchEvent& touch) {
        if (!isEnabled) return;
        StopScrolling();
        SetOffset(glm::clamp(GetScrollOffset() - touch.movement.y, 0.0f, GetMaxScrollOffset()));
        // Seconds after the last turn of the wheel until the list moves to the nearest page.
        constexpr double wheelPause = 0.2;
        if (pageSize > 0)
            scrollTween = app.loop.Delay(*this, wheelPause,
                                         [this] { targetOffset = FindTargetPageOffset(); });
    };
    rect.onDragEnd = [this] {
        if (!std::exchange(isDragged, false)) return;
        // On a slow phone, the whole flick may have happened since the last frame. Then the list
        // has not moved yet, and the movement must be applied now.
        if (pendingDragMovement != 0)
            MoveContentWithFinger(std::exchange(pendingDragMovement, 0.0f));
        if (pageSize > 0) targetOffset = FindTargetPageOffset();
    };
}

float ScrollView::GetScrollOffset() const { return content.position.y; }

void ScrollView::SetOffset(float offset) { content.position.y = offset; }

float ScrollView::GetMaxScrollOffset() const {
    return std::max(0.0f, content.size.y - rect.size.y);
}

float ScrollView::GetNormalisedScrollPosition() const {
    return GetMaxScrollOffset() > 0 ? 1 - GetScrollOffset() / GetMaxScrollOffset() : 1;
}

void ScrollView::StopScrolling() {
    scrollVelocity = 0;
    targetOffset.reset();
    app.loop.Stop(scrollTween);
}

void ScrollView::ScrollSmoothlyTo(float offset) {
    StopScrolling();
    scrollTween = AnimateValue<float>(app.loop, *this, GetScrollOffset(),
                                      glm::clamp(offset, 0.0f, GetMaxScrollOffset()), 0.3,
                                      [this](float newOffset) { SetOffset(newOffset); });
}

float ScrollView::GetOverscroll() const {
    return GetScrollOffset() < 0 ? GetScrollOffset()
                                 : std::max(0.0f, GetScrollOffset() - GetMaxScrollOffset());
}

// Returns the position of the page at which the list will stop: the next page after a flick, the
// nearest one after a slow drag.
float ScrollView::FindTargetPageOffset() const {
    const float flickDistance =
        glm::clamp(scrollVelocity * 0.3f, -pageSize * 0.5f, pageSize * 0.5f);
    return glm::clamp(std::round((GetScrollOffset() + flickDistance) / pageSize) * pageSize, 0.0f,
                      GetMaxScrollOffset());
}

void ScrollView::MoveContentWithFinger(float movement) {
    const float maxOverscroll = rect.size.y / 2;
    // Beyond the ends, the content follows the finger more slowly.
    const float followFraction = 1 - std::min(1.0f, std::abs(GetOverscroll()) / maxOverscroll);
    const float contentMovement =
        GetOverscroll() * movement > 0 ? movement * followFraction : movement;
    SetOffset(GetScrollOffset() + contentMovement);
    // The average of only a few frames, because flicks are short.
    scrollVelocity = glm::mix(scrollVelocity, contentMovement / frameSeconds, 0.35f);
}

void ScrollView::SpringBackTo(float restOffset) {
    const float distance = GetScrollOffset() - restOffset;
    scrollVelocity *= std::exp(-12 * frameSeconds);
    SetOffset(GetScrollOffset() + scrollVelocity * frameSeconds -
              distance * (1 - std::exp(-10 * frameSeconds)));
    if (std::abs(GetScrollOffset() - restOffset) >= 0.5f) return;
    SetOffset(restOffset);
    scrollVelocity = 0;
    targetOffset.reset();
}

void ScrollView::LateUpdate() {
    if (isDragged) {
        MoveContentWithFinger(std::exchange(pendingDragMovement, 0.0f));
    } else if (targetOffset) {
        SpringBackTo(*targetOffset);
    } else if (const float overscroll = GetOverscroll(); overscroll != 0) {
        SpringBackTo(GetScrollOffset() - overscroll);
    } else if (scrollVelocity != 0) {
        scrollVelocity *= std::pow(speedLeftAfterSecond, frameSeconds);
        if (std::abs(scrollVelocity) < 20) scrollVelocity = 0;
        SetOffset(GetScrollOffset() + scrollVelocity * frameSeconds);
    }

    if (GetScrollOffset() == lastOffset && GetMaxScrollOffset() == lastMaxOffset) return;
    lastOffset = GetScrollOffset();
    lastMaxOffset = GetMaxScrollOffset();
    scrollPositionChanged.Emit(GetNormalisedScrollPosition());
}
