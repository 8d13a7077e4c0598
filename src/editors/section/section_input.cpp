// New characters in a section: typed, composed by an input method, pasted.

#include <algorithm>
#include <cmath>
#include <map>

#include "base/text/unicode_classes.h"
#include "base/utf8.h"
#include "editors/clipboard/clipboard_data.h"
#include "editors/clipboard/rich_paste.h"
#include "editors/clipboard/words_html.h"
#include "editors/section/section_edit.h"
#include "editors/section/typeset_gaps.h"
#include "editors/section/typing_properties.h"
#include "pdf/annot/free_text_entries.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_annotation.h"

using Section = CJXQPDF_PageSectionEdit;
using Notice = CJXQPDF_SectionFontNotice;
namespace section_flag = editors::section_flag;
namespace word_style = pdf::word_style;

// The font that was asked for, also where another one shows the text.
static int RequestedFont(const CJXQPVT_WordProps& props) {
  // A negative index means that the font in use is itself the one that was asked for.
  return props.requested_font_index >= 0 ? props.requested_font_index : props.font_index;
}

// When the box is selected as a whole, there is no place for typing, unless text in it is selected
// too.
bool Section::AcceptsText() const {
  return fonts_ && (!HasFlag(section_flag::kBoxSelected) || edit_.IsSelected());
}

// True means that the key is dealt with, also when it is swallowed. This holds for control
// characters, such as Tab and Backspace, and for keys while the box itself is selected.
bool Section::OnChar(char32_t character, const CJXQPDF_SectionTextFormat& style) {
  const bool is_return = character == '\r' || character == '\n';
  const bool is_control = character < ' ' || base::InRange(character, 0x7F, 0x9F);  // from keys with Ctrl
  if ((is_control && !is_return) || HasFlag(section_flag::kBoxSelected)) return true;
  if (!fonts_) return false;
  if (is_return) {
    EndComposition(/*clear_composing=*/true);
    // A toolbar's line spacing counts the line itself, the edit's does not: 1.5 becomes 0.5.
    return edit_.InsertReturn(nullptr, nullptr, style.line_spacing - 1);
  }
  std::u16string text;
  // A character above 0xFFFF becomes two units here, and InsertText gets both at once.
  base::AppendUtf16CodePoint(text, character);
  return InsertText(text);
}

// Latin letters lie on their side in a text that runs down; ideographs stand.
void Section::TurnForVertical(char32_t character, CJXQPVT_WordProps& props) const {
  const bool stands = character > 0xFE;
  // Does nothing when the character already stands or lies as it should, so a second call can't
  // turn it twice.
  if (!is_vertical_ || stands == props.HasStyle(word_style::kVertical)) return;
  // The two angles add up to a full turn, so each undoes the other.
  props.text_matrix.Concat(MakeRectCenterRotationMatrix({}, stands ? 90 : 270));
  props.text_matrix.e = props.text_matrix.f = 0;
  // Flipping is enough, since the flag is known to be wrong at this point.
  props.style_flags ^= word_style::kVertical;
}

// A single Thai character becomes part of its syllable, if a font has it. Nothing for other text.
static std::optional<CJXQPVT_WordProps> PropsInThaiFont(CPWL_FontMap& fonts, std::u16string_view text,
                                                        CJXQPVT_WordProps props) {
  // ChooseFont works on the copy in `props`, so a refusal leaves the caller's properties alone.
  // The style is tested last because it is read after that choice.
  const bool has_font = text.size() == 1 && IsThaiBlockChar(text[0]) &&
                        editors::ChooseFont(fonts, text[0], props) && !props.HasStyle(word_style::kOtherText);
  return has_font ? std::optional(props) : std::nullopt;
}

