#include "pdf/form/filler/field_filler.h"

namespace pdf {

std::unique_ptr<CFFL_FormFiller> MakeFieldFiller(CPDFDoc_Environment&, CPDFSDK_Widget&) { return nullptr; }

}  // namespace pdf
