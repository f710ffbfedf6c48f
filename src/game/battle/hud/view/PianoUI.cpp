#include "game/battle/hud/view/PianoUI.h"

#include "engine/core/Easing.h"
#include "engine/sound/Audio.h"
#include "engine/sound/Music.h"
#include "game/account/MessageDisplay.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/ToyNet.h"
#include "game/battle/fighters/view/ToyView.h"
#include "game/data/Data.h"
#include "game/data/StructUser.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/ItemAlert.h"
#include "game/ui/view/PlaySFX.h"

static constexpr float height = 35, keySize = 7, keySpacing = 8;
static constexpr int keysPerRow = 5, notesPerOctave = 7;

namespace {

struct Toy {  // a toy instrument that can be played in battles
    ToyType type;
    std::int32_t itemId;  // id of the item that a player must own to play this toy
    const char *name, *imageName;
};
constexpr Toy toys[] = {{ToyType::PIANO, 19, "灰烬之琴", "toyPiano"},
                        {ToyType::DUCK, 5, "小鸭哨笛", "toyDuck"}};

}  // namespace

std::vector<ToyType> GetOwnedToyInstruments(const App& app) {
    std::vector<ToyType> owned;
    const auto& me = app.Get<Data>().me;
    for (const Toy& toy : toys)
        if (me && ItemHasGot(*me, {.id = toy.itemId, .typeItem = ItemType::JEWELRY}))
            owned.push_back(toy.type);
    return owned;
}

// Puts the chosen toy down and opens its keyboard.
static void OnOneToy(App& app, ToyType type) {
    PlaySFX(app, "tap");
    Player* me = app.Get<Fighters>().Me();
    if (!me) return;
    if (!me->toyNet.ShowToy(type)) return ToastPlayer(app, "暂时不能玩乐器……");
    Open<PianoUI>(app, "PianoUI", *me);
}

void ChooseAndPlayToyInstrument(App& app) {
    const std::vector<ToyType> owned = GetOwnedToyInstruments(app);
    if (owned.size() == 1) return OnOneToy(app, owned[0]);
    auto& sheet = Open<ActionSheet>(app, "ActionSheet");
    for (const Toy& toy : toys)
        sheet.actions.push_back({toy.name, [&app, type = toy.type] { OnOneToy(app, type); }});
}

PianoUI::PianoUI(Object& object, Player& player)
    : Component(object),
      ui(app.Get<UiKit>()),
      player(player),
      holder(GetOrAddRect(object).AddChild("holder")) {
    Rect& rect = GetOrAddRect(object);
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    holder.setTransform(ui.Dp(43), ui.Dp(height), ui.Dp(2) + ui.xPad(),
                        ui.screenHeight - ui.Dp(height + 2) - ui.getiPhoneXBottom());
    ui.Card(holder);
    holder.onClick = [] {};
    uprightKeyboardY = holder.position.y;

    const Toy& toy = toys[player.toyNet.toy.Get() == ToyType::DUCK];
    holder.AddChild("toy").Place(5, 5, 15, 2).Add<Image>(toy.imageName);
    holder.AddChild("name")
        .Place(12, 5, 20.5f, 2)
        .Add<Label>(toy.name, ui.Font(15, UiKit::title, Align::Left, true));
    for (std::int32_t key = 0; key < ToyNet::pianoKeyCount; ++key) AddPianoKey(key);
    Rect& turnButton = holder.AddChild("fullScreen").Place(4, 4, 1.5f, 2);
    turnButton.Add<Image>("turnKeys");
    turnButton.onClick = [this] { FullScreen(); };
    Rect& closeButton = holder.AddChild("close").Place(4, 4, 40, -1);
    closeButton.Add<Image>("close");
    closeButton.onClick = [this] { Close(); };

    AnimateValue<float>(
        app.loop, *this, -ui.Dp(height + 4), 0, 0.25,
        [&rect, finalY = rect.position.y](float offset) { rect.position.y = finalY + offset; });
    layer.Open([this] { Close(); });
    app.Get<Music>().Mute(true);
}