// Takes text that is final. What is being composed goes first, then the look and the place are
// settled, then the text goes in as Thai or word by word. The font it ends in becomes that of the
// next typing.
bool Section::InsertText(std::u16string_view text) {
  if (text.empty() || !AcceptsText()) return false;
  EndComposition(/*clear_composing=*/true);
  TypeAsSelected();
  const CJXQPVT_WordPlace caret = edit_.GetCaretWordPlace();
  const CJXQPVT_WordPlace place = editors::PlaceForTyping(edit_, caret);
  // A selection already says where the text goes, so only a bare caret is moved.
  if (place != caret && !edit_.IsSelected()) edit_.SetCaretByIndex(edit_.WordPlaceToWordIndex(place));
  // Kept from before the choice of fonts, which can replace the index in `props`.
  const int requested = RequestedFont(word_props_);
  CJXQPVT_WordProps props = editors::TypingProps(word_props_);
  size_t index = 0;
  const char32_t first = base::NextCodePoint(text, index);
  if (!edit_.IsSelected()) {
    const int at = edit_.GetCaretIndex();
    const editors::GapRange gaps = editors::FindPlaceAmongGaps(edit_, at, first);
    // Any range other than the bare caret is selected, and the insertion below then works on that
    // selection.
    if (gaps != editors::GapRange{at, at}) edit_.SetSelByIndex(gaps.begin, gaps.end);
  }
  Words typed;
  if (const std::optional<CJXQPVT_WordProps> thai = PropsInThaiFont(*fonts_, text, props)) {
    props = *thai;
    TurnForVertical(first, props);
    RememberFont(requested, props);
    // Goes in with the Thai charset and joins its cluster, which the way through InsertTextAsWords
    // doesn't ask for.
    if (edit_.InsertText(text, pdf::FontCharset::kThai, nullptr, &props, CJXQ_Edit::ThaiInput::IntoClusters))
      typed = {{.character = text[0], .props = props}};
  } else {
    typed = InsertTextAsWords(text, props);
  }
  // On failure word_props_ keeps its font.
  if (typed.empty()) return false;
  // Must come before the next lines: the notices compare the new words with the font that typing
  // had until now.
  RecordFontsOf(typed, word_props_);
  // Only font, size and the remembered font carry over. Turns and styles of the last character
  // stay with that character.
  word_props_.font_index = props.font_index;
  word_props_.font_size = props.font_size;
  word_props_.requested_font_index = props.requested_font_index;
  SetFlag(section_flag::kBoxSelected, false);
  return true;
}

// `props` receives the font of the last character, and its size. Returns what has been inserted.
Section::Words Section::InsertTextAsWords(std::u16string_view text, CJXQPVT_WordProps& props) {
  // The words are made before the edit changes, because their blanks are measured on the text
  // around the start of the selection.
  Words words = WordsLike(text, edit_.WordIndexToWordPlace(edit_.GetSel().begin), props);
  if (words.empty() || !edit_.InsertWords(words)) return {};
  return words;
}

// A letter that another font shows remembers the one that was asked for, so that typing can return to it. If
// the application supplied that, it can supply one that has the letter, too.
void Section::RememberFont(int requested, CJXQPVT_WordProps& props) const {
  const pdf::FontPtr font = fonts_->GetFontByIndex(requested);
  // With font 2 asked for and font 5 showing the letter, 2 is remembered; once font 2 shows it
  // itself, this is -1.
  props.requested_font_index = props.font_index == requested ? -1 : requested;
  // Cleared first, so that a mark from an earlier font doesn't survive when the condition below
  // fails.
  props.style_flags &= ~word_style::kSubstitutedFont;
  if (props.requested_font_index >= 0 && font && font->HasFamilyMarker() && font->IsEmbedded())
    props.style_flags |= word_style::kSubstitutedFont;
}

