#pragma once

// From here on, the software driver frees no lock that one of its workers holds. For the start of a
// window, whose context is current; other drivers are left alone.
void InstallDriverMutexFix();
int CountDelayedMutexes();  // those that it would have freed
