#pragma once
#include <string_view>

// Names of the events in the animation clips of fighters and their companions. There are two lists:
// visual events and gameplay events. The content tool forge rejects names that are in neither list.

// Visual events only affect what players see and hear. They can differ between clients, so game
// rules must not depend on them.
constexpr std::string_view visualClipEvents[] = {
    // Events in the animations of enemies
    "SFX", "SFXAny", "SFXTogether", "SFXMedium", "SFXMediumStop", "VFX", "ShowWeaponSlash",
    "ChangeSlashColor", "CameraShake", "ChangeFace", "StatusBarHideAnim", "StatusBarShowAnim",
    // Events in the animations of players
    "Step", "AnimAudioPlay", "AnimAudioPlayStaff", "AudioThrow", "ComboDevil",
    "DevilShowWeaponSlash"};
// Gameplay events affect the rules, so they are the same on all clients.
constexpr std::string_view gameplayClipEvents[] = {
    // Events in the animations of enemies, at which their attacks take effect; players also use
    // "Damage"
    "Damage", "DashServer", "LeapServer", "Cast", "CreateArrow", "Forward", "Explode", "SpawnMini",
    "ShadowTo", "ThrowSword", "Turn", "Swing",
    // Events in the animations of players, except "Slash", which is one of pets; the boss that
    // fights with a player's equipment also uses "Staff"
    "FinishAttack", "FinishPlay", "AnimThunder", "Staff", "StaffCritical", "StaffThunder",
    "StaffDevil", "StaffThrow", "RPG", "RPGScale", "RPGShowChild", "Cheer", "Flower", "Heart",
    "ToyPlaySetValue", "Slash",
    // Events in the animations of the giant, who is the boss of the first chapter
    "RedEye", "Grip", "GripEnd",
    // Events in the animations of pets
    "AddHP", "AnimShoot", "AnimSphere", "BeamVFX", "Rotate"};
