#pragma once

// The run-time half of cmake/load_on_first_use.cmake.

#include <atomic>

namespace host {

using ImportedFunction = void (*)();

// One function of a shared library, laid out as cmake/write_import_stubs writes it.
struct Import {
  std::atomic<ImportedFunction> function;
  const char* library;
  const char* name;
};

// Loads the library, then fills in and returns `function`. Ends the program if it cannot, as the system's
// loader would have at the start.
extern "C" ImportedFunction BindImport(Import& import);

}  // namespace host
