#pragma once

// Text that can be edited: paragraphs (sections) of words, set into a rectangle, the plate.
//
//   CJXQPDF_VariableText text;
//   text.SetProvider(&fonts);
//   text.SetPlateRect(box);
//   text.SetFontSize(12);
//   text.Initialize();
//   text.SetText(u"To whom it may concern");
//   text.RearrangeAll();                           // nothing is set until this is called
//   for (auto word = text.GetIterator(); word.NextWord();) Draw(*word.GetWord());
//
// Plain text has one font size and look. In rich text, words and sections have properties of their own.
// Places outside the text are returned as they came; what asks for a missing section or word gets nothing.

#include <algorithm>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "pdf/edit/text/edit_container.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/edit/text/provider.h"
#include "pdf/edit/text/text_iterator.h"

namespace pdf {

struct SectionLook;
struct TextSlice;
struct TypesetState;

// A word to be inserted, in rich text with properties.
struct NewWord {
  char16_t character = 0;
  FontCharset charset = FontCharset::kDefault;
  const CJXQPVT_WordProps* props = nullptr;
  bool continues_cluster = false;
  float glyph_offset_x = 0, glyph_offset_y = 0;
  bool shaped = false;
  bool shares_previous_metrics = false;
};

// What a new paragraph is given; null: what the one before it has.
struct TextStyle {
  const CJXQPVT_SecProps* section = nullptr;
  const CJXQPVT_WordProps* words = nullptr;
  bool begins_below_label = false;  // if the one before it is an item of a list; else below its text
};

struct LineMetrics {
  float ascent = 0, descent = 0;
};

}  // namespace pdf

class CJXQPDF_VariableText : public CJXQPDF_EditContainer {
 public:
  using Place = CJXQPVT_WordPlace;

  CJXQPDF_VariableText() = default;
  CJXQPDF_VariableText(const CJXQPDF_VariableText&) = delete;
  CJXQPDF_VariableText& operator=(const CJXQPDF_VariableText&) = delete;

  // ---- Settings; they take effect when the text is next typeset ----

  // The provider is borrowed. Returns the previous one.
  IJXQPDF_VariableText_Provider* SetProvider(IJXQPDF_VariableText_Provider* provider);
  IJXQPDF_VariableText_Provider* GetProvider() const { return provider_; }

  void SetPlateRect(const CJXQ_FloatRect& rect);
  void SetAlignment(pdf::TextAlignment alignment) { Change(alignment_, alignment); }  // of plain text
  void SetPasswordChar(char16_t shown) { Change(password_char_, shown); }  // 0: show the text itself
  void SetLimitChar(int count) { limit_char_ = count; }                    // 0: no limit
  void SetCharArray(int cells) { Change(char_array_, cells); }             // above 0: a comb of so many cells
  void SetCharSpace(float space) { Change(char_space_, space); }
  void SetHorzScale(int percent) { Change(horz_scale_, percent); }
  void SetMultiLine(bool allowed) { multi_line_ = allowed; }  // whether there may be several sections
  void SetAutoReturn(bool wraps) { Change(auto_return_, wraps); }
  // Words that are wider than the plate run on over its edge up to this width, before they are cut.
  void SetWordRoom(float width) { Change(word_room_, width); }
  void SetAutoFontSize(bool fits) { Change(auto_font_size_, fits); }  // the largest that fits the plate
  void SetFontSize(float size) { Change(font_size_, size); }
  void SetLineLeading(float leading) { Change(line_leading_, leading); }  // of plain text, in line heights
  void SetRichText(bool rich) { Change(rich_text_, rich); }
  // Text that was there stays where it is when taller letters are typed into its lines. They may make room
  // only where letters would touch those of the next line. In rich text.
  void SetKeepsLineHeights(bool keeps) { Change(keeps_line_heights_, keeps); }
  bool KeepsLineHeights() const { return keeps_line_heights_; }
  // Such a text moves down before letters of its first line reach above it by more than this, or more than
  // they do now.
  void SetRoomAbove(float height) { room_above_ = std::max(height, ReachAbove()); }
  // Its lines draw closer, to half of their distances at most, before they reach this far below the top of
  // the plate.
  void SetDepth(float depth) { depth_ = depth; }
  float GetDepth() const { return depth_; }
  void SetRoomForPictures(std::vector<pdf::RoomForPicture> rooms) {
    Change(rooms_for_pictures_, std::move(rooms));
  }
  void SetGlyphBoxMetrics(bool tight) { Change(glyph_box_metrics_, tight); }  // lower lines for small glyphs
  void SetUserValue(int value) { user_value_ = value; }                       // for the owner
  void SetUserFloat(float value) { user_float_ = value; }                     // for the owner

