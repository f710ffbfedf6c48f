#include "game/data/NPCs.h"

#include <algorithm>

#include "game/data/TreasureIds.h"

using enum NPCData::LookAtPlayerType;

static constexpr NPCData npcs[] = {
    {.id = NPCData::Cat,
     .willLookAtPlayer = BODY,
     .bodyRadius = 0.6f,
     .heightOS = 16,
     .dialogInHostStory = true},
    {NPCData::Merchant, HEAD, 1.51f, 16, "Merchant", 41, 1},
    {NPCData::Chest, NONE, 1, 16},
    {NPCData::Telescope, NONE, 2.5f, 16, "Telescope", 13, 0, TreasureId::PieceOfSky},
    {NPCData::Corgi, BODY, 1.07f, 12},
    {NPCData::CatCloud, HEADNOLIMIT, 1.7f, 20, "", 1, 0, TreasureId::SoftPaws},
    {NPCData::Waterfall, NONE, 0, 8, "WaterfallSecret", 1, 0, TreasureId::FishmanMask},
    {NPCData::Isil, HEAD, 1.5f, 24, "Isil", 26, 1, TreasureId::MoonSpoon},
    {NPCData::Prophet, HEAD, 0.7f, 12, "Prophet", 32, 2, TreasureId::GreatLuck},
    {NPCData::DarkKnight, HEAD, 0.7f, 18, "DarkKnight", 36, 1, TreasureId::Cocoa},
    {NPCData::Altar, NONE, 0, 16, "AltarLine", 1, 0, 0, true},
    {NPCData::UniverseKnight, BODY, 0.7f, 18, "UniverseKnight", 31, 1},
    {NPCData::Vahaya, HEAD, 0.7f, 12, "Vahaya", 26, 1, TreasureId::Shawl},
};

std::span<const NPCData> GetAllNPCs() { return npcs; }

const NPCData* FindNPCData(std::int32_t id) {
    if (id == NPCData::MerchantOfLake) id = NPCData::Merchant;
    if (id == NPCData::ChestOfLake) id = NPCData::Chest;
    const auto* npc = std::ranges::find(npcs, id, &NPCData::id);
    return npc == std::end(npcs) ? nullptr : npc;
}

bool IsNPCGift(std::int32_t treasure) {
    return treasure != 0 && std::ranges::count(npcs, treasure, &NPCData::giftTreasureId) > 0;
}

int SetDialogLoopCount(Storage& storage, const NPCData& npc, bool isTest) {
    if (!*npc.nextDialogueStorageKey) return 0;
    const int visit = storage.GetInt(npc.nextDialogueStorageKey, 0);
    const int firstRepeated = isTest ? 0 : npc.firstRepeatedDialog;
    storage.SetInt(npc.nextDialogueStorageKey,
                   visit + 1 < npc.dialogCount ? visit + 1 : firstRepeated);
    return visit;
}
