/*
 * Changes the content of an editable text: words go into sections or out of them, sections are
 * split and joined, and their properties are set, while breaking lines is left to the next
 * typesetting. Initialize has to run first, because it makes the section that the other steps
 * need. InsertText and InsertWords both build their words with MakeWord, which settles the font,
 * and hand them to CSection::Insert. A place names a section, a line and the word before the
 * caret, with -1 at the head. Line properties outlive a change of words, so HangOf and FollowLabel
 * bracket such changes to keep wrapped lines below the text of a list item.
 */
#include "pdf/edit/text/variable_text.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <limits>

#include "base/utf8.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/edit/text/typesetting.h"

namespace {

// The first section of rich text begins with this size. SetText keeps it unless its style names
// word properties.
constexpr float kFirstRichSize = 18;
constexpr float kSameIndent = 0.1f;
// A spacing below this counts as not given, and the section's own is taken instead.
constexpr float kNoSpacing = std::numeric_limits<float>::epsilon();

// Cuts the next paragraph off the front of `text`. CR LF and LF CR are one break.
std::u16string_view TakeParagraph(std::u16string_view& text, bool& has_break) {
  const auto end = std::ranges::find_if(text, pdf::IsBreakUnit);
  const std::u16string_view paragraph(text.begin(), end);
  text.remove_prefix(paragraph.size());
  // Tells a break at the very end from the end of the text, as `text` is empty after both.
  // InsertText thus turns "a\n" into two sections, of which the second is empty.
  has_break = !text.empty();
  if (has_break) {
    // Only two different units make one break. "a\r\nb" yields "a" and "b", but "a\n\nb" yields
    // "a", an empty paragraph and "b".
    const bool is_pair = text.size() > 1 && pdf::IsBreakUnit(text[1]) && text[1] != text[0];
    text.remove_prefix(is_pair ? 2 : 1);
  }
  return paragraph;
}

}  // namespace

IJXQPDF_VariableText_Provider* CJXQPDF_VariableText::SetProvider(IJXQPDF_VariableText_Provider* provider) {
  ++settings_;
  return std::exchange(provider_, provider);
}

void CJXQPDF_VariableText::SetPlateRect(const CJXQ_FloatRect& rect) {
  // The comparison has to come before the base class takes the new rectangle. A new width can move
  // line breaks; height and position count only while the font size is fitted to the plate.
  if (rect.Width() != GetPlateRect().Width() || (auto_font_size_ && rect != GetPlateRect())) ++settings_;
  CJXQPDF_EditContainer::SetPlateRect(rect);
}

float CJXQPDF_VariableText::GetRoomAbove(pdf::VerticalAlignment alignment) const {
  if (alignment == pdf::VerticalAlignment::Top) return 0;
  const float room = GetPlateRect().Height() - GetContentRect().Height();
  // Only text of several sections is held at the top when it is too tall. Other text gets a
  // negative room and spills over: content 14 high in a plate 10 high stands at -2 in the middle
  // and at -4 at the bottom.
  if (IsMultiLine() && room < 0) return 0;
  return alignment == pdf::VerticalAlignment::Middle ? room / 2 : room;
}

void CJXQPDF_VariableText::Initialize() {
  if (IsValid()) return;
  CJXQPVT_SectionInfo info;
  // Rich text needs section properties from the start, since InsertSection copies them from the
  // section before. Rich text and the provider therefore have to be set before this call; a second
  // call returns early and changes nothing.
  if (rich_text_) {
    info.sec_props.emplace();
    info.word_props = {.font_index = provider_ ? provider_->GetDefaultFontIndex() : -1,
                       .font_size = kFirstRichSize};
  }
  AddSection(0, std::move(info));
  sections_[0]->line_props.emplace_back();
}

// ---- Sections ----

CSection* CJXQPDF_VariableText::SectionAt(int index) {
  return index >= 0 && index < GetSectionCount() ? sections_[index].get() : nullptr;
}

const CSection* CJXQPDF_VariableText::SectionAt(int index) const {
  return index >= 0 && index < GetSectionCount() ? sections_[index].get() : nullptr;
}

void CJXQPDF_VariableText::AddSection(int index, CJXQPVT_SectionInfo info) {
  auto section = std::make_unique<CSection>();
  section->info = std::move(info);
  sections_.insert(sections_.begin() + std::clamp(index, 0, GetSectionCount()), std::move(section));
}

