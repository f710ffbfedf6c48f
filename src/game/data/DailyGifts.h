#pragma once
#include <cstdint>

struct GuildDetail;

// Everybody can claim one gift on each game day, and a second one with a season card. Members of a
// guild can also claim a gift of the guild, and a second one while it has a monthly card.
enum DailyGift { CardGift, FreeGift };

// On these weekdays, the free gift is a moon chest. 0 is Sunday.
constexpr int moonGiftWeekday = 2, guildMoonGiftWeekday = 5;

// Returns whether today's gift can still be claimed, if the last one was claimed at this time. All
// times are Unix seconds.
bool IsGiftNotClaimed(std::int64_t lastTimeReceived, std::int64_t now);

// Return whether the player can claim the gifts of their guild now. Players who have joined the
// guild today may have to wait until tomorrow.
bool IsFreeGiftAvailable(const GuildDetail& detail, std::int64_t now);
bool IsPaidGiftAvailable(const GuildDetail& detail, std::int64_t now);
