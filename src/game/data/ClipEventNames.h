#pragma once
#include <string_view>

// Names of the events in animation clips. There are two lists: visual events and gameplay events.
// The content tool table-forge rejects names that are in neither list.

// Visual events only affect what players see and hear. They can differ between clients, so game
// rules must not depend on them.
constexpr std::string_view visualClipEvents[] = {
    // Mostly used by enemies
    "SFX", "SFXAny", "SFXTogether", "SFXMedium", "SFXMediumStop", "VFX", "ShowWeaponSlash",
    "ChangeSlashColor", "CameraShake", "ChangeFace", "StatusBarHideAnim", "StatusBarShowAnim",
    // Used by players
    "Step", "AnimAudioPlay", "AnimAudioPlayStaff", "AudioThrow", "ComboDevil",
    "DevilShowWeaponSlash"};
// Most gameplay events affect the rules, so they must be the same on the server and all clients.
constexpr std::string_view gameplayClipEvents[] = {
    // Mostly used by enemies
    "Damage", "DashServer", "LeapServer", "Cast", "CreateArrow", "Forward", "Explode", "SpawnMini",
    "ShadowTo", "ThrowSword", "Turn", "Swing",
    // Mostly used by players, Slash only by a pet
    "FinishAttack", "FinishPlay", "AnimThunder", "Staff", "StaffCritical", "StaffThunder",
    "StaffDevil", "StaffThrow", "RPG", "RPGScale", "RPGShowChild", "Cheer", "Flower", "Heart",
    "ToyPlaySetValue", "Slash",
    // Used by the giant who grabs the player in the first story
    "RedEye", "Grip", "GripEnd",
    // Used by pets
    "AddHP", "AnimShoot", "AnimSphere", "BeamVFX", "Rotate"};
