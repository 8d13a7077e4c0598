#pragma once

#include <v8-array-buffer.h>

#include <cstddef>
#include <memory>

namespace scripting {

// The engine does not count the memory of array buffers, so this does. Beyond `most_bytes` a script gets
// none.
std::unique_ptr<v8::ArrayBuffer::Allocator> MakeBufferAllocator(size_t most_bytes);

}  // namespace scripting
