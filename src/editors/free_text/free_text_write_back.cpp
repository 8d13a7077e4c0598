// From the editor into the annotation: its rectangle, its text in three forms, and a new appearance.

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <utility>

#include "base/ascii.h"
#include "editors/free_text/free_text_edit.h"
#include "editors/section/text_converter.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/free_text/free_text_appearance.h"
#include "pdf/core/objects/document.h"
#include "pdf/edit/edit_iterator.h"
#include "pdf/edit/xhtml/rich_content.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/writing/content_generator.h"

using Note = CJXQPDF_FreetextEdit;

namespace {

// All the keys that writing back may touch. RestoreEntries puts back these and no others, so a key
// written in this code but left out of the list would survive when every change has been undone.
constexpr std::array kWrittenKeys = {"AP", "CL", "Contents", "DS", "M", "Q", "RC", "RD", "Rect"};

// Objects that are about to become the content of an appearance.
class AppearanceObjects final : public CJXQPDF_PageObjects {
 public:
  // There is no content to parse here. The objects are appended by hand, so the state says parsed
  // from the start.
  AppearanceObjects(CJXQPDF_Document& document, CJXQPDF_Dictionary& form, CJXQPDF_Dictionary& resources) {
    document_ = &document;
    dictionary_ = &form;
    resources_ = &resources;
    parse_state_ = pdf::ParseState::Parsed;
    completely_parsed_ = true;
  }
};

bool IsSameRect(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  // A tolerance, because edges that were turned, or written and read back, seldom match to the
  // last bit. 100.000 and 100.004 are the same edge, 100.006 is another.
  constexpr float kSame = 0.005f;
  return std::abs(a.left - b.left) < kSame && std::abs(a.right - b.right) < kSame &&
         std::abs(a.bottom - b.bottom) < kSame && std::abs(a.top - b.top) < kSame;
}

// Without the mark of a subset.
std::string BaseNameOf(CPWL_FontMap& fonts, int index) {
  constexpr size_t kMark = 6;
  const pdf::FontPtr font = fonts.GetFontByIndex(index);
  std::string name = font ? std::string(font->GetBaseFont()) : std::string();
  // "ABCDEF+Arial" becomes "Arial", while "Abcdef+Arial" stays whole, as the mark has capitals
  // only. The size is checked first, so that there is a seventh character to look at. An index
  // without a font gives an empty name.
  const bool is_subset = name.size() > kMark && name[kMark] == '+' &&
                         std::all_of(name.begin(), name.begin() + kMark, base::IsAsciiUpper);
  return is_subset ? name.substr(kMark + 1) : name;
}

void RestoreEntry(const char* key, const CJXQPDF_Dictionary& first, CJXQPDF_Dictionary& entries) {
  const CJXQPDF_Object* const value = first.GetObjectFor(key);
  // A clone, so that the remembered entries can be used for the next restoring too. A key that was
  // not there at first gets null, so that what was written since does not stay.
  entries.SetFor(key, value ? value->Clone() : nullptr);
}

// Lines that were made a list have no blank behind their labels, but a gap. Without one, "1.Gloves" would
// read as a word. `text` has all words, and may have more.
void PutBlanksBehindLabels(std::vector<CJXQPVT_Word>& words, std::u16string& text) {
  // A blank counts as part of the label. So a label that already has its blank gets no second one,
  // and none is put between the "1" and the "." of the same label.
  const auto is_of_label = [](const CJXQPVT_Word& word) {
    return word.props.HasStyle(pdf::word_style::kListLabel) || word.character == u' ';
  };
  // `i` runs through the words and `end` through the text. The text may have more characters, such
  // as breaks, so each word is looked up from the place behind the one before it. If one is not
  // found, the rest stays as it is. The last word has nothing behind it to part from.
  for (size_t i = 0, end = 0; i + 1 < words.size(); ++i, ++end) {
    end = text.find(words[i].character, end);
    if (end == text.npos) return;
    const bool has_gap = words[i].character != u' ' && words[i].props.extra_advance > 0;
    if (!has_gap || !is_of_label(words[i]) || is_of_label(words[i + 1])) continue;
    CJXQPVT_Word blank = words[i];
    blank.character = u' ';
    // Both places step onto the new blank, and the loop then steps past it. In "1.Gloves" the "."
    // is at 1 in both, the blank goes to 2, and the search goes on with "G" at 3.
    words.insert(words.begin() + static_cast<ptrdiff_t>(++i), blank);
    text.insert(++end, 1, u' ');
  }
}

// A set forgets how many paragraphs there are. One more paragraph that is set like the others
// therefore does not count as a change of alignment, and a size of 1 means that they all agree.
std::set<pdf::TextAlignment> AlignmentsOf(const std::vector<CJXQPVT_SecProps>& paragraphs) {
  std::set<pdf::TextAlignment> alignments;
  for (const CJXQPVT_SecProps& paragraph : paragraphs) alignments.insert(paragraph.alignment);
  return alignments;
}

// "Q" and "DS" hold for the whole text, whatever "RC" says of its paragraphs.
void WriteAlignment(CJXQPDF_Dictionary& entries, const std::set<pdf::TextAlignment>& alignments) {
  const CJXQ_ByteString style = entries.GetStringFor("DS");
  const std::string usual = ParseDefaultStyle(style).text_align;
  // "DS" must not contradict the "Q" written below, so any alignment in it other than left is
  // taken out.
  if (!usual.empty() && usual != "left")
    entries.SetStringFor("DS", pdf::WithoutDeclaration("text-align", style));
  // Paragraphs that disagree count as left: {Left, Centre} gives 0, {Right} alone gives 2. Their
  // own alignments are passed on to "RC".
  const auto common = alignments.size() == 1 ? *alignments.begin() : pdf::TextAlignment::Left;
  entries.SetIntegerFor("Q", common == pdf::TextAlignment::Centre  ? 1
                             : common == pdf::TextAlignment::Right ? 2
                                                                   : 0);
}

}  // namespace

