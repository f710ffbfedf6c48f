#pragma once
class Object;

// Gives somebody or something that players meet in a room its looks. The object is named by the id.
void ShowNPC(Object& person);
