#include "game/battle/hud/view/EmojiBattle.h"

#include "engine/core/Easing.h"
#include "engine/core/WallClock.h"
#include "game/battle/fighters/Emote.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Talk.h"
#include "game/data/Data.h"
#include "game/data/StructUser.h"
#include "game/ui/view/PlaySFX.h"

static constexpr const char* emojiNames[] = {"😘", "😭", "😆", "🌷", "😊", "😎",
                                             "😂", "😅", "😳", "😢", "😱", "😐"};
static constexpr EmoteType gestures[] = {EmoteType::HEART, EmoteType::CRY, EmoteType::CHEER,
                                         EmoteType::FLOWER};
static constexpr int emojisPerRow = 4;
static constexpr float cellSize = 6, margin = 2;

EmojiBattle::EmojiBattle(Object& object)
    : Component(object), ui(app.Get<UiKit>()), rect(GetOrAddRect(object)) {
    ui.DimScreenBehind(rect);
    rect.onClick = [this] {
        PlaySFX(app, "close");
        Hide();
    };
    constexpr float width = emojisPerRow * cellSize + 2 * margin;
    constexpr float height = std::size(emojiNames) / emojisPerRow * cellSize + 2 * margin;
    Rect& holder = rect.AddChild("holder").setTransform(ui.Dp(width), ui.Dp(height),
                                                        ui.screenWidth - ui.Dp(8 + width),
                                                        ui.getiPhoneXTop() + ui.Dp(7));
    ui.Card(holder);
    holder.onClick = [] {};
    for (int i = 0; i < int(std::size(emojiNames)); ++i) {
        Rect& cell = holder.AddChild("cell").Place(cellSize, cellSize,
                                                   margin + cellSize * float(i % emojisPerRow),
                                                   margin + cellSize * float(i / emojisPerRow));
        cell.Add<Label>(emojiNames[i], ui.Font(32, UiKit::black, Align::Centre));
        cell.onClick = [this, i] { SendEmoji(i); };
    }
    // Let the panel grow out of the corner where the button that opened it is. Scaling starts at
    // the pivot, so the pivot moves to that corner, and the position with it.
    holder.position += (glm::vec2(1) - holder.pivot) * holder.size;
    holder.pivot = glm::vec2(1);
    AnimateValue<float>(
        app.loop, *this, 0.6f, 1, 0.2, [&holder](float now) { holder.scale = glm::vec2(now); }, {},
        EaseBack);
    layer.Open([this] { Hide(); });
}

void EmojiBattle::SendEmoji(int emoji) {
    PlaySFX(app, "close");
    Hide();
    Player* me = app.Get<Fighters>().Me();
    if (!me) return;
    me->talk.SendChatMessage(FormatLargeEmoji(emojiNames[emoji]));
    const bool hasCard = app.Get<Data>().me->HasSeasonCard(app.Get<WallClock>().Now());
    if (hasCard && emoji < int(std::size(gestures))) me->emote.CheckClient(gestures[emoji]);
}

void EmojiBattle::Hide() {
    if (std::exchange(isClosing, true)) return;
    layer.Close();
    ui.UndimScreen(rect);
    object.Destroy();
}
