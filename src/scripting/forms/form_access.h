#pragma once

// From a script's runtime to the document that it belongs to.

#include <string_view>
#include <vector>

#include "pdf/core/objects/fwd.h"
#include "pdf/form/model/fwd.h"
#include "pdf/sdk/fwd.h"

class CJS_Runtime;

namespace scripting {

CPDFDoc_Environment& EnvironmentOf(const CJS_Runtime& runtime);
CPDFSDK_FormFillDoc& DocumentOf(const CJS_Runtime& runtime);
CPDFSDK_InterForm& FormOf(const CJS_Runtime& runtime);

// Rights that a document grants; see ISO 32000-1, table 22.
inline constexpr unsigned kMayModify = 0x8, kMayAnnotate = 0x20, kMayFillForms = 0x100, kMayExtract = 0x200;

// Returns -1 if no page shows the widget.
int FindPageOfWidget(CJXQPDF_Document& document, const CJXQPDF_Dictionary& widget);

// A field after it has been changed: its widgets are drawn anew, with what the field's format makes of its
// value.
void RefreshFieldWidgets(CPDFSDK_FormFillDoc& document, CJXQPDF_FormField& field, bool regenerate);

}  // namespace scripting
