// How selected words and paragraphs look.

#include "pdf/edit/word_properties.h"

#include <algorithm>
#include <cmath>

#include "base/text/unicode_classes.h"
#include "pdf/edit/edit.h"

namespace {

using enum pdf::TextProperty;
using pdf::TextProperty;

constexpr float kBoldStroke = 0.028571f;  // of the font size
constexpr uint32_t kAlphaMask = 0xFF000000;

// Differences under the tolerance leave the field as it is and do not count as a change, so
// rounding alone makes no undo step.
bool Assign(float& field, float value) {
  constexpr float kSame = 0.0001f;
  if (std::abs(field - value) < kSame) return false;
  field = value;
  return true;
}

// Floats do not come here, since a plain function is preferred to a template that matches equally
// well. Both arguments must have the same type.
template <class T>
bool Assign(T& field, T value) {
  return std::exchange(field, value) != value;
}

// Takes over only the given bits; the other flags of the word stay. The result is false if those
// bits were the same already.
bool AssignStyle(CJXQPVT_WordProps& props, uint32_t bits, const CJXQPVT_WordProps& wanted) {
  return Assign(props.style_flags, (props.style_flags & ~bits) | (wanted.style_flags & bits));
}

// Synthetic bold strokes its letters, in proportion.
bool AssignSize(CJXQPVT_WordProps& props, float size) {
  constexpr float kLargest = 1638;
  // The limits stop a size only from moving further out. Reducing 1.5 by 1 is refused and leaves
  // 1.5, but a word already at 0.5 may grow to 0.8, and one at 2000 may shrink to 1800.
  if (size < 1 && size < props.font_size) return false;
  if (size > kLargest && size > props.font_size) return false;
  const float old_size = std::exchange(props.font_size, size);
  if (old_size == size) return false;
  // Accents stay on their letters, and words as close to each other; a wider gap sets columns apart.
  if (std::abs(props.extra_advance) < old_size) props.extra_advance *= size / old_size;
  // The stroke follows the size, or enlarged letters would look too thin and reduced ones too
  // heavy: at 12 points it is about 0.34.
  if (props.render_mode == 2) props.stroke_width = size * kBoldStroke;
  return true;
}

// Also what is typed into an empty paragraph may be bold; its font is not known yet.
bool AssignTypingProperty(TextProperty property, const CJXQPVT_WordProps& wanted, CJXQPVT_WordProps& props) {
  switch (property) {
    case kFont:
      return Assign(props.font_index, wanted.font_index);
    case kBold:
      return AssignStyle(props, pdf::word_style::kSyntheticBold, wanted);
    case kItalic:
      return AssignStyle(props, pdf::word_style::kSyntheticItalic, wanted);
    default:
      return pdf::AssignProperty(property, wanted, props);
  }
}

// Relies on the order of TextProperty: paragraph properties come first and kAlignment is the last
// of them. A word property placed before it would be looked for in the wrong argument of
// SetRichTextProp.
constexpr bool IsOfSections(TextProperty property) { return property <= kAlignment; }

// With all that depends on the font.
void AssignFont(CJXQPVT_WordProps& props, const CJXQPVT_WordProps& wanted) {
  // A character code is valid for one font only, so a new font brings its own code, while a word
  // whose font stays keeps the one it has. The comparison must come before the next line, which
  // makes both fonts equal.
  if (props.font_index != wanted.font_index) props.char_code = wanted.char_code;
  props.font_index = wanted.font_index;
  props.extra_advance = wanted.extra_advance;
  props.baseline_offset = wanted.baseline_offset;
  props.requested_font_index = wanted.requested_font_index;
}

void AssignFontAndStyle(CJXQPVT_WordProps& props, const CJXQPVT_WordProps& wanted) {
  AssignFont(props, wanted);
  // Replaces all flags, underline and highlight included, unlike AssignStyle, which touches chosen
  // bits.
  props.style_flags = wanted.style_flags;
}

}  // namespace

// Works on a copy, so the word that is passed in keeps its glyph and position.
CJXQPVT_WordProps pdf::LookOf(CJXQPVT_WordProps word) {
  word.char_code = kNoCharCode;
  word.on_page = {};
  word.laid_out = {};
  word.style_flags &= ~word_style::kOfOneWord;
  return word;
}

bool pdf::IsAccent(char16_t character) {
  constexpr char16_t kFirstSpacing = 0x2B0, kLastSpacing = 0x2FF;  // some are letters by their class
  return GetCharClass(character) == base::CharClass::ModifierSymbol ||
         base::InRange(character, kFirstSpacing, kLastSpacing);
}

