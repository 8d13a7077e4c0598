#include "base/import_binding.h"

#include <dlfcn.h>

base::ImportedFunction base::FindImport(const Import& import) {
  void* const library = dlopen(import.library, RTLD_LAZY | RTLD_LOCAL);
  return reinterpret_cast<ImportedFunction>(library ? dlsym(library, import.name) : nullptr);
}
