#pragma once

#include <memory>
#include <optional>

#include "pdf/page/page_objects.h"

namespace pdf {

class ContentCharge;
class ContentSession;

// Where a form without "Resources" looks its names up: in `parent`, else in `page`.
struct FormResources {
  CJXQPDF_Dictionary* page = nullptr;
  CJXQPDF_Dictionary* parent = nullptr;
};

// What a Type 3 glyph procedure says of itself with "d0" or "d1": the operands times 1000, rounded.
struct Type3GlyphMetrics {
  bool colored = false;          // "d0"
  bool needs_resources = false;  // a resource that it names was not found
  int width = 0;
  int left = 0, bottom = 0, right = 0, top = 0;
};

// What a form's content is parsed with. All is borrowed and optional.
struct FormParseSetup {
  const CJXQPDF_GraphicStates* parent_states = nullptr;  // what the content inherits
  const CJXQ_Matrix* parent_matrix = nullptr;            // applied to all objects, after the form's own
  Type3GlyphMetrics* glyph = nullptr;                    // receives the metrics
  const CJXQPDF_ContentParseOptions* options = nullptr;
  // What the content that shows the form keeps: nesting and budgets. Without one the document bears the cost.
  ContentSession* session = nullptr;
};

}  // namespace pdf

// The content of a form XObject, an appearance stream, a pattern cell or a Type 3 glyph.
class CJXQPDF_Form final : public CJXQPDF_PageObjects {
 public:
  // Without a stream the form is empty.
  CJXQPDF_Form(CJXQPDF_Document* document, CJXQPDF_Stream* stream, const pdf::FormResources& resources = {});

  // Parses all of the content, once.
  void ParseContent(const pdf::FormParseSetup& setup = {});
  // A form on the same stream with a copy of every object.
  std::unique_ptr<CJXQPDF_Form> Clone() const;

  CJXQPDF_Stream* GetFormStream() const { return stream_; }

  // The parent states that it was parsed with.
  const CJXQPDF_GraphicStates& GetInheritedStates() const { return inherited_states_; }

  bool is_appearance = false;                        // of an annotation
  std::shared_ptr<const pdf::ContentCharge> charge;  // what the document bears for it, if anything
  // The content generator's: what the objects and the stream's data were when they last agreed.
  std::optional<size_t> stored_fingerprint;

 private:
  CJXQPDF_GraphicStates inherited_states_;
  CJXQPDF_Stream* const stream_;
};
