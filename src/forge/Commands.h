#pragma once
#include <string>
#include <vector>

// The commands of the program forge, one function each. All of them throw ContentError if a source
// file contains a mistake.
using Arguments = std::vector<std::string>;

// Usage: forge pack ARCHIVE HANDMADE_FOLDER BAKED_FOLDER...
void Pack(const Arguments& arguments);
// Usage: forge models PALETTE LOOK_FILE... OUTPUT_FOLDER
void BakeModels(const Arguments& arguments);
// Usage: forge effects SOUNDS_FILE GROUP OUTPUT_FOLDER
void BakeSoundEffects(const Arguments& arguments);
// Usage: forge tune TUNE_FILE GROUP OUTPUT_FOLDER
void BakeTune(const Arguments& arguments);
// Usage: forge pictures LIST ICONS OUTPUT_FOLDER
void BakePictures(const Arguments& arguments);
// Usage: forge fonts LETTERS REGULAR BOLD EMOJI OUTPUT_FOLDER
void BakeFonts(const Arguments& arguments);
// Usage: forge sheet PNG_FILE SOUND...
void DrawSpectrograms(const Arguments& arguments);
// Usage: forge critic TUNE_FILE [PNG_FILE]
void LintTune(const Arguments& arguments);
// Usage: forge tables SOURCES GRIDS RESOURCES OUTPUT_FOLDER
void BakeTables(const Arguments& arguments);
// Usage: forge dialogues SOURCES RESOURCES OUTPUT_FOLDER
void BakeDialogues(const Arguments& arguments);
// Usage: forge machines MACHINES EFFECTS OUTPUT_FOLDER
void CheckStateMachines(const Arguments& arguments);
// Usage: forge photos PALETTE LIST HANDMADE_LIST MODEL_FOLDER... OUTPUT_FOLDER
void RenderThumbnails(const Arguments& arguments);