void PianoUI::OnDestroy() {
    auto& music = app.Get<Music>();
    music.Mute(!music.musicOn);
    if (player) player->toyNet.HideToy();
}

// Closes the keyboard when the toy has disappeared, because the player has died or left the room.
void PianoUI::Update() {
    if (!player || player->toyNet.toy.Get() == ToyType::NONE) object.Destroy();
}

// Each key shows the number of its note in the scale, with one dot for each octave above the first.
void PianoUI::AddPianoKey(std::int32_t key) {
    const bool isRootNote = key % notesPerOctave == 0;
    Rect& cell = holder.AddChild("key" + std::to_string(key + 1))
                     .Place(keySize, keySize, float(key % keysPerRow) * keySpacing + 2,
                            float(key / keysPerRow) * keySpacing + 10);
    auto& keyImage = cell.Add<Image>("corner", isRootNote ? UiKit::blueLight : UiKit::gray);
    const glm::vec3 colour = 0.8f * GetPianoKeyColour(key);
    const TextStyle style = ui.Font(26, Color(colour, 1), Align::Centre, true);
    cell.AddChild("number")
        .Place(keySize, 5, 0, 1.6f)
        .Add<Label>(std::to_string(key % notesPerOctave + 1), style);
    for (int dot = 0; dot < key / notesPerOctave; ++dot) {
        const float dotColumn = key / notesPerOctave == 2 ? float(dot) - 0.5f : 0;
        cell.AddChild("dot")
            .Place(0.7f, 0.7f, keySize / 2 - 0.35f + 1.2f * dotColumn, 1)
            .Add<Image>("", Color(colour, 1))
            .cornerRadius = ui.Dp(0.35f);
    }
    cell.onDown = [this, key, &keyImage, pressTween = Loop::TweenId()]() mutable {
        app.loop.Stop(pressTween);
        pressTween = AnimateKeyPress(keyImage, key % notesPerOctave == 0);
        PressPianoKey(key);
    };
}

Loop::TweenId PianoUI::AnimateKeyPress(Image& keyImage, bool isRootNote) {
    static constexpr double seconds = 0.2;
    static constexpr float pressedScale = 0.92f;
    keyImage.color = isRootNote ? UiKit::blueLightDeep : UiKit::grayDeep;
    return app.loop.StartTween(keyImage, seconds, [&keyImage, isRootNote](double progress) {
        keyImage.rect.scale = glm::vec2(std::lerp(pressedScale, 1, float(EaseBack(progress))));
        if (progress == 1) keyImage.color = isRootNote ? UiKit::blueLight : UiKit::gray;
    });
}

void PianoUI::PressPianoKey(std::int32_t key) {
    if (!player) return;  // the connection may have been lost since the last frame
    if (!app.Get<Audio>().sfxOn) ToastPlayer(app, "音效没有打开……");
    player->toyNet.PlayNote(key);
    CompareWithSecretTune(key);
}

void PianoUI::CompareWithSecretTune(std::int32_t key) {
    static constexpr std::int32_t secretTune[] = {5, 2, 7, 4, 6};
    if (tuneKeysPlayed == std::size(secretTune)) return;
    matchesSecretTune = matchesSecretTune && secretTune[tuneKeysPlayed] == key + 1;
    if (++tuneKeysPlayed < std::size(secretTune) || !matchesSecretTune) return;
    ToastPlayer(app, "你触发了一个彩蛋！");
    player->toyNet.TurkeyServerRpc();
}

// The turned keyboard lets both hands play along the phone's long side.
void PianoUI::FullScreen() {
    PlaySFX(app, "tap");
    isVertical = !isVertical;
    holder.rotation = isVertical ? -90 : 0;
    holder.position.y = isVertical ? -ui.screenHeight / 2 : uprightKeyboardY;
    holder.scale = glm::vec2(isVertical ? 1.2f : 1);
}

void PianoUI::Close() {
    PlaySFX(app, "close");
    object.Destroy();
}
