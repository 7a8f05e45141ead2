#pragma once
// For one source of each test program that shows pages: what the sanitizers must overlook in the web engine.

#ifdef __SANITIZE_ADDRESS__
extern "C" const char* __asan_default_options() { return "new_delete_type_mismatch=0"; }
#endif
