#include "editors/section/to_page/page_marks.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "editors/section/page_glyphs.h"

namespace editors {

std::vector<PageMark> FindPageMarks(const CJXQPDF_PageSectionEdit& section,
                                    std::span<const CJXQPVT_Word> words) {
  const PageGlyphs& glyphs = section.GetPageGlyphs();
  std::unordered_map<uint32_t, const CJXQPVT_Word*> word_of;
  if (!glyphs.GetMarks().empty()) {
    for (const CJXQPVT_Word& word : words)
      if (word.props.on_page.glyph != 0) word_of.emplace(word.props.on_page.glyph, &word);
  }
  std::unordered_map<const CJXQPDF_PathObject*, std::vector<const CJXQPVT_Word*>> words_of;
  for (const PageGlyphs::Mark& mark : glyphs.GetMarks()) {
    if (const auto word = word_of.find(mark.glyph); word != word_of.end())
      words_of[mark.path].push_back(word->second);
  }
  std::vector<PageMark> marks;
  for (const TextBoxLine& line : section.GetOpenedFrom().lines) {
    for (const MergePathRect& record : line.decorations) {
      const size_t old_count = marks.size();
      for (const CJXQPVT_Word* const word : words_of[record.path]) {
        const PageGlyph* const glyph = glyphs.Find(*word);
        if (!glyph || (marks.size() > old_count && marks.back().baseline == word->y)) continue;
        const CJXQ_PointF way{word->x - glyph->opened.x, word->y - glyph->opened.y};
        PageMark mark{record.kind, record.rect, line.rect, word->y, word->font_size};
        mark.rect.Translate(way.x, way.y);
        mark.line.Translate(way.x, way.y);
        marks.push_back(mark);
      }
      if (marks.size() == old_count) marks.push_back({record.kind, record.rect, line.rect});
    }
  }
  return marks;
}

// Returns the line under or through the nearest text that is about as large, or null. Letters that another
// font has to show may be a little smaller, but share the line of their neighbours.
static const PageMark* FindModel(std::span<const PageMark> page_marks, const CJXQPVT_Word& word,
                                 pdf::Decoration kind) {
  constexpr float kSameSize = 0.2f;  // of the larger one
  if (kind == pdf::Decoration::Highlight) return nullptr;
  const PageMark* model = nullptr;
  const auto distance_to = [&](const PageMark& mark) { return std::abs(mark.baseline - word.y); };
  for (const PageMark& mark : page_marks) {
    const float larger = std::max(mark.font_size, word.font_size);
    if (mark.kind != kind || std::abs(mark.font_size - word.font_size) > kSameSize * larger) continue;
    if (!model || distance_to(mark) < distance_to(*model)) model = &mark;
  }
  return model;
}

CJXQ_FloatRect MarkOf(std::span<const PageMark> page_marks, std::span<const CJXQPVT_Word> run,
                      pdf::Decoration kind, uint32_t style, CJXQ_FloatRect (*rect_of)(const CJXQPVT_Word&)) {
  constexpr float kReach = 0.2f;  // of the font size
  CJXQ_FloatRect mark;
  if (!run[0].props.HasStyle(style)) return mark;
  for (const CJXQPVT_Word& word : run) mark.UnionNonEmpty(rect_of(word));
  const CJXQ_FloatRect words = mark;
  CJXQ_FloatRect near = mark;
  near.Inflate(0, kReach * run[0].font_size);
  // Neighbours with letters of another size have lines of their own, which may touch this one's.
  float widest = 0;
  for (const PageMark& old : page_marks) {
    CJXQ_FloatRect shared = near;
    shared.Intersect(old.rect);
    if (old.kind != kind || shared.Width() <= widest) continue;
    widest = shared.Width();
    mark = old.rect;
    // Where the text ends as it did, so does its mark; a rule of a table may go on a little.
    constexpr float kSameEnd = 0.5f;
    if (std::abs(words.left - old.line.left) > kSameEnd) mark.left = words.left;
    if (std::abs(words.right - old.line.right) > kSameEnd) mark.right = words.right;
  }
  if (const PageMark* const model = widest == 0 ? FindModel(page_marks, run[0], kind) : nullptr) {
    mark.bottom = model->rect.bottom + run[0].y - model->baseline;
    mark.top = model->rect.top + run[0].y - model->baseline;
  }
  return mark;
}

}  // namespace editors
