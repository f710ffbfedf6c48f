#pragma once
#include <string>
#include <vector>

// What forge can do, a function each. They throw ContentError for a fault in what designers wrote.
using Arguments = std::vector<std::string>;

void Pack(const Arguments& arguments);              // ARCHIVE HANDMADE FOLDER...
void MakeModels(const Arguments& arguments);        // PALETTE TEXT... FOLDER
void BakeEffects(const Arguments& arguments);       // TEXT GROUP FOLDER
void BakeTune(const Arguments& arguments);          // TEXT GROUP FOLDER
void BakePictures(const Arguments& arguments);      // LIST ICONS OUT
void BakeFonts(const Arguments& arguments);         // LETTERS REGULAR BOLD EMOJI OUT
void DrawSpectrograms(const Arguments& arguments);  // PICTURE SOUND...: what sounds look like
void LintTune(const Arguments& arguments);          // TEXT [PICTURE]: a trained ear's remarks
void BakeTables(const Arguments& arguments);        // SOURCES GRIDS SHARE BAKED
void BakeDialogues(const Arguments& arguments);     // SOURCES SHARE BAKED
void CheckMachines(const Arguments& arguments);     // MACHINES EFFECTS BAKED
void RenderThumbnails(const Arguments& arguments);  // PALETTE LIST HANDMADE MODELS... FOLDER
