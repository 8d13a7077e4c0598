// Tells raised and lowered text, such as note marks and indices, from the rest of its line.

#include "layout/elements/text/font_size.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/characters.h"
#include "layout/processors/supplement/supplement.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool IsSpanOrLink(const Element& element) {
  return element.Is(StructureType::kSpan) || element.Is(StructureType::kLink);
}

// A reference counts when its note has been found.
bool MayBeRaised(const Element& element) {
  // What already has a script value is not judged again, so a value set earlier stays.
  if (!element.IsLeaf() || element.HasAttr(attr::kScriptValue)) return false;
  return element.Is(StructureType::kSpan) ||
         (element.Is(StructureType::kReference) && element.GetAttr(attr::kFootNoteRef).Get());
}

// ---- What its text is

// Whether there is content, and all of it is text that passes.
template <class Test>
bool IsAllText(const Element& span, Test test) {
  // all_of is true for nothing, hence the check for content. The test sees each element's text by
  // itself: "-" and "_" in two elements pass IsPunctuationSpan, which in one element they would
  // not.
  return span.IsLeaf() && !Content(span).empty() &&
         std::ranges::all_of(Content(span), [&](const CJXQDFLR_ContentElement* element) {
           return element->IsText() && test(element->GetText());
         });
}

// Those that Unicode has as such.
bool HasOnlyRaisedCharacters(const Element& span) {
  const CJXQ_WideString text = TextOf(Content(span));
  return !text.empty() && std::ranges::all_of(text, IsSuperOrSubscriptChar);
}

bool IsPunctuationSpan(const Element& span) {
  return IsAllText(span, [](const CJXQ_WideString& text) {
    return text.size() == 1 && (GetLabelPunctuationSet().Contains(text[0]) || IsOneOf(text[0], U"-_") ||
                                base::InRange(text[0], 0x2000, 0x206F));
  });
}

bool IsScriptNumber(const CJXQ_WideString& text) {
  return !text.empty() && std::ranges::all_of(text, [](char16_t c) {
    const NumberingKind kind = ClassifyNumberingChar(c);
    // The comparison leans on the order of the enum: a kind placed behind kChineseNumeral counts
    // as a number too.
    return kind == NumberingKind::kDigit || kind >= NumberingKind::kChineseNumeral;
  });
}

bool IsNumberingSpan(const Element& span) { return IsAllText(span, IsScriptNumber); }

// "*" alone, or "3*".
bool EndsWithStarMark(const Element& span) {
  if (!IsAllText(span, [](const CJXQ_WideString&) { return true; })) return false;
  const CJXQ_WideString text = Content(span).back()->GetText();
  const auto is_numbering = [](char16_t c) { return ClassifyNumberingChar(c) != NumberingKind::kNone; };
  // Looks at the first unit and the one before the star: in "3*" both are the 3, in "12*" they are
  // 1 and 2. Units between them are not checked.
  return text.ends_with(u'*') &&
         (text.size() == 1 || (is_numbering(text.front()) && is_numbering(text[text.size() - 2])));
}

// ---- Where it stands

// A span of a line, or of a link in the line.
struct Position {
  const Element& line;
  const Element& span;
  size_t index;                   // of the span or its link among all children of the line
  const Element* before_in_link;  // the element before it in its link

  StructureSpan siblings() const { return Children(line); }
  // The link, when the span stands in one, so neighbours and distances are those of the whole
  // link.
  const Element& self() const { return *siblings()[index]; }
  const Element* previous() const { return index > 0 ? siblings()[index - 1] : nullptr; }
  const Element* next() const { return index + 1 < siblings().size() ? siblings()[index + 1] : nullptr; }
};

// The large first letter of a paragraph, or what stands with it.
bool IsDropCapLeadSpan(const Element& line, const Element& element) {
  // Compared by address among the children of the line, so a part of a link does not match. The
  // line must be the first of its paragraph with another after it, and have a second child of its
  // own.
  const Element* paragraph = line.GetOwner();
  return element.IsLeaf() && Children(line).size() >= 2 && Children(line)[0] == &element && paragraph &&
         paragraph->Is(StructureType::kParagraph) && Children(*paragraph).size() >= 2 &&
         Children(*paragraph)[0] == &line && paragraph->HasAttr(attr::kDropCap);
}

