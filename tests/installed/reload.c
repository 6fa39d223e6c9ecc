/* Loads the library, uses it and lets it go again, twice and at different places, while the host stays. Its argument is the library's path. */
#define _GNU_SOURCE
#include <dlfcn.h>
#include <kvsimulated.h>
#include <stdio.h>
#include <sys/mman.h>

int main(int count, char** arguments) {
  addSimulatedDevice("Dev1", 0x7941, NULL);
  for (int i = 0; i < 2; ++i) {
    void* library = dlopen(arguments[count - 1], RTLD_NOW);
    int32_t (*readEEPROM)(const char*, uint32_t, uint8_t*) = NULL;
    if (library) *(void**)&readEEPROM = dlsym(library, "readEEPROM");
    uint8_t product = 0;
    if (!readEEPROM || readEEPROM("Dev1Bank1", 6, &product) < 0 || product != 0x79) return 1;
    dlclose(library);
    /* Fails while the library is there, and keeps it from coming back to this place. */
    void* page = (void*)((uintptr_t)readEEPROM & ~(uintptr_t)0xFFFF);
    if (mmap(page, 1, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED_NOREPLACE, -1, 0) != page) return 2;
  }
  puts("The library was loaded twice");
  return 0;
}
