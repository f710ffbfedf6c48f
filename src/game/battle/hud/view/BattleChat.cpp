/*
 * Keeps the latest chat messages of the player and their companion, and shows them in a panel when
 * the chat button is tapped. BattleChat listens to both players and stores the messages;
 * MessageBattle draws those that exist when it opens and offers an input bar. A text sent from the
 * panel goes to the player's talk, and enters the list through the same listener as other
 * messages. Each way of closing the panel ends in HideAnim.
 */
#include "game/battle/hud/view/BattleChat.h"

#include "engine/core/WallClock.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Talk.h"
#include "game/data/GameDay.h"
#include "game/ui/view/PlaySFX.h"

static constexpr std::size_t maxMessages = 3;

BattleChat::BattleChat(Object& object) : Component(object), fighters(app.Get<Fighters>()) {
    GetOrAddRect(object).Add<Image>("hudChat");
    GetOrAddRect(object).onClick = [this] { Open<MessageBattle>(app, "MessageBattle", messages); };
}

void BattleChat::Update() {
    // The fighters may appear after this component, so they are looked up in each frame until
    // found. Listening again in later frames would store each message several times, which the
    // check of the stored reference prevents.
    if (const Player* player = fighters.Me(); player && !me)
        me = *player, ListenToChatMessages(*player, true);
    if (const Player* player = fighters.Friend(); player && !companion)
        companion = *player, ListenToChatMessages(*player, false);
    GetOrAddRect(object).alpha = companion ? 1 : 0;  // hidden when the player is alone
    // Set separately from alpha, so that the invisible button cannot be tapped.
    GetOrAddRect(object).acceptsTouches = bool(companion);
}

void BattleChat::ListenToChatMessages(const Player& player, bool isOwnMessage) {
    player.talk.messageReceived.Listen(*this, [this, isOwnMessage](const std::string& text) {
        // Dropping the oldest message before adding keeps the list at three: a fourth message
        // pushes out the first.
        if (messages.size() == maxMessages) messages.erase(messages.begin());
        messages.push_back({isOwnMessage, text, app.Get<WallClock>().NowInMilliseconds()});
    });
}

static Rect& AddInputBar(Rect& rect, const UiKit& ui) {
    // The bar reaches down to the edge of the screen, and the bottom inset is added to its height
    // so that the field has its full height above it.
    const float height = ui.Dp(MessageInputField::barHeight) + ui.getiPhoneXBottom();
    Rect& bar =
        rect.AddChild("holder").setTransform(ui.screenWidth, height, 0, ui.screenHeight - height);
    bar.Add<Image>("", UiKit::white);
    bar.onClick = [] {};  // ignore taps on the bar: taps outside it close the chat panel
    return bar;
}

MessageBattle::MessageBattle(Object& object, const std::vector<BattleMessage>& messages)
    : Component(object),
      ui(app.Get<UiKit>()),
      rect(GetOrAddRect(object)),
      input(AddInputBar(rect, ui).Add<MessageInputField>(true)) {
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    ui.DimScreenBehind(rect);
    rect.onClick = [this] { HideAnim(); };
    float top = ui.getiPhoneXTop() + ui.Dp(8);
    // Each call returns the top of the next message, so the messages run downwards from oldest to
    // newest.
    for (const BattleMessage& message : messages) top = AddMessage(message, top);
    layer.Open([this] { HideAnim(); });
}

void MessageBattle::Start() {
    input.inputField.Focus();
    input.OnSubmit = [this](const std::string& text) {
        // There may be no own player at this moment; the text is then dropped, but the panel still
        // closes.
        if (Player* me = app.Get<Fighters>().Me()) me->talk.SendChatMessage(text);
        HideAnim();
    };
}

float MessageBattle::AddMessage(const BattleMessage& message, float top) {
    Rect& bubble = rect.AddChild("line");
    Rect& content = bubble.AddChild("content");
    const std::optional<std::string> emoji = ParseLargeEmoji(message.text);
    auto& text = content.Add<Label>(
        emoji.value_or(message.text),
        ui.Font(emoji ? 32 : 15, message.isOwnMessage ? UiKit::white : UiKit::black));
    // Players type this text, so it is shown literally.
    text.usesMarkup = false;
    const glm::vec2 size = text.GetTextSize(ui.Dp(25));
    const float width = std::min(size.x, ui.Dp(25)), height = std::max(size.y, ui.Dp(3));
    bubble.Add<Image>("", message.isOwnMessage ? UiKit::blue : UiKit::white).cornerRadius =
        ui.Dp(2);
    bubble.setTransform(width + ui.Dp(4), height + ui.Dp(2), ui.Dp(2) + ui.xPad(), top);
    content.setTransform(width, height, ui.Dp(2), ui.Dp(1));
    rect.AddChild("time")
        .setTransform(ui.Dp(10), ui.Dp(3), ui.Dp(4) + ui.xPad(), top + height + ui.Dp(2))
        .Add<Label>(TimestampToString(std::to_string(message.time), app.Get<WallClock>().Now()),
                    ui.Font(10, UiKit::white));
    return top + height + ui.Dp(6);
}

void MessageBattle::HideAnim() {
    // A tap, a submitted text and the layer can all ask to close. Only the first request gets
    // through; a second one would play the sound again and start another fade.
    if (std::exchange(isClosing, true)) return;
    PlaySFX(app, "close");
    input.inputField.Blur();
    input.EmojiHide();
    layer.Close();
    // The panel still exists while it fades out, but must no longer catch taps.
    rect.acceptsTouches = false;
    ui.UndimScreen(rect);
    app.loop.StartTween(*this, 0.3, [this](double progress) {
        rect.alpha = 1 - float(progress);
        // The object is destroyed only when the fade is complete, since the tween still changes
        // rect until then.
        if (progress >= 1) object.Destroy();
    });
}
