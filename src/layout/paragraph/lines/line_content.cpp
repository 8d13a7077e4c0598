/*
 * Turns a line's text elements and the characters recognised in its drawings into forms that tests
 * of the line can read. A LineContent gathers and sorts the line's elements when it is made, and
 * builds its character list from the text runs at the first call of Chars. Each character from
 * there carries the index of its run, in rising order, and Feed and CollectCharsFromRuns rely on
 * that to match characters with runs. Because the list is kept, the runs must be complete before
 * that first call. TextSourcesOf offers a second way, over the line's children instead of its
 * runs.
 */
#include "layout/paragraph/lines/line_content.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {
namespace {

// The characters recognised in something that stands in a line: in the drawing itself, or in the graphics
// that it makes up alone.
const CJXQDFLR_ElementPartList* FindInlineParts(const CJXQDFLR_ContentElement& element) {
  if (HasPathOrImageParts(element)) return element.FindPartList();
  const CJXQDFLR_StructureElement* owner = element.GetOwner();
  if (!owner || !owner->Is(StructureType::kActualText)) return nullptr;
  const ElementList content = GetContentElementsDeep(*owner);
  // If the graphics have several pieces, none of them gets the parts, since each would bring in
  // the same characters again.
  return content.size() == 1 && content.front() == &element ? owner->FindPartList() : nullptr;
}

void AppendParts(const CJXQDFLR_ElementPartList& parts, int run, std::vector<LineChar>& characters) {
  for (const CJXQDFLR_ElementPart& part : parts.parts()) {
    // A part adds one character whatever the length of its text: "fi" counts as "f", and an empty
    // text as code 0, so that its box is still in the list.
    const char32_t first = part.text.empty() ? 0 : part.text.front();
    characters.push_back({.code_point = first, .run = run, .part_box = part.box});
  }
}

void AppendChars(const CJXQDFLR_TextElement& text, CJXQDFLR_IntRange range, int run,
                 std::vector<LineChar>& characters) {
  for (int i = range.begin; i < range.end; ++i) {
    // An invalid code leaves a hole: if the third of four characters has one, indices 0, 1 and 3
    // remain. The index stays that of the element, because the character's box is looked up with
    // it.
    if (IsInvalidCharCode(text.GetCharCode(i))) continue;
    characters.push_back({.code_point = text.GetCharCodePoint(i), .run = run, .text = &text, .index = i});
  }
}

bool IsDrawnLeader(const CJXQDFLR_TextWalkItem& item) {
  const CJXQDFLR_StructureElement* owner = item.element->GetOwner();
  return owner && owner->Is(StructureType::kDecoration) && HasCode(*owner, attr::kAltDot, LeaderDots::kPlain);
}

}  // namespace

// ---- What stands in a line

ElementList CollectWalkElements(const CJXQDFLR_StructureElement& line) {
  ElementList found;
  for (CJXQDFLR_ContentElement* element : Content(line)) {
    if (!IsLinkAnnotElement(*element)) found.push_back(element);
  }
  for (const CJXQDFLR_StructureElement* child : MainChildren(line)) {
    if (child->GetContentsKind() == ContentsKind::kUnified) {
      const ElementSpan printed = Content(*child);
      // The check for an empty span must come first, since max_element would return its end, which
      // cannot be dereferenced.
      if (!printed.empty()) found.push_back(*std::ranges::max_element(printed, ElementContentOrderLess));
    } else {
      const ElementList inner = CollectWalkElements(*child);
      found.insert(found.end(), inner.begin(), inner.end());
    }
  }
  return found;
}

