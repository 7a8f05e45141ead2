#pragma once

// Prepares the heap for a compiler, whose memory only grows: it comes in large pieces, the first one in huge pages.
// A source of 70,000 lines compiles a quarter faster, a small one as before.
void growInLargePieces();
