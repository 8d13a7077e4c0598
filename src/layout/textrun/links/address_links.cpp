// Makes links of web addresses that are printed in the text.

#include "layout/elements/text/font_size.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/characters.h"
#include "layout/textrun/links/link_steps.h"
#include "layout/textrun/links/web_addresses.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool IsTextSpan(const Element& element) {
  return element.Is(StructureType::kSpan) && element.GetContentsKind() == ContentsKind::kTextRun &&
         std::ranges::all_of(Content(element), &CJXQDFLR_ContentElement::IsText);
}

// Empty when it holds anything else.
CJXQ_WideString TextOfLink(const Element& link) {
  CJXQ_WideString text;
  for (const Element* part : link.IsLeaf() ? StructureSpan() : MainChildren(link)) {
    if (!part->Is(StructureType::kAnnotation)) text += TextOf(*part);
  }
  return link.IsLeaf() ? TextOf(link) : text;
}

// ---- Addresses that runs of spans spell together

// Cuts the spans where addresses begin and end. Each address becomes a leaf; the rest of the spans stay.
void MakeAddressLinks(LineEdit& line, const StructureList& spans,
                      std::span<const CJXQDFLR_IntRange> addresses) {
  std::vector<StructureList> links(addresses.size());
  int begin = 0;
  size_t first = 0;  // address that may lie in the span
  for (Element* span : spans) {
    const int end = begin + static_cast<int>(TextOf(*span).size());
    std::vector<SpanPiece> pieces;
    std::vector<size_t> link_of_piece;
    int at = begin;
    const auto add_piece = [&](int up_to, StructureType type) {
      if (up_to > at) pieces.push_back({static_cast<size_t>(up_to - at), type});
      at = std::max(at, up_to);
    };
    while (first < addresses.size() && addresses[first].end <= begin) ++first;
    for (size_t i = first; i < addresses.size() && addresses[i].begin < end; ++i) {
      add_piece(std::max(addresses[i].begin, begin), StructureType::kSpan);
      add_piece(std::min(addresses[i].end, end), StructureType::kLink);
      link_of_piece.push_back(i);
    }
    begin = end;
    if (link_of_piece.empty()) continue;
    add_piece(end, StructureType::kSpan);
    const StructureList cut = line.CutInto(*span, pieces);
    auto link = link_of_piece.begin();
    for (Element* piece : cut) {
      if (piece->Is(StructureType::kLink)) links[*link++].push_back(piece);
    }
  }
  for (const StructureList& parts : links) {
    if (parts.size() > 1) line.Fuse(parts);
  }
}

// ---- Further spans

// The widest blank that may lie within an address: that between its last characters, and at most half its
// height.
float WidestGapIn(const LineEdit& line, const Element& link) {
  const float half = 0.5f * line.Across(link).Length();
  CJXQDFLR_RangeList characters;
  ForEachContentElement(link, [&](const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_TextElement* text = AsTextElement(&element);
    if (!text) return;
    const auto [begin, end] = text->GetCharIntRange();
    for (int i = begin; i < end; ++i)
      characters.InsertRange(line.frame.Along(text->GetCharFontClippedBBox(i)));
  });
  const int gaps = characters.GapCount();
  return gaps > 0 ? std::min(half, characters.GapAt(gaps - 1).Length()) : half;
}

// "/2024/" goes on with any address; other text is taken if there is a slash in it.
bool IsPathPart(std::u16string_view text) {
  return text.size() > 2 && text.front() == '/' && text.back() == '/';
}
// A bracket, a quote or a full stop may follow an address, a dash belongs to the next words.
bool IsLinkTailChar(char16_t c) {
  const base::CharClass kind = GetCharClass(c);
  return base::MajorOf(kind) == base::MajorClass::Punctuation && kind != base::CharClass::Connector &&
         kind != base::CharClass::Dash;
}
bool MayContinue(std::u16string_view text) {
  const auto is_ascii = [](char16_t c) { return c <= 0x7F; };
  return !text.empty() && std::ranges::all_of(text.substr(0, text.size() - 1), is_ascii) &&
         (is_ascii(text.back()) || IsLinkTailChar(text.back()));
}

StructureList FindContinuation(const LineEdit& line, size_t link) {
  const float widest = WidestGapIn(line, *line.children[link]);
  StructureList taken;
  bool has_slash = false;
  for (size_t i = link + 1; i < line.children.size() && IsTextSpan(*line.children[i]); ++i) {
    Element& next = *line.children[i];
    const CJXQ_WideString text = TextOf(next);
    if (line.Gap(*line.children[i - 1], next) > widest || !(IsPathPart(text) || MayContinue(text))) break;
    has_slash |= !IsPathPart(text) && text.find(u'/') != text.npos;
    taken.push_back(&next);
  }
  return has_slash ? taken : StructureList();
}

