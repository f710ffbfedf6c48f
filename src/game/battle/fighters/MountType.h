#pragma once

// Animals that a fighter can ride. The values of WOLF and HEN are the ids of their treasures.
enum class MountType { None, HORSE, CATCLOUD, WOLF = 102, HEN = 106 };
