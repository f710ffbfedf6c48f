#pragma once
#include <functional>

class NetSession;
class Object;

// Registers the network objects of a battle. On clients `addVisuals` adds the visible parts of a
// fighter.
void AddAllPrefabs(NetSession& session, std::function<void(Object&)> addVisuals);
