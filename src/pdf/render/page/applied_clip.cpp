#include "pdf/render/page/applied_clip.h"

#include <algorithm>

#include "graphics/device/render_device.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/render/page/render_options.h"
#include "pdf/render/text/glyph_positions.h"

namespace pdf {
namespace {

// Each saved state may hold a mask of the device's size. Paths beyond these share the last state.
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

void AppliedClip::ApplyObjectClip(const CJXQPDF_ClipPath& clip, const CJXQ_Matrix& matrix,
                                  const CJXQPDF_RenderOptions& options) {
  if (clip == clip_ && matrix == matrix_) return;
  const size_t kept = matrix == matrix_ ? std::min(CountPathsInCommon(clip), kMaxSavedStates - 1) : 0;
  KeepStates(kept);
  clip_ = clip;
  matrix_ = matrix;
  if (!clip) return;

  const auto narrow = [&](const CJXQ_PathData& path, FillRule rule, uint32_t aliasing_flag) {
    PushState();
    if (path.empty() || !device_.MayDraw()) return device_.SetClipRect({});
    device_.ClipToFilledPath(path, &matrix, {.rule = rule, .aliased = options.Has(aliasing_flag)});
  };
  for (const CJXQPDF_ClipPathData::Entry& entry : std::span(clip->paths).subspan(kept)) {
    narrow(*entry.path, entry.rule, render_flag::kAliasedPaths);
  }
  for (const CJXQPDF_ClipPathData::TextGroup& texts : clip->text_groups) {
    narrow(OutlinesOf(texts), FillRule::Winding, render_flag::kAliasedText);
  }
}

size_t AppliedClip::CountPathsInCommon(const CJXQPDF_ClipPath& clip) const {
  if (!clip || !clip_) return 0;
  const auto same = [](const auto& a, const auto& b) { return a.path == b.path && a.rule == b.rule; };
  return std::ranges::mismatch(clip->paths, clip_->paths, same).in1 - clip->paths.begin();
}

void AppliedClip::KeepStates(size_t count) {
  for (; saved_states_ > count; --saved_states_) device_.RestoreState();
}

void AppliedClip::PushState() {
  if (saved_states_ == kMaxSavedStates) return;
  device_.SaveState();
  ++saved_states_;
}

}  // namespace pdf
