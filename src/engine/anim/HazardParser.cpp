#include "engine/anim/HazardParser.h"

#include "engine/core/Archive.h"

static constexpr float shotRange = 25;

std::optional<HitArea> TakeArea(Tokenizer& line) {
    HitArea area;
    if (line.Take("box"))
        area.kind = HitArea::Box;
    else if (line.Take("fan"))
        area.kind = HitArea::Fan;
    else if (!line.Take("circle"))
        return {};
    if (area.kind != HitArea::Circle) area.widthOrAngle = line.NextFloat();
    area.size = line.NextFloat();
    if (line.Take("at")) {
        area.x = line.NextFloat();
        area.z = line.NextFloat();
    }
    if (line.Take("turn")) area.turn = line.NextFloat();
    return area;
}

static void ReadPlace(Hazard& hazard, Tokenizer& line) {
    const std::string word = line.Next();
    if (word == "target")
        hazard.origin = Hazard::Target;
    else if (word == "world")
        hazard.origin = Hazard::World;
    else if (word == "cells") {
        hazard.origin = Hazard::Cells;
        hazard.range = static_cast<int>(line.NextNumber());
        hazard.count = static_cast<int>(line.NextNumber());
    } else if (word == "ahead")
        hazard.forwardOffset = line.NextFloat();
    else if (word == "from")
        hazard.muzzle = line.Next();
    else if (word == "looks")
        hazard.effect = line.Next();
    else if (word == "held")
        hazard.endsWithAttack = true;
    else if (word == "aimed")
        hazard.isAimed = true;
    else if (word == "cut")
        hazard.isBlockedByObstacles = true;
    else
        throw ContentError("unknown option of a hazard: " + word);
}

Hazard ReadHazard(Tokenizer& line) {
    Hazard hazard{line.Next()};
    hazard.effect = hazard.name;
    while (!line.Done()) ReadPlace(hazard, line);
    return hazard;
}

void ReadHazardTrait(Hazard& hazard, const std::string& word, Tokenizer& line) {
    if (word == "ground") {
        while (const std::optional<HitArea> area = TakeArea(line)) hazard.areas.push_back(*area);
    } else if (word == "hurts") {
        hazard.firstHitTime = hazard.lastHitTime = line.NextFloat();
        if (line.Take("every")) hazard.hitInterval = line.NextFloat();
        if (line.Take("until")) hazard.lastHitTime = line.NextFloat();
    } else if (word == "runs") {
        hazard.distance = line.NextFloat();
        hazard.seconds = line.NextFloat();
        if (line.Take("back")) hazard.returnTime = line.NextFloat();
    } else if (word == "flies") {
        const float speed = line.NextFloat();
        if (speed <= 0) throw ContentError("the speed of a projectile must be above 0");
        hazard.isProjectile = true;
        hazard.distance = shotRange;
        hazard.seconds = hazard.lastHitTime = shotRange / speed;
        if (line.Take("homes")) hazard.homing = line.NextFloat();
    } else if (word == "sounds") {
        while (!line.Done()) {
            HazardSound& sound = hazard.sounds.emplace_back(line.Next());
            if (line.Take("at")) sound.at = line.NextFloat();
        }
    } else if (word == "leaves") {
        hazard.endEffect = line.Next();
    } else if (word == "gives") {
        hazard.buff = line.Next();
        hazard.isBuffOnly = line.Take("only");
        if (!line.Done()) hazard.attackFactor = line.NextFloat();
    } else {
        throw ContentError("unknown property of a hazard: " + word);
    }
}
