#pragma once

// The software OpenGL driver destroys mutexes that another thread still holds. From now on,
// destroying a mutex waits until it is unlocked. Does nothing with other drivers. Call it after a
// window has made its OpenGL context current.
void InstallDriverMutexFix();  // prevents crashes of the software OpenGL driver
int CountDelayedMutexes();     // number of mutexes whose destruction had to wait
