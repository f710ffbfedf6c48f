#pragma once
#include <string>
#include <vector>

// The commands of the programs forge and table-forge, one function each. They throw an exception if
// a source file is invalid.
using Arguments = std::vector<std::string>;

// Packs the assets of one group into an archive.
// Usage: forge pack ARCHIVE HANDMADE_FOLDER BAKED_FOLDER...
void PackAssetArchive(const Arguments& arguments);
// Creates 3D models from their text descriptions.
// Usage: forge models PALETTE_FILE MODEL_DESCRIPTION_FILE... OUTPUT_FOLDER
void BakeModels(const Arguments& arguments);
// Creates sound effects from their text descriptions. GROUP is the asset group that they belong to.
// Usage: forge effects SOUNDS_FILE GROUP OUTPUT_FOLDER
void BakeSoundEffects(const Arguments& arguments);
// Creates a piece of music from its notes. GROUP is the asset group that it belongs to.
// Usage: forge tune TUNE_FILE GROUP OUTPUT_FOLDER
void BakeTune(const Arguments& arguments);
// Draws the pictures of the user interface.
// Usage: forge pictures PICTURE_DESCRIPTION_FILE ICONS_JSON_FILE OUTPUT_FOLDER
void BakePictures(const Arguments& arguments);
// Reduces fonts to the characters that the game needs.
// Usage: forge fonts CHARACTER_LIST_FILE REGULAR_FONT BOLD_FONT EMOJI_FONT OUTPUT_FOLDER
void BakeFonts(const Arguments& arguments);
// Draws the frequencies of sounds over time.
// Usage: forge sheet OUTPUT_PNG_FILE SOUND_FILE...
void DrawSpectrograms(const Arguments& arguments);
// Compares the sections of a piece of music, lists likely mistakes in it, and can draw its notes.
// Usage: forge critic TUNE_FILE [OUTPUT_PNG_FILE]
void CheckTuneForIssues(const Arguments& arguments);
// Creates the game's data tables from their source files, and checks them.
// Usage: table-forge tables SOURCE_FOLDER ROOM_LAYOUT_FILE RESOURCE_FOLDER OUTPUT_FOLDER
void BakeTables(const Arguments& arguments);
// Checks the dialogues of NPCs and copies them to the folder that the game reads.
// Usage: table-forge dialogues SOURCE_FOLDER RESOURCE_FOLDER OUTPUT_FOLDER
void BakeDialogues(const Arguments& arguments);
// Checks the state machines of characters: the effects, buffs, skills, hazards and muzzles that
// they mention must exist. Writes nothing to OUTPUT_FOLDER, which the build system passes to all
// baking steps.
// Usage: table-forge machines STATE_MACHINE_FILE EFFECT_FILE OUTPUT_FOLDER
void CheckStateMachines(const Arguments& arguments);
// Renders small pictures of 3D models for the user interface.
// Usage: forge photos PALETTE_FILE THUMBNAIL_LIST HANDMADE_FILE_LIST MODEL_FOLDER... OUTPUT_FOLDER
void RenderThumbnails(const Arguments& arguments);
// Draws the icon of the game: a picture of a face in front of a background.
// Usage: forge icon BACKGROUND_PICTURE FACE_PICTURE OUTPUT_FOLDER
void DrawIcon(const Arguments& arguments);
