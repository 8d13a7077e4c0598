#include <algorithm>
#include <mutex>

#include "base/text/unicode_classes.h"
#include "layout/elements/document_outline.h"
#include "layout/elements/element_access.h"
#include "layout/elements/tree/structure_element.h"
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

bool StandsOut(const Candidate& line, const Candidate& next) {
  constexpr float kLarger = 1.08f, kAsLarge = 0.95f;
  if (line.all_bold && !next.all_bold) return line.size > kAsLarge * next.size;
  return line.size > kLarger * next.size;
}

bool HasWideGaps(const Candidate& line) {
  const auto has_gap = [&](const CJXQDFLR_StructureElement* part) {
    return !LineGapsWithinLimit(*part, line.size, line.alignment);
  };
  return line.element->Is(StructureType::kLine) ? has_gap(line.element)
                                                : std::ranges::any_of(Children(*line.element), has_gap);
}

// Whether running text, or the heading of a lower level, begins closely below. Authors stand over a few
// centred lines.
bool OpensText(const Candidate& line, const Candidate& next) {
  constexpr float kFarBelow = 3;  // type sizes
  const CJXQDFLR_StructureElement* block = next.element->GetOwner();
  constexpr int kFewLines = 4;
  const bool is_centred = next.alignment == HeadingAlignment::kCentred && next.line_count <= kFewLines;
  constexpr size_t kSentence = 20;
  constexpr CharSet kSentenceEnds = U".:?!\u3002\uFF1A";
  const bool is_sentence = next.text.size() > kSentence && kSentenceEnds(next.text.back());
  const bool is_text =
      (next.line_count > 1 && !is_centred) || is_sentence || (block && block->Is(StructureType::kListItem));
  if ((!is_text && !next.is_heading) || BeginsSmall(next)) return false;
  const CJXQDFLR_Rect box = BoxOf(*line.element), below = BoxOf(*next.element);
  const ReadingFrame frame(line.element->GetOrientation());
  const float gap = frame.GapAcross(box, below);
  return frame.Along(box).Intersects(frame.Along(below)) && gap > -line.size && gap < kFarBelow * line.size;
}

bool IsPlainHeading(const Candidate& line, const Candidate& next) {
  constexpr int kMostLines = 2;
  return line.IsWorthAsking() && line.line_count <= kMostLines &&
         (line.line_count == 1 || line.element->Is(StructureType::kParagraph)) &&
         IsOfParagraph(*line.element) && ReadsAsHeading(line) && StandsOut(line, next) &&
         OpensText(line, next) && !HasWideGaps(line);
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
  Candidate* next = nullptr;
  std::vector<Candidate*> headings;
  for (auto line = candidates.end(); line != candidates.begin();) {
    Candidate* current = (--line)->get();
    current->is_heading = current->in_heading || (next && IsPlainHeading(*current, *next));
    if (current->is_heading && !current->in_heading) headings.push_back(current);
    next = current;
  }
  // A size gets its level from the first heading that has it.
  for (auto line = headings.rbegin(); line != headings.rend(); ++line) {
    CJXQDFLR_StructureElement& element = *(*line)->element;
    CJXQDFLR_StructureElement& block = element.Is(StructureType::kParagraph) ? element : *element.GetOwner();
    block.SetType(HeadingOfSize(options.memory, (*line)->size));
  }
  return kFinished;
}

}  // namespace layout
