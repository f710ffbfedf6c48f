#pragma once
#include <functional>

class NetSession;
class Object;

// Registers what a battle on this map may spawn. `dress` adds the looks of a fighter, on clients.
void AddAllPrefabs(NetSession& session, int map, std::function<void(Object&)> dress);
