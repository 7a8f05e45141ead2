#include "common/orx/ref/buffer.h"
#include "common/orx/sl/singleton.h"
#include "common/orx/sys/thread.h"
#include "common/orx/sys/tls_mgr.h"

#include <gtest/gtest.h>

#include <latch>
#include <thread>

using namespace orx;

namespace {

struct Mortal : ref::RefCount {
    explicit Mortal(int& deaths) : deaths(deaths) {}
    ~Mortal() override { ++deaths; }
    int& deaths;
};

}

// That memory is kept, and freed in the end, is for the address sanitizer to see.
TEST(Counting, AWeakReferenceKeepsTheBlockButNotTheObject) {
    int deaths = 0;
    ref::StrongRef<Mortal> first = ref::Create<Mortal>(deaths), second = first;
    ref::Counts* const weak = first.Get();
    weak->AddWeakRef();
    first = *&first;
    EXPECT_EQ(weak->GetRefCount(), 2);
    first.Release();
    EXPECT_EQ(deaths, 0);
    second.Release();
    EXPECT_EQ(deaths, 1);
    EXPECT_EQ(weak->GetRefCount(), 0);
    EXPECT_EQ(weak->WeakRelease(), 0);
}

TEST(Counting, AnEmbeddedObjectKeepsItsParentsMemory) {
    struct Parent : ref::RefCount {
        alignas(Mortal) std::byte room[sizeof(Mortal)];
    };
    int deaths = 0;
    auto parent = ref::Create<Parent>();
    ref::StrongRef<Mortal> child = new (parent->room) Mortal(deaths);
    child->Embed(*parent);
    parent.Release();
    EXPECT_EQ(child->deaths, 0);
    child.Release();
    EXPECT_EQ(deaths, 1);
}

TEST(Counting, CapacitiesArePowersOfTwoUntilTheyAreLarge) {
    const struct {
        size_t request, outgrown, capacity;
    } cases[] = {
        {5, 0, 8},
        {0x3FFFFF, 0, 0x400000},
        {0x400000, 0, 0x400000},
        {0x400001, 0, 0x400004},
        {0x400001, 0x400000, 0x600000},
        {0x700001, 0x400000, 0x700004},
        {0x400001, 0x600000, 0x400004}, // the copy of a shared buffer
    };
    for (const auto& [request, outgrown, capacity] : cases)
        EXPECT_EQ(ref::GetCapacity(request, 1, outgrown), capacity) << request;
}

TEST(Slots, BelongToTheirThreadAndEndWithIt) {
    int deaths = 0;
    sys::TlsMgr& slots = sys::GetTlsMgr();
    const size_t slot = slots.CreateSlot();
    const auto mine = ref::Create<int>(7);
    EXPECT_FALSE(slots.SetSlotValue(slot + 100, nullptr));
    EXPECT_FALSE(slots.SetSlotValue(slot, mine));
    std::thread([&] {
        EXPECT_FALSE(slots.GetSlotValue(slot));
        slots.SetSlotValue(slot, ref::Create<Mortal>(deaths));
        EXPECT_EQ(deaths, 0);
    }).join();
    EXPECT_EQ(deaths, 1);
    EXPECT_EQ(slots.SetSlotValue(slot, nullptr).Get(), mine.Get());
    EXPECT_FALSE(slots.GetSlotValue(slot));
}

TEST(Singletons, RacingThreadsGetOneThatIsWhole) {
    static std::atomic<int> built = 0;
    struct Slow {
        Slow() {
            std::this_thread::yield();
            number = ++built;
        }
        int number = 0;
    };
    std::latch start(8);
    std::jthread threads[8];
    for (auto& thread : threads)
        thread = std::jthread([&] {
            start.arrive_and_wait();
            EXPECT_EQ(sl::GetSingleton<Slow>().number, 1);
        });
}

TEST(Singletons, FinalizersRunInReverseOrder) {
    struct Writer final : g::Finalizer {
        Writer(std::string& log, char letter) : log(log), letter(letter) {}
        void Finalize() override { log += letter; }
        std::string& log;
        char letter;
    };
    std::string log;
    {
        g::ModuleState module;
        for (const char letter : {'A', 'B', 'C'})
            module.AddFinalizer(ref::Create<Writer>(log, letter));
        EXPECT_EQ(log, "");
    }
    EXPECT_EQ(log, "CBA");
}

TEST(Thread, WaitTellsWhetherItHasEnded) {
    sys::Thread thread;
    EXPECT_EQ(thread.Wait(0), -1);
    std::latch mayEnd(1);
    ASSERT_TRUE(thread.Start([](void* latch) { static_cast<std::latch*>(latch)->wait(); }, &mayEnd));
    EXPECT_EQ(thread.Wait(5), -2);
    mayEnd.count_down();
    EXPECT_EQ(thread.Wait(60'000), 0);
    EXPECT_EQ(thread.Wait(0), 0);

    int runs = 0;
    thread.Start([&] { ++runs; });
    EXPECT_EQ(thread.Wait(), 0);
    EXPECT_EQ(runs, 1);
}
