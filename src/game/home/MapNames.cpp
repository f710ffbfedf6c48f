#include "game/home/MapNames.h"

const char* GetMapName(int map) {
    switch (map) {
        case 2:
            return "苍白冰川";
        case 3:
            return "龙眠神殿";
        case 4:
            return "环形竞技场";
        case 5:
            return "群星之境";
        default:
            return "梦呓之森";
    }
}