void Note::RememberEntries() {
  // Only the first call copies. A later copy would hold entries that were already written back,
  // and undoing everything would then end halfway.
  if (!first_entries_) first_entries_ = shared_annot_->GetDict().CloneDict();
}

Note::TextState Note::GetTextState() {
  TextState state{GetWords(/*selected_only=*/false), {}, GetEdit().GetPlateRect(), GetAngle()};
  CJXQ_Edit_Iterator paragraph(GetEdit());
  // The iterator starts on the first paragraph, so that one is read before the first step to the
  // next.
  do {
    if (const auto section = paragraph.GetSection()) state.paragraphs.push_back(section->sec_props);
  } while (paragraph.NextSection());
  return state;
}

void Note::RememberText() {
  // This must come before KeepBaseline, which takes a missing opened text for a new note and would
  // shift the text to where the requested font puts it. With it set, the baseline found in the
  // file is taken as it is.
  opened_text_ = GetTextState();
  KeepBaseline();
  text_height_ = GetContentRect().Height();
  is_stale_ = false;
}

// Something may have been typed and deleted again.
bool Note::IsTextAsOpened() {
  // A changed callout line counts as a change even if all words are the same, and a note without
  // an opened text has nothing to be equal to.
  if (!opened_text_ || is_line_changed_ || IsDeleted()) return false;
  const TextState now = GetTextState();
  const auto is_same_word = [](const CJXQPVT_Word& a, const CJXQPVT_Word& b) {
    CJXQPVT_WordProps look = a.props;
    // What the layout worked out is taken over from the other word, so that it has no part in the
    // comparison.
    look.laid_out = b.props.laid_out;
    return a.character == b.character && look == b.props;
  };
  return IsSameRect(now.plate, opened_text_->plate) && now.angle == opened_text_->angle &&
         now.paragraphs == opened_text_->paragraphs &&
         std::ranges::equal(now.words, opened_text_->words, is_same_word);
}

// All changes have been undone.
void Note::ClearModified() {
  // While the callout line is changed, the note stays modified and its entries stay as written.
  if (is_line_changed_) return;
  CJXQPDF_PageSectionEdit::ClearModified();
  is_stale_ = false;
  RestoreEntries();
}

