#pragma once

// What render statuses share, and what each hands down to its children.

#include <memory>
#include <unordered_map>

#include "base/geometry.h"
#include "base/work_limits.h"
#include "graphics/bitmap/fwd.h"
#include "graphics/device/fwd.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/color/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/render/page/pattern_periods.h"
#include "pdf/render/page/render_options.h"

class CJXQPDF_Font;
struct CJXQPDF_ExtGStateData;

namespace pdf {

struct TextItem;

// One rendering, of all its layers, with the guards against content that asks for endless work.
struct RenderRun {
  // The budgets grow with the resolution and, less so, with the picture.
  RenderRun(CJXQPDF_RenderContext& context, const CJXQ_RenderDevice& device,
            const CJXQ_Matrix& page_to_device);
  // Sets the limits for pictures of a usual page's size.
  explicit RenderRun(CJXQPDF_RenderContext& context);
  ~RenderRun();

  // Charges for that many passes over a rectangle; false once the budget is spent.
  bool SpendOn(const CJXQ_IntRect& rect, int work_per_pixel) {
    return budget.Spend(int64_t{rect.Width()} * rect.Height() * work_per_pixel);
  }

  base::WorkBudget& BudgetAt(int level) { return level == 0 ? top_level_budget : budget; }
  bool IsOutOfWork() const { return budget.IsExhausted() || top_level_budget.IsExhausted(); }
  // Returns whether a limit, here or when the content was parsed, has kept anything from being drawn.
  bool HasLostContent() const { return budget.HasRefused() || top_level_budget.HasRefused(); }
  void NoteLostContent() { budget.NoteRefusal(); }

  CJXQPDF_RenderContext& context;
  base::PartialBudget budget;  // about a nanosecond a unit
  base::PartialBudget
      top_level_budget;  // apart, so that one endless form does not blank the rest of its page
  int64_t free_buffer_bytes;
  PatternPeriods pattern_periods;
  base::ActivePath<const CJXQPDF_Object*> open_streams;  // of the patterns and soft masks being drawn
  base::ActivePath<const CJXQPDF_Font*> open_fonts;      // the Type 3 fonts whose glyphs are being drawn
  std::unordered_map<const CJXQPDF_Stream*, std::unique_ptr<CJXQPDF_Form>> soft_mask_forms;
  bool small_text_as_paths = false;
  bool stopped = false;  // the stop object was reached

 private:
  RenderRun(CJXQPDF_RenderContext& context, int64_t pixels, const CJXQ_Matrix& page_to_device);
};

// Returns what one rendering may spend on both budgets together. Who draws a picture in several gives them
// this much to share.
int64_t RenderWorkFor(const CJXQPDF_Document& document, const CJXQ_RenderDevice& device,
                      const CJXQ_Matrix& page_to_device);

enum class PaintUse : uint8_t { Fill, Stroke };

// A colour or a pattern.
struct Paint {
  uint32_t value = 0;  // 0x00BBGGRR or kNoColorValue; of an uncoloured pattern, its colour
  float opacity = 1;
  CJXQPDF_Pattern* pattern = nullptr;
  CJXQ_Matrix pattern_owner_to_device;  // from the page or form that chose the pattern
};

struct RenderSetup {
  // Returns the setup for content one level further in.
  RenderSetup Child() const {
    RenderSetup child = *this;
    ++child.level;
    return child;
  }
  // The same, for content that inherits no colours or opacity: a mask, a pattern cell, a glyph.
  RenderSetup ChildWithOwnState(const CJXQPDF_Form& form) const;
  // Returns the setup for a child on another device, to which `shift` leads.
  RenderSetup ChildMovedBy(const CJXQ_Matrix& shift) const;

  CJXQPDF_RenderOptions options;
  int level = 0;
  const CJXQPDF_PageObject* stop_object = nullptr;
  const CJXQPDF_Dictionary* form_resources = nullptr;

  Paint fill;  // for objects that have none of their own
  Paint stroke;
  bool uncolored = false;  // own colours do not count
  float opacity = 1;       // multiplies that of every object
  bool in_glyph = false;

  const CJXQPDF_ExtGStateData* masked_form_state = nullptr;  // its soft mask is being applied further out
  bool knockout = false;    // the list is a knockout group, alone on its DIB_Argb32 device
  bool shape_only = false;  // everything is drawn opaque and unblended
  ColorSpaceFamily group_family = ColorSpaceFamily::None;
  bool in_luminosity_mask = false;
};

}  // namespace pdf
