#pragma once
#include <functional>

class NetSession;
class Object;

// Registers what a battle may spawn. `dress` adds the looks of a fighter, on clients.
void AddAllPrefabs(NetSession& session, std::function<void(Object&)> dress);