void CJXQPDF_VariableText::JoinNextSection(int index) {
  CSection* const section = SectionAt(index);
  CSection* const next = SectionAt(index + 1);
  if (!section || !next) return;
  // The words take on the section they move into. The info, line properties and lines of the next
  // section go with it when it is erased.
  section->Insert(section->EndPlace(index), std::move(next->words));
  sections_.erase(sections_.begin() + index + 1);
}

int CJXQPDF_VariableText::GetTotalWords() const {
  // Starting at -1 makes n sections count n - 1 breaks. Sections of 2, 0 and 3 words give 7. Each
  // half of a surrogate pair is a word of its own here.
  int total = -1;
  for (const auto& section : sections_) total += section->WordCount() + 1;
  return total;
}

int CJXQPDF_VariableText::RoomLeft() const {
  // INT_MAX stands for no limit.
  if (limit_char_ <= 0 && char_array_ <= 0) return INT_MAX;
  const int limit =
      std::min(limit_char_ > 0 ? limit_char_ : INT_MAX, char_array_ > 0 ? char_array_ : INT_MAX);
  // The text may already be longer than its limit, for instance when the limit was set later, so
  // the difference can be negative. With a limit of 10, a comb of 8 cells and 5 words, 3 are left.
  return std::max(limit - GetTotalWords(), 0);
}

bool CJXQPDF_VariableText::IsFull() const { return RoomLeft() == 0; }

// ---- Words ----

int CJXQPDF_VariableText::FontFor(char32_t character, pdf::FontCharset charset) const {
  if (!provider_) return -1;
  const int preferred = provider_->GetDefaultFontIndex();
  // Behind a password character the real one is not shown, so it must not influence the font.
  return password_char_ ? preferred : provider_->GetWordFontIndex(character, charset, preferred);
}

std::shared_ptr<const CJXQPVT_WordProps> CJXQPDF_VariableText::Share(const CJXQPVT_WordProps& props) {
  // Compares with the latest properties only, which is enough for runs of like words. The object
  // is const because many words may hold it: to change one word, give it a new object.
  if (!last_props_ || *last_props_ != props) last_props_ = std::make_shared<CJXQPVT_WordProps>(props);
  return last_props_;
}

// `character` is the whole code point and serves only to choose the font. The word itself stores
// one UTF-16 unit, which for half of a pair would find no proper font.
CJXQPVT_WordInfo CJXQPDF_VariableText::MakeWord(const pdf::NewWord& word, char32_t character) {
  CJXQPVT_WordInfo info{.character = word.character,
                        .charset = word.charset,
                        .continues_cluster = word.continues_cluster,
                        .shaped = word.shaped,
                        .shares_previous_metrics = word.shares_previous_metrics,
                        .glyph_offset_x = word.glyph_offset_x,
                        .glyph_offset_y = word.glyph_offset_y};
  if (!rich_text_) {
    info.font_index = FontFor(character, word.charset);
    return info;
  }
  CJXQPVT_WordProps props;
  if (word.props) {
    props = *word.props;
    // This part goes to the word and is emptied in `props`, so that words which differ in nothing
    // else can still share one object.
    info.laid_out = std::exchange(props.laid_out, {});
  } else {
    props.font_index = FontFor(character, word.charset);
    props.font_size = font_size_;
  }
  info.font_index = props.font_index;
  info.props = Share(props);
  return info;
}

CJXQPVT_WordPlace CJXQPDF_VariableText::InsertWords(const Place& place, std::span<const pdf::NewWord> words) {
  Place at = AdjustLineHeader(place, true);
  at.section = std::min(at.section, GetSectionCount() - 1);
  CSection* const section = SectionAt(at.section);
  // Words beyond the limit are dropped from the end. If none is left, the caller gets its place
  // back unchanged.
  words = words.first(std::min(words.size(), static_cast<size_t>(RoomLeft())));
  if (!section || words.empty()) return place;

  std::vector<CJXQPVT_WordInfo> added;
  added.reserve(words.size());
  for (size_t i = 0; i < words.size(); ++i) {
    char32_t character = words[i].character;
    if (base::IsLowSurrogate(words[i].character)) {  // the pair is shown by one font
      // The first half may have come with an earlier call, when its font had to be chosen without
      // the second. It is then corrected in the section itself. U+D83D followed by U+DE00, for
      // example, gets the font for U+1F600 in both halves.
      CJXQPVT_WordInfo* const before = i > 0                      ? &added.back()
                                       : section->WordAt(at.word) ? &section->words[at.word]
                                                                  : nullptr;
      if (before && base::IsHighSurrogate(before->character)) {
        character = base::CombineSurrogates(before->character, words[i].character);
        added.push_back(MakeWord(words[i], character));
        CJXQPVT_WordInfo *from = &added.back(), *to = i > 0 ? &added[i - 1] : before;
        // Of a letter from a page, the first half knows where on its line it stands.
        if (i > 0 && words[i - 1].props) std::swap(from, to);
        to->font_index = from->font_index;
        to->props = from->props;
        continue;
      }
    }
    added.push_back(MakeWord(words[i], character));
  }
  // Has to be measured before the words go in, since they may change the label. FollowLabel needs
  // the old value to see whether the lines followed it.
  const float hang = HangOf(at.section);
  const Place end = section->Insert(at, std::move(added));
  FollowLabel(at.section, hang);
  return end;
}

