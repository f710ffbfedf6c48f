#include "engine/anim/HazardText.h"

#include "engine/core/Archive.h"

static constexpr float shotRange = 25;

std::optional<Area> TakeArea(Words& line) {
    Area area;
    if (line.Take("box"))
        area.kind = Area::Box;
    else if (line.Take("fan"))
        area.kind = Area::Fan;
    else if (!line.Take("circle"))
        return {};
    if (area.kind != Area::Circle) area.across = line.Float();
    area.size = line.Float();
    if (line.Take("at")) {
        area.x = line.Float();
        area.z = line.Float();
    }
    if (line.Take("turn")) area.turn = line.Float();
    return area;
}

static void ReadPlace(Hazard& hazard, Words& line) {
    const std::string word = line.Next();
    if (word == "target")
        hazard.place = Hazard::Target;
    else if (word == "world")
        hazard.place = Hazard::World;
    else if (word == "cells") {
        hazard.place = Hazard::Cells;
        hazard.range = static_cast<int>(line.Number());
        hazard.count = static_cast<int>(line.Number());
    } else if (word == "ahead")
        hazard.ahead = line.Float();
    else if (word == "from")
        hazard.muzzle = line.Next();
    else if (word == "looks")
        hazard.looks = line.Next();
    else if (word == "held")
        hazard.isHeld = true;
    else if (word == "aimed")
        hazard.isAimed = true;
    else if (word == "cut")
        hazard.isCut = true;
    else
        throw ContentError("a hazard knows no " + word);
}

Hazard ReadHazard(Words& line) {
    Hazard hazard{line.Next()};
    hazard.looks = hazard.name;
    while (!line.Done()) ReadPlace(hazard, line);
    return hazard;
}

void ReadHazardTrait(Hazard& hazard, const std::string& word, Words& line) {
    if (word == "ground") {
        while (const std::optional<Area> area = TakeArea(line)) hazard.areas.push_back(*area);
    } else if (word == "hurts") {
        hazard.first = hazard.until = line.Float();
        if (line.Take("every")) hazard.every = line.Float();
        if (line.Take("until")) hazard.until = line.Float();
    } else if (word == "runs") {
        hazard.distance = line.Float();
        hazard.seconds = line.Float();
        if (line.Take("back")) hazard.back = line.Float();
    } else if (word == "flies") {
        const float speed = line.Float();
        if (speed <= 0) throw ContentError("it must fly faster");
        hazard.isShot = true;
        hazard.distance = shotRange;
        hazard.seconds = hazard.until = shotRange / speed;
        if (line.Take("homes")) hazard.homing = line.Float();
    } else if (word == "sounds") {
        while (!line.Done()) {
            HazardSound& sound = hazard.sounds.emplace_back(line.Next());
            if (line.Take("at")) sound.at = line.Float();
        }
    } else if (word == "leaves") {
        hazard.leaves = line.Next();
    } else if (word == "gives") {
        hazard.gives = line.Next();
        hazard.isHarmless = line.Take("only");
        if (!line.Done()) hazard.share = line.Float();
    } else {
        throw ContentError("a hazard knows no " + word);
    }
}