// Fonts, bold, italic and paragraph properties end in the default case and change nothing; callers
// deal with them before they come here.
bool pdf::AssignProperty(TextProperty property, const CJXQPVT_WordProps& wanted, CJXQPVT_WordProps& props) {
  switch (property) {
    case kFontSize:
      return AssignSize(props, wanted.font_size);
    case kEnlarge:
      // Here the wanted size is a step, not a size: 12 with a step of 2 becomes 14. AssignSize
      // applies its limits to the result.
      return AssignSize(props, props.font_size + wanted.font_size);
    case kReduce:
      return AssignSize(props, props.font_size - wanted.font_size);
    case kColor:
      // Colour and opacity share one value and are set apart from each other. A fill of 0x80FF0000
      // that is given the colour 0xFF00FF00 becomes 0x8000FF00 and stays half transparent.
      return Assign(props.fill_color, (props.fill_color & kAlphaMask) | (wanted.fill_color & ~kAlphaMask));
    case kOpacity:
      return Assign(props.fill_color, (wanted.fill_color & kAlphaMask) | (props.fill_color & ~kAlphaMask));
    case kScript:
      // The kind alone decides. If it is the same, offset and scale are not taken over either,
      // even where they differ.
      if (!Assign(props.script_kind, wanted.script_kind)) return false;
      props.baseline_offset = wanted.baseline_offset;
      props.script_scale = wanted.script_scale;
      return true;
    case kUnderline:
      return AssignStyle(props, pdf::word_style::kUnderline, wanted);
    case kStrikeOut:
      return AssignStyle(props, pdf::word_style::kStrikeOut, wanted);
    case kHighlight: {
      // Stored first so that flag and colour are both assigned; joined directly by a
      // short-circuiting operator, one change could skip the other. Switching the highlight off
      // leaves the old colour in place.
      const bool changed = AssignStyle(props, pdf::word_style::kHighlight, wanted);
      return (wanted.HasStyle(pdf::word_style::kHighlight) &&
              Assign(props.highlight_color, wanted.highlight_color)) ||
             changed;
    }
    case kCharSpace:
      return Assign(props.char_space, wanted.char_space);
    case kExtraAdvance:
      return Assign(props.extra_advance, wanted.extra_advance);
    case kHorzScale:
      return Assign(props.horz_scale, wanted.horz_scale);
    default:
      return false;
  }
}

// ---- Changes that can be undone ----

CJXQPVT_WordRange CJXQ_Edit::NormalizedSelection() const {
  Range range = GetSelectWordRange();
  text_.UpdateWordPlace(range.begin);
  text_.UpdateWordPlace(range.end);
  return range;
}

// Hands a copy of each word in the range to `change` and writes it back only if that returns true.
// All words together make one undo item, and none is added when nothing changed. Layout is left to
// the caller.
bool CJXQ_Edit::ChangeWords(const Range& range, const std::function<bool(CJXQPVT_Word&)>& change) {
  pdf::TextSlice before;
  pdf::TypesetState before_change;
  if (undo_enabled_) {
    // Both copies must be taken before the loop, which overwrites the words in place.
    before = text_.CopyText(range);
    before_change = text_.GetTypesetState();
  }
  bool changed = false;
  auto it = text_.GetIterator();
  it.SetAt(range.begin);
  // The iterator steps before it reads, so the first word is the one behind range.begin, and the
  // word at range.end is included.
  while (it.NextWord() && it.GetAt() <= range.end) {
    std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word || !change(*word)) continue;
    // Rich text keeps the font index in two places, which must agree.
    if (IsRichText()) word->font_index = word->props.font_index;
    changed |= it.SetWord(*word);
  }
  if (changed && undo_enabled_) {
    const pdf::CaretState caret = GetCaretState();
    // A change of looks does not move the caret, so the same state serves for undo and redo.
    AddEditUndoItem(std::make_unique<pdf::TextChange>(*this, std::move(before_change), range.begin,
                                                      std::move(before), text_.CopyText(range), caret,
                                                      caret));
  }
  return changed;
}

// The counterpart of ChangeWords for paragraphs: `change` gets an index, alters the paragraph
// itself and reports whether it did. Only altered paragraphs are recorded, with their looks before
// and after, in a single undo item.
bool CJXQ_Edit::ChangeSections(const std::vector<int>& sections, const std::function<bool(int)>& change) {
  std::vector<pdf::SectionChange::Section> changed;
  pdf::TypesetState before_change = text_.GetTypesetState();
  for (const int section : sections) {
    // Has to be read before `change` runs, which writes into the text directly.
    pdf::SectionLook before = text_.GetSectionLook(section);
    if (change(section)) changed.push_back({section, std::move(before), text_.GetSectionLook(section)});
  }
  if (changed.empty()) return false;
  if (undo_enabled_) {
    AddEditUndoItem(std::make_unique<pdf::SectionChange>(*this, std::move(before_change), std::move(changed),
                                                         GetCaretState()));
  }
  return true;
}

