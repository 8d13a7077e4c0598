#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <ranges>

#include "base/text/unicode_classes.h"
#include "layout/elements/document_outline.h"
#include "layout/elements/element_access.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/keywords.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/detected_headings/heading_detector.h"
#include "layout/processors/detected_headings/heading_rules.h"

namespace layout {
namespace {

using Candidate = HeadingCandidate;

bool IsOfParagraph(const CJXQDFLR_StructureElement& element) {
  const CJXQDFLR_StructureElement* owner = element.GetOwner();
  return element.Is(StructureType::kParagraph) || (owner && owner->Is(StructureType::kParagraph));
}

bool BeginsSmall(const Candidate& line) {
  return GetCharClass(line.text.front()) == base::CharClass::LowerLetter;
}

bool ReadsAsHeading(const Candidate& line) {
  constexpr CharSet kEnds = U".,;:\u3002\uFF0C\uFF1A";
  constexpr int kFewestLetters = 3;
  const std::u16string_view text = line.text;
  const auto is_letter = [](char16_t c) {
    return base::MajorOf(GetCharClass(c)) == base::MajorClass::Letter;
  };
  const bool is_short =
      std::ranges::count_if(text, is_letter) < kFewestLetters && !IsCjkScript(GetUnicodeScript(text.front()));
  CJXQ_WideString letters = line.text;
  letters.MakeLower();
  letters.Remove(u' ');
  return !BeginsSmall(line) && !kEnds(text.back()) && !is_short && !IsNumberedCaption(letters) &&
         !ContainsDateText(text) && !LooksLikeNumberOrFormula(text) && !LooksLikeCode(text);
}

// The type size of the page's text: half of the characters are no larger.
float MedianSize(const HeadingCandidates& candidates) {
  std::map<float, int> characters;
  int rest = 0;
  for (const auto& line : candidates) {
    characters[line->size] += line->text.GetLength();
    rest += line->text.GetLength();
  }
  rest /= 2;
  for (const auto& [size, count] : characters) {
    if ((rest -= count) <= 0) return size;
  }
  return 0;
}

// Over small print, such as a footnote, all text is large: it must be so for its page.
bool StandsOut(const Candidate& line, const Candidate& next, float text_size) {
  constexpr float kLarger = 1.08f, kAsLarge = 0.95f;
  if (line.all_bold && !next.all_bold) return line.size > kAsLarge * next.size;
  return line.size > kLarger * std::max(next.size, text_size);
}

bool LookAlike(const Candidate& a, const Candidate& b) {
  constexpr float kSameSize = 0.05f;
  return a.all_bold == b.all_bold && std::fabs(a.size - b.size) < kSameSize * a.size;
}

// Whether a line goes on with what stands above it, as the last line of an address does.
bool GoesOn(const Candidate& line, const Candidate& above) {
  constexpr float kNextLine = 1;  // type sizes
  const CJXQDFLR_Rect box = BoxOf(*line.element), other = BoxOf(*above.element);
  const ReadingFrame frame(line.element->GetOrientation());
  const float gap = frame.GapAcross(other, box);
  return !above.is_heading && LookAlike(line, above) && frame.Along(box).Intersects(frame.Along(other)) &&
         gap > -line.size && gap < kNextLine * line.size;
}

bool HasWideGaps(const Candidate& line) {
  const auto has_gap = [&](const CJXQDFLR_StructureElement* part) {
    return !LineGapsWithinLimit(*part, line.size, line.alignment);
  };
  return line.element->Is(StructureType::kLine) ? has_gap(line.element)
                                                : std::ranges::any_of(Children(*line.element), has_gap);
}

// Running text has many lines, long ones, or ends as a sentence does. Addresses, signatures and what stands
// below the names of authors have a few short or centred lines.
bool IsRunningText(const Candidate& line, const HeadingCandidates& candidates) {
  constexpr int kFewLines = 4;
  constexpr float kLongLine = 20;  // type sizes
  constexpr int kSentence = 20;
  constexpr CharSet kSentenceEnds = U".:?!\u3002\uFF1A";
  const CJXQDFLR_StructureElement* block = line.element->GetOwner();
  if (line.line_count > kFewLines || (block && block->Is(StructureType::kListItem))) return true;
  const Candidate* last = &line;
  if (line.element->Is(StructureType::kLine) && block) last = candidates.Find(Children(*block).back());
  if (last && (last != &line || line.text.GetLength() > kSentence) && kSentenceEnds(last->text.back()))
    return true;
  const ReadingFrame frame(line.element->GetOrientation());
  return line.line_count > 1 && line.alignment != HeadingAlignment::kCentred &&
         frame.Along(BoxOf(*line.element)).Length() > kLongLine * line.size;
}

// The label of a drawing stands anywhere over the text below it.
bool IsAlignedOver(CJXQDFLR_FloatRange line, CJXQDFLR_FloatRange text, float size) {
  constexpr float kNear = 2, kIndent = 0.4f;  // type sizes, and of the text's length
  return line.Intersects(text) && (line.lo - text.lo < std::max(kIndent * text.Length(), kNear * size) ||
                                   std::fabs(line.Center() - text.Center()) < kNear * size ||
                                   std::fabs(line.hi - text.hi) < kNear * size);
}

// Whether running text, or the heading of a lower level, begins closely below.
bool OpensText(const Candidate& line, const Candidate& next, const HeadingCandidates& candidates) {
  constexpr float kFarBelow = 3;  // type sizes
  if ((!IsRunningText(next, candidates) && !next.is_heading) || BeginsSmall(next)) return false;
  const CJXQDFLR_Rect box = BoxOf(*line.element), below = BoxOf(*next.element);
  const ReadingFrame frame(line.element->GetOrientation());
  const float gap = frame.GapAcross(box, below);
  return IsAlignedOver(frame.Along(box), frame.Along(below), line.size) && gap > -line.size &&
         gap < kFarBelow * line.size;
}

// "Ann B. Clark, Example University", or Chinese names side by side.
bool IsOfNames(const Candidate& line) {
  const std::u16string_view text = line.text;
  const auto is = [&](size_t index, base::CharClass wanted) { return GetCharClass(text[index]) == wanted; };
  if (text.find(u',') != text.npos) {
    for (size_t i = 1; i + 2 < text.size(); ++i) {
      if (is(i - 1, base::CharClass::LowerLetter) && is(i, base::CharClass::UpperLetter) &&
          text[i + 1] == u'.' && is(i + 2, base::CharClass::UpperLetter)) {
        return true;
      }
    }
  }
  constexpr size_t kLongestName = 4;
  constexpr int kFewestNames = 3;
  int names = 0;
  for (const auto name : std::views::split(std::u16string_view(line.spaced_text), u' ')) {
    if (std::ranges::size(name) > kLongestName) return false;
    ++names;
  }
  return names >= kFewestNames && IsCjkScript(GetUnicodeScript(text.front()));
}

bool IsPlainHeading(const Candidate& line, const Candidate& next, float text_size,
                    const HeadingCandidates& candidates) {
  constexpr int kMostLines = 2;
  return line.IsWorthAsking() && line.line_count <= kMostLines &&
         (line.line_count == 1 || line.element->Is(StructureType::kParagraph)) &&
         IsOfParagraph(*line.element) && ReadsAsHeading(line) && StandsOut(line, next, text_size) &&
         OpensText(line, next, candidates) && !HasWideGaps(line);
}

// A running head that no other sign told stands above a rule, and is but a little larger than the text.
bool IsAboveRuleOfPage(const Candidate& first, const Candidate& next, float text_size,
                       const CJXQDFLR_StructureElement& page) {
  constexpr float kMuchLarger = 1.3f, kAcross = 0.9f;
  if (first.all_bold || first.size > kMuchLarger * text_size) return false;
  const CJXQDFLR_Rect line = BoxOf(*first.element), below = BoxOf(*next.element);
  bool has_rule = false;
  ForEachContentElement(page, [&](const CJXQDFLR_ContentElement& content) {
    const CJXQDFLR_Rect box = BoxOf(content);
    has_rule |= box.IsRuleLike() && box.top < line.bottom && box.bottom > below.top &&
                box.Width() > kAcross * below.Width();
  });
  return has_rule;
}

bool HasBookmarks(const DocumentMemory* memory) {
  if (!memory || !memory->outline) return false;
  const std::scoped_lock lock(memory->outline->mutex);
  return memory->outline->HasOutlines();
}

}  // namespace

Status PlainHeadingProcessor::Run(IJXQDFLR_CallBack*) {
  const CJXQDFLR_RecognizeOptions& options = context().options;
  if (!context().result_root || options.heading_model == 0 || ModelsOf(context()).machine_learning ||
      HasBookmarks(options.memory)) {
    return kFinished;
  }
  StructureList sections;
  CollectTextSections(*context().result_root, sections);
  HeadingCandidates candidates = CollectHeadingCandidates(sections);
  MergeParagraphCandidates(candidates);
  const float text_size = MedianSize(candidates);
  const Candidate* next = nullptr;
  for (auto line = candidates.end(); line != candidates.begin();) {
    Candidate* current = (--line)->get();
    current->is_heading =
        current->in_heading || (next && IsPlainHeading(*current, *next, text_size, candidates) &&
                                !(line == candidates.begin() &&
                                  IsAboveRuleOfPage(*current, *next, text_size, *context().result_root)));
    next = current;
  }
  // From the top, since a size gets its level from the first heading that has it.
  bool may_have_authors = context().GetPageIndex() == 0;  // above the first text
  const Candidate* above = nullptr;
  for (const auto& line : candidates) {
    CJXQDFLR_StructureElement& element = *line->element;
    CJXQDFLR_StructureElement& block = element.Is(StructureType::kParagraph) ? element : *element.GetOwner();
    may_have_authors = may_have_authors && (line->is_heading || !IsRunningText(*line, candidates));
    if (line->is_heading && may_have_authors && IsOfNames(*line)) {
      line->is_heading = false;
      if (line->in_heading) block.SetType(StructureType::kParagraph);
    } else if (line->is_heading && !line->in_heading) {
      line->is_heading = !above || !GoesOn(*line, *above);
      if (line->is_heading) block.SetType(HeadingOfSize(options.memory, line->size));
    }
    above = line.get();
  }
  return kFinished;
}

}  // namespace layout
