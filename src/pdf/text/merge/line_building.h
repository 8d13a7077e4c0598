#pragma once

#include "pdf/text/merge/merge_records.h"

namespace pdf {

// Grows the line's rectangle around it.
void AppendToLine(TextBoxLine& line, const std::shared_ptr<TextObjAttr>& attr);
float AverageFontSize(const TextGroup& objects);

}  // namespace pdf