// The annotation is what it was, with the appearance that the file brought.
void Note::RestoreEntries() {
  if (!first_entries_) return;
  CJXQPDF_Dictionary& entries = shared_annot_->GetDict();
  for (const char* const key : kWrittenKeys) RestoreEntry(key, *first_entries_, entries);
  entries.MarkChanged();
  // Otherwise the appearance of the edited text could still be drawn from the cache.
  AnnotClearAppearanceCache(*shared_annot_);
}

// Letters that stand in from another font may be taller. On the bare page, as above the rule of a form, they
// stand where those of the font that was asked for would.
void Note::KeepBaseline() {
  constexpr float kSame = 0.01f;
  CJXQ_Edit_Iterator text(GetEdit());
  const std::optional<CJXQPVT_Word> first = text.NextWord() ? text.GetWord() : std::nullopt;
  const std::optional<CJXQPVT_Line> line = text.GetLine();
  // All text is gone, but its baseline is kept. A height of 0 differs from that of any real line,
  // so the next letter of the same size is brought back to the old baseline.
  if (!first && first_letter_) first_letter_->line_height = 0;
  if (!first || !line || !IsTypewriter()) return;
  CJXQ_FloatRect plate = GetEdit().GetPlateRect();
  FirstLetter now{first->font_size, first->y, line->ascent - line->descent};
  // A new note has no earlier letter to go by. Its baseline is worked out from the top of the
  // plate and the ascent of the requested font, or of the one in use if none was requested (a
  // negative index). The height of 0 again makes the test below see other letters.
  if (!first_letter_ && !opened_text_) {
    const int requested = first->props.requested_font_index;
    const int font = requested < 0 ? first->font_index : requested;
    first_letter_ = {now.size, plate.top - GetEdit().GetVariableText().GetFontAscent(font, now.size), 0};
  }
  // Stores the new letter and hands back the old one. When there was none, the letter is compared
  // with itself and nothing moves.
  const FirstLetter before = std::exchange(first_letter_, now).value_or(now);
  // Otherwise the note may have been moved, and larger letters grow downwards.
  const bool has_other_letters =
      before.size == now.size && std::abs(before.line_height - now.line_height) > kSame;
  // With the baseline at 700 before and at 697 now, the plate goes up by 3.
  const float rise = has_other_letters ? before.baseline - now.baseline : 0;
  if (std::abs(rise) < kSame) return;
  // `now` was measured before the shift. Without this, the next call would start from a baseline
  // where the letter no longer stands.
  first_letter_->baseline = before.baseline;
  plate.Translate(0, rise);
  SetPlateRect(plate, /*refresh=*/true);
  SetRect(FrameAround(GetContentRect()), /*notify=*/false);
}

// What is typed near the foot of the page would go on below it. The note rises until its text fits, and sinks
// back when that gets shorter.
void Note::KeepTextOnPage() {
  constexpr float kSame = 0.01f;
  const CJXQ_FloatRect content = GetContentRect(), text = insets_.Around(content);
  // Only a change in height leads on from here, so a note that was merely moved is left where it
  // was put.
  const float height_before = std::exchange(text_height_, content.Height());
  if (!GetPDFPage() || std::abs(text_height_ - height_before) < kSame) return;
  CJXQ_FloatRect plate = GetEdit().GetPlateRect();
  // The earlier rise counts only while the plate is still where that rise left it. Once the note
  // has been moved, there is nothing to sink back to.
  const float risen = rise_ && std::abs(rise_->top - plate.top) < kSame ? rise_->by : 0;
  const CJXQ_FloatRect page = GetTurnedBox().FromPage().TransformRect(GetPDFPage()->GetBBox());
  const float room_above = std::max(page.top - text.top + risen, 0.0f);
  // Both limits are reckoned from where the note stood before it rose. With the foot of the page
  // at 0 and the text reaching down to -14, it rises by 14. If the text then gets 10 shorter, its
  // bottom is at 10, the rise becomes 0 - 10 + 14 = 4, and the note sinks by 10. Text higher than
  // the page keeps its top on the page.
  const float rise = std::clamp(page.bottom - text.bottom + risen, 0.0f, room_above), by = rise - risen;
  if (rise > 0 || risen > 0) rise_ = {plate.top + by, rise};
  if (std::abs(by) < kSame) return;
  // The remembered baseline goes along, or the next change of font would pull the note back to its
  // old height.
  if (first_letter_) first_letter_->baseline += by;
  plate.Translate(0, by);
  SetPlateRect(plate, /*refresh=*/true);
  SetRect(FrameAround(GetContentRect()), /*notify=*/false);
}

