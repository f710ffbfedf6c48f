#pragma once
#include <string_view>

// All that the clips of fighters and their companions may call; forge stops at other names.
// What is only seen and heard may differ from phone to phone: no rule may listen to these.
constexpr std::string_view visualClipEvents[] = {
    // Enemies
    "SFX", "SFXAny", "SFXTogether", "SFXMedium", "SFXMediumStop", "VFX", "ShowWeaponSlash",
    "ChangeSlashColor", "CameraShake", "ChangeFace", "StatusBarHideAnim", "StatusBarShowAnim",
    // Players
    "Step", "AnimAudioPlay", "AnimAudioPlayStaff", "AudioThrow", "ComboDevil",
    "DevilShowWeaponSlash"};
constexpr std::string_view gameplayClipEvents[] = {
    // Enemies: what their attacks do, on the servers and clients that play them
    "Damage", "DashServer", "LeapServer", "Cast", "CreateArrow", "Forward", "Explode", "SpawnMini",
    "ShadowTo", "ThrowSword", "Turn", "Swing",
    // Players, "Staff" the player boss too
    "FinishAttack", "FinishPlay", "AnimThunder", "Staff", "StaffCritical", "StaffThunder",
    "StaffDevil", "StaffThrow", "RPG", "RPGScale", "RPGShowChild", "Cheer", "Flower", "Heart",
    "ToyPlaySetValue", "Slash",
    // The giant of the first chapter
    "RedEye", "Grip", "GripEnd",
    // Pets
    "AddHP", "AnimShoot", "AnimSphere", "BeamVFX", "Rotate"};
