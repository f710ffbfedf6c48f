#include "game/equipment/view/MeEquip.h"

#include "engine/core/Easing.h"
#include "game/battle/fighters/Bonuses.h"
#include "game/battle/fighters/PlayerAttributes.h"
#include "game/data/Data.h"
#include "game/data/LookScore.h"
#include "game/data/RichText.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OneClick.h"

static constexpr int sparklingScore = 9999;  // higher scores sparkle

MeEquip::MeEquip(Object& object)
    : Component(object),
      rect(GetOrAddRect(object)),
      avatarBackground(rect.AddChild("stage").Place(23, 33, 10, 1)),
      portrait(rect.AddChild("player").Place(42, 34, 0.5f, 0.5f).Add<RotatablePortrait>()),
      badge(rect.AddChild("score")),
      scoreBackground(badge.Add<Image>()),
      equipmentScoreLabel(badge.Add<Label>()) {
    const auto& ui = app.Get<UiKit>();
    ui.Card(rect);
    avatarBackground.Add<Image>("corner", UiKit::blueLight);
    portrait.AddDragArea(rect);
    for (int slot = 0; slot < itemSlotCount; ++slot)
        arrLooks[slot] = &rect.AddChild("MeItemCell" + std::to_string(slot))
                              .Place(7, 7, slot < 4 ? 2 : 34, 2 + 8 * float(slot % 4))
                              .Add<MeCell>();
    scoreBackground.cornerRadius = ui.Dp(1.5f);
    equipmentScoreLabel.style = ui.Font(13, UiKit::title, Align::Centre, true);
    OneClickRx(badge, [this] { ExplainEquipmentScore(); });
}

bool MeEquip::IsMine() const { return user == app.Get<Data>().me; }

void MeEquip::Show(std::shared_ptr<const StructUser> newUser) {
    user = std::move(newUser);
    for (int slot = 0; slot < itemSlotCount; ++slot) {
        const std::optional<LookItem>& item = user->equipLook[slot];
        IsMine() ? arrLooks[slot]->Show(item) : arrLooks[slot]->ShowItemForPlayer(*user, item);
    }
    portrait.Show(*user);
    ShowEquipmentScore();
}

void MeEquip::ShowEquipmentScore() {
    const int oldScore =
        std::exchange(score, GetEquippedLooksScore(app.Get<Tables>(), user->equipLook));
    const auto& ui = app.Get<UiKit>();
    const std::string text = "<size=90%>" + AttributeIcon(TextIcon::EquipmentScoreGold) +
                             "</size>" + std::to_string(score);
    equipmentScoreLabel.text = score > sparklingScore ? SetTextSparkle(text) : text;
    badge.setTransform(equipmentScoreLabel.GetTextSize().x + ui.Dp(1.5f), ui.Dp(3), ui.Dp(10), true,
                       ui.Dp(IsMine() ? 3 : 2), false);
    if (oldScore < 0 || oldScore == score) return;
    AnimateValue<float>(
        app.loop, *this, 1.25f, 1, 0.3, [this](float scale) { badge.scale = glm::vec2(scale); }, {},
        EaseBack);
}

void MeEquip::ExplainEquipmentScore() {
    if (!IsMine()) {
        ShowAlert(app, "装备分为 " + std::to_string(score));
        return;
    }
    const Attribute::Values attributes =
        Attribute::AddBonus(GetPlayerAttributes(app.Get<Tables>(), *user), {});
    ShowAlert(app, FormatAttributeList(attributes, attributes.HPMax)).arg = 1;
}
