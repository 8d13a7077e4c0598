// Text whose lines keep their distances, until letters would touch or the text would leave its page.

#include <algorithm>

#include "pdf/edit/text/drop_cap.h"
#include "pdf/edit/text/provider.h"
#include "pdf/edit/text/section.h"
#include "pdf/edit/text/variable_text.h"

// Where the letters of a word are painted, from its line's baseline upwards.
struct CJXQPDF_VariableText::Ink {
  float left, right, bottom, top;
};

std::vector<CJXQPDF_VariableText::Ink> CJXQPDF_VariableText::InkOf(const CSection& section,
                                                                   const CJXQPVT_LineInfo& line) const {
  constexpr float kEm = 0.001f;
  std::vector<Ink> ink;
  for (int i = std::max(line.begin_word, 0); i <= line.end_word; ++i) {
    const CJXQPVT_WordInfo& word = section.words[i];
    if (!word.props || word.character == u' ' || word.HasNoOwnGlyph() || section.IsSecondHalf(i)) continue;
    const pdf::GlyphBox box =
        provider_->GetCharBBox(word.props->font_index, section.CodePointAt(i), word.props->char_code);
    const float unit = word.props->EffectiveSize() * kEm;
    const float left = section.rect.left + word.x, raised = line.y - word.y;
    ink.push_back({left + static_cast<float>(box.left) * unit, left + static_cast<float>(box.right) * unit,
                   raised + static_cast<float>(box.bottom) * unit,
                   raised + static_cast<float>(box.top) * unit});
  }
  return ink;
}

// How far the letters of the first line reach above the text, unless they have pushed it down.
float CJXQPDF_VariableText::ReachAbove() const {
  if (!provider_ || sections_.empty() || sections_[0]->LineCount() == 0) return 0;
  const CSection& section = *sections_[0];
  const CJXQPVT_LineInfo& line = section.lines[0];
  if (!line.has_outgrown) return 0;
  float highest = 0;
  for (const Ink& ink : InkOf(section, line)) highest = std::max(highest, ink.top);
  return std::max(highest - (line.y - line.pushed), 0.0f);
}

// Lines keep their distances until a letter that is taller than they are would touch another, or what stands
// above the text. All distances shrink by the share `closer`. Returns how far the last line has moved down.
float CJXQPDF_VariableText::PlaceLines(float closer) {
  constexpr float kClearance = 0.05f;  // of a line's height
  const CSection* section_above = nullptr;
  const CJXQPVT_LineInfo* above = nullptr;
  float pushed = 0;
  for (const auto& section : sections_) {
    section->rect.top += pushed;
    section->rect.bottom += pushed;
    const int count = section->HasColumns() ? 1 : section->LineCount();  // the columns move as a whole
    for (int k = 0; k < count; ++k) {
      CJXQPVT_LineInfo& line = section->lines[k];
      float push = 0;
      const float distance =
          above ? section->rect.top + line.y - line.pushed - section_above->rect.top - above->y : 0;
      if (above && k < std::ssize(section->line_props)) {
        float overlap = 0;
        if (above->has_outgrown || line.has_outgrown) {
          const std::vector<Ink> upper = InkOf(*section_above, *above), lower = InkOf(*section, line);
          for (const Ink& a : upper) {
            for (const Ink& b : lower) {
              if (a.left < b.right && b.left < a.right)
                overlap = std::max(overlap, b.top - a.bottom - distance);
            }
          }
        }
        float& usual = section->line_props[k].height.overlap;
        if (usual < 0) usual = overlap;
        if (overlap > usual) push = overlap - usual + kClearance * line.Height();
      }
      if (!above) push = std::max(ReachAbove() - room_above_, 0.0f);
      if (above) push -= closer * (distance + push);
      if (push != line.pushed) {
        pushed += push - line.pushed;
        section->PushDown(k, push - line.pushed);
      }
      section_above = section.get();
      above = &line;
    }
    if (count < section->LineCount()) above = &section->lines[section->LowestLine()];
  }
  return pushed;
}

// How far letters of the last line reach below it. What follows the text keeps clear of them.
float CJXQPDF_VariableText::ReachBelow() const {
  constexpr float kFreeBelow = 0.25f;  // of a line's height
  const CSection& section = *sections_.back();
  if (section.LineCount() == 0) return 0;
  const CJXQPVT_LineInfo& line = section.lines.back();
  const bool hangs = line.begin_word <= 0 && pdf::FindTextBesideDropCap(section) > 0;
  float lowest = 0;
  if (line.has_outgrown && !hangs) {
    for (const Ink& ink : InkOf(section, line)) lowest = std::min(lowest, ink.bottom);
  }
  return std::max(line.descent - lowest - kFreeBelow * line.Height(), 0.0f);
}

static float LargestSize(const CSection& section, const CJXQPVT_LineInfo& line) {
  float size = 0;
  for (int i = std::max(line.begin_word, 0); i <= line.end_word; ++i) {
    if (section.words[i].props) size = std::max(size, section.words[i].props->EffectiveSize());
  }
  return size;
}

void CJXQPDF_VariableText::SpaceLines() {
  pdf::InnerRect content = GetInnerContentRect();
  content.bottom += PlaceLines(/*closer=*/0) + ReachBelow();
  const CSection &first = *sections_.front(), &last = *sections_.back();
  const bool has_lines = first.LineCount() > 0 && last.LineCount() > 0;
  const float top = has_lines ? first.rect.top + first.lines.front().y : 0,
              bottom = has_lines ? last.rect.top + last.lines[last.LowestLine()].y : 0;
  if (content.bottom > depth_ && bottom > top) {
    constexpr float kClosest = 0.5f;                // of all distances
    constexpr float kTight = 0.75f, kReadable = 1;  // in font sizes
    constexpr float kSeveral = 1.5f;                // lines
    float sizes = has_lines ? -LargestSize(first, first.lines.front()) : 0;
    for (const auto& section : sections_) {
      for (const CJXQPVT_LineInfo& line : section->lines) sizes += LargestSize(*section, line);
    }
    const auto share_down_to = [&](float least) {
      return std::max(1 - least * sizes / (bottom - top), 0.0f);
    };
    const float needed = (content.bottom - depth_) / (bottom - top);
    const float tight = share_down_to(kTight), readable = share_down_to(kReadable);
    const float lost = (needed - readable) * (bottom - top) / last.lines[last.LowestLine()].Height();
    // A text that loses several lines all the same gains nothing by tight ones.
    const bool gains = needed <= tight || lost < kSeveral;
    content.bottom += PlaceLines(gains ? std::min(needed, std::max(tight, kClosest)) : readable);
  }
  SetContentRect(content);
}