// The two calls that may move the plate come first, since the rectangle is written from where the
// note ends up. Undoing marks the note stale by itself. If that brings back the text of a vanished
// note, the annotation is restored before anything is written into it. During composition nothing
// is written, and the stale mark stays for a later call.
void Note::StoreChanges(ChangedBy by) {
  KeepBaseline();
  KeepTextOnPage();
  SetFlag(editors::section_flag::kEmpty, HasLostText());
  if (by == ChangedBy::UndoItem) {
    is_stale_ = true;
    if (has_vanished_ && !HasLostText()) {
      RestoreAnnot();
      SetFlag(editors::section_flag::kDeleted, false);
      ForgetUndoneChanges();
    }
  }
  if (is_stale_ && annot_ && IsModified() && !IsDeleted() && !IsComposing()) WriteBackAnnot();
}

// Writes everything under the lock of the list that owns the annotation; one that has no owner is
// left alone. If the text is as it was opened, the first entries come back instead of newly made
// ones. The order counts: the entries are remembered before the first write, and the rectangle is
// written before the appearance, which is built from it.
void Note::WriteBackAnnot() {
  if (!annot_ || !GetPDFPage() || !shared_annot_->GetOwnerList()) return;
  const std::scoped_lock lock(shared_annot_->GetOwnerList()->GetMutex());
  is_stale_ = false;
  if (IsTextAsOpened()) return RestoreEntries();
  RememberEntries();
  TextState text = GetTextState();
  std::u16string contents(std::u16string_view(GetEdit().GetText()));
  // Changes the words and the contents alike, so that "RC" and "Contents" say the same.
  PutBlanksBehindLabels(text.words, contents);
  annot_->SetContents(pdf::AsWritten(contents));
  annot_->SDKAnnotSetModifiedDate(GetEnvironment()->GetHost().GetLocalTime());
  WriteRect();

  CJXQPDF_Dictionary& entries = shared_annot_->GetDict();
  const auto font_name = [this](int index) { return BaseNameOf(*GetFontMap(), index); };
  entries.SetUnicodeTextFor(
      "RC", CJXQ_WideString::FromUTF8(WriteRichContent(text.words, font_name, text.paragraphs)));
  const auto alignments = AlignmentsOf(text.paragraphs);
  const std::vector<CJXQPVT_SecProps> new_text(1);  // which is set left
  // Each writing starts again from the file's own "Q" and "DS", not from the result of the last
  // one. A "DS" that an earlier call made up has no original, so it stays.
  RestoreEntry("Q", *first_entries_, entries);
  if (first_entries_->KeyExist("DS")) RestoreEntry("DS", *first_entries_, entries);
  // Written only if the alignment differs from that of the opened text. Thus the values of the
  // file survive when just words were changed.
  if (alignments != AlignmentsOf(opened_text_ ? opened_text_->paragraphs : new_text))
    WriteAlignment(entries, alignments);
  if (!entries.KeyExist("DS")) {
    if (const auto style = WriteDefaultStyle(text.words, font_name)) entries.SetStringFor("DS", *style);
  }
  WriteAppearance();
  entries.MarkChanged();
  GetPageView()->GetSDKDocument().SetChanged();
  ReportToHost(pdf::AnnotationEvent::ValueChanged);
}

