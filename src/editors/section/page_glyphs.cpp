/*
 * Ties words to the glyphs they were read from, by a number that counts from 1, with 0 for none.
 * SetOpened has to run before Find returns anything.
 */
#include "editors/section/page_glyphs.h"

#include "editors/section/word_runs.h"
#include "pdf/edit/text/text_breaks.h"

namespace editors {

void PageGlyphs::SetOpened(const std::vector<CJXQPVT_Word>& words, float angle) {
  angle_ = angle;
  for (const CJXQPVT_Word& word : words) {
    const uint32_t number = word.props.on_page.glyph;
    // Words skipped here leave their record unset, so Find returns null for that number unless
    // another word sets it.
    if (number == 0 || number > glyphs_.size() || !HasOwnGlyph(word) || pdf::IsHalfBreak(word)) continue;
    glyphs_[number - 1].opened = word;
    glyphs_[number - 1].is_set = true;
  }
}

void PageGlyphs::MoveBy(CJXQ_PointF way) {
  for (PageGlyph& glyph : glyphs_) {
    glyph.opened.x += way.x;
    glyph.opened.y += way.y;
  }
}

const PageGlyph* PageGlyphs::Find(const CJXQPVT_Word& word) const {
  const uint32_t number = word.props.on_page.glyph;
  if (number == 0 || number > glyphs_.size()) return nullptr;
  const PageGlyph& glyph = glyphs_[number - 1];
  return glyph.is_set ? &glyph : nullptr;
}

}  // namespace editors
