#pragma once

// What a fighter rides. Treasures and equipment bring it; the last two bear their treasures'
// numbers.
enum class MountType { None, HORSE, CATCLOUD, WOLF = 102, HEN = 106 };
