#include "game/battle/fighters/Anim.h"

#include "engine/anim/Animator.h"
#include "engine/core/App.h"
#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Character.h"
#include "game/data/ItemType.h"
#include "game/data/TreasureIds.h"

Anim::Anim(Object& object, Character& character)
    : Component(object), character(character), animator(object.Find<Animator>()) {}

void Anim::Set(std::string_view parameter, float value) {
    if (animator) animator->Set(parameter, value);
}

float Anim::Get(std::string_view parameter) const {
    return animator ? animator->Get(parameter) : 0;
}

void Anim::Speed(float speed) {
    if (animator) animator->speed = speed;
}

void Anim::Hurt() {
    if (!character.HasLostControl()) Set("isHit", 1);
}

// Players have no death animation.
void Anim::Death(bool isDead) {
    if (!character.IsPlayer()) Set("isDead", isDead);
}

bool Anim::IsInterruptedTransition() const {
    return animator &&
           (animator->IsFadingIntoState("Idle") ||
            animator->IsFadingIntoState(character.IsPlayer() ? "IdleMount" : "IdleRange"));
}

void Anim::Attack(bool isAttacking) {
    const bool isAttackEnding = IsAttacking() && !isAttacking;
    Set("attacking", isAttacking);
    if (isAttackEnding) weaponSheathed.Emit();
    if (animator && isAttacking) animator->RestartState();
}

void Anim::Play(bool isPlaying) {
    Set("isPlaying", isPlaying);
    if (animator && isPlaying) animator->RestartState();
}

void Anim::AttackType(::AttackType type) {
    float variant = static_cast<float>(type);
    if (type == ::AttackType::NORMAL && character.weaponType == WeaponType::DUALSWORD) {
        if (isSecondAttackVariant) variant = 1.1f;
        isSecondAttackVariant = !isSecondAttackVariant;
    }
    Set("variant", variant);
    weaponDrawn.Emit(type);
}

void Anim::Shape(int style) {
    const bool hasOwnWalk = style == TreasureId::HerosHeel || style == TreasureId::FishmanMask;
    Set("shape", hasOwnWalk ? static_cast<float>(style) : 0);
}

static std::string GetParameterName(std::string_view phase, std::string_view skill, int indexAnim) {
    std::string name(phase);
    name += skill;
    if (indexAnim > 0) name += std::to_string(indexAnim);
    return name;
}

void Anim::AttackEnemyPre(std::string_view skill, int indexAnim, bool isOn) {
    if (isOn && skill == "Normal") {
        isSecondAttackVariant = !isSecondAttackVariant;
        Set("rand", isSecondAttackVariant);
    }
    Set(GetParameterName("preAttack", skill, indexAnim), isOn);
}

void Anim::AttackEnemyIng(std::string_view skill, int indexAnim, bool isOn) {
    Set(GetParameterName("attacking", skill, indexAnim), isOn);
}

void Anim::AttackEnemyPreMultiplier(float preAttackTime) {
    Set("multiPre", character.attribute.final.attackSpeed / preAttackTime);
}

void Anim::AttackEnemyIngMultiplier(float attackTime) {
    Set("multiAttacking", character.attribute.final.attackSpeed / attackTime);
}
