#include "game/battle/fighters/view/TalkBubble.h"

#include "engine/core/Easing.h"
#include "engine/screen/sound/Audio.h"
#include "engine/screen/stage/Stage.h"
#include "game/battle/fighters/Talk.h"
#include "game/battle/fighters/view/LabelPlaces.h"

static constexpr double stays = 3;
static constexpr float widest = 18, aside = 1.5f, above = 1, tailSide = 2;  // units
static constexpr float aboveHead = 1.2f;                                    // of the room

TalkBubble::TalkBubble(Object& object, const Character& talker, const std::string& content)
    : Component(object),
      labels(app.Get<FighterLabels>()),
      ui(app.Get<UiKit>()),
      talker(talker),
      rect(RectOf(object)),
      tail(rect.AddChild("tail")) {
    const std::optional<std::string> emoji = LargeEmoji(content);
    tail.Add<Image>("bubbleTail");
    Rect& card = rect.AddChild("card");
    Rect& inner = card.AddChild("text");
    Label& text = inner.Add<Label>(emoji.value_or(content),
                                   ui.Font(emoji ? 32 : 15, UiKit::title, Align::Centre));
    text.markup = false;

    const glm::vec2 wanted = text.Preferred(ui.Dp(widest));
    const glm::vec2 edge(ui.Dp(aside), ui.Dp(above));
    const glm::vec2 size = glm::max(wanted + 2.0f * edge, glm::vec2(ui.Dp(5), ui.Dp(4)));
    const float foot = ui.Dp(tailSide) / 2;
    rect.setTransform(size.x, size.y + foot, 0, 0);
    ui.Card(card.setTransform(size.x, size.y, 0, 0));
    inner.setTransform(size.x - 2 * edge.x, size.y - 2 * edge.y, edge.x, edge.y);
    tail.setTransform(2 * foot, 2 * foot, size.x / 2 - foot, size.y - foot);
    rect.takesTouch = false;
    Follow();

    app.Get<Audio>().PlayShort("os", AssetGroups::UIType::BATTLE);
    Change<float>(app.loop, *this, 0.6f, 1, 0.2,
                  [this](float now) { rect.scale = glm::vec2(now); });
    app.loop.Delay(*this, stays, [this] { this->object.Destroy(); });
}

void TalkBubble::LateUpdate() { Follow(); }

void TalkBubble::Follow() {
    if (!talker) return object.Destroy();
    const glm::vec3 head =
        talker->transform.WorldPosition() + glm::vec3(0, talker->Height() + aboveHead, 0);
    const ScreenArea screen{.width = ui.screenWidth,
                            .height = ui.screenHeight,
                            .unit = ui.unit,
                            .top = ui.getiPhoneXTop(),
                            .bottom = ui.getiPhoneXBottom(),
                            .isTall = true};
    const glm::vec3 place =
        app.Get<Stage>().camera.PointOnScreen(head, glm::ivec2(ui.screenWidth, ui.screenHeight));
    const glm::vec3 foot = UIDirect2PlayerAndEdgeV2(screen, place, {0, 0}, rect.size);
    tail.Show(foot.x == place.x && foot.y == place.y);
    rect.setTransform(rect.size.x, rect.size.y, foot.x - rect.size.x / 2,
                      ui.screenHeight - foot.y - rect.size.y);
}
