#include "engine/anim/HazardParser.h"

#include "engine/core/Archive.h"

static constexpr float projectileRange = 25;

std::optional<HitArea> ReadHitArea(Tokenizer& line) {
    HitArea area;
    if (line.SkipIfNext("box"))
        area.kind = HitArea::Box;
    else if (line.SkipIfNext("fan"))
        area.kind = HitArea::Sector;
    else if (!line.SkipIfNext("circle"))
        return {};
    if (area.kind != HitArea::Circle) area.widthOrAngle = line.ReadNextFloat();
    area.radiusOrLength = line.ReadNextFloat();
    if (line.SkipIfNext("at")) {
        area.x = line.ReadNextFloat();
        area.z = line.ReadNextFloat();
    }
    if (line.SkipIfNext("turn")) area.yawDegrees = line.ReadNextFloat();
    return area;
}

static void ReadHazardOptionFromFile(Hazard& hazard, Tokenizer& line) {
    const std::string option = line.Next();
    if (option == "target")
        hazard.origin = Hazard::Target;
    else if (option == "world")
        hazard.origin = Hazard::World;
    else if (option == "cells") {
        hazard.origin = Hazard::RandomCells;
        hazard.maxCellsFromTarget = static_cast<int>(line.ReadNextNumber());
        hazard.randomCellCount = static_cast<int>(line.ReadNextNumber());
    } else if (option == "ahead")
        hazard.forwardOffset = line.ReadNextFloat();
    else if (option == "from")
        hazard.muzzle = line.Next();
    else if (option == "looks")
        hazard.effect = line.Next();
    else if (option == "held")
        hazard.endsWithAttack = true;
    else if (option == "aimed")
        hazard.pointsAtTarget = true;
    else if (option == "cut")
        hazard.isBlockedByObstacles = true;
    else
        throw ContentError("unknown option of a hazard: " + option);
}

Hazard ReadHazard(Tokenizer& line) {
    Hazard hazard{line.Next()};
    hazard.effect = hazard.name;
    while (!line.IsAtEnd()) ReadHazardOptionFromFile(hazard, line);
    return hazard;
}

void ReadHazardProperty(Hazard& hazard, const std::string& property, Tokenizer& line) {
    if (property == "ground") {
        while (const std::optional<HitArea> area = ReadHitArea(line))
            hazard.hitAreas.push_back(*area);
    } else if (property == "hurts") {
        hazard.firstHitTime = hazard.lastHitTime = line.ReadNextFloat();
        if (line.SkipIfNext("every")) hazard.hitInterval = line.ReadNextFloat();
        if (line.SkipIfNext("until")) hazard.lastHitTime = line.ReadNextFloat();
    } else if (property == "runs") {
        hazard.moveDistance = line.ReadNextFloat();
        hazard.moveDuration = line.ReadNextFloat();
        if (line.SkipIfNext("back")) hazard.moveBackStartTime = line.ReadNextFloat();
    } else if (property == "flies") {
        const float speed = line.ReadNextFloat();
        if (speed <= 0) throw ContentError("the speed of a projectile must be above 0");
        hazard.isProjectile = true;
        hazard.moveDistance = projectileRange;
        hazard.moveDuration = hazard.lastHitTime = projectileRange / speed;
        if (line.SkipIfNext("homes")) hazard.homingDegreesPerFrame = line.ReadNextFloat();
    } else if (property == "sounds") {
        while (!line.IsAtEnd()) {
            HazardSound& sound = hazard.sounds.emplace_back(line.Next());
            if (line.SkipIfNext("at")) sound.delay = line.ReadNextFloat();
        }
    } else if (property == "leaves") {
        hazard.hitEffect = line.Next();
    } else if (property == "gives") {
        hazard.buff = line.Next();
        hazard.dealsNoDamage = line.SkipIfNext("only");
        if (!line.IsAtEnd()) hazard.buffStrengthFactor = line.ReadNextFloat();
    } else {
        throw ContentError("unknown property of a hazard: " + property);
    }
}
