#pragma once
#include <string_view>

// Names of the events in the animation clips of fighters and their pets. There are two lists:
// visual events and gameplay events. The content tool forge rejects names that are in neither list.

// Visual events only affect what players see and hear. They can differ between clients, so game
// rules must not depend on them.
constexpr std::string_view visualClipEvents[] = {
    // Used by enemies; players also use "ShowWeaponSlash"
    "SFX", "SFXAny", "SFXTogether", "SFXMedium", "SFXMediumStop", "VFX", "ShowWeaponSlash",
    "ChangeSlashColor", "CameraShake", "ChangeFace", "StatusBarHideAnim", "StatusBarShowAnim",
    // Used by players
    "Step", "AnimAudioPlay", "AnimAudioPlayStaff", "AudioThrow", "ComboDevil",
    "DevilShowWeaponSlash"};
// Most gameplay events affect the rules, so they must be the same on all clients.
constexpr std::string_view gameplayClipEvents[] = {
    // Used by enemies, mostly when an attack takes effect; players also use "Damage"
    "Damage", "DashServer", "LeapServer", "Cast", "CreateArrow", "Forward", "Explode", "SpawnMini",
    "ShadowTo", "ThrowSword", "Turn", "Swing",
    // Used by players, except "Slash", which only pets use. The boss that fights with a player's
    // equipment also uses "Staff".
    "FinishAttack", "FinishPlay", "AnimThunder", "Staff", "StaffCritical", "StaffThunder",
    "StaffDevil", "StaffThrow", "RPG", "RPGScale", "RPGShowChild", "Cheer", "Flower", "Heart",
    "ToyPlaySetValue", "Slash",
    // Used by the giant who grabs the player in the first story; he also uses "CameraShake"
    "RedEye", "Grip", "GripEnd",
    // Used by pets
    "AddHP", "AnimShoot", "AnimSphere", "BeamVFX", "Rotate"};