// ---- Addresses that go on in the next line

constexpr int kNoWrap = -1;

bool MayGoOnBelow(const Element& line, const Element& next) {
  constexpr float kAsLarge = 0.9f, kAsWide = 0.8f;
  const CJXQDFLR_Rect box = BoxOf(line), next_box = BoxOf(next);
  const float size = MeanFontSize(line).value_or(0), next_size = MeanFontSize(next).value_or(0);
  return size >= kAsLarge * next_size && next_size >= kAsLarge * size &&
         box.Width() >= kAsWide * next_box.Width() &&
         std::fabs(box.left - next_box.left) <= 2 * next_box.Height();
}

// The number of lines that the address at the end of `line` has gone over already; nothing if there is none.
std::optional<int> WrapsUpTo(const Element& line) {
  if (!line.Is(StructureType::kLine) || MainChildren(line).empty()) return std::nullopt;
  const Element& last = *MainChildren(line).back();
  if (!last.Is(StructureType::kLink)) return std::nullopt;
  const int wraps = line.GetAttr(attr::kLinkWrap, kNoWrap);
  if (wraps != kNoWrap) return wraps > 0 ? std::optional(wraps) : std::nullopt;
  return MayHoldWebAddress(TextOfLink(last)) ? std::optional(0) : std::nullopt;
}

}  // namespace

bool LinkPrintedAddresses(LineEdit& line) {
  bool any = false;
  const auto link = [&](const StructureList& spans) {
    ElementList content;
    for (const Element* span : spans)
      content.insert(content.end(), Content(*span).begin(), Content(*span).end());
    const auto addresses = FindWebAddresses(content, TextDirection(*spans.front()));
    if (addresses && !addresses->empty()) {
      MakeAddressLinks(line, spans, *addresses);
      any = true;
    }
    return addresses.has_value();
  };
  const StructureList children = line.children;
  for (size_t i = 0; i < children.size();) {
    StructureList run;
    // Latin words within a Hebrew line run otherwise.
    while (i < children.size() && IsTextSpan(*children[i]) &&
           (run.empty() || TextDirection(*children[i]) == TextDirection(*run.front()))) {
      run.push_back(children[i++]);
    }
    if (run.empty()) {
      ++i;
    } else if (!link(run)) {
      for (Element* span : run) link({span});
    }
  }
  return any;
}

void ExtendUrlLinks(LineEdit& line) {
  for (size_t i = 0; i < line.children.size(); ++i) {
    Element& link = *line.children[i];
    if (!link.Is(StructureType::kLink)) continue;
    const CJXQ_WideString text = TextOfLink(link);
    if (!MayHoldWebAddress(text) && !IsIPv4Address(text)) continue;
    StructureList taken = FindContinuation(line, i);
    if (taken.empty()) continue;
    if (link.IsLeaf()) {
      taken.insert(taken.begin(), &link);
      line.Fuse(taken);
      continue;
    }
    for (const Element* part : taken) std::erase(line.children, part);
    ChildEdit parts(link);
    parts.items.insert(parts.items.end(), taken.begin(), taken.end());
  }
}

void ContinueLinkFromPreviousLine(LineEdit& line) {
  Element* const previous = line.previous;
  if (!previous || line.children.empty() || !IsTextSpan(*line.children[0])) return;
  const std::optional<int> wraps = WrapsUpTo(*previous);
  if (!wraps || !MayGoOnBelow(*previous, line.element) ||
      std::ranges::any_of(line.children,
                          [](const Element* child) { return child->Is(StructureType::kLink); })) {
    return;
  }
  StructureList spans;
  ElementList content;
  for (Element* child : line.children) {
    if (!IsTextSpan(*child)) break;
    spans.push_back(child);
    content.insert(content.end(), Content(*child).begin(), Content(*child).end());
  }
  const int end = FindEndOfWrappedAddress(TextOfLink(*MainChildren(*previous).back()), content,
                                          TextDirection(line.element));
  if (end == 0) return;
  const CJXQDFLR_IntRange address{0, end};
  MakeAddressLinks(line, spans, {&address, 1});
  // An address that fills the line and goes on below has no hyphen of its own.
  if (line.children.size() == 2 && line.children[0]->Is(StructureType::kLink) &&
      line.children[1]->Is(StructureType::kHyphen)) {
    line.Fuse(line.children);
  }
  if (*wraps == 0) previous->SetAttr(attr::kLinkWrap, 0);
  line.element.SetAttr(attr::kLinkWrap, *wraps + 1);
}

}  // namespace layout
