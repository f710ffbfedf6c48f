#pragma once
class Object;

// Some people of the dream, and some enemies, wear what players wear. Who does gets a dressed
// figure by the name of the object, which is an id; false for all others.
bool DressByName(Object& person);
