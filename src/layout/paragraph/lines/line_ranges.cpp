// The text of a line, and which stretches of it are covered by words, spans and ink.

#include "base/utf8.h"
#include "layout/basics/range_gaps.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {
namespace {

bool IsLineThroughText(const CJXQDFLR_StructureElement& element) {
  const Decoration decoration = element.GetAttr(attr::kDecoration);
  return decoration == Decoration::kUnderline || decoration == Decoration::kLineThrough ||
         decoration == Decoration::kOverline;
}

}  // namespace

// Of the leading children only underlines and the like count. Of the main ones all do, but a link
// is replaced by its own main children without the annotation. A link's direct content is not in
// the list, so callers that need it add it themselves, as BuildInkRanges does.
StructureList InkedChildren(const CJXQDFLR_StructureElement& line) {
  StructureList inked;
  std::ranges::copy_if(LeadingChildren(line), std::back_inserter(inked),
                       [](const auto* child) { return IsLineThroughText(*child); });
  for (CJXQDFLR_StructureElement* child : MainChildren(line)) {
    if (!child->Is(StructureType::kLink)) {
      inked.push_back(child);
      continue;
    }
    std::ranges::copy_if(MainChildren(*child), std::back_inserter(inked),
                         [](const auto* part) { return !part->Is(StructureType::kAnnotation); });
  }
  return inked;
}

void LineWording::BuildRuns() {
  ElementList walked = CollectWalkElements(*element);
  // When the walk finds no elements, the line's content elements are walked instead, without the
  // link annotations.
  if (walked.empty()) {
    std::ranges::copy_if(content_->Elements(), std::back_inserter(walked),
                         [](const auto* content) { return !IsLinkAnnotElement(*content); });
  }
  // The walk measures text in its own space, where a line that is turned on the page runs level.
  const PageDirection direction = element->GetOrientation().Unturned().GetDirectionCode();
  text_runs = CreateTextElementWalker(walked, direction).WalkToEnd();
}

CJXQDFLR_RangeList LineWording::BuildWordRanges() const {
  const ReadingFrame& frame = content_->frame();
  // The flag tells whether coordinates grow in reading direction; for text read from the right
  // they fall.
  CJXQDFLR_RangeList words(frame.Sign(kLineStart) > 0);
  CJXQDFLR_FloatRange word;
  for (const CJXQDFLR_TextWalkItem& item : text_runs) {
    if (item.kind == WalkItemKind::kCharRun) {
      const auto* text = AsTextElement(item.element->AsContentElement());
      word.Union(frame.Along(text->GetRangeBBox(item.range)));
    } else if (item.kind == WalkItemKind::kWholeElement) {
      word.Union(frame.Along(BoxOf(*item.element)));
    } else if (item.kind != WalkItemKind::kBackStep) {
      // A gap closes the word; a back step does not, so a piece set back over the word still
      // belongs to it.
      words.InsertRange(word);
      word = {};
    }
  }
  words.InsertRange(word);
  return words;
}

void LineWording::BuildPartRanges() {
  part_ranges = BuildProjectionRangeList(content_->Elements(), content_->frame(), kLineStart);
  // The words come from the walk, so text_runs must be built before this; otherwise only the boxes
  // of the elements would count.
  part_ranges.AddAll(BuildWordRanges());
}

void LineWording::BuildLineText() {
  const ReadingFrame& frame = content_->frame();
  char_ranges = CJXQDFLR_RangeList(frame.Sign(kLineStart) > 0);
  for (const LineTextSource& source : TextSourcesOf(*element, Overprints::kLeaveOut)) {
    if (source.parts) {
      // The text is appended to and not cleared, unlike char_ranges, so it must be empty on entry.
      text += source.parts->CollectEntryTexts();
      for (const CJXQDFLR_ElementPart& part : source.parts->parts())
        char_ranges.InsertRange(frame.Along(part.box));
    } else {
      text += source.text->GetText();
      const CJXQDFLR_IntRange characters = source.text->GetCharIntRange();
      for (int i = characters.begin; i < characters.end; ++i) {
        char_ranges.InsertRange(frame.Along(source.text->GetCharBBox(i)));
      }
    }
  }
  // A leaf keeps its text as it stands; other lines lose case and spaces.
  if (!element->IsLeaf()) LowerCaseWithoutSpaces(text);
}

void LineWording::BuildRunText() {
  const bool is_lite = content_->block().edition() == Edition::Lite;
  const std::span<const LineChar> characters = content_->Chars();
  size_t next = 0;
  for (int run = 0; run < std::ssize(text_runs); ++run) {
    // Each character carries the index of its run, and they are consumed in that order, so one
    // pass over both lists is enough.
    for (; next < characters.size() && characters[next].run == run; ++next) {
      base::AppendUtf16CodePoint(run_text, characters[next].code_point);
    }
    const WalkItemKind kind = text_runs[run].kind;
    if (!IsGap(text_runs[run])) continue;
    // Lite adds a space for each gap except a box gap, even after another space. Full adds one for
    // a gap of any kind, but not after a space: two plain gaps in a row give one space in Full and
    // two in Lite.
    if (is_lite ? kind != WalkItemKind::kBoxGap : !run_text.ends_with(u' ')) run_text += u' ';
  }
}