void CJXQ_Edit::ShowPropChange(const Range& range) {
  RelayoutAll();
  // New shapes can have other widths, so the lines are laid out a second time, but only if Shape
  // reports a change.
  if (Shape(range)) RelayoutAll();  // letters join within one font and size
  ShowChange();
}

// ---- One property at a time ----

bool CJXQ_Edit::SetRichTextProp(TextProperty property, const CJXQPVT_SecProps* section,
                                const CJXQPVT_WordProps* words) {
  // A paragraph property needs `section` and a word property needs `words`; the other pointer may
  // be null and is not read.
  if (!IsReady() || !IsRichText() || (IsOfSections(property) ? !section : !words)) return false;
  const Range range = NormalizedSelection();
  std::vector<int> sections;
  for (int i = range.begin.section; i <= range.end.section; ++i) sections.push_back(i);

  // Changes to paragraphs and to words are two undo items; the group lets one undo take back both.
  // Nothing may return before EndGroupUndo.
  BeginGroupUndo();
  bool changed = ChangeSections(sections, [&](int index) {
    if (IsOfSections(property)) {
      CJXQPVT_SecProps props = text_.GetSecProps(index).value_or(CJXQPVT_SecProps{});
      const bool differs = property == kLineSpacing     ? Assign(props.line_spacing, section->line_spacing)
                           : property == kSectionIndent ? Assign(props.indent, section->indent)
                                                        : Assign(props.alignment, section->alignment);
      // A spacing that is set explicitly replaces the one kept for the inside of the paragraph. It
      // is stored only if the line spacing differs.
      if (property == kLineSpacing) props.inner_spacing.reset();
      return differs && text_.SetSecProps(index, props);
    }
    // The look a paragraph keeps for itself changes only if the selection covers its beginning.
    // With a selection from the middle of paragraph 2 into paragraph 4, paragraphs 3 and 4 take
    // the property and paragraph 2 does not.
    const bool has_begin = index > range.begin.section || range.begin.word < 0;
    auto it = text_.GetIterator();
    it.SetAt({index, 0, -1});
    std::optional<CJXQPVT_Section> record = it.GetSection();
    return has_begin && record && AssignTypingProperty(property, *words, record->word_props) &&
           it.SetSection(*record);
  });
  if (!IsOfSections(property)) {
    // The compound assignment runs ChangeWords even if a paragraph has changed already, which a
    // short-circuiting `||` would not.
    changed |= ChangeWords(range, [&](CJXQPVT_Word& word) {
      CJXQPVT_WordProps& props = word.props;
      switch (property) {
        case kFontAndStyle:
          AssignFontAndStyle(props, *words);
          // Counts as a change without comparing, so the word is written back in any case.
          return true;
        case kFont:
          AssignFont(props, *words);
          return true;
        case kBold:
          return SetSyntheticStyle(props, /*bold=*/true, words->HasStyle(pdf::word_style::kSyntheticBold));
        case kItalic:
          return SetSyntheticStyle(props, /*bold=*/false, words->HasStyle(pdf::word_style::kSyntheticItalic));
        default:
          return pdf::AssignProperty(property, *words, props);
      }
    });
  }
  EndGroupUndo();
  if (changed) ShowPropChange(range);
  return changed;
}