  pdf::TextAlignment GetAlignment() const { return alignment_; }
  char16_t GetPasswordChar() const { return password_char_; }
  int GetLimitChar() const { return limit_char_; }
  int GetCharArray() const { return char_array_; }
  float GetCharSpace() const { return char_space_; }
  int GetHorzScale() const { return horz_scale_; }
  bool IsMultiLine() const { return multi_line_; }
  float GetFontSize() const { return font_size_; }
  bool IsRichText() const { return rich_text_; }
  bool IsGlyphBoxMetrics() const { return glyph_box_metrics_; }
  int GetUserValue() const { return user_value_; }

  // ---- Life ----

  // Makes the first, empty section; before this the text holds nothing.
  void Initialize();
  bool IsValid() const { return !sections_.empty(); }
  void ResetAll() { sections_.clear(); }

  // ---- Typesetting; both return the content in page space ----

  CJXQ_FloatRect RearrangeAll();
  CJXQ_FloatRect RearrangePart(const CJXQPVT_WordRange& range);
  CJXQ_FloatRect GetContentRect() const { return ToPageRect(GetInnerContentRect()); }
  // Spreads the free width of the section's lines anew, as the alignment has it.
  bool JustifySection(pdf::TextAlignment alignment, int section);
  // How far the content has to stand below the top of the plate. Lines that it cannot hold begin at the top.
  float GetRoomAbove(pdf::VerticalAlignment alignment) const;

  // ---- Changing the text ----
  // Lines and positions stay those of the last typesetting. Insertions return the place behind what was
  // inserted, and an unchanged place when the text is full.

  void SetText(std::u16string_view text, pdf::FontCharset charset = pdf::FontCharset::kDefault,
               const pdf::TextStyle& style = {});
  Place InsertText(const Place& place, std::u16string_view text,
                   pdf::FontCharset charset = pdf::FontCharset::kDefault, const pdf::TextStyle& style = {});
  Place InsertWord(const Place& place, const pdf::NewWord& word) { return InsertWords(place, {&word, 1}); }
  Place InsertWords(const Place& place, std::span<const pdf::NewWord> words);  // as many as there is room for
  // With `carry_lines` the new section takes its part of the line properties; its first line gets
  // `first_spacing`, or the section's own if that is 0.
  Place InsertSection(const Place& place, const pdf::TextStyle& style = {}, bool carry_lines = false,
                      float first_spacing = 0);
  // These return where the text was. A surrogate pair goes as a whole.
  Place DeleteWords(const CJXQPVT_WordRange& range);
  Place DeleteWord(const Place& place);
  Place DeletePrevWord(const Place& place);

  // ---- Pieces of text, with all properties ----

  pdf::TextSlice CopyText(const CJXQPVT_WordRange& range) const;
  pdf::TextSlice TakeText(const CJXQPVT_WordRange& range);
  // Puts it in even when the text is full. Returns the place behind it.
  Place PutText(const Place& place, const pdf::TextSlice& slice);
  pdf::SectionLook GetSectionLook(int section) const;  // that of an empty section, if there is none
  void SetSectionLook(int section, const pdf::SectionLook& look);
  pdf::TypesetState GetTypesetState() const;
  // Holds when the text is next typeset. False, and nothing happens, if that is its state already, or if it
  // is that of another text.
  bool SetTypesetState(const pdf::TypesetState& state);

