#pragma once

// Prevents crashes of the software OpenGL driver, which destroys mutexes that another thread still
// holds. From now on, destroying a mutex waits for the thread that holds it. Does nothing with
// other drivers. Call it after a window has made its OpenGL context current.
void InstallDriverMutexFix();
int CountDelayedMutexes();  // number of mutexes whose destruction had to wait
