#include "allocations.h"

#include <cstdlib>
#include <new>

namespace {

thread_local size_t counted = 0;

}  // namespace

size_t allocations_counted() {
    return counted;
}

// These take the place of the standard library's own in the whole program.
void* operator new(size_t size, const std::nothrow_t&) noexcept {
    ++counted;
    return std::malloc(size);
}

void* operator new(size_t size) {
    if (void* memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}

void operator delete(void* memory) noexcept {
    std::free(memory);
}

void operator delete(void* memory, size_t) noexcept {
    std::free(memory);
}
