#pragma once

namespace host {

// Sets the C library's allocator up for drawing pages: memory that one page has freed is kept for the next,
// and the main thread's comes in huge pages. Each first touch of a small page is a fault, and these cost more
// than the drawing. This concerns the whole process, so it is for programs to call, first thing; never for
// the module.
void PrepareHeap();

}  // namespace host
