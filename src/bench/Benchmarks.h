#pragma once

class BenchmarkReport;

// The benchmarks of the program `bench`, one function per group.
void BenchObjectUpdates(BenchmarkReport& report);
void BenchSerialization(BenchmarkReport& report);
void BenchPathfinding(BenchmarkReport& report);
void BenchNetSession(BenchmarkReport& report);
void BenchCrowdedRoomRendering(BenchmarkReport& report);
void BenchFightRendering(BenchmarkReport& report);
void BenchRoomRendering(BenchmarkReport& report);
void BenchUserInterface(BenchmarkReport& report);
void BenchSceneSwitching(BenchmarkReport& report);
void BenchClient(BenchmarkReport& report);
void BenchSound(BenchmarkReport& report);
void BenchBattleServer(BenchmarkReport& report);
void BenchMatchmaking(BenchmarkReport& report);
void BenchCrowdedGameServer(BenchmarkReport& report);
void BenchWaitingPhones(BenchmarkReport& report);
void BenchProjectBuild(BenchmarkReport& report);
