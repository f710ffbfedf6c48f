#pragma once
#include "game/data/Attributes.h"
#include "game/data/StructUser.h"
#include "game/data/StructUserRaw.h"

// Gems are held in hundredths: 100 are a whole one.

std::string GemCntNice(int count);  // "×3", nothing below one, "999+"
inline int GemCntPrecise(int count) { return count / 100; }

const char* GetImageUri(GemType type);  // throws std::out_of_range for no kind of gem

// A gem as the inventory holds it. Nothing when the tables do not know it.
std::optional<LookItem> ToLookItem(const Tables& tables, const GemItem& gem);

// A gem as screens show it.
struct GemFacade {
    std::int32_t id = 0;
    std::string title, story, imageUri;
    int leftCount = 0;  // free in the loadout in use
    int quality = 0;
    AttrsWrapper::Span attributes;
};
std::optional<GemFacade> ToGemFacade(const Tables& tables, const LookItem& gem, int itemScheme);

// Taps on the row of gems say what to do: unlock it, fill an empty place, or see to a gem, which is
// followed by its id, ",GemIdx:" and its place.
inline constexpr const char* CommandUnlock = "unlock";
inline constexpr const char* CommandAddGem = "addGem";
inline constexpr const char* CommandGemID = "GemId:";
inline constexpr const char* CommandGemIdx = "GemIdx:";

// The row of gems below what a piece adds; empty where there is nothing to see. Only who owns the
// piece sees empty places and the lock.
AttrsWrapper::Span GetGemSpanDesc(const LookItem& piece, bool myself);
int GetGemsDisplayCount(const LookItem& piece, bool myself);  // the icons in it
