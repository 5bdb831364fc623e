#include "macshim/devices/tablet_and_serial.h"
#include "macshim/files/open_files.h"
#include "macshim/midi/midi_manager.h"
#include "macshim/testing/pascal_string.h"
#include "platform/clock.h"
#include "platform/standins/ports.h"
#include "platform/standins/tablet.h"

namespace {

const TabletRecord* OpenTablet() {
    int16_t refNum;
    TabletRecord* record = nullptr;
    EXPECT_EQ(OpenDriver(PString(".Wacom"), &refNum), noErr);
    EXPECT_EQ(refNum, kTabletRefNum);
    EXPECT_EQ(Status(refNum, kGetTabletRecord, &record), noErr);
    return record;
}

TEST(Tablet, IsTheMouseWhereThereIsNone) {
    const TabletRecord* record = OpenTablet();
    EXPECT_EQ(record->pressureLevels, 0);
    EXPECT_GT(record->width, 0);
    EXPECT_FALSE(ReadTabletSample(nullptr)) << "sampling is off";
    StartTabletSampling();
    const host::MSG message;
    EXPECT_TRUE(ReadTabletSample(&message));
    EXPECT_EQ(record->proximity, 160);
    StopTabletSampling();
    CloseDriver(kTabletRefNum);
}

TEST(Tablet, ReportsPressureTiltAndTheEraser) {
    host::StandInTablet& tablet = host::PlugTablet();
    const TabletRecord* record = OpenTablet();
    EXPECT_TRUE(tablet.open);
    EXPECT_EQ(record->pressureLevels, 1024);
    EXPECT_EQ(record->width, 5000);
    EXPECT_EQ(record->screenRight, 1280);
    EXPECT_EQ(tablet.queueSize, 1000) << "the packet rate counts as 200; a queue of 1400 is refused";
    StartTabletSampling();
    EXPECT_FALSE(ReadTabletSample(nullptr));
    tablet.packets = {{.buttons = 1, .x = 10, .y = 20, .pressure = 5000, .azimuth = 900, .altitude = 450}};
    EXPECT_TRUE(ReadTabletSample(nullptr));
    EXPECT_EQ(record->pressure, 1023);
    EXPECT_EQ(record->azimuth, 90);
    EXPECT_EQ(record->tilt, 45);
    EXPECT_EQ(record->tip, 1);

    tablet.packets = {{.altitude = -450}};
    const auto context = reinterpret_cast<host::WPARAM>(&tablet);
    MSH_WinTabMessage(0x7FF5, context, 1);
    EXPECT_EQ(record->state & 0x30, 0x30);
    EXPECT_EQ(record->tilt, 45);
    TabletDisable();
    EXPECT_FALSE(tablet.enabled);
    CloseDriver(kTabletRefNum);
    EXPECT_FALSE(tablet.open);
    host::UnplugTablet();
}

TEST(SerialPorts, OpenWhereThereAreSome) {
    int16_t refNum = 1;
    EXPECT_EQ(OpenDriver(PString(".aout"), &refNum), -26);
    EXPECT_EQ(refNum, 0);
    EXPECT_EQ(OpenDriver(PString(".Ain"), &refNum), noErr);
    EXPECT_EQ(refNum, -6);
    EXPECT_EQ(OpenDriver(PString(".wacom"), &refNum), -26);

    host::StandInSerialPort device(1);
    int16_t out;
    ASSERT_EQ(OpenDriver(PString(".AOUT"), &out), noErr);
    int32_t count = 5;
    EXPECT_EQ(FSWrite(out, &count, "hello"), noErr);
    EXPECT_EQ(device.Received(), "hello");
    device.Send("ok");
    char answer[10];
    count = sizeof answer;
    EXPECT_EQ(FSRead(refNum = -6, &count, answer), noErr);
    EXPECT_EQ(std::string(answer, count), "ok");
    EXPECT_EQ(CloseDriver(out), noErr);
    EXPECT_EQ(CloseDriver(out), -21);
}

TEST(Midi, SendsReceivesAndKeepsTime) {
    static MIDIBeat beat = {.increment = 0x10000};  // the clock runs on
    const MIDIPortParams in = {.portType = 1, .refCon = reinterpret_cast<intptr_t>(&beat)};
    const MIDIPortParams out = {.portType = 2, .refCon = 1};
    const MIDIPacket note = {.len = 9, .data = {0x90, 60, 100, 99}};
    int16_t refNum;
    EXPECT_EQ(MIDIAddPort(0, 0, &refNum, &out), noErr) << "silent without a device";
    EXPECT_EQ(MIDIWritePacket(refNum, &note), noErr);
    SndDispVersion();

    std::vector<host::DWORD>& sent = host::PlugStandInMidi();
    EXPECT_EQ(MIDIAddPort(0, 0, &refNum, &out), noErr);
    MIDIWritePacket(refNum, &note);
    const MIDIPacket longer = {.len = 11};
    MIDIWritePacket(refNum, &longer);
    EXPECT_EQ(sent, (std::vector<host::DWORD>{0x643C90}));
    EXPECT_EQ(MIDIAddPort(0, 0, &refNum, &in), noErr);
    host::SendToMidiInput(host::MIM_DATA, 0x403C80, 7);
    EXPECT_EQ(sent.back(), 0x403C80u) << "passed on";
    MIDIInputPacket packet;
    EXPECT_TRUE(TakeMIDIInput(&packet));
    EXPECT_EQ(packet.time, 7u);
    EXPECT_FALSE(TakeMIDIInput(&packet));

    MIDIStartTime(refNum);
    while (MIDIGetCurTime(refNum) < 60) host::Sleep(5);
    for (int16_t i = 3; i <= 9; ++i) EXPECT_EQ(MIDIAddPort(0, 0, &refNum, &out), noErr);
    EXPECT_EQ(MIDIAddPort(0, 0, &refNum, &out), midiTooManyPortsErr);
    SndDispVersion();
    EXPECT_GE(beat.count, 12);
    host::UnplugStandInMidi();
}

}  // namespace
