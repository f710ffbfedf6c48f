#pragma once
#include "engine/anim/Machine.h"
#include "engine/core/Words.h"

// circle R, box WIDTH LENGTH or fan DEGREES R, then perhaps "at X Z" and "turn DEGREES". Nothing if
// the next word is none of the three.
std::optional<HitArea> TakeArea(Tokenizer& line);

// NAME and where it starts, then in lines of their own the ground and the moments of its blows.
Hazard ReadHazard(Tokenizer& line);
void ReadHazardTrait(Hazard& hazard, const std::string& word, Tokenizer& line);
