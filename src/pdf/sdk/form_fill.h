#pragma once

// The ways in from the host. Each may be called after the environment has gone, and then does nothing. Who
// shares the environment lets go of it before the document is closed.

#include <cstdint>
#include <memory>

#include "base/geometry.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/form/model/field_type.h"
#include "pdf/sdk/fwd.h"
#include "pdf/sdk/sdk_document.h"

class CJXQ_RenderDevice;
class CJXQPDF_Annot;

namespace pdf {

using WeakEnvironment = std::weak_ptr<CPDFDoc_Environment>;

struct FormDrawing {
  bool for_lcd = false;
  bool in_night_colors = false;
  uint32_t option_flags = 0;  // of CJXQPDF_RenderOptions
  bool hides_text_notes = false;
};

}  // namespace pdf

// Does what the document wants done when it is opened: its scripts, by the order of their names, then its own
// action. The host says whether scripts may run at all.
void FormFillOpenDocument(const pdf::WeakEnvironment& environment);
// Does what the document wants done when it is closed, and before and after it is saved or printed.
void FormFillRunDocumentAction(const pdf::WeakEnvironment& environment, pdf::Trigger trigger);
// The actions that a page and its annotations have for being opened (OpenPage) or closed (ClosePage).
void FormFillRunPageAction(const pdf::WeakEnvironment& environment, IJXQ_Page* page, pdf::Trigger trigger);
// `bookmark` is an item of the document's outline. False if it leads nowhere.
bool FormFillFollowBookmark(const pdf::WeakEnvironment& environment, const CJXQPDF_Dictionary& bookmark);

// Returns false if the page cannot have a view. Without a list the view makes its own.
bool FormFillLoadPage(const pdf::WeakEnvironment& environment, IJXQ_Page* page,
                      CJXQPDF_AnnotList* annotations);
// Commits what is being typed on the page.
void FormFillClosePage(const pdf::WeakEnvironment& environment, IJXQ_Page* page);
void FormFillReleaseDocumentState(const pdf::WeakEnvironment& environment);
void FormFillExit(const pdf::WeakEnvironment& environment);

// Annotations and fields, over a page that has been drawn already. A page that a form has laid out has no
// other content, and is drawn whole.
void FormFillDraw(const pdf::WeakEnvironment& environment, CJXQ_RenderDevice& device, IJXQ_Page* page,
                  CJXQPDF_AnnotList* annotations, const CJXQ_IntRect& clip, const CJXQ_Matrix& page_to_device,
                  const pdf::FormDrawing& options = {});

void FormFillEnableHighlightAll(const pdf::WeakEnvironment& environment);
void FormFillSetHighlightAlpha(const pdf::WeakEnvironment& environment, uint8_t alpha);
// 0xRRGGBB. Unknown stands for all types. The second is for fields that must be filled in.
void FormFillSetHighlightColor(const pdf::WeakEnvironment& environment, uint32_t color, pdf::FieldType type);
void FormFillSetRequiredHighlightColor(const pdf::WeakEnvironment& environment, uint32_t color,
                                       pdf::FieldType type);

pdf::EditMode FormFillGetEditState(const pdf::WeakEnvironment& environment);
// Returns null if the annotation takes no part in forms and editing.
CPDFSDK_Annot* FormFillAnnotQuery(const pdf::WeakEnvironment& environment, IJXQ_Page* page,
                                  CJXQPDF_AnnotList* annotations, const CJXQPDF_Annot& annot);
