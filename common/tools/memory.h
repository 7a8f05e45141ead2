#pragma once

// Prepares the heap for a compiler, whose memory only grows: it comes in large pieces, the first one in huge pages.
// The first touches of small pages would take a good part of any compilation, also of one line.
void growInLargePieces();