CJXQPVT_WordPlace CJXQPDF_VariableText::InsertText(const Place& place, std::u16string_view text,
                                                   pdf::FontCharset charset, const pdf::TextStyle& style) {
  Place at = AdjustLineHeader(place, true);
  for (int room = RoomLeft(); room > 0 && !text.empty();) {
    CSection* const section = SectionAt(std::min(at.section, GetSectionCount() - 1));
    if (!section) return place;
    bool has_break = false;
    const std::u16string_view paragraph = TakeParagraph(text, has_break).substr(0, room);
    std::vector<CJXQPVT_WordInfo> words;
    words.reserve(paragraph.size());
    for (size_t i = 0; i < paragraph.size(); ++i) {
      const char16_t unit = paragraph[i] == u'\t' ? u' ' : paragraph[i];
      const bool is_pair =
          base::IsHighSurrogate(unit) && i + 1 < paragraph.size() && base::IsLowSurrogate(paragraph[i + 1]);
      const char32_t character = is_pair ? base::CombineSurrogates(unit, paragraph[i + 1]) : unit;
      words.push_back(MakeWord({.character = unit, .charset = charset, .props = style.words}, character));
      if (!is_pair) continue;
      // The second half is a copy of the first and so has the same font and properties; only its
      // unit differs.
      words.push_back(words.back());
      words.back().character = paragraph[++i];
    }
    if (!words.empty()) at = section->Insert(at, std::move(words));
    room -= static_cast<int>(paragraph.size());

    if (!has_break || room <= 0) break;
    const Place next = InsertSection(at, style);
    // InsertSection returns the same place when it refuses, in text of one line or when the text
    // is full. The rest of the string is then dropped.
    if (next == at) break;
    at = next;
    // A break uses up one word, as in GetTotalWords. With room for 5, "ab\ncdef" leaves 3 after
    // "ab" and 2 after the break, so "cd" still goes in.
    if (room != INT_MAX) --room;
  }
  return at;
}

void CJXQPDF_VariableText::SetText(std::u16string_view text, pdf::FontCharset charset,
                                   const pdf::TextStyle& style) {
  if (!IsValid()) return;
  // This leaves the first section alone and empty, whatever there was before.
  DeleteWords({GetBeginWordPlace(), GetEndWordPlace()});
  CJXQPVT_SectionInfo& first = sections_[0]->info;
  CJXQPVT_SectionInfo fresh;
  if (rich_text_) {
    fresh.sec_props = style.section ? *style.section : first.sec_props;
    fresh.word_props = style.words ? *style.words : first.word_props;
  }
  // All else in the info, such as the bullet, the direction and the mark for a line of a page,
  // returns to its default.
  first = std::move(fresh);

  if (multi_line_) {
    InsertText(GetBeginWordPlace(), text, charset, style);
    return;
  }
  std::u16string line;  // a single line swallows the breaks
  // InsertText would stop at the first break here, because no second section is allowed. No blank
  // takes the place of a break: "ab\ncd" becomes "abcd".
  std::ranges::copy_if(text, std::back_inserter(line), [](char16_t unit) { return !pdf::IsBreakUnit(unit); });
  InsertText(GetBeginWordPlace(), line, charset, style);
}

// Below a line that stands for itself, a new one is as close as the others are, but not far away.
static float SpacingBelowSingleLine(std::span<const std::unique_ptr<CSection>> sections,
                                    float inner_spacing) {
  constexpr float kFar = 1.5f;  // line heights
  float closest = kFar;
  // The first section has none above it, so its spacing tells nothing. First lines at 1.2 and 1.8
  // give 1.2; 1.8 alone is too far and gives `inner_spacing`.
  for (size_t i = 1; i < sections.size(); ++i) {
    if (!sections[i]->line_props.empty())
      closest = std::min(closest, sections[i]->line_props.front().spacing);
  }
  return closest < kFar ? closest : inner_spacing;
}

