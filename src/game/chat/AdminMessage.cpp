#include "game/chat/AdminMessage.h"

#include <algorithm>
#include <iterator>

IMMessageType GetAdminMessageType(std::string_view key) {
    static constexpr std::string_view keys[] = {"",
                                                "invite",
                                                "inviteAccept",
                                                "inviteQuit",
                                                "inviteStartBattle",
                                                "inviteReady",
                                                "imageBan",
                                                "inviteMoonAdd",
                                                "likeMe",
                                                "inviteStartSnowBallBattle"};
    const auto* found = std::ranges::find(keys, key);
    return found == std::end(keys) ? IMMessageType::CONTENT : IMMessageType(found - keys);
}
