#pragma once
#include <functional>

class NetSession;
class Object;

// Registers all objects that a battle can spawn. On clients `addVisuals` adds the visible parts of
// a fighter.
void AddAllPrefabs(NetSession& session, std::function<void(Object&)> addVisuals);
