/*
 * Moves a place through a variable text, turns what typesetting left there into records in page
 * coordinates, and writes records back. Section, Line and Word look the place up in the text each
 * time, so the iterator holds no pointer to a word. Stored positions count from the corner of the
 * section's rect, and ToPagePoint and ToInnerPoint convert between the two. Writers mark the
 * section as changed, some of them through ChangeProps, but SetMark leaves it as typeset.
 */
#include "pdf/edit/text/text_iterator.h"

#include "pdf/edit/text/variable_text.h"

using Place = CJXQPVT_WordPlace;

CSection* CJXQPDF_VariableText_Iterator::Section() const { return text_->SectionAt(place_.section); }

const CJXQPVT_LineInfo* CJXQPDF_VariableText_Iterator::Line() const {
  const CSection* const section = Section();
  return section ? section->LineAt(place_.line) : nullptr;
}

CJXQPVT_WordInfo* CJXQPDF_VariableText_Iterator::Word() const {
  CSection* const section = Section();
  // Needs the line as well as the word, so a section that has no lines gives no word.
  const bool exists = section && section->LineAt(place_.line) && section->WordAt(place_.word);
  return exists ? &section->words[place_.word] : nullptr;
}

void CJXQPDF_VariableText_Iterator::SetAtIndex(int index) { place_ = text_->WordIndexToWordPlace(index); }

// ---- Steps ----

bool CJXQPDF_VariableText_Iterator::NextWord() {
  if (place_.IsNone() || place_ == text_->GetEndWordPlace()) return false;
  const Place next = text_->GetNextWordPlace(place_);
  // The exchange returns the old place, so the result is false if the step has led nowhere.
  return std::exchange(place_, next) != next;
}

bool CJXQPDF_VariableText_Iterator::PrevWord() {
  if (place_.IsNone() || place_ == text_->GetBeginWordPlace()) return false;
  place_ = text_->GetPrevWordPlace(place_);
  return true;
}

bool CJXQPDF_VariableText_Iterator::NextLine() {
  const CSection* const section = Section();
  if (!section) return false;
  if (place_.line + 1 < section->LineCount()) {
    // Lands on the line's head, so GetWord gives nothing until NextWord steps onto the first word.
    place_ = {place_.section, place_.line + 1, -1};
    return true;
  }
  return NextSection();
}

bool CJXQPDF_VariableText_Iterator::PrevLine() {
  if (!Section()) return false;
  if (place_.line > 0) {
    place_ = {place_.section, place_.line - 1, -1};
    return true;
  }
  if (!PrevSection()) return false;
  place_.line = Section()->LastLine();
  return true;
}

bool CJXQPDF_VariableText_Iterator::NextSection() {
  if (!Section() || place_.section + 1 >= text_->GetSectionCount()) return false;
  place_ = {place_.section + 1, 0, -1};
  return true;
}

bool CJXQPDF_VariableText_Iterator::PrevSection() {
  if (!Section() || place_.section == 0) return false;
  place_ = {place_.section - 1, 0, -1};
  return true;
}

// ---- Reading ----

