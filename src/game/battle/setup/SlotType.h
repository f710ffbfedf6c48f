#pragma once

enum class SlotType { P1, P2 };  // the two players of a battle
