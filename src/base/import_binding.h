#pragma once

// The run-time half of cmake/load_on_first_use.cmake.

#include <atomic>

namespace base {

using ImportedFunction = void (*)();

// One function of a shared library, laid out as cmake/write_import_stubs writes it.
struct Import {
  std::atomic<ImportedFunction> function;
  const char* library;
  const char* name;
};

// Loads the library. Null if it cannot; dlerror() then says why.
ImportedFunction FindImport(const Import& import);

// This is called for the first call of each function; it fills in and returns `function`. Whoever uses the
// stubs defines it, and says there what happens without the library.
extern "C" ImportedFunction BindImport(Import& import);

}  // namespace base
