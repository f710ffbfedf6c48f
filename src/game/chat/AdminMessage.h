#pragma once
#include <string_view>

// What a notification of the game server is about, told by its key.
enum class IMMessageType {
    CONTENT,
    INVITE,
    INVITEACCEPT,
    INVITEQUIT,
    INVITESTARTBATTLE,
    INVITEREADY,
    IMAGEBAN,
    INVITEMOONADD,
    LIKEME,
    INVITESTARTSNOWBALLBATTLE
};

IMMessageType GetAdminMessageType(std::string_view key);  // CONTENT for any that is not known