float HigherOf(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) { return std::max(a.Height(), b.Height()); }

bool IsFarFromNeighbours(const Position& at) {
  // The higher box sets the limit. Beside a neighbour 10 high, a mark 6 high is near at a distance
  // of 9 and far at 10. A missing neighbour counts as far.
  const CJXQDFLR_Rect box = BoxOf(at.self());
  if (const Element* previous = at.previous()) {
    const CJXQDFLR_Rect before = BoxOf(*previous);
    if (HigherOf(box, before) > box.left - before.right) return false;
  }
  if (!at.next()) return true;
  const CJXQDFLR_Rect after = BoxOf(*at.next());
  return HigherOf(box, after) <= after.left - box.right;
}

bool IsWithoutTextNeighbours(const Position& at) {
  const Element* previous = at.previous();
  if (previous && (IsSpanOrLink(*previous) || previous->Is(StructureType::kRuby) ||
                   previous->Is(StructureType::kWarichu))) {
    return false;
  }
  return !at.next() || !IsSpanOrLink(*at.next());
}

// Null unless it is text that ends close to where the span begins.
const Element* FindPrecedingAdjacentSpan(const Position& at) {
  const Element* previous = at.before_in_link ? at.before_in_link : at.previous();
  if (!previous || !previous->Is(StructureType::kSpan) || !previous->IsLeaf() ||
      previous->HasAttr(attr::kDecoration)) {
    return nullptr;
  }
  const CJXQDFLR_Rect box = BoxOf(at.self()), before = BoxOf(*previous);
  return box.left - before.right <= HigherOf(box, before) ? previous : nullptr;
}

// Smaller type on another baseline, right behind its letter. The ink of "y" reaches as far down as its index.
bool IsSmallerAndShifted(const Element& span, const Element& other, BlockOrientation orientation) {
  constexpr float kSmaller = 0.85f, kLeastShift = 0.08f, kNoBlank = 0.2f;
  // Unknown sizes give no: with 0 no size is small enough, and NaN fails its comparison. For a
  // size of 10 the span must be below 8.5, the blank below 2 and the shifts more than 0.8 apart.
  const float size = MeanFontSize(other).value_or(0);
  return ReadingFrame(orientation).GapAlong(BoxOf(other), BoxOf(span)) < kNoBlank * size &&
         MeanFontSize(span).value_or(kNaN) < kSmaller * size &&
         std::fabs(span.GetAttr(attr::kBaselineShift) - other.GetAttr(attr::kBaselineShift)) >
             kLeastShift * size;
}

bool IsSameScriptLevel(const Element& span, const Element& other, BlockOrientation orientation) {
  constexpr float kMiddleTenth = 0.55f, kNearlyAll = 0.95f, kAlike = 1.1f;
  if (IsSmallerAndShifted(span, other, orientation)) return false;
  const CJXQDFLR_Rect box = BoxOf(span), other_box = BoxOf(other);
  const auto middles_meet = [](const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
    return a.Subrange(kMiddleTenth).Intersects(b.Subrange(kMiddleTenth));
  };
  // Middles that meet along the line mean that the two stand above one another and not in a row.
  if (middles_meet(orientation.SelectAxisPair(box), orientation.SelectAxisPair(other_box))) return false;
  const CJXQDFLR_FloatRange rows = orientation.GetBlockRange(box),
                            other_rows = orientation.GetBlockRange(other_box);
  const CJXQDFLR_FloatRange common = rows.Intersection(other_rows);
  if (!common.HasLength()) return false;
  // Rows 0 to 10 and 6 to 16 share 4, less than half of the 16 they span together, and so are on
  // different levels. The second condition spares a low box that lies within a high one, such as a
  // hyphen beside a letter.
  CJXQDFLR_FloatRange both = rows;
  both.Union(other_rows);
  if (both.Length() / 2 > common.Length() &&
      common.Length() < kNearlyAll * std::min(rows.Length(), other_rows.Length())) {
    return false;
  }
  if (middles_meet(rows, other_rows)) return true;
  // Otherwise both must be shifted the same way by nearly as much. Shifts of 3 and 3.2 pass, 3 and
  // 3.5 do not, and a zero shift makes the product fail.
  const float shift = std::fabs(span.GetAttr(attr::kBaselineShift));
  const float other_shift = std::fabs(other.GetAttr(attr::kBaselineShift));
  return span.GetAttr(attr::kBaselineShift) * other.GetAttr(attr::kBaselineShift) > 0 &&
         kAlike * shift > other_shift && kAlike * other_shift > shift;
}