CJXQPVT_WordPlace CJXQPDF_VariableText::InsertSection(const Place& place, const pdf::TextStyle& style,
                                                      bool carry_lines, float first_spacing) {
  if (!multi_line_ || IsFull()) return place;
  Place at = place;
  UpdateWordPlace(at);
  CSection* const old = SectionAt(at.section);
  if (!old) return place;

  CJXQPVT_SectionInfo info{.reorder_enabled = old->info.reorder_enabled,
                           .direction = old->info.direction,
                           .drawn_bullet = old->info.drawn_bullet,
                           .has_number_on_bullet = old->info.has_number_on_bullet};
  if (rich_text_) {
    info.sec_props = style.section ? *style.section : old->info.sec_props;
    if (style.words) info.word_props = *style.words;
    // Properties given by a style keep their spacing unless lines are carried over. Otherwise a
    // section with an inner spacing gets a new distance, which also replaces the caller's
    // `first_spacing`.
    const bool is_typed = carry_lines || !style.section;
    if (is_typed && info.sec_props && info.sec_props->inner_spacing)
      first_spacing = info.sec_props->line_spacing =
          info.sec_props->spacing_below ? *info.sec_props->spacing_below
                                        : SpacingBelowSingleLine(sections_, *info.sec_props->inner_spacing);
  }
  // The items of lists begin with their label. A new paragraph gets none and begins below their text, unless
  // it takes the label along.
  const CTypeset typeset(*this, at.section);
  // `at.word + 1` words stay behind. If the text begins at word 2, a break behind word 0 falls
  // inside the label and takes its rest along, while one behind word 1 leaves the label whole.
  const bool takes_label = style.begins_below_label || typeset.FindTextBehindLabel() > at.word + 1;
  const float label =
      carry_lines && keeps_line_heights_ && !takes_label && info.sec_props ? typeset.WidthOfLabel() : 0;
  const bool has_label = typeset.FindTextBehindLabel() > 0;
  const float gaps_begin = std::max(typeset.BeginOfGaps(), 0.0f);
  // The label was measured above because the split takes words from the old section. `old` stays
  // valid when the vector grows, as sections are held by pointer.
  AddSection(at.section + 1, std::move(info));
  CSection& added = *sections_[at.section + 1];

  const int kept = std::clamp(at.word + 1, 0, old->WordCount());
  added.Insert({at.section + 1, 0, -1}, {std::make_move_iterator(old->words.begin() + kept),
                                         std::make_move_iterator(old->words.end())});
  // In new text, neither the paragraph below an item nor one with a label of its own has the old lines.
  const bool begins_anew =
      !keeps_line_heights_ && (has_label || CTypeset(*this, at.section + 1).FindTextBehindLabel() > 0);
  // Erase removes the words behind the first index up to and including the second, so kept - 1
  // spares the kept ones. What goes here has already been moved from.
  old->Erase(kept - 1, old->WordCount() - 1);

  if (carry_lines) {
    const std::vector<CJXQPVT_LineProps>& lines = old->line_props;
    if (lines.size() == 1) {
      CJXQPVT_LineProps first = lines[0];
      first.indent += label;
      const bool takes_own = first_spacing < kNoSpacing && added.info.sec_props;
      first.spacing = takes_own ? added.info.sec_props->line_spacing : first_spacing;
      added.line_props = {first};
    } else if (at.line >= 0 && at.line < std::ssize(lines)) {
      CJXQPVT_LineProps first = lines[std::max(at.line, 1)];
      // The items of lists begin with their label, which the new paragraph lacks.
      first.indent =
          takes_label || kept == 0 || begins_anew ? lines[0].indent : std::max(first.indent, lines[0].indent);
      added.line_props = {first};
      if (!begins_anew)
        added.line_props.insert(added.line_props.end(), lines.begin() + at.line + 1, lines.end());
    }
    if (!added.line_props.empty()) added.line_props[0].gaps_begin = gaps_begin;
    if (!old->lines.empty()) {
      CJXQPVT_LineInfo line = old->lines.back();
      line.word_count = 0;
      line.begin_word = line.end_word = -1;
      added.lines = {line};
    }
  }
  return {at.section + 1, 0, -1};
}

