#pragma once
#include "engine/anim/StateMachine.h"
#include "engine/core/Tokenizer.h"

// Reads "circle RADIUS", "box WIDTH LENGTH" or "fan DEGREES RADIUS", optionally followed by "at X
// Z" and "turn DEGREES". Returns nothing if the next word is not one of the three shapes.
std::optional<HitArea> ReadHitArea(Tokenizer& line);

// ReadHazard reads the first line of a hazard: its name and options. ReadHazardProperty reads one
// of the following lines.
Hazard ReadHazard(Tokenizer& line);
void ReadHazardProperty(Hazard& hazard, const std::string& property, Tokenizer& line);
