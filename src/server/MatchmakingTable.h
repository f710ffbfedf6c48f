#pragma once
#include <optional>
#include <string_view>

// What a player is doing.
enum class MatchmakingState {
    Idle,
    Created,     // has a ticket, but the phone may not have received it yet
    Searching,   // waits for a stranger, or for the friend in the player's team
    Matched,     // a battle was found, but the phone does not know it yet
    Notified,    // the phone knows the battle
    Connecting,  // the phone knows that the battle is open, and enters it
    InBattle     // until the phone reports that the player is at home
};

// A request or something else that happens to a player. `next` is the new state for each current
// state; `same` means that nothing changes.
struct MatchmakingEvent {
    std::optional<MatchmakingState> next[7];
    // If this is set, the event ends the player's search or battle, see Matchmaker::EndSearch for
    // the companion. The phone gets this refusal when it polls the old ticket.
    std::string_view refusal{};
};

// The table of transitions: what each event does to a player.
namespace matchmaking {
using enum MatchmakingState;
inline constexpr std::nullopt_t same = std::nullopt;
inline constexpr std::string_view gone = "NoSuchTicket";

// clang-format off
using Event = MatchmakingEvent;
//                                         Idle       Created    Searching  Matched     Notified    Connecting  InBattle

// /match/create, unless the friend in the player's team has started a search for both: see next.
inline constexpr Event createTicket     {{Created,   Created,   Created,   Created,    Created,    Created,    Created},   gone};
// /match/create or /match/ticket, while the friend searches for both. But a stranger who is already
// waiting in a battle comes first.
inline constexpr Event joinFriend       {{Searching, Searching, Searching, Searching,  Searching,  Searching,  Searching}, gone};
// /match/ticket
inline constexpr Event pollTicket       {{same,      Searching, same,      Notified,   same,       same,       same}};
// A battle was found for two players.
inline constexpr Event matchFound       {{same,      same,      Matched,   same,       same,       same,       same}};
// /api/room/existed. It is refused if the companion has closed the app; a stranger's search then ends.
inline constexpr Event confirmRoom      {{same,      same,      same,      Connecting, Connecting, same,       same}};
// /api/room/get/v4 for the battle that was found.
inline constexpr Event enterFoundBattle {{same,      same,      same,      InBattle,   InBattle,   InBattle,   same}};
// /api/room/get/v4 for any other battle, and /api/invite/away.
inline constexpr Event enterOtherBattle {{InBattle,  InBattle,  InBattle,  InBattle,   InBattle,   InBattle,   InBattle},  gone};
// /api/invite/ready
inline constexpr Event reportAtHome     {{same,      same,      same,      same,       same,       same,       Idle},      gone};
// /match/delete, a silent phone, and /match/stop. But if the companion is already waiting in the
// battle, /match/stop only returns that battle, and the player has to go there.
inline constexpr Event stopSearch       {{same,      Idle,      Idle,      Idle,       Idle,       Idle,       Idle},      gone};
// /api/im/login by a restarted app or another phone. A search with a friend ends with the team.
inline constexpr Event signIn           {{same,      Idle,      Idle,      Idle,       Idle,       Idle,       Idle},      "SignedInElsewhere"};
// The stranger with whom the player was matched has left: the player searches on.
inline constexpr Event strangerLeft     {{same,      same,      same,      Searching,  Searching,  same,       same}};
// The friend has ended the search for both, or the team.
inline constexpr Event friendLeft       {{same,      Idle,      Idle,      Idle,       Idle,       Idle,       same},      "NoValidInvite"};
// clang-format on
}  // namespace matchmaking