// Makes words but doesn't insert them. `props` carries the font from one character to the next,
// and at the end tells the caller which one was last.
Section::Words Section::WordsLike(std::u16string_view text, const Place& at, CJXQPVT_WordProps& props) {
  // Each run starts from this unchanged look; only font and size follow `props`.
  const CJXQPVT_WordProps look = props;
  const int requested = RequestedFont(props);
  // Squeezed letters must not squeeze blanks more than the text around does. With -0.5, a
  // surrounding value of -0.2 is taken, 0.3 becomes 0, and -0.8 or none gives -0.5. Spaces of 0 or
  // more stay.
  float blank_space = props.char_space;
  if (blank_space < 0)
    blank_space = std::clamp(editors::SpaceOfBlanks(edit_, at).value_or(blank_space), blank_space, 0.0f);
  // Measured only when there is a blank to set.
  const std::optional<float> gap =
      text.find(u' ') != text.npos ? editors::WidthOfGaps(*fonts_, edit_, at) : std::nullopt;
  // Called for each character; false when no font can be chosen for it.
  const auto choose_font = [&](char32_t character, CJXQPVT_WordProps& chosen) {
    if (character == '\t') character = ' ';
    TurnForVertical(character, chosen);
    // Signs keep to foreign words. All else is shown by another font only as far as it must be.
    const bool is_in_foreign_word = character != ' ' &&
                                    base::MajorClassOf(character) != base::MajorClass::Letter &&
                                    editors::IsForForeignWords(*fonts_, props.font_index);
    // The way back: after letters that needed another font, the first one that the requested font
    // covers returns to it.
    const bool returns = !is_in_foreign_word && fonts_->CoversChar(requested, character);
    chosen.font_index = props.font_index;
    chosen.font_size = props.font_size;
    // A gap would be narrower than the blank that belongs to the letters before it.
    const bool has_blank = character == ' ' && fonts_->CoversChar(props.font_index, ' ');
    // A blank stays in the current font if that has one and the requested font doesn't. Anything
    // else outside foreign words starts from the requested font, and ChooseFont then replaces it
    // if need be.
    if (!is_in_foreign_word && (returns || !has_blank)) editors::TakeFont(*fonts_, requested, chosen);
    if (character == ' ') chosen.char_space = blank_space;
    // A blank left as a gap needs no glyph, so it doesn't change the font carried in `props` and
    // the next character goes on from the letters before it.
    if (!editors::LeaveGapForBlank(*fonts_, character, chosen, gap)) {
      editors::TakeFontOfScript(*fonts_, edit_, at, character, chosen);
      if (!editors::ChooseFont(*fonts_, character, chosen)) return false;
      props.font_index = chosen.font_index;
      props.font_size = chosen.font_size;
    }
    RememberFont(requested, chosen);
    return true;
  };
  Words words;
  const auto append = [&](std::u16string_view part) {
    const editors::StyledRun run{.text = std::u16string(part), .props = look};
    const Words typed = editors::WordsFrom({&run, 1}, choose_font);
    words.insert(words.end(), typed.begin(), typed.end());
  };
  size_t begin = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    // Empty for a character that needs no splitting. Otherwise the letter and its accent become
    // two words.
    const std::u16string accented = editors::LetterAndAccent(*fonts_, text[i], requested);
    if (accented.empty()) continue;
    // The text so far goes first, to keep the order. This part is empty when two such letters
    // follow each other.
    append(text.substr(begin, i - begin));
    append(accented);
    // Relies on the pair having just been appended on its own: the last word is the accent, the
    // one before it the letter.
    editors::PutAbove(*fonts_, words.end()[-2], words.back());
    begin = i + 1;
  }
  // The rest after the last accent, or the whole text if there was none.
  append(text.substr(begin));
  RememberFont(requested, props);
  return words;
}

