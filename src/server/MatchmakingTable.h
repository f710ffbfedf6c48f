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

// Something that happens to a player: a request, or an event on the game server.
struct MatchmakingEvent {
    std::optional<MatchmakingState> next[7];  // the new state, by current state
    // If this is set, the event also ends the player's search or battle. Matchmaker::EndSearch
    // decides what that means for the companion. If the phone still polls the ticket, it gets this
    // refusal.
    std::string_view refusal{};
};

// The table of transitions. It shows what each event does to a player in each state. `same` means
// that nothing changes.
//
// Example: a battle was found for two friends, and both phones know it (Notified). Ann closes the
// app while Bob's phone sends /api/room/existed.
// - If Ann's connection is closed first, the request is refused (see confirmRoom). Bob's phone
//   repeats it for ten seconds. Then it tells him that the match has failed, and sends
//   /match/delete: stopSearch happens to Bob, and friendLeft to Ann. Both are Idle.
// - If Bob's request is first, he enters the battle and fights alone. Ann's phone does not poll any
//   more, so stopSearch happens to her after 20 seconds.
namespace matchmaking {
using Event = MatchmakingEvent;
using enum MatchmakingState;
inline constexpr std::nullopt_t same = std::nullopt;
inline constexpr std::string_view gone = "NoSuchTicket";

// clang-format off
//                                        Idle        Created     Searching   Matched     Notified    Connecting  InBattle

// /match/create: the player starts a search. If the friend in the player's team has already started
// a search for both, joinFriend happens instead.
inline constexpr Event createTicket     {{Created,    Created,    Created,    Created,    Created,    Created,    Created}, gone};

// /match/create or /match/ticket, while the friend in the player's team searches for both. But if a
// stranger is already waiting for the player in a battle, nothing changes.
inline constexpr Event joinFriend       {{Searching,  Searching,  Searching,  Searching,  Searching,  Searching,  Searching}, gone};

// /match/ticket: the phone asks about the search, once a second.
inline constexpr Event pollTicket       {{same,       Searching,  same,       Notified,   same,       same,       same}};

// The game server has found a battle for two players.
inline constexpr Event matchFound       {{same,       same,       Matched,    same,       same,       same,       same}};

// /api/room/existed: the phone asks whether it can enter the battle. This is refused and changes
// nothing if the friend in the player's team has closed the app. If a stranger has closed the app
// or does not respond, it is refused, too, and the stranger's search ends: strangerLeft happens to
// the player.
inline constexpr Event confirmRoom      {{same,       same,       same,       Connecting, Connecting, same,       same}};

// /api/room/get/v4: the player enters the battle that was found.
inline constexpr Event enterFoundBattle {{same,       same,       same,       InBattle,   InBattle,   InBattle,   same}};

// /api/room/get/v4 for any other battle, or /api/invite/away: the player fights alone.
inline constexpr Event enterOtherBattle {{InBattle,   InBattle,   InBattle,   InBattle,   InBattle,   InBattle,   InBattle}, gone};

// /api/invite/ready: the phone reports that the player is at home.
inline constexpr Event reportAtHome     {{same,       same,       same,       same,       same,       same,       Idle}, gone};

// /match/stop, /match/delete, or a phone that does not poll any more. But if the companion is
// already waiting in the battle, /match/stop changes nothing: its response is the battle, which the
// player must enter.
inline constexpr Event stopSearch       {{same,       Idle,       Idle,       Idle,       Idle,       Idle,       Idle}, gone};

// /api/im/login: the app was restarted, or the player uses another phone. This does not happen
// during a search with a friend, which ends with the team.
inline constexpr Event signIn           {{same,       Idle,       Idle,       Idle,       Idle,       Idle,       Idle}, "SignedInElsewhere"};

// The stranger with whom the player was matched has left before the battle.
inline constexpr Event strangerLeft     {{same,       same,       same,       Searching,  Searching,  same,       same}};

// The friend has ended the search for both players, or one of them has left the team.
inline constexpr Event friendLeft       {{same,       Idle,       Idle,       Idle,       Idle,       Idle,       same}, "NoValidInvite"};
// clang-format on
}  // namespace matchmaking