std::optional<CJXQPVT_Word> CJXQPDF_VariableText_Iterator::GetWord() const {
  const CJXQPVT_WordInfo* const info = Word();
  if (!info) return std::nullopt;
  const CSection& section = *Section();
  const CJXQ_PointF origin = text_->ToPagePoint({section.rect.left + info->x, section.rect.top + info->y});

  // A mark is as high as the letter under it.
  int measured = place_.word;
  while (section.words[measured].shares_previous_metrics && measured > 0) --measured;
  const pdf::LineMetrics metrics = text_->GetWordMetrics(section, measured, /*ignore_script=*/false);

  CJXQPVT_Word word{.character = info->character,
                    .code_point = section.CodePointAt(place_.word),
                    .charset = info->charset,
                    .place = place_,
                    .x = origin.x,
                    .y = origin.y,
                    .ascent = metrics.ascent,
                    .descent = metrics.descent,
                    .width = text_->GetWordWidth(section, place_.word),
                    .font_index = info->font_index,
                    .font_size = text_->GetFontSize(),
                    .continues_cluster = section.ContinuesCluster(place_.word),
                    .shaped = info->shaped,
                    .shares_previous_metrics = info->shares_previous_metrics,
                    .right_to_left = section.layout.IsRightToLeft(place_.word),
                    .display_index = info->display_index};
  // Plain text has one scale for all words. In rich text each word has its own, whose sign must
  // not turn the glyph offsets round.
  int horz_scale = text_->GetHorzScale();
  if (info->props) {
    word.props = *info->props;
    if (text_->IsRichText()) {
      word.font_index = word.props.font_index;
      word.font_size = word.props.EffectiveSize();
      horz_scale = std::abs(word.props.horz_scale);
    }
  }
  // Shared properties are kept without this, so the copy that goes out gets it from the word.
  word.props.laid_out = info->laid_out;
  // Leads from 1/1000 em to the units of the font size: size 12 at a scale of 50 gives 0.006, so
  // an offset of 100 becomes 0.6.
  const float glyph_unit = word.font_size * 0.001f * static_cast<float>(horz_scale) * 0.01f;
  word.glyph_offset_x = info->glyph_offset_x * glyph_unit;
  word.glyph_offset_y = info->glyph_offset_y * glyph_unit;
  return word;
}

std::optional<CJXQPVT_Line> CJXQPDF_VariableText_Iterator::GetLine() const {
  const CJXQPVT_LineInfo* const line = Line();
  if (!line) return std::nullopt;
  const pdf::InnerRect& rect = Section()->rect;
  const CJXQ_PointF start = text_->ToPagePoint({rect.left + line->x, rect.top + line->y});
  // The end is the last word with its trailing blanks; on an empty line both places have word -1.
  return CJXQPVT_Line{.line_place = {place_.section, place_.line, -1},
                      .line_end = {place_.section, place_.line, line->end_word},
                      .x = start.x,
                      .y = start.y,
                      .width = line->width,
                      .ascent = line->ascent,
                      .descent = line->descent};
}

std::optional<CJXQPVT_Section> CJXQPDF_VariableText_Iterator::GetSection() const {
  const CSection* const section = Section();
  if (!section) return std::nullopt;
  // A section without these properties gives defaults, which SetSection will not store there.
  return CJXQPVT_Section{.place = {place_.section, 0, -1},
                         .rect = text_->ToPageRect(section->rect),
                         .sec_props = section->info.sec_props.value_or(CJXQPVT_SecProps{}),
                         .word_props = section->info.word_props.value_or(CJXQPVT_WordProps{})};
}

// ---- Writing ----

uint32_t CJXQPDF_VariableText_Iterator::GetMark() const { return Word() ? Word()->mark : 0; }

void CJXQPDF_VariableText_Iterator::SetMark(uint32_t mark) {
  if (CJXQPVT_WordInfo* const info = Word()) info->mark = mark;
}

// Equal words share their properties, so the change is made to a copy, which Share turns into
// shared ones again. The value laid_out belongs to the one word: it is lent to the copy, where
// change may see or replace it, and then taken out, so that it doesn't keep equal words from
// sharing. A word without properties skips change, yet the section still counts as changed and the
// result is true.
template <class Change>
bool CJXQPDF_VariableText_Iterator::ChangeProps(Change change) {
  CJXQPVT_WordInfo* const info = Word();
  if (!info) return false;
  if (info->props) {
    CJXQPVT_WordProps props = *info->props;
    props.laid_out = info->laid_out;
    change(props);
    info->laid_out = std::exchange(props.laid_out, {});
    info->props = text_->Share(props);
  }
  Section()->MarkChanged();
  return true;
}