std::vector<LineTextSource> TextSourcesOf(const CJXQDFLR_StructureElement& line, Overprints overprints) {
  std::vector<LineTextSource> sources;
  const auto add = [&](const CJXQDFLR_ContentElement& element) {
    if (const auto* text = AsTextElement(&element)) sources.push_back({.text = text});
  };
  if (line.IsLeaf()) {
    for (const CJXQDFLR_ContentElement* element : Content(line)) {
      add(*element);
      if (HasPathOrImageParts(*element)) sources.push_back({.parts = element->FindPartList()});
    }
    return sources;
  }

  StructureList spans;
  for (CJXQDFLR_StructureElement* child : MainChildren(line)) {
    const bool is_group = child->Is(StructureType::kLink) && !child->IsLeaf();
    // The span over a single child points at the loop variable, so the pointer must be copied into
    // the list before the next turn.
    const StructureSpan inner = is_group ? Children(*child) : StructureSpan(&child, 1);
    spans.insert(spans.end(), inner.begin(), inner.end());
  }
  for (const CJXQDFLR_StructureElement* span : spans) {
    if (span->Is(StructureType::kActualText)) {
      if (const auto* parts = span->FindPartList()) sources.push_back({.parts = parts});
    } else if (span->Is(StructureType::kSpan) && span->GetContentsKind() == ContentsKind::kTextRun) {
      for (const CJXQDFLR_ContentElement* element : Content(*span)) add(*element);
    } else if (span->Is(StructureType::kSpan) && span->GetContentsKind() == ContentsKind::kUnified &&
               overprints == Overprints::kTakeLast) {
      if (const CJXQDFLR_ContentElement* last = LastPainted(*span)) add(*last);
    }
  }
  return sources;
}

bool ContainsNonTextContent(const CJXQDFLR_StructureElement& element) {
  // Graphics that stand for text count as text whatever they are drawn with, so the search does
  // not go below them.
  if (element.Is(StructureType::kActualText)) return false;
  return std::ranges::any_of(Content(element),
                             [](const CJXQDFLR_ContentElement* content) {
                               return !content->IsText() && !HasPathOrImageParts(*content);
                             }) ||
         std::ranges::any_of(Children(element), [](const CJXQDFLR_StructureElement* child) {
           return ContainsNonTextContent(*child);
         });
}

CJXQ_WideString GetInlineElementText(const CJXQDFLR_StructureElement& element) {
  if (element.Is(StructureType::kActualText)) {
    const CJXQDFLR_ElementPartList* parts = element.FindPartList();
    return parts ? parts->CollectEntryTexts() : CJXQ_WideString();
  }
  if (!element.Is(StructureType::kSpan)) return {};
  const ElementList content = GetContentElementsDeep(element);
  // One element that is not text empties the result for the whole span.
  return std::ranges::all_of(content, &CJXQDFLR_ContentElement::IsText) ? TextOf(content) : CJXQ_WideString();
}

GraphicText CollectAltTextElement(const CJXQDFLR_TextWalkItem& piece, StructureList& told) {
  const CJXQDFLR_ContentElement* content = piece.element ? piece.element->AsContentElement() : nullptr;
  if (!content || !(content->IsPath() || content->IsImage())) return {};
  CJXQDFLR_StructureElement* const owner = content->GetOwner();
  if (!owner || !owner->Is(StructureType::kActualText)) return {};
  if (std::ranges::count(told, owner) > 0) return {.was_told = true};
  GraphicText graphic{.text = GetInlineElementText(*owner)};
  // Graphics without text are not noted, so none of their pieces is reported as told, and
  // HasTypedLeader goes on to their recognised characters instead.
  if (!graphic.text.empty()) told.push_back(owner);
  return graphic;
}

// ---- LineContent

LineContent::LineContent(const LineWording& line, const CJXQDFLR_TextBlockProcessorState& block)
    : line_(line),
      block_(block),
      previous_(block.lines.empty() ? nullptr : block.lines.back().get()),
      elements_(GetContentElementsDeep(*line.element)) {
  // The order follows the line's own orientation, while frame() gives that of the block.
  SortElementsByOrientation(elements_, ReadingFrame(line.element->GetOrientation().WithDefaults()),
                            kLineStart);
}

const ReadingFrame& LineContent::frame() const { return block_.frame; }
CJXQDFLR_FontUtils& LineContent::fonts() const { return FontUtilsOf(*block_.context); }