  // ---- Reading the text ----

  // The iterator stands at the beginning: NextWord leads to the first word.
  CJXQPDF_VariableText_Iterator GetIterator() { return {*this, GetBeginWordPlace()}; }
  int GetSectionCount() const { return static_cast<int>(sections_.size()); }
  // Sections are parted by CR LF. Without `line_end_hyphens`, those that end a line or the range are left
  // out.
  std::u16string GetText(const CJXQPVT_WordRange& range, bool line_end_hyphens = true) const;
  // The character before the place; 0 at the head of a section.
  char16_t GetCharacter(const Place& place) const;
  bool HidesWord(const Place& place) const;  // before the place, since no line ends there
  int CountRows() const;                     // of lines, of which some may stand beside each other
  int GetTotalWords() const;                 // a break between sections counts as one; -1 without a section
  float GetFontAscent(int font_index, float size) const;
  float GetFontDescent(int font_index, float size) const;
  float GetWordAscent(const CJXQPVT_Word& word) const;
  float GetWordDescent(const CJXQPVT_Word& word) const;
  pdf::LineMetrics GetWordAscentDescent(const CJXQPVT_Word& word) const;
  // Returns how far the next word would stand behind this one; with its extra advance.
  float GetWordWidth(const CJXQPVT_Word& word) const;
  bool IsCharCodeValid(int font_index, char32_t character, uint32_t code) const;

  // ---- Sections and lines ----

  bool SetSecProps(int section, const CJXQPVT_SecProps& props);
  std::optional<CJXQPVT_SecProps> GetSecProps(int section) const;
  // The key of a bullet that is no part of the text. Null for none. The number of an item may stand on it.
  void SetDrawnBullet(int section, const void* bullet, bool bears_number = false);
  const void* GetDrawnBullet(int section) const;
  bool HasNumberOnBullet(int section) const;
  // The paragraphs that there are begin with lines of a page, where a new word begins, too.
  void MarkLinesOfPage();
  bool IsLineOfPage(int section) const;
  Place AddLineProps(Place place, const CJXQPVT_LineProps& props);  // returns the place a line further down
  std::optional<std::vector<CJXQPVT_LineProps>> GetSectionLineProps(int section) const;
  bool SetLineProps(int section, int line, const CJXQPVT_LineProps& props);
  void ClearAllLineProps();
  void ClearSectionLines(int section);
  bool IsSectionRightToLeft(int section) const;  // or some of its words
  bool BeginsAtRight(int section) const;         // its lines do
  int SetReorderAll(bool enabled,
                    CJXQPDF_Text_Layout::Paragraph direction);  // returns the number of sections
  void ReorderAll();

  // ---- Places ----

  Place GetBeginWordPlace() const { return IsValid() ? Place{0, 0, -1} : Place{}; }
  Place GetEndWordPlace() const;
  Place GetPrevWordPlace(const Place& place, bool skip_clusters = false) const;
  Place GetNextWordPlace(const Place& place, bool skip_clusters = false) const;
  Place GetLineBeginPlace(const Place& place) const { return {place.section, place.line, -1}; }
  Place GetLineEndPlace(const Place& place) const;
  Place GetSectionBeginPlace(const Place& place) const { return {place.section, 0, -1}; }
  Place GetSectionEndPlace(const Place& place) const;
  // The head of a line other than the first is also the end of the line before, or stands before its word.
  Place AdjustLineHeader(const Place& place, bool prefer_previous) const;
  // Moves the place inside the text, and to the line that shows the word.
  void UpdateWordPlace(Place& place) const;
  int WordPlaceToWordIndex(Place place) const;
  Place WordIndexToWordPlace(int index) const;

  // The place nearest to a point of the page; and that on the line above or below a place.
  Place SearchWordPlace(CJXQ_PointF page_point) const;
  Place GetUpWordPlace(const Place& place, CJXQ_PointF page_point) const;
  Place GetDownWordPlace(const Place& place, CJXQ_PointF page_point) const;
  // The next place in its line to which the caret moves to the left or right, as one sees it.
  std::optional<Place> FindPlaceBeside(const Place& place, bool to_left, bool skip_clusters) const;

