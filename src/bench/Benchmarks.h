#pragma once

class BenchmarkReport;

// The benchmarks of the program `bench`, one function per group.
void BenchCore(BenchmarkReport& bars);
void BenchRecords(BenchmarkReport& bars);
void BenchNav(BenchmarkReport& bars);
void BenchNet(BenchmarkReport& bars);
void BenchStage(BenchmarkReport& bars);
void BenchFight(BenchmarkReport& bars);
void BenchRooms(BenchmarkReport& bars);
void BenchCanvas(BenchmarkReport& bars);
void BenchScenes(BenchmarkReport& bars);
void BenchClient(BenchmarkReport& bars);
void BenchSound(BenchmarkReport& bars);
void BenchBattles(BenchmarkReport& bars);
void BenchMatches(BenchmarkReport& bars);
void BenchCrowd(BenchmarkReport& bars);
void BenchBuild(BenchmarkReport& bars);
