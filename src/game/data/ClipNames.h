#pragma once
#include <string_view>

// All that the clips of fighters and their companions may call; forge stops at other names.
// What is only seen and heard of enemies may differ from phone to phone.
constexpr std::string_view clipLooks[] = {
    "SFX",        "SFXTogether",       "SFXMedium",        "SFXMediumStop",
    "VFX",        "ShowWeaponSlash",   "ChangeSlashColor", "CameraShake",
    "ChangeFace", "StatusBarHideAnim", "StatusBarShowAnim"};
constexpr std::string_view clipNames[] = {
    // Enemies: what their attacks do, on the servers and clients that play them
    "Damage", "DashServer", "LeapServer", "Cast", "CreateArrow", "Forward", "Guard", "Explode",
    "SpawnMini", "ShadowTo", "ThrowSword", "Turn", "Swing",
    // Players, "Staff" the player boss too
    "Step", "FinishAttack", "FinishPlay", "AnimAudioPlay", "AnimAudioPlayStaff", "AnimThunder",
    "AudioThrow", "ComboDevil", "DevilShowWeaponSlash", "Staff", "StaffCritical", "StaffThunder",
    "StaffDevil", "StaffThrow", "RPG", "RPGScale", "RPGShowChild", "Cheer", "Flower", "Heart",
    "ToyPlaySetValue", "Slash",
    // The giant of the first chapter
    "RedEye", "Grip", "GripEnd",
    // Pets
    "AddHP", "AnimShoot", "AnimSphere", "BeamVFX", "Rotate"};