// The new text looks like the one at the match, not like typing, and word_props_ is not touched.
// Without that look or without fonts it fails before anything has changed.
bool Section::ReplaceMatch(const Place& first, const Place& last, std::u16string_view text,
                           CJXQ_Edit_GroupUndoItem* group) {
  const std::optional<CJXQPVT_WordProps> look = editors::PropsBefore(edit_, first);
  if (!look || !fonts_) return false;
  FindCompanions();
  EndBeforeNeighbours();
  CJXQPVT_WordProps props = editors::TypingProps(*look);
  const Words words = WordsLike(text, first, props);
  if (!edit_.ReplaceRange(first, last, words, group)) return false;
  // Compared with the look of the text that was there, since that is the font the replacement
  // asked for.
  RecordFontsOf(words, *look);
  return true;
}

// Words stand off the middle of their line, which may have had another height. Only raised and lowered ones
// keep their distance.
static void PutOnBaseline(std::vector<CJXQPVT_Word>& words) {
  constexpr float kSameHeight = 0.08f;  // in font sizes
  const auto is_same_line = [](const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
    return a.place.section == b.place.section && a.place.line == b.place.line;
  };
  // One round for each line. The inner loop moves `begin` up to `end`, which starts the next line.
  for (auto begin = words.begin(); begin != words.end();) {
    const auto end = std::find_if_not(begin, words.end(),
                                      [&](const CJXQPVT_Word& word) { return is_same_line(*begin, word); });
    std::map<float, int> counts;
    for (auto word = begin; word != end; ++word) ++counts[word->props.baseline_offset];
    // The commonest offset counts as the baseline. On a tie the lowest wins, because the map is
    // sorted and the first maximum is taken.
    const float usual =
        std::ranges::max_element(counts, {}, [](const auto& count) { return count.second; })->first;
    for (; begin != end; ++begin) {
      float& offset = begin->props.baseline_offset;
      // At size 12 the tolerance is 0.96. With offsets of 3, 3, 3 and 7 the usual one is 3: three
      // words go to 0, and the raised one keeps its 7.
      if (std::abs(offset - usual) <= kSameHeight * begin->props.font_size) offset = 0;
    }
  }
}

// A justified line has stretched or squeezed its blanks. Wider ones set things apart.
static void GiveUsualWidth(CPWL_FontMap& fonts, CJXQPVT_WordProps& blank) {
  constexpr float kWidestStretch = 1;  // in font sizes
  // At size 12 a blank widened by 5 is reset, while one widened by 13 is left as it is.
  if (blank.HasStyle(word_style::kFixedWidth) ||
      blank.extra_space + blank.extra_advance > kWidestStretch * blank.font_size)
    return;
  blank.extra_space = blank.extra_advance = 0;
  // A blank that doesn't become a gap needs the code of a real blank in its font.
  if (!editors::LeaveGapForBlank(fonts, ' ', blank))
    blank.char_code = fonts.GetCharCodeInFont(blank.font_index, ' ');
}

// For words that stood somewhere else. They come as a copy, and what belonged to their old line,
// font notice or page is removed before the edit gets them.
bool Section::InsertWords(Words words) {
  // Needs the old places of the words, so it runs before they are inserted.
  PutOnBaseline(words);
  for (CJXQPVT_Word& word : words) {
    if (word.character == u' ') GiveUsualWidth(*fonts_, word.props);
    word.props.style_flags &= ~word_style::kSubstitutedFont;
    word.props.on_page.glyph = 0;  // the number may be that of a glyph of another section
  }
  return edit_.InsertWords(words);
}

// The font holds for this text only: word_props_ stays, and later typing goes on as before. No
// notices are recorded here.
bool Section::InsertTextWithFont(std::u16string_view font_name, std::u16string_view text) {
  if (font_name.empty() || text.empty() || !AcceptsText()) return false;
  const int font = fonts_->FontIndexForName(font_name, pdf::FontCharset::kDefault);
  if (font < 0) return false;
  CJXQPVT_WordProps props = editors::TypingProps(word_props_);
  props.font_index = font;
  // Otherwise WordsLike would go back to the font remembered from earlier typing, not to the one
  // named.
  props.requested_font_index = -1;
  if (InsertTextAsWords(text, props).empty()) return false;
  SetFlag(section_flag::kBoxSelected, false);
  return true;
}

