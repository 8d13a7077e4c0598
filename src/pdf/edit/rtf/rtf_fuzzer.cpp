// Feeds the reader of pasted RTF with arbitrary bytes.

#include <cstddef>
#include <cstdint>

#include "pdf/edit/rtf/rtf_import.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  RtfParserRun({reinterpret_cast<const char*>(data), size});
  return 0;
}