void LineWording::BuildItemRanges() {
  const ReadingFrame& frame = content_->frame();
  child_ranges = CJXQDFLR_RangeList(frame.Sign(kLineStart) > 0);
  for (const CJXQDFLR_StructureElement* child : Children(*element)) {
    child_ranges.InsertRange(frame.Along(BoxOf(*child)));
  }
}

void LineWording::BuildInkRanges() {
  // Wider gaps than these part letters that are spaced out, and words.
  constexpr float kLetterGap = 0.25f;  // of the font size
  constexpr float kWordGap = 0.65f;    // of the line's height
  const ReadingFrame& frame = content_->frame();
  CJXQDFLR_RangeList ink(frame.Sign(kLineStart) > 0);
  const auto add = [&](const CJXQDFLR_ContentElement& content) {
    if (IsLinkAnnotElement(content)) return;
    const CJXQDFLR_TextElement* inked_text = AsTextElement(&content);
    if (!inked_text) {
      ink.InsertRange(frame.Along(BoxOf(content)));
      return;
    }
    // Text goes in character by character, so gaps between the letters of one element show too.
    const CJXQDFLR_IntRange characters = inked_text->GetCharIntRange();
    for (int i = characters.begin; i < characters.end; ++i) {
      ink.InsertRange(frame.Along(inked_text->GetCharBBox(i)));
    }
  };
  for (const CJXQDFLR_ContentElement* content : Content(*element)) add(*content);
  for (const CJXQDFLR_StructureElement* child : InkedChildren(*element)) ForEachContentElement(*child, add);
  // InkedChildren gives a link's children but not the content directly in it, which is added here.
  for (const CJXQDFLR_StructureElement* child : MainChildren(*element)) {
    if (!child->Is(StructureType::kLink)) continue;
    for (const CJXQDFLR_ContentElement* content : Content(*child)) add(*content);
  }

  ink_ranges = WithoutGapsBelow(ink, kLetterGap * std::min(font_size, kDefaultFontSize));
  // Built on the ink ranges, so ink_ranges has to be set first. At line height 12 gaps under 7.8
  // close.
  coarse_ranges = WithoutGapsBelow(ink_ranges, kWordGap * line_height);
}

std::vector<CJXQDFLR_TextWalkItem> LineWording::SelectRunsInRange(CJXQDFLR_FloatRange along) const {
  std::vector<CJXQDFLR_TextWalkItem> selected;
  if (!along.IsValid()) return selected;
  std::ranges::copy_if(text_runs, std::back_inserter(selected), [&](const CJXQDFLR_TextWalkItem& item) {
    // The whole box of the element decides, not the part the run covers, so a run is dropped when
    // its element reaches beyond the range. Items without an element drop out as well.
    return item.element && along.Contains(content_->frame().Along(BoxOf(*item.element)));
  });
  return selected;
}

// A wide first gap parts the title from the page number; else the leader does.
CJXQ_WideString LineEntry::ExtractLeadingText() const {
  constexpr float kWidestGap = 0.25f;                       // of the line
  constexpr float kSmallQuote = 5, kSmallDoubleQuote = 15;  // points
  const std::vector<LineChar> of_children = content_->CollectCharsFromChildren();
  const std::span<const LineChar> characters = of_children.empty() ? CollectCharsFromRuns() : of_children;
  // Gives 0 past the end, so looking ahead needs no check of its own.
  const auto code_at = [&](size_t i) { return i < characters.size() ? characters[i].code_point : 0; };

  CJXQ_WideString leading;
  for (size_t i = 0; i < characters.size(); ++i) {
    const char32_t c = characters[i].code_point;
    const CJXQDFLR_Rect box = characters[i].Box();
    const float size = std::max(box.Width(), box.Height());
    const bool repeats = code_at(i + 1) == c;
    if (c == '_' && repeats && code_at(i + 2) == c) return leading;
    // Two small quote marks in a row are taken for leader dots; their size is what tells them from
    // real quotes.
    if (base::InRange(c, U'‘', U'‛') && size < kSmallQuote && repeats) return leading;
    if (base::InRange(c, U'“', U'‟') && size < kSmallDoubleQuote && repeats) return leading;
    if (IsDotLeaderChar(c) && IsDotLeaderChar(code_at(i + 1)) && IsDotLeaderChar(code_at(i + 2)))
      return leading;
    base::AppendUtf16CodePoint(leading, c);
  }
  const float length = content_->frame().Along(bbox).Length();
  if (part_ranges.GapCount() == 0 || kWidestGap * length > part_ranges.GapAt(0).Length()) return leading;
  const CJXQ_WideString first_part = content_->TextIn(part_ranges.Front());
  return first_part.empty() ? leading : first_part;
}

}  // namespace layout
