#pragma once

constexpr int sampleRate = 48000;  // samples a second, in every sound of the game