std::span<const LineChar> LineContent::Chars() const {
  if (chars_) return *chars_;
  // Set before anything is found, so that a line without characters is not read again at each
  // call.
  chars_.emplace();
  for (int run = 0; run < std::ssize(line_.text_runs); ++run) {
    const CJXQDFLR_TextWalkItem& item = line_.text_runs[run];
    const CJXQDFLR_ContentElement* element = item.element ? item.element->AsContentElement() : nullptr;
    if (!element) continue;
    if (item.kind == WalkItemKind::kCharRun) {
      AppendChars(*AsTextElement(element), item.range, run, *chars_);
    } else if (const CJXQDFLR_ElementPartList* parts = FindInlineParts(*element)) {
      AppendParts(*parts, run, *chars_);
    }
  }
  return *chars_;
}

std::vector<LineChar> LineContent::CollectCharsFromChildren() const {
  std::vector<LineChar> characters;
  if (CollectDescendants(*line_.element, StructureType::kActualText).empty()) return characters;
  for (const LineTextSource& source : TextSourcesOf(*line_.element, Overprints::kTakeLast)) {
    if (source.parts) {
      // The run is -1 because these characters come from the children and belong to no entry of
      // text_runs.
      AppendParts(*source.parts, -1, characters);
    } else {
      AppendChars(*source.text, source.text->GetCharIntRange(), -1, characters);
    }
  }
  return characters;
}

int LineContent::Feed(CJXQDFLR_TextRecognizer& recognizer,
                      base::FunctionRef<void(const LineChar*)> before) const {
  const std::span<const LineChar> characters = Chars();
  size_t next = 0;
  int answer = recognizer.kMore;
  for (int run = 0; run < std::ssize(line_.text_runs); ++run) {
    const CJXQDFLR_TextWalkItem& item = line_.text_runs[run];
    if (item.kind == WalkItemKind::kWholeElement) {
      before(nullptr);
      answer = recognizer.FeedElement(*item.element);
    } else if (IsGap(item)) {
      before(nullptr);
      // A gap is fed as one space, however wide it is.
      answer = recognizer.FeedChar(' ');
    }
    for (; next < characters.size() && characters[next].run == run; ++next) {
      // Characters recognised in drawings are passed over. Once there is an answer, the loop only
      // runs out the characters of this run, and the check below returns.
      if (!characters[next].text || answer != recognizer.kMore) continue;
      before(&characters[next]);
      answer = recognizer.FeedChar(characters[next].code_point);
    }
    if (answer != recognizer.kMore) return answer;
  }
  // Reached only when the whole line was fed without an answer.
  return recognizer.Finish();
}

CJXQ_WideString LineContent::TextIn(CJXQDFLR_FloatRange along) const {
  const CJXQDFLR_FloatRange across = frame().Across(line_.bbox);
  const CJXQDFLR_Rect rect = CJXQDFLR_Rect::FromRanges(frame().LineAxis(), along, across);
  return GetStructureElementText(*line_.element, rect);
}

std::span<const LineChar> LineEntry::CollectCharsFromRuns() const {
  constexpr float kWidestGap = 4170;  // in the units of the walk
  const auto ends_text = [&](const CJXQDFLR_TextWalkItem& item) {
    // A drawn leader ends the text only if has_leader is already set, so DetectLeaderLine has to
    // run before this for it to count.
    if (item.kind == WalkItemKind::kWholeElement) return has_leader && IsDrawnLeader(item);
    const bool is_gap = item.kind == WalkItemKind::kElementGap || item.kind == WalkItemKind::kBoxGap;
    return is_gap && item.distance > kWidestGap;
  };
  const auto end = std::ranges::find_if(text_runs, ends_text) - text_runs.begin();
  const std::span<const LineChar> all = content_->Chars();
  // If run 3 ends the text, the characters of runs 0 to 2 are returned; if none does, end is the
  // number of runs and all are. The span points into the list kept by content_ and must not
  // outlive it.
  return {all.begin(), std::ranges::find_if(all, [end](const LineChar& c) { return c.run >= end; })};
}

}  // namespace layout
