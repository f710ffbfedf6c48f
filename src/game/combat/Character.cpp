#include "game/combat/Character.h"

#include "engine/core/App.h"

Character::Character(Object& object) : Component(object), transform(*object.Find<Transform>()) {}

float Character::BodyRadius() const { return attribute.final.bodyRadius * transform.scale.x; }
