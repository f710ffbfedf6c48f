#include "game/data/GemSlots.h"

#include <algorithm>

#include "game/data/Loadouts.h"

void AddCountByScheme(std::vector<GemItem>& gems, std::int32_t gemId, int scheme, int count) {
    auto gem = std::ranges::find(gems, gemId, &GemItem::gemId);
    if (gem == gems.end()) gem = gems.insert(gem, {.gemId = gemId});
    GetCountByScheme(*gem, scheme) += count;
}

void AddGem(std::vector<std::int32_t>& places, std::int32_t gemId) {
    const auto empty = std::ranges::find_if(places, [](std::int32_t gem) { return gem < 1; });
    if (empty == places.end()) {
        places.push_back(gemId);
    } else {
        *empty = gemId;
    }
}

void ReplaceGem(std::vector<std::int32_t>& places, int place, std::int32_t gemId) {
    if (std::ssize(places) <= place) places.resize(place + 1);
    places[place] = gemId;
}

// Does nothing if there is no such gem, which can happen while the client's account is out of date.
void RemoveGem(std::vector<std::int32_t>& places, int place) {
    if (std::ssize(places) <= place) return;
    places.erase(places.begin() + place);
    places.push_back(0);
}
