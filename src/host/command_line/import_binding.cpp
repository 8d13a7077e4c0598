#include "host/command_line/import_binding.h"

#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>

namespace host {

ImportedFunction BindImport(Import& import) {
  void* const library = dlopen(import.library, RTLD_LAZY | RTLD_LOCAL);
  const auto function = reinterpret_cast<ImportedFunction>(library ? dlsym(library, import.name) : nullptr);
  if (!function) {
    std::fprintf(stderr, "pdfhost: %s\n", dlerror());
    std::_Exit(EXIT_FAILURE);
  }
  return import.function = function;
}

}  // namespace host