// ---- The nearest text that shows where the line's baseline is

constexpr float kAboutEqual = 1.2f;

// For positive values: 4 goes with 4.7 but not with 5. Two negative ones that are the same would
// fail, so callers turn the signs.
bool AreAboutEqual(float a, float b) { return kAboutEqual * a > b && a < kAboutEqual * b; }

// Walks back from the span and then, if nothing was decided, ahead unless the span is lowered. It
// keeps a reference to the Position and remembers subscripts it has passed, so an object serves
// for one Find.
class ReferenceSearch {
 public:
  ReferenceSearch(const Position& at, BlockOrientation orientation)
      : at_(at),
        orientation_(orientation),
        own_(orientation.SelectAxisPair(BoxOf(at.span))),
        reach_(5 * orientation.GetBlockRange(BoxOf(at.line)).Length()),
        shift_(at.span.GetAttr(attr::kBaselineShift)) {}

  const Element* Find() {
    for (size_t i = at_.index; i-- > 0;) {
      const Element& other = *at_.siblings()[i];
      if (!IsSpanOrLink(other) || other.HasAttr(attr::kDecoration)) break;
      if (i + 1 == at_.index && IsPunctuationSpan(other)) {
        if (!at_.next()) continue;
        break;
      }
      switch (JudgeBefore(other, /*is_next=*/i + 1 == at_.index)) {
        case Verdict::kPassOver:
          continue;
        case Verdict::kNone:
          return nullptr;
        case Verdict::kFound:
          return own_.lo - EndOf(other) <= reach_ ? &other : nullptr;
      }
    }
    return shift_ >= 0 ? FindBehind() : nullptr;
  }

 private:
  enum class Verdict : uint8_t { kPassOver, kNone, kFound };

  float EndOf(const Element& other) const { return orientation_.SelectAxisPair(BoxOf(other)).hi; }

  Verdict JudgeBefore(const Element& other, bool is_next) {
    constexpr float kHardlyRaised = 0.05f;
    const float shift = other.GetAttr(attr::kBaselineShift);
    // Takes back the factor 5 of the constructor; the two must change together.
    const float line_height = reach_ / 5;
    if (shift_ < 0 && shift > 0 && shift < kHardlyRaised * line_height && is_next) return Verdict::kFound;
    if (shift_ > 0 && shift > 0) {
      // An equally raised neighbour says nothing about the baseline and is passed, unless a
      // subscript lies between.
      if (AreAboutEqual(shift_, shift)) return passed_subscript_ ? Verdict::kNone : Verdict::kPassOver;
    } else if (shift_ < 0 && shift < 0) {
      if (AreAboutEqual(-shift_, -shift)) return Verdict::kPassOver;
    } else if (shift_ > 0 && shift < 0) {
      if (-shift >= 1 && !IsNumberingSpan(at_.span) &&
          !(BoxOf(at_.span).bottom > orientation_.GetBlockRange(BoxOf(other)).Center())) {
        return Verdict::kNone;
      }
      if (AreAboutEqual(shift_, -shift)) return Verdict::kPassOver;
      if (HasCode(other, attr::kScriptValue, Script::kSubscript)) {
        passed_subscript_ = true;
        return Verdict::kPassOver;
      }
    } else {
      return Verdict::kNone;
    }
    return BoxOf(other).IsDotLike() ? Verdict::kPassOver : Verdict::kFound;
  }

  const Element* FindBehind() const {
    for (size_t i = at_.index + 1; i < at_.siblings().size(); ++i) {
      const Element& other = *at_.siblings()[i];
      if (!IsSpanOrLink(other) || other.HasAttr(attr::kDecoration)) return nullptr;
      if (BoxOf(other).IsDotLike() || AreAboutEqual(shift_, other.GetAttr(attr::kBaselineShift))) continue;
      return orientation_.SelectAxisPair(BoxOf(other)).lo - own_.hi <= reach_ ? &other : nullptr;
    }
    return nullptr;
  }

  const Position& at_;
  const BlockOrientation orientation_;
  const CJXQDFLR_FloatRange own_;  // along the line
  const float reach_;
  const float shift_;
  bool passed_subscript_ = false;
};

