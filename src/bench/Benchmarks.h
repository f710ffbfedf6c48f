#pragma once

class BenchmarkReport;

// The benchmarks of the program `bench`, one function per group.
void BenchCore(BenchmarkReport& report);
void BenchRecords(BenchmarkReport& report);
void BenchNav(BenchmarkReport& report);
void BenchNet(BenchmarkReport& report);
void BenchStage(BenchmarkReport& report);
void BenchFight(BenchmarkReport& report);
void BenchRooms(BenchmarkReport& report);
void BenchCanvas(BenchmarkReport& report);
void BenchScenes(BenchmarkReport& report);
void BenchClient(BenchmarkReport& report);
void BenchSound(BenchmarkReport& report);
void BenchBattles(BenchmarkReport& report);
void BenchMatches(BenchmarkReport& report);
void BenchCrowd(BenchmarkReport& report);
void BenchBuild(BenchmarkReport& report);
