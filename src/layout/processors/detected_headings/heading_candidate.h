#pragma once

// What is known of a line, or of a short paragraph, that may be a heading.

#include <memory>
#include <unordered_map>
#include <vector>

#include "base/wide_string.h"
#include "layout/elements/fwd.h"
#include "layout/framework/heading_record.h"

namespace layout {

// The record is what later pages are told.
struct HeadingCandidate : JXQDFLR_HeadingCandidate {
  explicit HeadingCandidate(CJXQDFLR_StructureElement& element) : element(&element) {}

  CJXQDFLR_StructureElement* element;                    // a line, or a paragraph of two or three
  const CJXQDFLR_StructureElement* next_line = nullptr;  // null when none follows closely
  bool is_last_on_page = false;
  int line_count = 0;       // of its paragraph, or of its list
  bool in_heading = false;  // it is one already

  // ---- Look

  bool is_pure = true;       // nothing but text printed in one go
  bool is_text_only = true;  // no graphics
  bool is_decorated = false;
  bool is_translucent = false;
  bool all_bold = true, some_bold = false;
  bool looks_bold = true;  // apart from a number at the start, and from dashes
  bool changes_font = false;
  bool is_large = false;  // for its page
  enum class SizeStep : uint8_t { kUnknown, kNone, kSmallerBelow } size_step = SizeStep::kUnknown;

  // ---- Text, without the label where nothing else is said

  CJXQ_WideString spaced_text;  // all of it, with blanks where there are wide gaps
  CJXQ_WideString words;        // the same with blanks between all words
  bool has_symbol = false, has_punctuation = false;
  int body_length = 0;
  int word_count = 0;  // of its characters, where nobody can tell words

  bool is_heading = false;  // the verdict

  bool IsNumbered() const { return static_cast<bool>(numbering); }
  int LabelLength() const { return numbering.length; }
  bool IsShort() const { return body_length <= 50 || word_count <= 50; }
  // Returns false for what else may not be a heading, whatever it looks like.
  bool IsWorthAsking() const {
    return !in_heading && line_count >= 1 && line_count <= 3 && is_pure && is_text_only && !is_translucent;
  }
};

// Those of a page, in reading order.
class HeadingCandidates {
 public:
  HeadingCandidate* Find(const CJXQDFLR_StructureElement* element) const {
    const auto found = by_element_.find(element);
    return found == by_element_.end() ? nullptr : found->second;
  }
  // The candidate of an element, or of the first of its lines that has one. May be null.
  HeadingCandidate* FindInBlock(const CJXQDFLR_StructureElement& block) const;

  HeadingCandidate& Add(std::unique_ptr<HeadingCandidate> candidate) {
    by_element_[candidate->element] = candidate.get();
    return *all_.emplace_back(std::move(candidate));
  }
  // Puts one in the place of several.
  void Replace(const std::vector<HeadingCandidate*>& old, std::unique_ptr<HeadingCandidate> merged);

  bool IsEmpty() const { return all_.empty(); }
  auto begin() const { return all_.begin(); }
  auto end() const { return all_.end(); }

 private:
  std::vector<std::unique_ptr<HeadingCandidate>> all_;
  std::unordered_map<const CJXQDFLR_StructureElement*, HeadingCandidate*> by_element_;
};

// Returns those of all lines in these sections.
HeadingCandidates CollectHeadingCandidates(const StructureList& sections);
// A caption stands beside a table or a figure.
void MarkCandidatesNearTablesAndFigures(const HeadingCandidates& candidates, const StructureList& objects);
// A heading may run over two or three lines that look alike.
void MergeParagraphCandidates(HeadingCandidates& candidates);

// Measures what a line shows by itself. False when it has no text.
bool ComputeLineFeatures(HeadingCandidate& candidate);

}  // namespace layout