// ---- The decision

struct ScriptMeasures {
  float shift;  // up, from where the reference stands
  float height;
  float line_height;       // NaN when it is not known
  float reference_height;  // NaN without a reference
};

// Such as "=" and "−". Their height says nothing about their size.
bool IsFlatSign(char32_t c, const CJXQDFLR_Rect& glyph) {
  return GetCharClass(c) == base::CharClass::MathSymbol && glyph.LongSide() > 2 * glyph.ShortSide();
}

// Its height across the line; of a lone numeral, that of the character alone, and of a flat sign that of its
// font.
float HeightOf(const Element& span, BlockOrientation orientation) {
  const float height = orientation.GetBlockRange(BoxOf(span)).Length();
  const CJXQDFLR_TextElement* text = Content(span).size() == 1 ? AsTextElement(Content(span)[0]) : nullptr;
  if (!text || text->GetCharCount() != 1) return height;
  const int index = text->GetCharIntRange().begin;
  const CJXQDFLR_Rect glyph = text->GetCharFontClippedBBox(index);
  if (IsScriptNumber(text->GetText())) return orientation.GetBlockRange(glyph).Length();
  // The larger of the two, so a minus whose span is 1 high in type of size 10 measures 10 and is
  // not taken for small type.
  return IsFlatSign(text->GetCharCodePoint(index), glyph)
             ? std::max(height, GetElementFontSize(*text).value_or(0))
             : height;
}

bool IsSuperscript(const Element& span, const ScriptMeasures& m) {
  // Negated so that an unknown line height, which is NaN, gives no. The reference height may be
  // NaN as well: its comparisons then fail and the others decide.
  if (!(m.height <= 0.75f * m.line_height)) return false;
  return m.shift >= 0.35f * m.line_height ||
         ((m.shift >= 0.2f * m.line_height || m.shift >= 0.5f * m.height) &&
          m.height <= 0.5f * m.line_height) ||
         (m.shift >= 0.2f * m.line_height && (IsNumberingSpan(span) || EndsWithStarMark(span))) ||
         (m.shift >= 0.18f * m.line_height &&
          (m.height <= 0.75f * m.reference_height || m.shift >= 0.25f * m.reference_height));
}

bool IsSubscript(const Element& span, const ScriptMeasures& m) {
  const float down = -m.shift;
  if (!(m.height <= 0.8f * m.line_height)) return false;
  return down >= 0.35f * m.line_height ||
         (down >= 0.05f * m.line_height &&
          (m.height <= 0.5f * m.line_height || IsNumberingSpan(span) ||
           m.height <= 0.75f * m.reference_height || down >= 0.05f * m.reference_height));
}

// Scanned words never stand quite level, and "more" is only half as high as its line.
bool IsUnevenWord(const Element& span, const Element* reference, float shift) {
  constexpr float kAsLarge = 0.9f, kUneven = 0.12f;  // of the type size
  // Single characters and numbers are left to the measures, as they may well be marks. With a
  // reference of size 10, a word above 9 that is shifted by less than 1.2 is level.
  if (!reference || TextOf(Content(span)).size() < 2 || IsNumberingSpan(span)) return false;
  const float size = MeanFontSize(*reference).value_or(kNaN);
  return MeanFontSize(span).value_or(kNaN) > kAsLarge * size && std::fabs(shift) < kUneven * size;
}

