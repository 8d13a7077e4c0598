#include "orientation/classifier/stored_model.h"

// The assembler reads the files, which is far quicker than compiling a megabyte of numbers.
asm(R"(
  .pushsection .rodata.orientation_model, "a"
  .hidden orientation_param, orientation_weights, orientation_model_end
  .balign 4
orientation_param: .incbin "orientation.param.bin"
orientation_weights: .incbin "orientation.model.bin"
orientation_model_end:
  .popsection
)");

extern "C" [[gnu::visibility("hidden")]] const uint8_t orientation_param[], orientation_weights[],
    orientation_model_end[];

base::ByteSpan RotateModelParam() { return {+orientation_param, +orientation_weights}; }
base::ByteSpan RotateModelWeights() { return {+orientation_weights, +orientation_model_end}; }