 private:
  friend class CJXQPDF_VariableText_Iterator;
  friend class CTypeset;

  template <class T>
  void Change(T& setting, T value) {
    if (setting == value) return;
    setting = std::move(value);
    ++settings_;
  }

  CSection* SectionAt(int index);
  const CSection* SectionAt(int index) const;
  bool IsFull() const;
  int RoomLeft() const;

  // ---- Measuring ----
  struct WordStyle;
  WordStyle StyleOf(const CJXQPVT_WordInfo& word) const;
  float ComputeCharWidth(const WordStyle& style, char32_t character) const;
  // Plain text has no place for the glyphs of joined letters. It is joined when it is drawn.
  bool JoinsLetters() const { return !rich_text_ && !password_char_ && char_array_ <= 0; }
  void MeasureJoinedLetters(CSection& section) const;
  static void FindLineStarts(CSection& section);
  float GetWordWidth(const CSection& section, int index, bool with_justification = true) const;
  float GetMeasureWidth(const CSection& section, int index, float size) const;
  pdf::LineMetrics GetWordMetrics(const CSection& section, int index, bool ignore_script) const;
  pdf::LineMetrics GetMeasureMetrics(const CSection& section, int index, float size) const;
  pdf::LineMetrics TightenedMetrics(pdf::LineMetrics metrics, int font_index, char32_t character,
                                    uint32_t code, float size) const;

  // ---- Changes ----
  int FontFor(char32_t character, pdf::FontCharset charset) const;
  CJXQPVT_WordInfo MakeWord(const pdf::NewWord& word, char32_t character);
  std::shared_ptr<const CJXQPVT_WordProps> Share(const CJXQPVT_WordProps& props);
  void AddSection(int index, CJXQPVT_SectionInfo info);
  void JoinNextSection(int section);
  void ClearWords(const CJXQPVT_WordRange& range);
  // How far the further lines of a paragraph of new text begin behind the first; 0 if it doesn't wrap.
  float HangOf(int section);
  void FollowLabel(int section, float old_hang);

  // ---- Typesetting ----
  CJXQ_FloatRect Rearrange(const CJXQPVT_WordRange& range);
  void RearrangeSections(int first, int last);
  void SpaceLines();
  float PlaceLines(float closer);
  float ReachAbove() const;
  float ReachBelow() const;
  struct Ink;
  std::vector<Ink> InkOf(const CSection& section, const CJXQPVT_LineInfo& line) const;
  void FitFontSize();
  bool IsBigger(float size);

  // ---- Hits ----
  Place SearchInSection(int section, CJXQ_PointF inner) const;
  Place SearchInLine(int section, int line, float x) const;

  std::vector<std::unique_ptr<CSection>> sections_;
  IJXQPDF_VariableText_Provider* provider_ = nullptr;
  std::shared_ptr<const CJXQPVT_WordProps> last_props_;  // most words are like the one before
  uint64_t settings_ = 1;                                // counts their changes

  pdf::TextAlignment alignment_ = pdf::TextAlignment::Left;
  char16_t password_char_ = 0;
  int limit_char_ = 0;
  int char_array_ = 0;
  float char_space_ = 0;
  int horz_scale_ = 100;
  float font_size_ = 0;
  float line_leading_ = 0;
  int user_value_ = 0;
  float user_float_ = 0;
  bool multi_line_ = false;
  bool auto_return_ = false;
  float word_room_ = 0;
  bool auto_font_size_ = false;
  bool rich_text_ = false;
  bool glyph_box_metrics_ = false;
  bool keeps_line_heights_ = false;
  std::vector<pdf::RoomForPicture> rooms_for_pictures_;
  float room_above_ = std::numeric_limits<float>::max();
  float depth_ = std::numeric_limits<float>::max();
};