void Note::WriteRect() {
  CJXQPDF_Dictionary& entries = shared_annot_->GetDict();
  const editors::TurnedBox turn = GetTurnedBox();
  const CJXQ_FloatRect box = turn.OnPage(), before = AnnotGetInnerRect(*shared_annot_);
  // A box that has not moved keeps its rectangle to the digit. A callout without "RD" is written
  // all the same, since that entry tells its box apart from the room for its line.
  if (IsSameRect(box, before) && (!IsCallout() || entries.KeyExist("RD"))) return;
  if (!IsCallout()) {
    const CJXQ_FloatRect outer = AnnotGetRectFromDict(*shared_annot_);  // clouds need more room than the text
    // Each margin between the outer and the inner rectangle is carried over. With 10 outside and
    // 12 inside before, a box that now starts at 30 gets a rectangle from 28. "RD" can stay, as
    // the margins do not change.
    const CJXQ_FloatRect rect{box.left - (before.left - outer.left), box.right + (outer.right - before.right),
                              box.bottom - (before.bottom - outer.bottom),
                              box.top + (outer.top - before.top)};
    entries.SetRectFor("Rect", rect);
    return;
  }
  const std::vector<CJXQ_PointF> line = AnnotGetCalloutLine(*shared_annot_);
  if (!line.empty()) {
    // The line runs from the tip over the knee to the box. The knee keeps its length; a line of
    // two points has none and gets the usual one. The reckoning is done where the text is upright,
    // and its results are turned back to the page.
    const CJXQ_PointF tip = turn.FromPage().Transform(line[0]), bend = line.back() - line[1];
    const float length = std::hypot(bend.x, bend.y);
    const auto [attach, knee] =
        pdf::ComputeCalloutKnee(GetRect(), tip, length > 0 ? length : pdf::kCalloutKneeLength);
    AnnotSetCalloutLine(*shared_annot_, line[0], turn.ToPage().Transform(knee),
                        turn.ToPage().Transform(attach));
  }
  // Computed from the annotation, so the new line has to be set before this.
  const CJXQ_FloatRect outer = ComputeCalloutRect(*shared_annot_, box);
  entries.SetRectFor("Rect", outer);
  AnnotSetInnerRect(*shared_annot_, outer, box);
}

// Accents may reach out of their line, and with it out of a note that is as high as that.
void Note::MakeRoomForLetters(const Objects& letters) {
  const CJXQ_FloatRect box = GetTurnedBox().OnPage();
  // Starts from the box and only grows. If an accent reaches 703 above a box that ends at 700, the
  // rectangle goes up to 703 while the inner box stays at 700.
  CJXQ_FloatRect room = box;
  for (const auto& letter : letters) room.UnionNonEmpty(letter->GetPaintedBox());
  shared_annot_->GetDict().SetRectFor("Rect", room);
  AnnotSetInnerRect(*shared_annot_, room, box);
}

void Note::WriteAppearance() {
  CJXQPDF_Document& document = *shared_annot_->GetDocument();
  CJXQPDF_Stream* const stream = AnnotOwnAppearanceStream(*shared_annot_, pdf::AppearanceMode::Normal);
  if (!stream) return;
  TextBoxBlock layout;
  Objects objects;
  CJXQPDF_SectionTextConverter(*GetFontMap()).ConvertSectionToObjects(*this, layout, objects);
  // Has to happen before the frame is built and the box is set, because both read the annotation's
  // rectangle.
  if (IsTypewriter()) MakeRoomForLetters(objects);

  pdf::MaybeAppearance frame = pdf::BuildFreeTextFrame(*shared_annot_, colors_ ? &*colors_ : nullptr);
  pdf::Appearance appearance = frame ? std::move(*frame) : pdf::Appearance();
  appearance.SetBox(AnnotGetRectFromDict(*shared_annot_));
  CJXQPDF_Dictionary& resources = *appearance.form->GetOrCreateDictFor("Resources");
  CJXQPDF_Array& procedures = *resources.SetFor("ProcSet", NewPdfArray());
  procedures.AddName("PDF");
  procedures.AddName("Text");

  AppearanceObjects text(document, *appearance.form, resources);
  for (auto& object : objects) text.AppendObject(std::move(object));
  // Added behind the frame, so that the text is painted over its ground.
  appearance.content.Raw(CJXQPDF_ContentGenerator(&text).GetContentText());
  // The dictionary is given away last, as `text` and `resources` refer to it until the content has
  // been generated.
  stream->InitStream(base::ToBytes(base::AsBytes(appearance.content.text())), std::move(appearance.form));
  stream->MarkChanged();
  AnnotClearAppearanceCache(*shared_annot_);
}