// ---- Input methods ----

// What is being composed cannot be undone, and does not count as a change.
bool Section::DeleteComposition() {
  // Equal ends mean that nothing is being composed, which is also the state this method leaves
  // behind.
  if (composition_end_ <= composition_begin_) return false;
  edit_.EnableUndo(false);
  edit_.SetSelByIndex(composition_begin_, composition_end_);
  edit_.Clear();
  edit_.EnableUndo(true);
  composition_begin_ = composition_end_ = 0;
  return true;
}

// Each call replaces the whole composition by the new text. An empty text ends it, and the result
// then tells whether there was one.
bool Section::SetCompositionText(std::u16string_view text, int caret) {
  if (text.empty()) {
    const bool existed = DeleteComposition();
    composing_ = false;
    return existed;
  }
  if (!AcceptsText()) return false;
  // Only the first call of a composition removes the user's selection. It does so before undo is
  // switched off, unlike the changes to the composition itself.
  if (edit_.IsSelected() && !composing_) DeleteSelection();
  composing_ = true;
  DeleteComposition();
  CJXQPVT_WordProps props = editors::TypingProps(word_props_);
  // The composition has a style of its own, and an underline from typing would mix with it.
  props.style_flags = (props.style_flags & ~word_style::kUnderline) | word_style::kComposition;
  // Read after the old composition is gone, or the new range would start too late.
  const int begin = edit_.GetCaretIndex();
  edit_.EnableUndo(false);
  const bool done = !InsertTextAsWords(text, props).empty();
  edit_.EnableUndo(true);
  if (done) SetFlag(section_flag::kBoxSelected, false);
  // If nothing was inserted, both ends are equal and DeleteComposition finds nothing to remove.
  composition_begin_ = begin;
  composition_end_ = edit_.GetCaretIndex();
  // `caret` counts from the start of the composition and is kept inside it: with a range of 10 to
  // 13, a caret of 5 gives 13 and -1 gives 10.
  edit_.SetCaretByIndex(std::clamp(begin + caret, begin, composition_end_));
  return done;
}

// Throws away the composed text and doesn't keep it; the final text comes through InsertText,
// which calls this first. Without `clear_composing` the composition is still seen as running.
bool Section::EndComposition(bool clear_composing) {
  DeleteComposition();
  if (clear_composing) composing_ = false;
  word_props_.style_flags &= ~word_style::kComposition;
  return true;
}

// ---- Fonts that stand in for others ----

// Of text typed in this look: the application hears of each run of letters that another font shows.
void Section::RecordFontsOf(const Words& words, const CJXQPVT_WordProps& look) {
  const auto have_same_font = [](const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
    return a.props.font_index == b.props.font_index;
  };
  // Neighbouring words in one font make one notice, so a phrase isn't reported letter by letter.
  for (const std::span<const CJXQPVT_Word> run : editors::RunsOf(words, have_same_font)) {
    std::u16string letters;
    for (const CJXQPVT_Word& word : run) letters += word.character;
    CJXQPVT_WordProps shown = run[0].props;
    // Replaces what RememberFont has just stored by what typing remembered before. With font 2
    // typed and font 5 shown, the words hold 2, which is already passed as the requested font.
    if (shown.requested_font_index >= 0) shown.requested_font_index = look.requested_font_index;
    RecordFontSubstitution(letters, RequestedFont(look), shown);
  }
}