Script ClassifySpanScript(const Position& at) {
  const Element &line = at.line, &span = at.span;
  const BlockOrientation orientation = line.GetOrientation();
  // These characters say themselves that they are scripts, so the neighbours are not asked; the
  // half of the line in which they stand decides which.
  if (HasOnlyRaisedCharacters(span)) {
    return BoxOf(span).Vertical().Center() > BoxOf(line).Vertical().Center() ? Script::kSuperscript
                                                                             : Script::kSubscript;
  }
  if (IsDropCapLeadSpan(line, span)) return Script::kNone;
  const bool runs_level = orientation.GetWritingDirection() == WritingDirection::kLeftToRight ||
                          orientation.GetWritingDirection() == WritingDirection::kRightToLeft;
  const Element* reference = nullptr;
  // The questions about neighbours are only told for horizontal lines that hold several things.
  if (runs_level && at.siblings().size() >= 2) {
    if (IsFarFromNeighbours(at) || IsWithoutTextNeighbours(at)) return Script::kNone;
    const Element* previous = FindPrecedingAdjacentSpan(at);
    // A neighbour on the same level rules a script out, but not if it already has a script value:
    // then the span may continue that mark.
    if (previous && (IsDropCapLeadSpan(line, *previous) ||
                     (!previous->HasAttr(attr::kScriptValue) &&
                      (IsSameScriptLevel(span, *previous, orientation) || IsPunctuationSpan(span))))) {
      return Script::kNone;
    }
    reference = ReferenceSearch(at, orientation).Find();
  }

  ScriptMeasures m{
      .shift = span.GetAttr(attr::kBaselineShift),
      .height = HeightOf(span, orientation),
      .line_height = span.GetAttr(attr::kLineHeight, kNaN),
      .reference_height = reference ? orientation.GetBlockRange(BoxOf(*reference)).Length() : kNaN};
  // The reference's own shift counts when it points the other way.
  const float other = reference ? reference->GetAttr(attr::kBaselineShift) : 0;
  // A span raised by 3 after a reference lowered by 1 is raised by 4; after one raised by 1 it
  // stays at 3.
  if (m.shift >= 0 ? other < 0 : other > 0) m.shift -= other;
  // Needs the corrected shift, and has to come before the two tests, which could take a scanned
  // word for a mark.
  if (IsUnevenWord(span, reference, m.shift)) return Script::kNone;
  if (m.shift > 0 && (runs_level || !IsPunctuationSpan(span)) && IsSuperscript(span, m))
    return Script::kSuperscript;
  if (m.shift < 0 && !IsPunctuationSpan(span) && IsSubscript(span, m)) return Script::kSubscript;
  return Script::kNone;
}

// A power above an index: both are small, and follow their letter without a blank.
void ClassifyIndexPair(const Element& stack, const Element& letter, BlockOrientation orientation) {
  constexpr float kSmaller = 0.85f, kNoBlank = 0.2f;
  const StructureSpan rows = Children(stack);
  // Without a known size of the letter nothing is small enough, and the stack is left alone. A
  // letter of size 10 takes rows below 8.5 and a blank up to 2.
  const float size = MeanFontSize(letter).value_or(0);
  const auto is_small = [&](const Element* row) {
    return row->Is(StructureType::kSpan) && row->IsLeaf() &&
           MeanFontSize(*row).value_or(kNaN) < kSmaller * size;
  };
  if (rows.size() != 2 || !letter.Is(StructureType::kSpan) || !std::ranges::all_of(rows, is_small) ||
      ReadingFrame(orientation).GapAlong(BoxOf(letter), BoxOf(stack)) > kNoBlank * size) {
    return;
  }
  rows[0]->SetAttr(attr::kScriptValue, Script::kSuperscript);
  rows[1]->SetAttr(attr::kScriptValue, Script::kSubscript);
}

}  // namespace

void ClassifyLineScripts(Supplement&, CJXQDFLR_StructureElement& line) {
  if (line.GetContents().Count() < 2 || line.GetOrientation().GetRotation() == BlockRotation::kOblique)
    return;
  const auto classify = [&](Element& span, size_t index, const Element* before_in_link) {
    if (!MayBeRaised(span)) return;
    // Set at once, because the spans that follow look at the values of those before them.
    const Script script = ClassifySpanScript({line, span, index, before_in_link});
    if (script != Script::kNone) span.SetAttr(attr::kScriptValue, script);
  };
  const StructureSpan children = Children(line);
  // Leading children are passed, but the index still counts them, as Position needs it among all
  // children.
  for (size_t i = LeadingChildren(line).size(); i < children.size(); ++i) {
    if (children[i]->IsLeaf()) {
      classify(*children[i], i, nullptr);
    } else if (children[i]->GetContentsKind() == ContentsKind::kStacked && i > 0) {
      ClassifyIndexPair(*children[i], *children[i - 1], line.GetOrientation());
    } else if (children[i]->Is(StructureType::kLink)) {
      const Element* before = nullptr;
      // Every part keeps the index of its link; the part before is passed along just when it is a
      // span.
      for (Element* part : MainChildren(*children[i])) {
        classify(*part, i, before);
        before = part->Is(StructureType::kSpan) ? part : nullptr;
      }
    }
  }
}

}  // namespace layout
