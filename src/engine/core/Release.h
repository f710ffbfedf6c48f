#pragma once

// Whether this program was built for players, without what only developers and tests need.
bool IsForPlayers();