// ---- Deleting ----

float CJXQPDF_VariableText::HangOf(int section) {
  const bool is_wrapped_new_text = !keeps_line_heights_ && sections_[section]->line_props.size() > 1;
  return is_wrapped_new_text ? CTypeset(*this, section).Hang() : 0;
}

// Lines that began behind their label do so with another label, too. They may have been set in another size.
void CJXQPDF_VariableText::FollowLabel(int section, float old_hang) {
  const float hang = HangOf(section);
  std::vector<CJXQPVT_LineProps>& lines = sections_[section]->line_props;
  // `lines[1]` exists because HangOf gives 0 for fewer than two entries, and two zeros return
  // first; line_props must therefore keep its size between the two calls. Lines whose indent did
  // not match the old hang were set otherwise and stay. With a first indent of 10, a hang going
  // from 18 to 24 moves the others from 28 to 34.
  if (hang == old_hang || (lines[1].indent - lines[0].indent > kSameIndent) != (old_hang > 0)) return;
  for (size_t i = 1; i < lines.size(); ++i) lines[i].indent = lines[0].indent + hang;
}

void CJXQPDF_VariableText::ClearWords(const CJXQPVT_WordRange& range) {
  const Place begin = AdjustLineHeader(range.begin, true), end = AdjustLineHeader(range.end, true);
  // Empties the sections but removes none. The first loses what is behind the range's begin, the
  // last what is up to its end, and those between lose everything.
  for (int i = std::min(end.section, GetSectionCount() - 1); i >= std::max(begin.section, 0); --i) {
    CSection& section = *sections_[i];
    const int from = i == begin.section ? begin.word : -1;
    const int to = i == end.section ? end.word : section.WordCount() - 1;
    const float hang = HangOf(i);
    section.Erase(from, to);
    FollowLabel(i, hang);
  }
}

CJXQPVT_WordPlace CJXQPDF_VariableText::DeleteWords(const CJXQPVT_WordRange& range) {
  const CSection* const last = SectionAt(range.end.section);
  // Has to be asked before ClearWords changes the word count.
  const bool takes_whole_end = last && range.end.word >= last->WordCount() - 1;
  ClearWords(range);
  if (range.begin.section == range.end.section) return range.begin;

  for (int i = std::min(range.end.section, GetSectionCount() - 1); i > range.begin.section; --i) {
    if (sections_[i]->words.empty() && GetSectionCount() > 1) sections_.erase(sections_.begin() + i);
  }
  // What is left of the last section moves up to the first. If nothing was left, that section is
  // already erased, and joining would pull in the paragraph behind the range.
  if (!takes_whole_end) JoinNextSection(range.begin.section);
  return range.begin;
}

CJXQPVT_WordPlace CJXQPDF_VariableText::DeleteWord(const Place& place) {
  const Place at = AdjustLineHeader(place, true);
  const Place next = AdjustLineHeader(GetNextWordPlace(at), false);
  CSection* const section = SectionAt(at.section);
  if (!section || next == at) return at;
  // At the end of a section the next place lies in another one, so what is deleted is the break.
  if (next.section != at.section) {
    JoinNextSection(at.section);
  } else {
    // With a pair at words 4 and 5 and the caret behind word 3, this erases both.
    section->Erase(next.word - 1, section->IsSecondHalf(next.word + 1) ? next.word + 1 : next.word);
  }
  return at;
}

CJXQPVT_WordPlace CJXQPDF_VariableText::DeletePrevWord(const Place& place) {
  const Place at = AdjustLineHeader(place, true);
  Place before = GetPrevWordPlace(at);
  CSection* const section = SectionAt(at.section);
  if (!section || before == at) return before;
  if (before.section != at.section) {
    // At the head of a section the break goes. Either way the section before keeps its properties:
    // it receives the words, or the empty section simply disappears.
    if (!section->words.empty()) {
      JoinNextSection(before.section);
    } else if (GetSectionCount() > 1) {
      sections_.erase(sections_.begin() + at.section);
    }
    return before;
  }
  const bool is_pair = section->IsSecondHalf(at.word);
  // The caret stands behind the second half, so the returned place has to move back over the first
  // as well.
  if (is_pair) before = GetPrevWordPlace(before);
  section->Erase(at.word - (is_pair ? 2 : 1), at.word);
  return before;
}

// ---- Properties of sections and lines ----

