#include "game/battle/fighters/view/TalkBubble.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/Stage.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Talk.h"

static constexpr double displaySeconds = 3;
static constexpr float widest = 18, aside = 1.5f, above = 1;  // units
static constexpr float tailSide = 2, tailHidden = 0.3f;
// Distance between the bubble and the fighter's head, in units of the room.
static constexpr float aboveHead = 1.2f;

TalkBubble& ShowTalk(const Character& talker, const std::string& content) {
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
             .isTall = true},
      talker(talker),
      rect(GetOrAddRect(object)),
      card(rect.AddChild("card")),
      tail(rect.AddChild("tail")) {
    const std::optional<std::string> emoji = ParseLargeEmoji(content);
    tail.Add<Image>("bubbleTail");
    Rect& inner = card.AddChild("text");
    Label& text = inner.Add<Label>(emoji.value_or(content),
                                   ui.Font(emoji ? 32 : 15, UiKit::title, Align::Centre));
    text.markup = false;

    const glm::vec2 wanted = text.Preferred(ui.Dp(widest));
    const glm::vec2 edge(ui.Dp(aside), ui.Dp(above));
    const glm::vec2 size = glm::max(wanted + 2.0f * edge, glm::vec2(ui.Dp(5), ui.Dp(4)));
    const float side = ui.Dp(tailSide), hidden = ui.Dp(tailHidden);
    rect.setTransform(size.x, size.y + side - hidden, 0, 0);
    ui.Card(card.setTransform(size.x, size.y, 0, 0));
    inner.setTransform(size.x - 2 * edge.x, size.y - 2 * edge.y, edge.x, edge.y);
    tail.setTransform(side, side, 0, size.y - hidden);
    rect.takesTouch = false;
    Follow();

    app.Get<Audio>().PlayShort("os", AssetGroups::UIType::BATTLE);
    Change<float>(app.loop, *this, 0.6f, 1, 0.2,
                  [this](float now) { rect.scale = glm::vec2(now); });
    app.loop.Delay(*this, displaySeconds, [this] { this->object.Destroy(); });
}

void TalkBubble::LateUpdate() { Follow(); }

glm::vec3 TalkBubble::Head() const {
    const glm::vec3 head =
        talker->transform.WorldPosition() + glm::vec3(0, talker->Height() + aboveHead, 0);
    return app.Get<Stage>().camera.PointOnScreen(head, glm::ivec2(ui.screenWidth, ui.screenHeight));
}

BubbleLayout TalkBubble::ComputeLayout() const {
    return {ComputeBubblePosition(screen, Head(), {0, 0}, rect.size), rect.size};
}

TalkBubble* TalkBubble::FindOtherBubble() const {
    for (const auto& label : object.parent->Children()) {
        auto* other = label->Find<TalkBubble>();
        if (other && other->talker && other->talker.Get() != talker.Get()) return other;
    }
    return nullptr;
}

void TalkBubble::Follow() {
    if (!talker) return object.Destroy();
    const glm::vec3 head = Head();
    BubbleLayout place = ComputeLayout();
    if (const TalkBubble* other = FindOtherBubble()) {
        BubbleLayout beside = other->ComputeLayout();
        const float apart = other->Head().x - head.x;
        const bool isLeft = apart != 0 ? apart > 0 : talker->net.Id() < other->talker->net.Id();
        isLeft ? SeparateBubbles(screen, place, beside) : SeparateBubbles(screen, beside, place);
    }
    const float left = place.foot.x - rect.size.x / 2, round = ui.Dp(1);
    const float tip = head.x - left - tail.size.x / 2, most = rect.size.x - tail.size.x - round;
    tail.Show(place.foot.y == head.y && tip > -tail.size.x && tip < rect.size.x);
    tail.setXLeft(std::clamp(tip, round, std::max(round, most)));
    rect.setTransform(rect.size.x, rect.size.y, left, ui.screenHeight - place.foot.y - rect.size.y);
}
