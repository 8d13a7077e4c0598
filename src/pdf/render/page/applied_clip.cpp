#include "pdf/render/page/applied_clip.h"

#include <bit>

#include "graphics/device/render_device.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/render/page/render_options.h"
#include "pdf/render/text/glyph_positions.h"

namespace pdf {
namespace {

// Each may hold a mask of the device's size.
constexpr size_t kMaxSavedStates = 16;

CJXQ_PathData OutlinesOf(const CJXQPDF_ClipPathData::TextGroup& texts) {
  CJXQ_PathData outlines;
  for (const auto& text : texts) {
    if (!text->GetFont() || text->GetFont()->AsType3Font()) continue;
    CJXQPDF_GlyphPositions(GlyphRun::Of(*text))
        .AppendOutlines(outlines, text->GetFontSize(), text->GetTextMatrix());
  }
  return outlines;
}

}  // namespace

AppliedClip::~AppliedClip() { GoBackTo(0); }

void AppliedClip::ApplyObjectClip(const CJXQPDF_ClipPath& clip, const CJXQ_Matrix& matrix,
                                  const CJXQPDF_RenderOptions& options) {
  if (clip == clip_ && matrix == matrix_) return;
  const size_t wanted = clip ? clip->paths.size() + clip->text_groups.size() : 0;
  GoBackTo(clip && clip_ && matrix == matrix_ ? clip->paths.CountShared(clip_->paths) : 0);
  // Begins further down where that costs little, to save states that are nearer to where they will be needed.
  while (wanted - applied_ > CountFreeStates() && wanted - applied_ >= applied_ && applied_ > 0) {
    GoBackTo(applied_ - 1);
  }
  clip_ = clip;
  matrix_ = matrix;
  if (!clip) return;

  const auto narrow = [&](const CJXQ_PathData& path, FillRule rule, bool is_text) {
    if (IsWorthAState(wanted - applied_)) SaveState();
    ++applied_;
    if (path.empty() || !device_.MayDraw()) return device_.SetClipRect({});
    const uint32_t aliasing_flag = is_text ? render_flag::kAliasedText : render_flag::kAliasedPaths;
    device_.ClipToFilledPath(path, &matrix,
                             {.rule = rule, .text = is_text, .aliased = options.Has(aliasing_flag)});
  };
  for (const CJXQPDF_ClipPathData::Entry* entry : clip->paths.FromBottom(applied_)) {
    narrow(*entry->path, entry->rule, false);
  }
  for (const CJXQPDF_ClipPathData::TextGroup* texts : clip->text_groups.FromBottom()) {
    narrow(OutlinesOf(*texts), FillRule::Winding, true);
  }
}

size_t AppliedClip::CountFreeStates() const { return kMaxSavedStates - saved_.size(); }

// Of more clips than there are states, the last one gets a state, the second, fourth, eighth and so on from
// the end: wherever the next object leaves them, few have to be applied again.
bool AppliedClip::IsWorthAState(size_t left) const {
  if (applied_ == 0 || left <= CountFreeStates()) return true;
  return std::has_single_bit(left) && static_cast<size_t>(std::bit_width(left)) <= CountFreeStates();
}

void AppliedClip::SaveState() {
  device_.SaveState();
  saved_.push_back(applied_);
}

void AppliedClip::GoBackTo(size_t count) {
  while (applied_ > count) {
    device_.RestoreState();
    applied_ = saved_.back();
    saved_.pop_back();
  }
}

}  // namespace pdf
