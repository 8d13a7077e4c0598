#include "base/import_binding.h"

#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>

// Without the library the program ends, as it would have at its start.
base::ImportedFunction base::BindImport(Import& import) {
  const ImportedFunction function = FindImport(import);
  if (!function) {
    std::fprintf(stderr, "pdfhost: %s\n", dlerror());
    std::_Exit(EXIT_FAILURE);
  }
  return import.function = function;
}
