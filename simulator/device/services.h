#pragma once
// The families of services. Each adds its system calls, hooks and event rules to the device. The calls' numbers are
// explained in platforms/simulator/simulator.kph.

class Device;

void registerServices(Device& device); // all of them

void registerTextServices(Device& device);       // text.cpp: strings and numbers as text
void registerDateServices(Device& device);       // dates.cpp: day and minute numbers
void registerArithmeticServices(Device& device); // arithmetic.cpp: 32-bit integers, floats, their texts
void registerStructureServices(Device& device);  // structures.cpp: arrays and structures in data memory
void registerCipherServices(Device& device);     // ciphers.cpp: digests and ciphers
void registerResourceServices(Device& device);   // resources.cpp: files in the application's image
void registerConstantServices(Device& device);   // constants.cpp: strings, numbers and jump tables there
void registerFlashDiskServices(Device& device);  // flash_disk_services.cpp: pages, files
void registerDisplayServices(Device& device);    // display_services.cpp: drawing and its settings
void registerTickServices(Device& device);       // ticks.cpp: lamp and buzzer patterns, timer event
void registerKeypadServices(Device& device);     // keypad_services.cpp: keys and their events
void registerLineServices(Device& device);       // lines.cpp: I/O lines, and which of them are lamps
void registerChannelServices(Device& device);    // channels.cpp: synchronous serial channels
void registerEepromServices(Device& device);     // eeprom.cpp: the application's part of the EEPROM
void registerSerialServices(Device& device);     // serial.cpp: serial ports
void registerConnectionServices(Device& device); // connections.cpp: connection records
void registerBufferServices(Device& device);     // buffers.cpp: ring buffers in data memory
void registerNetworkServices(Device& device);    // network.cpp: the TCP/IP stack
void registerSocketServices(Device& device);     // sockets.cpp: how the application uses it
void registerWebServices(Device& device);        // web_server.cpp
void registerWirelessServices(Device& device);   // wireless.cpp
void registerSystemServices(Device& device);     // system_values.cpp: counters, versions, state, reboot
void registerSmallServices(Device& device);      // small_services.cpp: clock, serial number, key labels, memory cards