bool CJXQPDF_VariableText::SetSecProps(int index, const CJXQPVT_SecProps& props) {
  CSection* const section = SectionAt(index);
  if (!section) return false;
  section->info.sec_props = props;
  // A change to one section does not raise settings_; this mark is what records it.
  section->MarkChanged();
  return true;
}

std::optional<CJXQPVT_SecProps> CJXQPDF_VariableText::GetSecProps(int index) const {
  const CSection* const section = SectionAt(index);
  return section ? section->info.sec_props : std::nullopt;
}

void CJXQPDF_VariableText::SetDrawnBullet(int index, const void* bullet, bool bears_number) {
  CSection* const section = SectionAt(index);
  if (!section) return;
  section->info.drawn_bullet = bullet;
  section->info.has_number_on_bullet = bears_number;
}

const void* CJXQPDF_VariableText::GetDrawnBullet(int index) const {
  const CSection* const section = SectionAt(index);
  return section ? section->info.drawn_bullet : nullptr;
}

bool CJXQPDF_VariableText::HasNumberOnBullet(int index) const {
  const CSection* const section = SectionAt(index);
  return section && section->info.has_number_on_bullet;
}

void CJXQPDF_VariableText::MarkLinesOfPage() {
  // Marks only the sections that exist now. InsertSection does not copy the mark to new ones.
  for (const auto& section : sections_) section->info.is_line_of_page = true;
}

bool CJXQPDF_VariableText::IsLineOfPage(int index) const {
  const CSection* const section = SectionAt(index);
  return section && section->info.is_line_of_page;
}

CJXQPVT_WordPlace CJXQPDF_VariableText::AddLineProps(Place place, const CJXQPVT_LineProps& props) {
  UpdateWordPlace(place);
  CSection* const section = SectionAt(place.section);
  if (!section) return place;
  // Appends whatever line the place names, so entries have to be added in order from the first
  // line.
  section->line_props.push_back(props);
  section->MarkChanged();
  ++place.line;
  return place;
}

std::optional<std::vector<CJXQPVT_LineProps>> CJXQPDF_VariableText::GetSectionLineProps(int index) const {
  const CSection* const section = SectionAt(index);
  if (!section) return std::nullopt;
  const auto& props = section->line_props;
  // There can be more entries than lines, as when text has become shorter: 2 lines with 5 entries
  // return 2. A missing section gives nullopt, one without lines an empty vector.
  return std::vector(props.begin(),
                     props.begin() + std::min(section->LineCount(), static_cast<int>(props.size())));
}

bool CJXQPDF_VariableText::SetLineProps(int index, int line, const CJXQPVT_LineProps& props) {
  CSection* const section = SectionAt(index);
  // A line just behind the last entry is appended; one further on is refused, as it would leave a
  // hole.
  if (!section || line < 0 || line > std::ssize(section->line_props)) return false;
  if (line == std::ssize(section->line_props)) {
    section->line_props.push_back(props);
  } else {
    // Only these two are replaced, so an entry keeps its other values, such as `gaps_begin`.
    section->line_props[line].indent = props.indent;
    section->line_props[line].spacing = props.spacing;
  }
  section->MarkChanged();
  return true;
}

void CJXQPDF_VariableText::ClearAllLineProps() {
  for (const auto& section : sections_) {
    section->line_props.clear();
    section->MarkChanged();
  }
}

void CJXQPDF_VariableText::ClearSectionLines(int index) {
  CSection* const section = SectionAt(index);
  if (!section) return;
  // The line properties stay, so indents and spacings are still there for the next typesetting.
  // ClearAllLineProps does the reverse.
  section->lines.clear();
  section->MarkChanged();
}

bool CJXQPDF_VariableText::IsSectionRightToLeft(int index) const {
  const CSection* const section = SectionAt(index);
  return section && section->info.has_right_to_left;
}

bool CJXQPDF_VariableText::BeginsAtRight(int index) const {
  const CSection* const section = SectionAt(index);
  return section && section->layout.BeginsAtRight();
}

int CJXQPDF_VariableText::SetReorderAll(bool enabled, CJXQPDF_Text_Layout::Paragraph direction) {
  for (const auto& section : sections_) {
    // InsertSection copies both values to the sections it makes later, while SetText puts those of
    // the first section back to their defaults.
    section->info.reorder_enabled = enabled;
    section->info.direction = direction;
    section->MarkChanged();
  }
  return GetSectionCount();
}

void CJXQPDF_VariableText::ReorderAll() {
  for (const auto& section : sections_) section->UpdateReadingOrder();
}
