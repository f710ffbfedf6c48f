/*
 * Computes where a weapon sits relative to the bone of the hand or the back. In the hand only
 * staffs differ from the rest. On the back, small tables hold exceptions by weapon and by top
 * item, and everything they do not list gets a default value. Only position and rotation are
 * written, so the scale of a weapon stays as the caller set it.
 */
#include "game/battle/fighters/view/WeaponTransform.h"

#include <algorithm>

#include "game/data/ItemType.h"

static constexpr int crossedSwordsId = 25;  // id of the weapon pair that is crossed on the back

// The rightmost factor applies first, so the order of the factors matters. For {270, 90, 90}, a
// weapon along +y is turned to -x about z, is not changed by x, and ends along +z after y.
glm::quat QuaternionFromEuler(glm::vec3 degrees) {
    const glm::vec3 angles = radians(degrees);
    return angleAxis(angles.y, glm::vec3(0, 1, 0)) * angleAxis(angles.x, glm::vec3(1, 0, 0)) *
           angleAxis(angles.z, glm::vec3(0, 0, 1));
}

void SetHandWeaponTransform(Transform& weapon, bool isStaff) {
    // The weapon points along +z here, so the negative offset moves a staff back along its own
    // length through the hand.
    weapon.position = {0, 0, isStaff ? -0.6f : 0.29f};
    weapon.rotation = QuaternionFromEuler({270, 90, 90});
}

namespace {

// The position of a weapon on the player's back depends on the weapon, the top item and the head
// item.
struct WeaponHeightOrDepthOnBack {
    int id;
    float value;  // height of the weapon in `heightsByWeapon`, its depth in `depthsByTop`
};
constexpr WeaponHeightOrDepthOnBack heightsByWeapon[] = {
    {13, 0.22f}, {14, -0.3f}, {15, 0.22f}, {17, -0.7f}, {24, 0.3f}, {crossedSwordsId, -0.75f}};
constexpr WeaponHeightOrDepthOnBack depthsByTop[] = {{10, -0.8f}, {11, -0.7f}, {14, -0.7f},
                                                     {16, -0.8f}, {17, -0.7f}, {19, -0.8f},
                                                     {22, -0.7f}, {24, -0.7f}};

template <std::size_t count>
float FindItemValue(const WeaponHeightOrDepthOnBack (&values)[count], int id, float defaultValue) {
    const auto found = std::ranges::find(values, id, &WeaponHeightOrDepthOnBack::id);
    return found == std::end(values) ? defaultValue : found->value;
}

template <class... Ids>
bool IsOneOf(int id, Ids... ids) {
    return ((id == ids) || ...);
}

float GetXOfWeaponOnBack(int weapon, bool isLeft) {
    if (weapon != crossedSwordsId) return 0;
    return isLeft ? 0.79f : 0.36f;
}

// The order of the checks matters: a staff has one height whatever its id, and the table holds
// only the right sword of the crossed pair (-0.75), so the left one is handled before the lookup.
// Weapon 14 gets -0.3, an unlisted one -0.5.
float GetYOfWeaponOnBack(const EquippedItems& equipped, bool isLeft) {
    if (equipped.weaponType == WeaponType::STAFF) return 0.84f;
    if (equipped.weapon == crossedSwordsId && isLeft) return 0.23f;
    return FindItemValue(heightsByWeapon, equipped.weapon, -0.5f);
}

// A listed top item takes precedence over the head item. Weapon 13 with top 10 gets -0.8 - 0.2 =
// -1; the left sword of pair 25 with head 16 and an unlisted top gets -0.7 - 0.1 = -0.8. The extra
// 0.1 keeps the two weapons of a pair from lying in the same plane.
float GetZOfWeaponOnBack(const EquippedItems& equipped, bool isLeft) {
    const float defaultDepth = IsOneOf(equipped.head, 16, 21) ? -0.7f : -0.42f;
    float depth = FindItemValue(depthsByTop, equipped.top, defaultDepth);
    if (IsOneOf(equipped.weapon, 5, 13, 14, 24)) depth -= 0.2f;
    if (isLeft) depth -= 0.1f;
    return depth;
}

glm::quat GetRotationOfWeaponOnBack(int weapon, bool isLeft) {
    // Turns these weapons upside down, so that they point along -y.
    if (IsOneOf(weapon, 7, 19, 24)) return QuaternionFromEuler({0, 180, -180});
    if (weapon == crossedSwordsId) return QuaternionFromEuler({0, 0, isLeft ? 117.474f : 15.0f});
    // The identity rotation, with w first: the weapon keeps pointing along +y.
    return {1, 0, 0, 0};
}

}  // namespace

void SetBackWeaponTransform(Transform& weapon, const EquippedItems& equipped, bool isLeft) {
    weapon.position = {GetXOfWeaponOnBack(equipped.weapon, isLeft),
                       GetYOfWeaponOnBack(equipped, isLeft), GetZOfWeaponOnBack(equipped, isLeft)};
    weapon.rotation = GetRotationOfWeaponOnBack(equipped.weapon, isLeft);
}
