/*
 * Shows a chat text or a large emoji in a bubble that follows its talker for three seconds.
 * ShowTalkBubble puts each bubble under the same canvas node, which is how a bubble finds the one
 * of another fighter among its siblings. The constructor fixes the size once; after that
 * LateUpdate computes the position anew in each frame. Two bubbles each work out the layout of
 * both but move only themselves, so they have to reach the same decision about who is on the left.
 */
#include "game/battle/fighters/view/TalkBubble.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/Stage.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Talk.h"

static constexpr double displaySeconds = 3;
static constexpr float maxTextWidth = 18, horizontalPadding = 1.5f, verticalPadding = 1;  // dp
static constexpr float tailSize = 2, tailOverlap = 0.3f;
// Distance between the bubble and the fighter's head, in units of the room.
static constexpr float heightAboveHead = 1.2f;

TalkBubble& ShowTalkBubble(const Character& talker, const std::string& content) {
    Rect& bubbles = *talker.app.Get<UiKit>().GetCanvas()->object.Child("bubbles")->Find<Rect>();
    return bubbles.AddChild("Talk").Add<TalkBubble>(talker, content);
}

TalkBubble::TalkBubble(Object& object, const Character& talker, const std::string& content)
    : Component(object),
      ui(app.Get<UiKit>()),
      screen{.width = ui.screenWidth,
             .height = ui.screenHeight,
             .unit = ui.unit,
             .topInset = ui.getiPhoneXTop(),
             .bottomInset = ui.getiPhoneXBottom(),
             .isTallScreen = true},
      talker(talker),
      rect(GetOrAddRect(object)),
      card(rect.AddChild("card")),
      tail(rect.AddChild("tail")) {
    const std::optional<std::string> emoji = ParseLargeEmoji(content);
    tail.Add<Image>("bubbleTail");
    Rect& textRect = card.AddChild("text");
    Label& text = textRect.Add<Label>(emoji.value_or(content),
                                      ui.Font(emoji ? 32 : 15, UiKit::title, Align::Centre));
    text.usesMarkup = false;

    const glm::vec2 textSize = text.GetTextSize(ui.Dp(maxTextWidth));
    const glm::vec2 padding(ui.Dp(horizontalPadding), ui.Dp(verticalPadding));
    // The minimum keeps short texts from making a sliver: a text 1 dp wide needs 1 + 2 * 1.5 = 4
    // dp and is widened to 5.
    const glm::vec2 size = glm::max(textSize + 2.0f * padding, glm::vec2(ui.Dp(5), ui.Dp(4)));
    const float side = ui.Dp(tailSize), overlap = ui.Dp(tailOverlap);
    // The whole rect includes the tail, which overlaps the card so that no gap shows: a card 4 dp
    // high gives 4 + 2 - 0.3 = 5.7 dp, and the tail starts at 3.7.
    rect.setTransform(size.x, size.y + side - overlap, 0, 0);
    ui.Card(card.setTransform(size.x, size.y, 0, 0));
    textRect.setTransform(size.x - 2 * padding.x, size.y - 2 * padding.y, padding.x, padding.y);
    tail.setTransform(side, side, 0, size.y - overlap);
    rect.acceptsTouches = false;
    // Has to come after the sizes are set, because the layout is computed from rect.size.
    UpdatePosition();

    app.Get<Audio>().PlayShort("os", AssetGroups::UIType::BATTLE);
    AnimateValue<float>(app.loop, *this, 0.6f, 1, 0.2,
                        [this](float now) { rect.scale = glm::vec2(now); });
    app.loop.Delay(*this, displaySeconds, [this] { this->object.Destroy(); });
}

void TalkBubble::LateUpdate() { UpdatePosition(); }

glm::vec3 TalkBubble::GetHeadScreenPosition() const {
    const glm::vec3 head =
        talker->transform.WorldPosition() + glm::vec3(0, talker->GetHeight() + heightAboveHead, 0);
    return app.Get<Stage>().camera.ToScreenPoint(head, glm::ivec2(ui.screenWidth, ui.screenHeight));
}

BubbleLayout TalkBubble::ComputeLayout() const {
    return {ComputeBubblePosition(screen, GetHeadScreenPosition(), {0, 0}, rect.size), rect.size};
}

// Returns the first sibling whose talker still exists and is someone else, so a second bubble of
// the same fighter is ignored.
TalkBubble* TalkBubble::FindOtherBubble() const {
    for (const auto& label : object.parent->Children()) {
        auto* other = label->Find<TalkBubble>();
        if (other && other->talker && other->talker.Get() != talker.Get()) return other;
    }
    return nullptr;
}

void TalkBubble::UpdatePosition() {
    // The talker may disappear while the bubble is shown; everything below dereferences it.
    if (!talker) return object.Destroy();
    const glm::vec3 head = GetHeadScreenPosition();
    BubbleLayout layout = ComputeLayout();
    if (const TalkBubble* other = FindOtherBubble()) {
        BubbleLayout otherLayout = other->ComputeLayout();
        const float headDistance = other->GetHeadScreenPosition().x - head.x;
        // With heads at x = 300 and 340, the first bubble sees a distance of 40 and goes left, the
        // other sees -40 and goes right. For equal x the net ids decide, since otherwise both
        // bubbles would choose the same side.
        const bool isLeft =
            headDistance != 0 ? headDistance > 0 : talker->net.Id() < other->talker->net.Id();
        isLeft ? SeparateBubbles(screen, layout, otherLayout)
               : SeparateBubbles(screen, otherLayout, layout);
    }
    const float left = layout.bubbleBottomCentre.x - rect.size.x / 2, cornerRadius = ui.Dp(1);
    const float tailX = head.x - left - tail.size.x / 2,
                maxTailX = rect.size.x - tail.size.x - cornerRadius;
    // The tail is hidden when the layout has moved the bubble off the height of the head, or when
    // the head is so far to the side that the tail could not point at it.
    tail.SetVisible(layout.bubbleBottomCentre.y == head.y && tailX > -tail.size.x &&
                    tailX < rect.size.x);
    // Keeps the tail off the rounded corners. The inner max is needed because std::clamp requires
    // that the upper bound is not below the lower one.
    tail.setXLeft(std::clamp(tailX, cornerRadius, std::max(cornerRadius, maxTailX)));
    // The layout measures y from the bottom of the screen, the rect from the top: on a screen 800
    // high, a bubble 60 high with its bottom at 500 gets 800 - 500 - 60 = 240.
    rect.setTransform(rect.size.x, rect.size.y, left,
                      ui.screenHeight - layout.bubbleBottomCentre.y - rect.size.y);
}