bool CJXQPDF_VariableText_Iterator::SetWord(const CJXQPVT_Word& word) {
  // Replaces the properties whole, laid_out included; a record from GetWord carries the word's
  // own.
  if (!ChangeProps([&](CJXQPVT_WordProps& props) { props = word.props; })) return false;
  CJXQPVT_WordInfo& info = *Word();
  info.font_index = word.font_index;
  info.character = word.character;
  // The flag is set here but not cleared, so it stays on when the last right-to-left letter is
  // replaced.
  if (IsRightToLeftChar(word.character)) Section()->info.has_right_to_left = true;
  return true;
}

bool CJXQPDF_VariableText_Iterator::SetWordFull(const CJXQPVT_Word& word) {
  if (!SetWord(word)) return false;
  CJXQPVT_WordInfo& info = *Word();
  info.continues_cluster = word.continues_cluster;
  info.glyph_offset_x = word.glyph_offset_x;
  info.glyph_offset_y = word.glyph_offset_y;
  info.shaped = word.shaped;
  return true;
}

bool CJXQPDF_VariableText_Iterator::SetGlyph(int font_index, uint32_t code, bool continues_cluster,
                                             CJXQ_PointF glyph_offset, bool shaped) {
  const auto change = [&](CJXQPVT_WordProps& props) {
    props.char_code = code;
    // The word has a glyph now, which HasNoOwnGlyph would go on denying if the flag stayed.
    props.style_flags &= ~pdf::word_style::kNoOwnGlyph;
  };
  if (!ChangeProps(change)) return false;
  CJXQPVT_WordInfo& info = *Word();
  info.font_index = font_index;
  info.continues_cluster = continues_cluster;
  info.glyph_offset_x = glyph_offset.x;
  info.glyph_offset_y = glyph_offset.y;
  info.shaped = shaped;
  return true;
}

bool CJXQPDF_VariableText_Iterator::SetStyleFlags(uint32_t flags, bool shaped) {
  // Replaces all flags, so those to keep must be passed again; a word without properties only
  // takes shaped.
  if (!ChangeProps([&](CJXQPVT_WordProps& props) { props.style_flags = flags; })) return false;
  Word()->shaped = shaped;
  return true;
}

bool CJXQPDF_VariableText_Iterator::SetSection(const CJXQPVT_Section& record) {
  CSection* const section = Section();
  if (!section) return false;
  // A section without properties stays without them.
  if (section->info.sec_props) section->info.sec_props = record.sec_props;
  if (section->info.word_props) section->info.word_props = record.word_props;
  section->MarkChanged();
  return true;
}

bool CJXQPDF_VariableText_Iterator::SetWordY(const CJXQPVT_Word& word) {
  CJXQPVT_WordInfo* const info = Word();
  if (!info) return false;
  // Goes the way of GetWord backwards: to inner coordinates, then less the section's top. The
  // record's x serves only the conversion and is not stored.
  info->y = text_->ToInnerPoint({word.x, word.y}).y - Section()->rect.top;
  Section()->MarkChanged();
  return true;
}

bool CJXQPDF_VariableText_Iterator::SetLineY(const CJXQPVT_Line& line) {
  if (!Line()) return false;
  CSection& section = *Section();
  // Moves the baseline alone; the line's words have their own y and stay.
  section.lines[place_.line].y = text_->ToInnerPoint({line.x, line.y}).y - section.rect.top;
  section.MarkChanged();
  return true;
}

bool CJXQPDF_VariableText_Iterator::SetSectionRect(const CJXQPVT_Section& record) {
  CSection* const section = Section();
  if (!section) return false;
  const CJXQ_PointF top_left = text_->ToInnerPoint({record.rect.left, record.rect.top});
  const CJXQ_PointF bottom_right = text_->ToInnerPoint({record.rect.right, record.rect.bottom});
  // Words and lines count from this corner, so they move on the page along with it.
  section->rect = {top_left.x, top_left.y, bottom_right.x, bottom_right.y};
  section->MarkChanged();
  return true;
}
