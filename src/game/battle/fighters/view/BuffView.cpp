#include "game/battle/fighters/view/BuffView.h"

#include "engine/sound/Audio.h"
#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Character.h"
#include "game/ui/view/TextOutline.h"

using enum BuffNameType;

// The latest buff colours the body, but petrification always has priority.
static glm::vec4 GetBuffTint(const Buffs& buffs) {
    if (buffs.GetAllBuffs().empty()) return glm::vec4(0);
    const int latestBuff = buffs.GetAllBuffs().back().id;
    switch (buffs.Find(STONE) ? STONE : static_cast<BuffNameType>(latestBuff)) {
        case FIRE:
            return {1, 0.45f, 0.15f, 0.35f};
        case SPEEDDOWN:
            return {0.35f, 0.65f, 1, 0.45f};
        case ATTACKDOWN:
            return {0.9f, 0.3f, 0.35f, 0.35f};
        case DEFENSEDOWN:
        case ROT:
            return {0.45f, 0.4f, 0.65f, 0.45f};
        case STONE:
            return {0.62f, 0.62f, 0.6f, 0.85f};
        case POISON:
            return {0.45f, 0.85f, 0.4f, 0.4f};
        default:
            return glm::vec4(0);
    }
}

BuffView::BuffView(Object& object)
    : Component(object), character(*object.Find<Character>()), health(*object.Find<HealthView>()) {}

void BuffView::Start() {
    Refresh();
    character.buffs.changed.Listen(*this, [this] { Refresh(); });
    character.buffs.StoneImmuneClientRpc.Listen(
        *this, [this](NetId enemy) { health.ShowHealthChange(0, NumberType::HURT, enemy); });
}

void BuffView::Refresh() {
    const Buffs& buffs = character.buffs;
    object.Find<BodyEffects>()->tint = GetBuffTint(buffs);
    if (std::exchange(isPetrified, buffs.Find(STONE) != nullptr) != isPetrified && isPetrified)
        app.Get<Audio>().PlayShort("ice6", AssetGroups::UIType::BATTLE);
    for (const BuffNameType buff : {FIRE, POISON}) {
        WeakRef<RunningEffect>& effect = buffEffects[buff];
        if (bool(effect) == (buffs.Find(buff) != nullptr)) continue;
        if (effect)
            effect->Stop(), effect = {};
        else
            effect = PlayEffect(object, buff == FIRE ? "Burning" : "Poisoned", {});
    }

    if (buffIconList) buffIconList->object.Destroy();
    if (!health.statusBar || buffs.GetAllBuffs().empty()) return;
    const auto& ui = app.Get<UiKit>();
    const bool isBoss = character.IsBoss();
    buffIconList = GetOrAddRect(health.statusBar->object).AddChild("BuffTVC");
    // A boss's icons are below its health bar, or below the rage bar of the player boss. Those of
    // other fighters are beside the bar.
    const float top = !isBoss ? 1.5f : character.FightsAsPlayer() ? 10 : 8.3f;
    buffIconList->setTransform(ui.Dp(2), ui.Dp(20), isBoss ? 0 : ui.Dp(8.4f), ui.Dp(top));
    // The buff icons of a boss are placed side by side, because another boss's health bar can be
    // below them. The icons of other fighters are placed one below the other.
    static constexpr float spacing = 2.5f;
    static constexpr float numberWidth = 3;  // additional distance if an icon shows an amount
    glm::vec2 position(0);
    for (const BuffState& buff : buffs.GetAllBuffs()) {
        AddBuffIcon(buff, position);
        position += isBoss ? glm::vec2(spacing + (buff.count == 1 ? 0 : numberWidth), 0)
                           : glm::vec2(0, spacing);
    }
}

// Adds the icon of a buff, with its amount: a number, or for poison a ring that fills up.
void BuffView::AddBuffIcon(const BuffState& buff, glm::vec2 position) {
    Rect& icon = buffIconList->AddChild("Cell").Place(2, 2, position.x, position.y);
    icon.Add<Image>("Buff" + std::to_string(buff.id));
    if (buff.count == 1) return;
    if (buff.id == static_cast<int>(POISON)) {
        icon.AddChild("ringBack").Place(1.6f, 1.6f, 2, 0.2f).Add<Image>("buffRingBack");
        Image& ring = icon.AddChild("ring").Place(1.6f, 1.6f, 2, 0.2f).Add<Image>("buffRing");
        ring.fillMode = Image::FillMode::Clockwise;
        ring.fillAmount = static_cast<float>(buff.count) / 100;
        return;
    }
    const auto& ui = app.Get<UiKit>();
    const std::string text = buff.count <= 1000 ? std::to_string(buff.count)
                                                : std::to_string(buff.count / 1000) + "." +
                                                      std::to_string(buff.count / 100 % 10) + "K";
    Label& count = icon.AddChild("count")
                       .Place(6, 2, 2.2f, 0)
                       .Add<Label>(text, ui.Font(10, UiKit::white, Align::Left, true));
    AddDarkOutline(count);
    count.wrapsLines = false;
}
