#pragma once

constexpr int sampleRate = 48000;  // samples per second, the same for all sounds of the game
