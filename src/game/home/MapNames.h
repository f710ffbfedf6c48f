#pragma once

// What players call the map with that number.
const char* GetMapName(int map);
