#include "base/import_binding.h"

#include <dlfcn.h>

#include <stdexcept>

// Without the library the page counts as unreadable; the application that has loaded the module goes on.
base::ImportedFunction base::BindImport(Import& import) {
  const ImportedFunction function = FindImport(import);
  if (!function) throw std::runtime_error(dlerror());
  return import.function = function;
}
