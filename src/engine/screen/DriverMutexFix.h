#pragma once

// Works around a bug of the software OpenGL driver: from now on, destroying a mutex waits until no
// other thread holds it. Does nothing with other drivers. Call it after a window has made its
// OpenGL context current.
void InstallDriverMutexFix();
int CountDelayedMutexes();  // number of mutexes whose destruction had to wait
