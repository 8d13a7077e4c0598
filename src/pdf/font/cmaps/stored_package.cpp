#include "pdf/font/cmaps/font_package.h"

// Built into every program and module, so that none can be without it.
asm(R"(
  .pushsection .rodata.cmap_package, "a"
  .hidden cmap_package, cmap_package_end
cmap_package: .incbin "cmaps.pack"
cmap_package_end:
  .popsection
)");

extern "C" [[gnu::visibility("hidden")]] const uint8_t cmap_package[], cmap_package_end[];

CJXQPDF_FontPackage CJXQPDF_FontPackage::BuiltIn() {
  return CJXQPDF_FontPackage({{+cmap_package, +cmap_package_end}, nullptr});
}