void Section::RecordFontSubstitution(std::u16string_view text, int requested_font,
                                     const CJXQPVT_WordProps& props) {
  const pdf::FontPtr requested = fonts_->GetFontByIndex(requested_font);
  const pdf::FontPtr used = fonts_->GetFontByIndex(props.font_index);
  const pdf::FontPtr remembered = fonts_->GetFontByIndex(props.requested_font_index);
  const auto name_of = [](const pdf::FontPtr& font) {
    return font ? std::u16string(std::u16string_view(font->GetDisplayFontName())) : std::u16string();
  };
  // Two indexes can stand for fonts of one name, and that isn't worth a notice.
  const bool is_other_font = requested_font != props.font_index &&
                             (requested ? name_of(requested) != name_of(used) : remembered != nullptr);
  // The document only names this font and the system has nothing exact for it, so even the same
  // index is a substitution.
  const bool is_inexact = requested && !requested->IsEmbedded() && !requested->IsExactFace();
  if (!is_other_font && !is_inexact && !remembered) return;

  // An embedded font is there but can't show these letters; any other was replaced.
  Notice notice{
      .kind = requested && requested->IsEmbedded() ? Notice::Kind::CannotRender : Notice::Kind::Substituted,
      .text = std::u16string(text)};
  if (remembered) {
    notice.used_name = name_of(remembered);
  } else {
    notice.requested_name = name_of(requested);
  }
  if (!is_inexact) notice.used_name = name_of(used);
  font_notices_.push_back(std::move(notice));
}

void Section::OnFontFallback(const std::vector<pdf::FontFallback>& characters) {
  for (const pdf::FontFallback& fallback : characters) {
    std::u16string text;
    base::AppendUtf16CodePoint(text, fallback.character);
    // The reason is cast as a number, so its values must stay in step with those of Notice::Kind.
    font_notices_.push_back({.kind = static_cast<Notice::Kind>(fallback.reason),
                             .text = std::move(text),
                             .requested_name = fallback.font_name});
  }
}

// Hands over the notices and leaves the list empty, so each is delivered once.
std::vector<Notice> Section::TakeFontNotices() { return std::exchange(font_notices_, {}); }

// ---- The clipboard ----

bool Section::Paste(bool plain_only) {
  // Rich content is tried first; if it yields no words, the plain text is used. Unlike InsertText,
  // this leaves the font of word_props_ as it was.
  if (!environment_ || !fonts_) return false;
  const ClipboardData data = editors::ReadClipboard(environment_->GetHost());
  if (!plain_only && (!data.html.empty() || !data.rtf.empty())) {
    const Words words = ConvertRichPaste(data.html, data.rtf);
    if (!words.empty()) {
      edit_.InsertWords(words);
      return true;
    }
  }
  if (data.text.empty()) return false;
  TypeAsSelected();
  CJXQPVT_WordProps props = editors::TypingProps(word_props_);
  // Sara Am is split into its two parts, so that each can be placed as a character of its own.
  RecordFontsOf(InsertTextAsWords(DecomposeThaiSaraAm(data.text), props), word_props_);
  return true;
}

// Does more than convert: it reports the format to the host and may colour the annotation, before
// any word is inserted. Content without a known format has neither effect.
Section::Words Section::ConvertRichPaste(std::u16string_view html, std::string_view rtf) {
  if (!environment_ || !fonts_) return {};
  const editors::RichText text = editors::ReadRichText(html, rtf);
  if (text.format == editors::PasteFormat::None) return {};
  environment_->GetHost().OnScriptReport(editors::PasteReport(text.format));
  // A background in the pasted text becomes that of the annotation, if the section belongs to one.
  if (CPDFSDK_Annot* const annot = GetAnnot(); annot && annot->GetPDFAnnot() && text.ground)
    AnnotSetColor(*annot->GetPDFAnnot(), pdf::ColorFromRgb(*text.ground));
  return editors::WordsOfRichText(text, word_props_, *fonts_);
}

bool Section::CopyToClipboard() {
  if (!environment_ || !fonts_ || !edit_.IsSelected()) return false;
  // Writes plain text and HTML together, so that a later paste can choose between them.
  return editors::WriteClipboard(environment_->GetHost(),
                                 {.text = std::u16string(std::u16string_view(edit_.GetSelText())),
                                  .html = editors::GetWordsHtml(edit_.GetSelectionWords(), *fonts_)});
}
