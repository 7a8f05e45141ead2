// The guide's examples for the simulated device do what it says of them.

#include "simulator/flash_disk/flash_files.h"
#include "testing/devices/application_of.h"
#include "testing/projects/guide_example.h"

namespace {

TEST(GuideExamples, TimerLightsTheLampEveryFiveSeconds) {
    Application application = applicationOf(guideExample("device", "Timers"));
    std::vector<int> starts;
    for (int tick = 1; tick < 1100; ++tick) {
        const bool wasLit = application.device.panel.greenLamp;
        application.run(1);
        if (!wasLit && application.device.panel.greenLamp) starts.push_back(tick);
    }
    EXPECT_EQ(starts, (std::vector{501, 1001}));
}

// What the next power cycle finds in the file.
std::string logAfterPowerCut(Application& application) {
    TestDevice next;
    next.testHost().files = application.device.testHost().files;
    next.start();
    EXPECT_EQ(next.part<FlashDisk>().FlashDiskMount(), DiskStatus::done);
    next.part<FlashFiles>().FileOpen("log.txt");
    return next.part<FlashFiles>().FileRead(255);
}

TEST(GuideExamples, OnlyWhatWasFlushedOutlastsThePower) {
    Application application = applicationOf(guideExample("device", "Flash disk") + R"(
Sub on_sys_init()
    log_line("one")
    log_line("two")
    fd.write("six")
End Sub
Sub on_sys_timer()
    fd.close()
End Sub)");
    EXPECT_EQ(logAfterPowerCut(application), "one\r\ntwo\r\n\xFF\xFF\xFF");
    application.run(50);
    EXPECT_EQ(logAfterPowerCut(application), "one\r\ntwo\r\nsix");
}

TEST(GuideExamples, CFromElsewhereCalculatesAsThere) {
    const ProjectCopy project("samples/stopwatch");
    const std::string heading = "`const`, `volatile`, `inline`, `uint8_t`, `size_t`";
    files::replace(project / "stdint.h", guideExample("c", heading));
    files::replace(project / "main.kc", guideExample("c", heading, "c\n") + R"(
static const uint32_t table[16] = {
    0x00000000UL, 0x1DB71064UL, 0x3B6E20C8UL, 0x26D930ACUL, 0x76DC4190UL, 0x6B6B51F4UL, 0x4DB26158UL, 0x5005713CUL,
    0xEDB88320UL, 0xF00F9344UL, 0xD6D6A3E8UL, 0xCB61B38CUL, 0x9B64C2B0UL, 0x86D3D2D4UL, 0xA00AE278UL, 0xBDBDF21CUL
};

uint32_t crc32(const void *data, size_t length)
{
    const uint8_t *byte = (const uint8_t *)data;
    uint32_t crc = 0xFFFFFFFFUL;
    while (length--) {
        crc = table[(crc ^ *byte) & 0x0F] ^ (crc >> 4);
        crc = table[(crc ^ (*byte++ >> 4)) & 0x0F] ^ (crc >> 4);
    }
    return ~crc;
}

#define SIZE 16u
typedef struct {
    volatile uint8_t head, tail;
    uint8_t data[SIZE];
} ring_t;

static inline int ring_put(ring_t *ring, const uint8_t byte)
{
    const uint8_t next = (ring->head + 1u) & (SIZE - 1u);
    if (next == ring->tail)
        return -1;
    ring->data[ring->head] = byte;
    ring->head = next;
    return 0;
}

static inline uint8_t ring_count(const ring_t *ring)
{
    return (uint8_t)(ring->head - ring->tail) & (SIZE - 1u);
}

ring_t ring;
string said;
void on_sys_init() {
    char digits[] = "123456789";
    said = lstr(crc32((void*)digits, 9));
    for (int i = 0; i < 20; i++) ring_put(&ring, i);
    said += " " + str(ring_count(&ring)) + " " + str(checksum(ring.data, 7));
}
)");
    EXPECT_EQ(Application(project).text("said"), std::to_string(0xCBF43926) + " 15 7");
}

}
