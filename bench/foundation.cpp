// Strings, arrays and hash tables beside those of the standard library. The rates must not fall as the sizes grow.

#include "common/orx/sl/hash_table.h"

#include <benchmark/benchmark.h>

#include <unordered_map>

using namespace orx::sl;

namespace {

constexpr std::string_view piece = "sixteen letters.";

void append(String& text) { text.Append(piece); }
void append(std::string& text) { text.append(piece); }
void append(Array<char>& bytes) { bytes.Insert(npos, piece.data(), piece.size()); }

template <class Text> void appendingMegabytes(benchmark::State& state) {
    const int64_t size = state.range(0) << 20;
    for (auto _ : state) {
        Text text;
        for (int64_t done = 0; done < size; done += int64_t(piece.size()))
            append(text);
        benchmark::DoNotOptimize(text);
    }
    state.SetBytesProcessed(state.iterations() * size);
}
BENCHMARK(appendingMegabytes<String>)->Arg(8)->Arg(64)->Unit(benchmark::kMillisecond);
BENCHMARK(appendingMegabytes<Array<char>>)->Arg(8)->Arg(64)->Unit(benchmark::kMillisecond);
BENCHMARK(appendingMegabytes<std::string>)->Arg(8)->Arg(64)->Unit(benchmark::kMillisecond);

int& entry(HashTable<uintptr_t, int>& table, uintptr_t key) { return table.FindOrInsert(key)->value; }
int& entry(std::unordered_map<uintptr_t, int>& table, uintptr_t key) { return table[key]; }

// Each is entered, and then found three times.
template <class Table> void alignedPointersAsKeys(benchmark::State& state) {
    for (auto _ : state) {
        Table table;
        for (int round = 0; round < 4; ++round)
            for (int64_t i = 0; i < state.range(0); ++i)
                benchmark::DoNotOptimize(++entry(table, 0x7F12'0000'0000 + uintptr_t(i) * 64));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0) * 4);
}
BENCHMARK(alignedPointersAsKeys<HashTable<uintptr_t, int>>)->Arg(5'000)->Arg(50'000);
BENCHMARK(alignedPointersAsKeys<std::unordered_map<uintptr_t, int>>)->Arg(5'000)->Arg(50'000);

}
