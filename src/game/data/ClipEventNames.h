#pragma once
#include <string_view>

// Names of the events in the animation clips of fighters and their companions; forge rejects all
// other names.
// Visual events only affect what players see and hear. They can differ between clients, so game
// rules must not depend on them.
constexpr std::string_view visualClipEvents[] = {
    // Enemies
    "SFX", "SFXAny", "SFXTogether", "SFXMedium", "SFXMediumStop", "VFX", "ShowWeaponSlash",
    "ChangeSlashColor", "CameraShake", "ChangeFace", "StatusBarHideAnim", "StatusBarShowAnim",
    // Players
    "Step", "AnimAudioPlay", "AnimAudioPlayStaff", "AudioThrow", "ComboDevil",
    "DevilShowWeaponSlash"};
// Gameplay events affect the rules, so they are the same on all clients.
constexpr std::string_view gameplayClipEvents[] = {
    // Enemies: events that make their attacks take effect
    "Damage", "DashServer", "LeapServer", "Cast", "CreateArrow", "Forward", "Explode", "SpawnMini",
    "ShadowTo", "ThrowSword", "Turn", "Swing",
    // Players; "Staff" is also used by the boss that fights with a player's equipment
    "FinishAttack", "FinishPlay", "AnimThunder", "Staff", "StaffCritical", "StaffThunder",
    "StaffDevil", "StaffThrow", "RPG", "RPGScale", "RPGShowChild", "Cheer", "Flower", "Heart",
    "ToyPlaySetValue", "Slash",
    // The giant, who is the boss of the first chapter
    "RedEye", "Grip", "GripEnd",
    // Pets
    "AddHP", "AnimShoot", "AnimSphere", "BeamVFX", "Rotate"};
