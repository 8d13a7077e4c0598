// A heading that the page breaks over two or three lines counts as one.

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_set>

#include "layout/elements/element_access.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/processors/detected_headings/heading_candidate.h"

namespace layout {
namespace {

using LineGroup = std::vector<HeadingCandidate*>;

// A text that ends or begins with one goes on.
constexpr CharSet kJoiners = U",-\u2014\uFF0C";

// A line without a valid row gets 0xFFFF, which sorts it behind rows with smaller numbers.
int RowOf(const HeadingCandidate* line) {
  const CJXQDFLR_IntRange rows = line->element->GetAttr(attr::kRowColSpan).rows;
  return rows.IsValid() ? rows.begin : 0xFFFF;
}

// Drawn text counts as one more font.
void CollectFonts(const HeadingCandidate& line, std::unordered_set<const CJXQPDF_Font*>& fonts) {
  // A null entry stands for all drawn text, so two lines that both hold some share a font.
  // Elements without an owner add nothing.
  for (const CJXQDFLR_ContentElement* element : CollectChildContentElementsNoForm(*line.element)) {
    const CJXQDFLR_StructureElement* holder = element->GetOwner();
    if (!holder) continue;
    if (const CJXQDFLR_TextElement* text = AsTextElement(element)) {
      fonts.insert(text->GetFont());
    } else if (holder->Is(StructureType::kActualText)) {
      fonts.insert(nullptr);
    }
  }
}

// Compares with all earlier lines of the group, not just the one above. At index 0 there is
// nothing to share, so the answer is false.
bool FontsSharedWithPrevious(const LineGroup& lines, size_t index) {
  std::unordered_set<const CJXQPDF_Font*> before, own;
  for (size_t i = 0; i < index; ++i) CollectFonts(*lines[i], before);
  CollectFonts(*lines[index], own);
  return std::ranges::any_of(own, [&](const CJXQPDF_Font* font) { return before.contains(font); });
}

// One equal flag is enough. A line with some_bold set and all_bold clear therefore matches an all
// bold line as well as a plain one; those two don't match each other.
bool AreEquallyBold(const HeadingCandidate& a, const HeadingCandidate& b) {
  return a.some_bold == b.some_bold || a.all_bold == b.all_bold;
}

bool CanMergeWithPreviousLine(const LineGroup& lines, size_t index) {
  const HeadingCandidate &previous = *lines[index - 1], &line = *lines[index];
  // A joiner on exactly one side of the break settles it, however different the type is. With
  // joiners on both sides or on neither, the checks below decide.
  if (!previous.text.IsEmpty() && !line.text.IsEmpty() &&
      kJoiners(previous.text.back()) != kJoiners(line.text.front())) {
    return true;
  }
  // Sizes may differ by 8% of the smaller one: 12 and 12.9 pass, as 0.9 is below 0.96, while 12
  // and 13 fail.
  if (previous.is_pure != line.is_pure || previous.is_text_only != line.is_text_only ||
      previous.is_decorated != line.is_decorated || previous.is_large != line.is_large ||
      std::fabs(previous.size - line.size) > 0.08f * std::min(previous.size, line.size)) {
    return false;
  }
  // A third line may match the first instead of the second. After a partly bold and an all bold
  // line, a plain one fails against the second but passes against the first.
  if (!AreEquallyBold(line, previous) && (index < 2 || !AreEquallyBold(line, *lines[index - 2]))) {
    return false;
  }
  return previous.changes_font == line.changes_font || FontsSharedWithPrevious(lines, index);
}

// The first line with text, and the last one, in the order of the paragraph. Either may be null.
struct Ends {
  const HeadingCandidate *first, *last;
};
Ends FindEnds(const CJXQDFLR_StructureElement& paragraph, const HeadingCandidates& candidates) {
  const auto has_text = [](const CJXQDFLR_StructureElement* line) {
    return line->Is(StructureType::kLine) && std::ranges::any_of(Children(*line), [](const auto* child) {
             return child->Is(StructureType::kSpan) || child->Is(StructureType::kActualText);
           });
  };
  const StructureSpan lines = Children(paragraph);
  const auto first = std::ranges::find_if(lines, has_text);
  if (first == lines.end()) return {};
  // The search from the front has found a line, so this one finds one too, perhaps the same.
  const auto last = std::find_if(lines.rbegin(), lines.rend(), has_text);
  return {candidates.Find(*first), candidates.Find(*last)};
}

// Needs both ends set and the lines in row order. Flags joined by "and" must hold for each line,
// the others for at least one. The result belongs to the paragraph, not to a line.
std::unique_ptr<HeadingCandidate> MergeLines(CJXQDFLR_StructureElement& paragraph, const LineGroup& lines,
                                             const Ends& ends) {
  const HeadingCandidate &first = *ends.first, &last = *ends.last;
  auto merged = std::make_unique<HeadingCandidate>(paragraph);
  float sized_text = 0;
  for (const HeadingCandidate* line : lines) {
    merged->is_pure = merged->is_pure && line->is_pure;
    merged->is_text_only = merged->is_text_only && line->is_text_only;
    merged->all_bold = merged->all_bold && line->all_bold;
    merged->looks_bold = merged->looks_bold && line->looks_bold;
    merged->is_decorated |= line->is_decorated;
    merged->some_bold |= line->some_bold;
    merged->changes_font |= line->changes_font;
    merged->is_large |= line->is_large;
    merged->has_symbol |= line->has_symbol;
    merged->has_punctuation |= line->has_punctuation;
    merged->in_heading |= line->in_heading;
    merged->is_translucent |= line->is_translucent;
    merged->body_length += line->body_length;
    merged->word_count += line->word_count;
    merged->text += line->text;
    merged->spaced_text += line->spaced_text;
    // Only `words` gets a blank at the break; the two texts are joined directly.
    if (!merged->words.empty()) merged->words += u' ';
    merged->words += line->words;
    merged->near_table = std::max(merged->near_table, line->near_table);
    merged->near_figure = std::max(merged->near_figure, line->near_figure);
    merged->size_step = std::max(merged->size_step, line->size_step);
    sized_text += static_cast<float>(line->text.GetLength()) * line->size;
  }
  merged->line_count = static_cast<int>(lines.size());
  // The mean size, weighted by characters: 20 at 12 and 10 at 12.9 give 369 / 30 = 12.3.
  merged->size = sized_text / static_cast<float>(merged->text.GetLength());
  merged->alignment = lines.back()->alignment;
  merged->level = lines.back()->level;
  // What follows the heading comes from its last line with text, the indent and the number from
  // its first.
  merged->next_line = last.next_line;
  merged->indent = first.indent;
  merged->start = first.start;
  merged->numbering = first.numbering;
  merged->sequence_number = first.sequence_number;
  return merged;
}

}  // namespace

// `old` must not be empty, and its first entry must be in the list. The old candidates are
// destroyed by the time this returns, so pointers to them must not be used afterwards.
void HeadingCandidates::Replace(const std::vector<HeadingCandidate*>& old,
                                std::unique_ptr<HeadingCandidate> merged) {
  for (const HeadingCandidate* candidate : old) by_element_.erase(candidate->element);
  // This must come before the swap, after which `merged` holds the first old line.
  by_element_[merged->element] = merged.get();
  // The merged candidate takes the place of the first old one, which keeps the order of the list.
  const auto place = std::ranges::find(all_, old.front(), &std::unique_ptr<HeadingCandidate>::get);
  place->swap(merged);
  // The others are given up, and so is the first, which `merged` holds now.
  std::erase_if(all_, [&](const auto& each) {
    return std::ranges::find(old.begin() + 1, old.end(), each.get()) != old.end();
  });
}

// Groups are gathered before anything is replaced, since replacing changes the list this loop runs
// over.
void MergeParagraphCandidates(HeadingCandidates& candidates) {
  std::vector<std::pair<CJXQDFLR_StructureElement*, LineGroup>> groups;
  std::unordered_map<const CJXQDFLR_StructureElement*, size_t> index_of;
  for (const auto& line : candidates) {
    CJXQDFLR_StructureElement* block = line->element->GetOwner();
    if (!block || !block->Is(StructureType::kParagraph)) continue;
    // A new paragraph gets the index of the group about to be added, so groups keep the order in
    // which their paragraphs first appear.
    const auto [known, is_new] = index_of.try_emplace(block, groups.size());
    if (is_new) groups.push_back({block, {}});
    groups[known->second].second.push_back(line.get());
  }
  for (auto& [paragraph, lines] : groups) {
    if (lines.size() < 2 || lines.size() > 3) continue;
    std::ranges::stable_sort(lines, {}, RowOf);
    bool are_alike = true;
    for (size_t i = 1; i < lines.size() && are_alike; ++i) {
      // Only the first line may have a number. One line that doesn't fit leaves the whole
      // paragraph unmerged.
      are_alike = !lines[i]->IsNumbered() && CanMergeWithPreviousLine(lines, i);
    }
    const Ends ends = FindEnds(*paragraph, candidates);
    // An end is null where no line has text or where that line is no candidate; merging would
    // dereference it.
    if (are_alike && ends.first && ends.last) {
      candidates.Replace(lines, MergeLines(*paragraph, lines, ends));
    }
  }
}

}  // namespace layout