bool CJXQ_Edit::SetRichLineSpacing(float spacing) {
  // Only the field that belongs to the property is read, so the others can keep their defaults
  // here and in the setters below.
  const CJXQPVT_SecProps props{.line_spacing = spacing};
  return SetRichTextProp(kLineSpacing, &props, nullptr);
}
bool CJXQ_Edit::SetRichSectionIndent(float indent) {
  const CJXQPVT_SecProps props{.indent = indent};
  return SetRichTextProp(kSectionIndent, &props, nullptr);
}
bool CJXQ_Edit::SetRichAlignment(pdf::TextAlignment alignment) {
  const CJXQPVT_SecProps props{.alignment = alignment};
  return SetRichTextProp(kAlignment, &props, nullptr);
}
bool CJXQ_Edit::SetRichFontIndex(int font_index) {
  return SetRichWordProp(kFont, {.font_index = font_index});
}
bool CJXQ_Edit::SetRichFontSize(float size) { return SetRichWordProp(kFontSize, {.font_size = size}); }
bool CJXQ_Edit::SetRichTextColor(uint32_t argb) { return SetRichWordProp(kColor, {.fill_color = argb}); }
bool CJXQ_Edit::SetRichScript(pdf::ScriptKind kind) {
  const float scale = kind == pdf::ScriptKind::Normal ? 1 : pdf::kSmallScript;
  return SetRichWordProp(kScript, {.script_kind = kind, .script_scale = scale});
}
bool CJXQ_Edit::SetRichUnderline(bool on) {
  return SetRichWordProp(kUnderline, {.style_flags = on ? pdf::word_style::kUnderline : 0});
}
bool CJXQ_Edit::SetRichStrikeOut(bool on) {
  return SetRichWordProp(kStrikeOut, {.style_flags = on ? pdf::word_style::kStrikeOut : 0});
}
bool CJXQ_Edit::SetRichCharSpace(float space) { return SetRichWordProp(kCharSpace, {.char_space = space}); }
bool CJXQ_Edit::SetRichHorzScale(int percent) { return SetRichWordProp(kHorzScale, {.horz_scale = percent}); }
bool CJXQ_Edit::SetRichBold(bool on) {
  return SetRichWordProp(kBold, {.style_flags = on ? pdf::word_style::kSyntheticBold : 0});
}
bool CJXQ_Edit::SetRichItalic(bool on) {
  return SetRichWordProp(kItalic, {.style_flags = on ? pdf::word_style::kSyntheticItalic : 0});
}

// ---- Several at a time ----

bool CJXQ_Edit::SetSelFontAndSize(int font_index, float size) {
  // Unlike SetRichTextProp, this returns true whenever the arguments are acceptable, even if no
  // word changed.
  if (!IsReady() || font_index < 0 || size <= 0 || !IsSelected()) return false;
  const Range range = NormalizedSelection();
  ChangeWords(range, [&](CJXQPVT_Word& word) {
    const bool resized = AssignSize(word.props, size);
    // The size is assigned before this line, so it takes effect whether or not the font changes.
    // Index 0 leaves the font alone.
    if (font_index == 0 || !Assign(word.props.font_index, font_index)) return resized;
    // The old code would pick a wrong glyph in the new font.
    word.props.char_code = pdf::kNoCharCode;
    return true;
  });
  ShowPropChange(range);
  return true;
}

void CJXQ_Edit::SetWordPropsByIndex(const std::map<int, CJXQPVT_WordProps>& props) {
  // The range below is made from the first and last key, which an empty map does not have.
  if (!IsReady() || props.empty()) return;
  // Places count gaps: that behind the first word is 1.
  const Range range{text_.WordIndexToWordPlace(props.begin()->first - 1),
                    text_.WordIndexToWordPlace(props.rbegin()->first)};
  // The map is sorted, so its first and last keys bound the range. Keys 4 and 9 give the gaps 3 to
  // 9, and the words between them that have no entry are passed over.
  ChangeWords(range, [&](CJXQPVT_Word& word) {
    const auto wanted = props.find(text_.WordPlaceToWordIndex(word.place));
    if (wanted == props.end()) return false;
    AssignFontAndStyle(word.props, wanted->second);
    return true;
  });
  Paint();
}

// Without undo, as turning the box is undone as a whole.
bool CJXQ_Edit::SetWordMatrix(const Place& place, const CJXQ_Matrix& matrix) {
  auto it = text_.GetIterator();
  it.SetAt(place);
  std::optional<CJXQPVT_Word> word = it.GetWord();
  if (!word) return false;
  word->props.text_matrix = matrix;
  return it.SetWord(*word);
}

bool CJXQ_Edit::RotateText(const CJXQ_FloatRect& new_plate, const CJXQ_Matrix& matrix, bool undo) {
  if (!IsReady()) return false;
  // ChangeWords looks at this member to decide whether to record, so it is switched for the
  // duration and then put back to what the caller had, not simply to true.
  const bool was_enabled = std::exchange(undo_enabled_, undo);
  // Measured before the words are turned, because MoveText needs the old rectangles.
  const CJXQ_FloatRect plate = GetPlateRect(), content = GetContentRect();
  BeginGroupUndo();
  ChangeWords(GetWholeWordRange(), [&](CJXQPVT_Word& word) {
    word.props.text_matrix.Concat(matrix);
    return true;
  });
  MoveText(plate, new_plate, content, new_plate, undo);
  EndGroupUndo();
  undo_enabled_ = was_enabled;
  return true;
}
