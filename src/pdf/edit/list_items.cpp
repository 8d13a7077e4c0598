// The items of a list while somebody edits them: Enter begins the next one, BackSpace takes its label, and
// the numbers below are counted on.

#include <algorithm>

#include "base/text/list_label.h"
#include "base/text/unicode_properties.h"
#include "pdf/edit/edit.h"
#include "pdf/edit/list_labels.h"
#include "pdf/edit/row_texts.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/font/fonts/thai_forms.h"

namespace {

// A gap above this means that the text behind a label has a place of its own, and does not just
// follow after a blank.
constexpr float kWiderThanBlank = 0.42f;  // in font sizes

std::u16string_view FirstWordOf(std::u16string_view text) {
  // Without a blank the search gives npos, and the whole text is the word.
  return text.substr(0, text.find_first_of(pdf::kLabelBlanks));
}
std::u16string_view WithoutBlanksBefore(std::u16string_view text) {
  // substr throws for a start behind the end, so text of nothing but blanks has to be cut at its
  // size.
  return text.substr(std::min(text.find_first_not_of(pdf::kLabelBlanks), text.size()));
}

// The entries of a table of contents have the numbers of their chapters.
bool HasLeader(std::u16string_view entry) {
  // Three dots alone are no leader, since a sentence may end with them.
  constexpr std::u16string_view kLeaders[] = {u"....", u". . . .", u"\u2026\u2026"};
  return std::ranges::any_of(kLeaders, [&](auto leader) { return entry.find(leader) != entry.npos; });
}

}  // namespace

// The paragraph must hold only a label, and the one with which the item above goes on: below "1.
// Tea" an empty "2." counts, an empty "7." does not.
bool CJXQ_Edit::IsAtEmptyItem() {
  if (!IsRichText() || IsSelected() || caret_.section == 0) return false;
  const Place begin{caret_.section, 0, -1}, end = text_.GetSectionEndPlace(begin);
  const std::u16string paragraph = text_.GetText({begin, end}), label = GetItemLabel(caret_.section);
  return caret_ == end && !label.empty() && GetLabelBelow(FindItemWith(caret_.section - 1)) == label &&
         paragraph.find_first_not_of(pdf::kLabelBlanks, label.size()) == paragraph.npos;
}

// There is text behind it where Enter has parted an item.
bool CJXQ_Edit::IsBehindOfferedLabel() const {
  // The offered text includes the blanks behind the label, so the comparison fails as soon as
  // something is typed behind them.
  return offered_label_ && !IsSelected() &&
         text_.GetText({text_.GetSectionBeginPlace(caret_), caret_}) == offered_label_->text;
}

// Whoever wants no more items presses Enter in an empty one, or BackSpace behind the label that was offered.
bool CJXQ_Edit::LeaveList() {
  const int section = caret_.section;
  const std::optional<OfferedLabel> offer = offered_label_;
  BeginGroupUndo();
  // Comes before the deletion, while the label still tells where to count from. With "1." above
  // and an empty "2." here, the "3." below becomes "2." again.
  CountBack(section, offer, {GetItemLabel(section), GetItemLabel(FindItemWith(section - 1))});
  const bool done = ClearRange({{section, 0, -1}, caret_});
  EndGroupUndo();
  return done;
}

// Returns the place behind the label and its blanks, or nothing if no text follows or if the
// paragraph has a leader.
std::optional<CJXQPVT_WordPlace> CJXQ_Edit::FindTextOfItem(int section) {
  if (!IsRichText() || !IsListItem(section)) return std::nullopt;
  Place begin{section, 0, -1};
  const std::u16string paragraph = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
  const size_t text = paragraph.find_first_not_of(pdf::kLabelBlanks, GetItemLabel(section).size());
  if (text == paragraph.npos || HasLeader(paragraph)) return std::nullopt;
  // A place names the word that it stands behind, and -1 is the start. In "2. Tea" the text is
  // found at 3, so the place becomes 2, the blank. The line was only assumed to be 0, hence the
  // update.
  begin.word += static_cast<int>(text);
  text_.UpdateWordPlace(begin);
  return begin;
}

bool CJXQ_Edit::IsBeforeTextOfItem() {
  if (IsSelected() || !undo_enabled_) return false;
  const std::optional<Place> text = FindTextOfItem(caret_.section);
  if (!text) return false;
  // At the very start of a paragraph, there must be another one above it.
  if (caret_.word < 0) return caret_.line == 0 && caret_.section > 0;
  // A label that touches the text is deleted like that.
  return caret_.word == text->word &&
         pdf::kLabelBlanks.find(text_.GetCharacter(caret_)) != pdf::kLabelBlanks.npos;
}

// Deletes everything before the text and counts the items below back. Where the text hangs beside
// its label, the first line is indented so that the text does not move.
bool CJXQ_Edit::TakeLabel(int section) {
  const std::optional<Place> text = FindTextOfItem(section);
  if (!text) return false;
  const Place begin{section, 0, -1};
  // The place of the text is the index of the last blank, so two more give the count that includes
  // the first letter: 4 for "2. Tea". The last word is then where the text begins.
  const std::vector<CJXQPVT_Word> words = LabelWords(begin, static_cast<size_t>(text->word) + 2);
  std::vector<CJXQPVT_LineProps> lines = LinePropsOf(section);
  const CountedLabel label{GetItemLabel(section), GetItemLabel(FindItemWith(section - 1))};
  // Items may be indented as a whole, or go on below their label.
  constexpr float kSamePlace = 2;
  const CJXQPVT_Word& last = words[label.label.size() - 1];
  const float indent = words.back().x - words[0].x, end = last.x + last.width;
  // With several lines, the second one decides: if the text begins 18 behind the label, a second
  // line indented by 18 more than the first hangs, one with the same indent does not. A single
  // line has only its gap to tell: at size 10, more than 4.2.
  const bool hangs = std::ssize(lines) > 1 ? lines[1].indent > lines[0].indent + indent - kSamePlace
                                           : words.back().x - end > kWiderThanBlank * words.back().font_size;
  // Replace takes this as its insertion, but it adds no words. It sets the line properties that
  // were read before the deletion and returns the place as it came.
  const auto keep_place = [&](const Place& at) {
    if (!hangs || indent <= 0 || lines.empty()) return at;
    lines[0].indent += indent;
    for (int i = 0; i < std::ssize(lines); ++i) SetLineProps(section, i, lines[i]);
    return at;
  };
  BeginGroupUndo();
  const std::optional<ItemsBelow> below =
      FindItemsBelow(section, {GetNextLabel(label.label, label.above), label.label});
  // The first item below takes over the label that goes: without "2.", the old "3." becomes "2.".
  // If the list goes on elsewhere, the numbers stay as they are.
  if (below && !GoesOnElsewhere(below->next)) Renumber(below->items, label);
  const bool done = Replace({begin, *text}, keep_place, Fit::Grow).has_value();
  EndGroupUndo();
  return done;
}

// A new item has a label only where all below it can be counted on.
std::optional<CJXQ_Edit::Replacement> CJXQ_Edit::BeginParagraph(const Insert& insert, bool undo) {
  BeginGroupUndo();
  // Behind a text of a row, a new line begins below it and leaves the next ones in their row.
  std::optional<float> column;
  const std::vector<pdf::TextBeforeGap> row = pdf::FindTextsBeforeGaps(text_, caret_);
  const auto text = std::ranges::find(row, caret_, &pdf::TextBeforeGap::end);
  if (!IsSelected() && text != row.end()) {
    // Kept relative to the plate, as the indent that the new line gets further down. The caret
    // then moves to the end of the paragraph, or the break would part the row.
    column = text->begin - text_.GetPlateRect().left;
    MoveCaretTo(text_.GetSectionEndPlace(caret_));
  }
  // A label is offered only when nothing is selected, so a selection that begins in a list item is
  // cleared first.
  if (IsSelected() && IsListItem(FindItemWith(GetSelectWordRange().begin.section)))
    ClearRange(GetSelectWordRange());
  const int item = FindItemWith(caret_.section);
  const bool is_before_item = IsListItem(caret_.section + 1);  // until that has another number
  std::vector<CJXQPVT_Word> label;
  std::vector<int> items;
  if (!IsSelected() && undo) label = LabelForNewItem(caret_);
  if (!label.empty()) {
    const std::u16string above = GetItemLabel(item), next = GetLabelBelow(item);
    const std::optional<ItemsBelow> below = FindItemsBelow(item, {next, above});
    // Runs before the new paragraph exists, because the indices found are those of now. After
    // Enter in "2.", the new item is to be "3.", so the old "3." becomes "4." here.
    if (below && !IsAmongOtherNumbers(item) && !GoesOnElsewhere(below->next)) {
      items = below->items;
      Renumber(items, {GetNextLabel(next, above), next});
    } else {
      // The paragraph is still begun, but without a label, and no number below changes.
      label.clear();
    }
  }
  const auto insert_with_label = [&](const Place& at) {
    const Place begin = InsertItemLabel(item, insert(at), label, is_before_item);
    // The column of a row matters only without a label, which brings the indent of the item above.
    if (std::vector<CJXQPVT_LineProps> lines = LinePropsOf(begin.section);
        column && label.empty() && !lines.empty()) {
      lines[0].indent = *column;
      SetLineProps(begin.section, 0, lines[0]);
    }
    return begin;
  };
  const auto done = Replace(SelectionOrCaret(), insert_with_label, Fit::Shrink, undo);
  EndGroupUndo();
  if (done && !label.empty()) {
    // The caret is in the new paragraph only after Replace. The count of changed items lets
    // CountBack undo just those if the label is refused.
    OfferedLabel offer{.section = caret_.section, .counted_on = items.size()};
    for (const CJXQPVT_Word& word : label) offer.text += word.character;
    offered_label_ = std::move(offer);
  }
  return done;
}

// Other lists may stand among the items. Their sections may not: "2.1" does not belong to a new item 3.
std::optional<CJXQ_Edit::ItemsBelow> CJXQ_Edit::FindItemsBelow(int section, CountedLabel next) {
  // Walks down and expects one label after the other. From "3.", the paragraphs "3.", "a)", "4."
  // and "1." give the first and the third: "a)" has another form and is passed over, "1." has the
  // same form but another number and ends the list. What remains in `next` is "5.", the label
  // expected after the last hit.
  ItemsBelow below{.items = {}, .next = std::move(next)};
  const std::u16string form = pdf::LabelForm(pdf::WithoutSpareDot(below.next.label));
  if (below.next.label == below.next.above) return below;  // bullets
  for (int i = section + 1; i < GetSectionCount(); ++i) {
    const std::u16string label = GetItemLabel(i), form_of_label = pdf::LabelForm(pdf::WithoutSpareDot(label));
    if (label.empty()) continue;
    if (pdf::WithoutSpareDot(label) == pdf::WithoutSpareDot(below.next.label)) {
      below.items.push_back(i);
      below.next = {GetNextLabel(label, below.next.above), label};
      // Behind a label without a successor nothing can be counted on, so the callers get no list
      // at all.
      if (below.next.label.empty()) return std::nullopt;
    } else if (form_of_label == form) {
      break;
    } else if (form_of_label.starts_with(u"0.0") && form.starts_with(u'0') &&
               form_of_label.size() > form.size()) {
      // Renumbering the chapter alone would part it from its sections, so this gives up even if
      // items were found before.
      return std::nullopt;
    }
  }
  return below;
}

bool CJXQ_Edit::GoesOnElsewhere(const CountedLabel& next) {
  // Bullets have no count to go on with. Without somebody to ask, the answer is no.
  return next.label != next.above && operation_notify_enabled_ && operation_notify_ &&
         operation_notify_->ListGoesOnElsewhere(next.label, next.above);
}

// Each row of a programme or menu may be a text of its own.
bool CJXQ_Edit::IsAmongOtherNumbers(int item) {
  // Others are asked only about an item that is not counted within this text.
  const bool is_alone = !IsCounted(item).has_value();
  return is_alone && operation_notify_enabled_ && operation_notify_ &&
         operation_notify_->StandsAmongOtherNumbers(GetItemLabel(item));
}

// Gives the items consecutive labels, beginning with `next`. Each of them must still have a label
// when this is called, since the range ends at the label's last word.
void CJXQ_Edit::Renumber(const std::vector<int>& items, CountedLabel next) {
  const pdf::CaretState caret = GetCaretState();
  std::vector<size_t> sizes;  // once the items above have new numbers, some are no labels any more
  for (const int item : items) sizes.push_back(GetItemLabel(item).size());
  for (size_t i = 0; i < items.size(); ++i) {
    const Place begin{items[i], 0, -1};
    const std::u16string paragraph = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
    if (pdf::FindSectionNumber(next.label) > 0) {
      // Whether a section number ends with a dot is up to each paragraph: "2.3." is written as
      // "2.3" where "2.2 Tea" stood, and the other way round.
      if (pdf::EndsWithSpareDot(next.label)) next.label.pop_back();
      if (pdf::EndsWithSpareDot(paragraph.substr(0, sizes[i]))) next.label += u'.';
    }
    std::vector<CJXQPVT_Word> label = LabelWords(begin, sizes[i]);
    const Range range{begin, label.back().place};
    const float old_width = WidthInFonts(label);
    Relabel(label, sizes[i], next.label);
    const int list_kind = text_.GetSecProps(items[i]).value_or(CJXQPVT_SecProps{}).list_kind;
    // Only numbers that the page brought, not those of a chosen list kind, need this. Without it,
    // text that touches its number would move when "10." becomes "9.".
    if (list_kind == 0 && pdf::FindTouchingNumber(paragraph) == sizes[i]) KeepWidth(label, old_width);
    Replace(
        range, [&](const Place& at) { return InsertRecords(at, label); }, Fit::None);
    // Each replacement moves the caret, which has to stay where the user left it.
    SetCaretState(caret);
    // Counts on from the label just written, so a series runs "8.", "9.", "10." whatever the old
    // numbers were.
    next = {GetNextLabel(next.label, next.above), next.label};
  }
  if (!items.empty()) NotifyCaret();  // what is typed next looks like the text there, not like a number
}

// "B." goes on from "A.", and "Art. 2" from "Art. 1", whatever stands between them.
bool CJXQ_Edit::GoesOnFromAbove(std::u16string_view label, int section) {
  // A word that ends with a letter is more likely text than a label. The label must not be empty.
  if (base::MajorClassOf(label.back()) == base::MajorClass::Letter) return false;
  while (--section >= 0) {
    const Place begin{section, 0, -1};
    const std::u16string text = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
    const std::u16string_view word = FirstWordOf(text);
    // The same word counts too, as with a dash that begins every item. Only the first word of a
    // paragraph is compared.
    if (!word.empty() && (word == label || GetNextLabel(word, {}) == label)) return true;
  }
  return false;
}

// A label that somebody types or pastes takes the place of the offered one, and the gap behind that.
void CJXQ_Edit::PreferTypedLabel(const OfferedLabel& offer) {
  const auto text_of = [&](int section) {
    const Place begin{section, 0, -1};
    return text_.GetText({begin, text_.GetSectionEndPlace(begin)});
  };
  const std::u16string item = text_of(offer.section), label(FirstWordOf(offer.text));
  // Once the offered label itself has been changed, there is nothing left to replace.
  if (!undo_enabled_ || !item.starts_with(offer.text)) return;
  const std::u16string_view text = std::u16string_view(item).substr(offer.text.size());
  const bool has_gap = label.size() < offer.text.size();
  // Where the offered bullet has no gap, the same sign typed again touches it, so one character is
  // taken instead of a word up to the next blank.
  const bool is_bullet_again = !has_gap && label.size() == 1 && text.starts_with(label);
  const std::u16string_view typed = is_bullet_again ? text.substr(0, 1) : FirstWordOf(text);
  if (typed.empty() || (typed.size() == text.size() && !is_bullet_again)) return;  // it may go on
  // Whoever lists floors or dates begins all items with a number.
  const int other = FindItemWith(offer.section - 1);
  const std::u16string above = GetItemLabel(other), text_above = text_of(other).substr(above.size());
  // If the text of the item above begins with such a number behind its own label, the typed one is
  // text as well and stays.
  if (pdf::IsLabelToo(FirstWordOf(WithoutBlanksBefore(text_above)), above, GetItemLabel(other - 1))) return;
  if (!pdf::IsLabelToo(typed, label, above) && !GoesOnFromAbove(typed, offer.section)) return;

  // With "2. " offered and "b. " typed, the gap ends at 3, the typed label at 5, and with its
  // blank the whole at 6.
  const size_t gap_end = offer.text.size(), typed_end = gap_end + typed.size(),
               end = typed_end + (is_bullet_again ? 0 : 1);
  const std::vector<CJXQPVT_Word> words = LabelWords({offer.section, 0, -1}, end);
  if (words.size() < end) return;
  // Any bullet typed over an offered bullet counts as the same, even if that is a private-use sign
  // of a symbol font. The offered one then stays, with its look.
  const bool is_same = typed == label || (typed.size() == 1 && base::IsBullet(typed[0]) &&
                                          (base::IsBullet(label[0]) || IsPrivateUseChar(label[0])));
  std::vector<CJXQPVT_Word> kept;
  const auto keep = [&](size_t first, size_t last) {
    kept.insert(kept.end(), words.begin() + static_cast<int>(first), words.begin() + static_cast<int>(last));
  };
  is_same ? keep(0, label.size()) : keep(gap_end, typed_end);
  // The offered gap is preferred to the typed blank. In the example, "b." and the blank at 2
  // remain.
  has_gap || is_same ? keep(label.size(), gap_end) : keep(typed_end, end);

  // Worked out before Replace moves the caret. In the example 6 words become 3, so the caret goes
  // back by 3.
  const int caret = GetCaretIndex() - static_cast<int>(end - kept.size());
  BeginGroupUndo();
  // The items below were counted on for the offered label. With the same label typed they are
  // right already.
  if (!is_same) CountBack(caret_.section, offer, {label, above});
  Replace(
      {{offer.section, 0, -1}, words.back().place}, [&](const Place& at) { return InsertRecords(at, kept); },
      Fit::Grow);
  EndGroupUndo();
  offered_label_.reset();
  SetCaretByIndex(caret);
}

// Returns the label that pasted words begin with, and the blanks behind it.
static std::u16string PastedLabel(std::span<const CJXQPVT_Word> words) {
  std::u16string label;
  for (const CJXQPVT_Word& word : words) {
    // Only the style tells a label here. A number that is plain text in the pasted words is left
    // as text.
    if (!word.props.HasStyle(pdf::word_style::kListLabel)) break;
    label += word.character;
  }
  return label;
}

// The first item that is pasted into another one gives up its label. The next ones go on with the list that
// they are in now, and so do those below. Lists that stand among them keep their labels, and so does one of
// another kind that takes the place of an offered label.
bool CJXQ_Edit::InsertItems(const Range& range, const std::vector<CJXQPVT_Word>& items) {
  const int section = range.begin.section;
  const CountedLabel first{GetLabelBelow(section), GetItemLabel(section)};
  const std::u16string pasted = PastedLabel(items);
  CountedLabel last{std::u16string(FirstWordOf(pasted)), {}}, counted = last;
  const bool is_list = std::ranges::any_of(items, pdf::IsBreakUnit, &CJXQPVT_Word::character);
  if (is_list && IsBehindOfferedLabel() && pdf::LabelKind(last.label) != pdf::LabelKind(first.above)) {
    // The offered label goes first, and the pasted words then come in with all their own labels,
    // the first one included.
    BeginGroupUndo();
    LeaveList();
    const bool done = InsertWords(items);
    EndGroupUndo();
    return done;
  }
  CountedLabel next = first;
  bool is_counted = true;
  std::vector<CJXQPVT_Word> words, label = LabelForNewItem(text_.GetSectionEndPlace(range.begin));
  const float width = WidthInFonts(label);
  // Starts behind the label of the first item, which is dropped. Each step takes either a whole
  // label or a single word.
  for (size_t i = pasted.size(), size = 1; i < items.size(); i += size) {
    const std::span<const CJXQPVT_Word> rest = std::span(items).subspan(i);
    const std::u16string old = PastedLabel(rest), number(FirstWordOf(old));
    size = std::max<size_t>(old.size(), 1);
    if (!old.empty()) {
      // `last` follows every pasted label, `counted` only those of the outer list. In "1.", "a.",
      // "b.", "2." the "a." does not follow "1.", so counting pauses; "b." follows "a." and
      // changes nothing; "2." does not follow "b." but does follow "1.", so counting resumes.
      if (GetNextLabel(last.label, last.above) != number)
        is_counted = GetNextLabel(counted.label, counted.above) == number;
      last = {number, last.label};
      if (is_counted) counted = {number, counted.label};
    }
    if (old.empty() || !is_counted || label.empty()) {
      words.insert(words.end(), rest.begin(), rest.begin() + static_cast<int>(size));
      continue;
    }
    words.insert(words.end(), label.begin(), label.end());
    // `label` has just been used, so it is prepared for the next item: `next.above` is the text it
    // still holds, `next.label` the one it gets. KeepWidth lets the gap make up for a shorter
    // number.
    next = {GetNextLabel(next.label, next.above), next.label};
    if (next.label.empty()) {  // behind "z."
      label.clear();
    } else {
      Relabel(label, next.above.size(), next.label);
      KeepWidth(label, width);
    }
  }
  BeginGroupUndo();
  const auto done = Replace(
      range, [&](const Place& at) { return InsertRecords(at, words); }, Fit::Shrink);
  if (done) ReportReplacement(*done);
  const std::optional<ItemsBelow> below = FindItemsBelow(caret_.section, first);
  // The caret is in the last pasted paragraph now. If one label "3." was added, `next` is "4.",
  // and the old "3." below becomes "4.". If none was added, the numbers are right.
  if (below && next.label != first.label && !next.label.empty()) Renumber(below->items, next);
  EndGroupUndo();
  offered_label_.reset();
  return done.has_value();
}

// The items that were counted on when the label was offered get their old numbers.
void CJXQ_Edit::CountBack(int section, const std::optional<OfferedLabel>& offer, const CountedLabel& label) {
  const std::optional<ItemsBelow> below =
      FindItemsBelow(section, {GetNextLabel(label.label, label.above), label.label});
  if (!below) return;
  std::vector<int> items = below->items;
  // Items beyond that count did not change when the label was offered, so they keep their numbers.
  if (offer) items.resize(std::min(items.size(), offer->counted_on));
  Renumber(items, label);
}

bool CJXQ_Edit::LeaveDrawnList() {
  const int section = caret_.section;
  const void* const bullet = text_.GetDrawnBullet(section);
  const bool is_at_text =
      caret_.word < 0 && text_.GetSectionEndPlace(caret_) != caret_ && !text_.HasNumberOnBullet(section);
  // The paragraph above must share the very same bullet, compared by its address, so the first
  // item of a list is not taken out this way.
  if (!bullet || !is_at_text || IsSelected() || text_.GetDrawnBullet(section - 1) != bullet) return false;
  ChangeSections({section}, [&](int at) {
    text_.SetDrawnBullet(at, nullptr);
    return true;
  });
  ShowChange();
  return true;
}

// ---- Deleted items ----

// Returns the first item that goes with a range; its text may have gone before.
std::optional<CJXQ_Edit::DeletedItem> CJXQ_Edit::FindDeletedItem(const Range& range) {
  // A range takes an item along only if it covers whole paragraphs, or lies in one that has
  // nothing but its label. A range that cuts into text on either side gives nothing.
  const auto is_end = [&](const Place& place) { return place == text_.GetSectionEndPlace(place); };
  const auto has_only_label = [&](int section) {
    const Place begin{section, 0, -1};
    const std::u16string text = text_.GetText({begin, text_.GetSectionEndPlace(begin)});
    return text.find_first_not_of(pdf::kLabelBlanks, GetItemLabel(section).size()) == text.npos;
  };
  int first = range.begin.section, last = range.end.section;
  const bool from_head = range.begin.word < 0, to_end = is_end(range.end);
  bool keeps_paragraph = false;
  if ((from_head && to_end) || (first == last && has_only_label(first))) {
    keeps_paragraph = true;
  } else if (from_head && range.end.word < 0) {
    // From the head of paragraph 3 to the head of 5, only 3 and 4 go. From the end of 3 to the end
    // of 5, it is 4 and 5.
    --last;
  } else if (to_end && is_end(range.begin)) {
    ++first;
  } else {
    return std::nullopt;
  }
  // When the text went earlier, the label went with it, and the empty paragraph no longer tells
  // its number. What was remembered then has to serve.
  if (deleted_item_ && deleted_item_->section == first && first == last) {
    DeletedItem item = *deleted_item_;
    item.keeps_paragraph = keeps_paragraph;
    return item;
  }
  while (first < last && !IsListItem(first)) ++first;
  const Place begin{first, 0, -1};
  if (!IsListItem(first) || HasLeader(text_.GetText({begin, text_.GetSectionEndPlace(begin)})))
    return std::nullopt;
  const std::u16string label = GetItemLabel(first), above = GetItemLabel(first - 1);
  DeletedItem item{.section = last,
                   .label = {label, above},
                   .next = {GetNextLabel(label, above), label},
                   .keeps_paragraph = keeps_paragraph};
  const std::optional<ItemsBelow> below = FindItemsBelow(first, item.next);
  if (!below) return std::nullopt;
  for (const int other : below->items) {
    // Items within the range move the expected label on. If "2." and "3." go, `next` ends as "4.",
    // and that is the item which becomes "2.".
    if (other <= last) item.next = {GetNextLabel(item.next.label, item.next.above), item.next.label};
  }
  return item;
}

bool CJXQ_Edit::DeleteText(Range range, Fit fit, const std::function<void()>& report) {
  // FindDeletedItem compares these places with the ends of paragraphs, so they have to be up to
  // date.
  text_.UpdateWordPlace(range.begin);
  text_.UpdateWordPlace(range.end);
  std::optional<DeletedItem> item;
  if (IsRichText() && undo_enabled_ && !range.IsEmpty()) item = FindDeletedItem(range);
  const bool counts_on = item && !item->keeps_paragraph;
  if (counts_on) {
    BeginGroupUndo();
    const std::optional<ItemsBelow> below = FindItemsBelow(item->section, item->next);
    // While an empty paragraph is left, the numbers below wait, as something may be typed there.
    // Otherwise they change before the deletion, while the indices of the paragraphs still hold.
    if (below && !GoesOnElsewhere(below->next)) Renumber(below->items, item->label);
  }
  const bool done = Replace(range, nullptr, fit).has_value();
  if (done) report();
  if (counts_on) EndGroupUndo();
  if (done && item && item->keeps_paragraph) {
    // The paragraph that remains is where the caret is now, and only there may the remembered
    // label be used.
    item->section = caret_.section;
    deleted_item_ = std::move(item);
  }
  return done;
}

std::optional<CJXQ_Edit::NumberOfItem> CJXQ_Edit::FindNumber(int section) {
  constexpr size_t kLongest = 24;  // with the blanks behind it
  const std::vector<CJXQPVT_Word> words = LabelWords({section, 0, -1}, kLongest);
  const auto is_blank = [](const CJXQPVT_Word& word) { return word.character == u' '; };
  const auto blank = std::ranges::find_if(words, is_blank);
  const auto text = std::find_if_not(blank, words.end(), is_blank);
  std::u16string label;
  for (auto word = words.begin(); word != blank; ++word) label += word->character;
  // Digits, dots and round brackets pass even alone, as in "7". Other labels need two characters
  // or more, so a single bullet gives nothing.
  const bool is_number = label.find_first_not_of(u"0123456789.()") == label.npos;
  if (text == words.end() || label.empty() || !(is_number || (label.size() > 1 && base::IsListLabel(label))))
    return std::nullopt;
  // For "12. Tea" the size is 3 and the text begins at 4.
  NumberOfItem number{.size = static_cast<int>(label.size()), .text = static_cast<int>(text - words.begin())};
  for (auto word = words.begin(); word != text; ++word) {
    const float width = text_.GetWordWidth(*word);
    number.width += width;
    // Measured in font sizes of the text, so that paragraphs of different sizes can be compared.
    if (word >= blank) number.gap += width / text->font_size;
  }
  return number;
}

std::optional<CJXQ_Edit::NumberOfItem> CJXQ_Edit::FindNumberAround(const Range& range) {
  constexpr float kHangs = 0.7f;  // of the way to the text
  // In new text, the lines follow their label.
  if (!text_.KeepsLineHeights() || range.begin.section != range.end.section) return std::nullopt;
  const std::optional<NumberOfItem> number = FindNumber(range.begin.section);
  // The range must end within the number: behind the dot of "12." the word is 2, behind the blank
  // it is 3.
  if (!number || range.end.word >= number->size) return std::nullopt;
  const std::vector<CJXQPVT_LineProps> lines = LinePropsOf(range.begin.section);
  // Behind numbers of different widths, only texts with a place of their own stand below each other.
  const auto stands_below = [&](int section) {
    constexpr float kSamePlace = 0.5f, kOtherWidth = 0.1f;  // the latter in font sizes
    const std::optional<NumberOfItem> other = section >= 0 ? FindNumber(section) : std::nullopt;
    const std::vector<CJXQPVT_LineProps> first = LinePropsOf(section);
    // Equal gaps prove nothing, as numbers of the same width then line up by themselves. If "9."
    // has a wider gap than "10." and their texts still begin within 0.5 of each other, the text
    // has its own place.
    return other && !first.empty() && !lines.empty() && std::abs(other->gap - number->gap) > kOtherWidth &&
           std::abs(first[0].indent + other->width - lines[0].indent - number->width) < kSamePlace;
  };
  // A second line shows it best: if number and gap take 20, it must be indented by more than 14
  // beyond the first.
  const bool has_place = lines.size() > 1
                             ? lines[1].indent - lines[0].indent > kHangs * number->width
                             : number->gap > kWiderThanBlank || stands_below(range.begin.section - 1) ||
                                   stands_below(range.begin.section - 2);  // the next one is deleted
  return has_place ? number : std::nullopt;
}

// Makes up for a number that has changed its width, so that the text stays in place. `width` is
// what number and gap took before.
void CJXQ_Edit::FitGapBehindNumber(int section, float width) {
  constexpr float kLeastGap = 0.2f;  // in font sizes
  const std::optional<NumberOfItem> number = FindNumber(section);
  if (!number) return;
  CJXQPVT_Word blank = LabelWords({section, 0, -1}, static_cast<size_t>(number->text)).back();
  const float growth = number->width - width;
  // At size 10, a gap of 0.5 can give 3. If the number grew by 5, the line has to begin 2 further
  // left for the rest. A number that got narrower makes this negative, which widens the gap and
  // leaves the indent alone.
  const float taken = std::min(growth, std::max(number->gap - kLeastGap, 0.0f) * blank.font_size);
  blank.props.extra_advance -= taken;
  blank.props.style_flags |= pdf::word_style::kFixedWidth;
  // The last blank is replaced by a copy with the new advance. For "12. Tea" it is word 3, so the
  // places around it are 2 and 3.
  const Place before{section, 0, number->text - 2};
  text_.DeleteWords({before, {section, 0, number->text - 1}});
  InsertRecords(before, {blank});
  std::vector<CJXQPVT_LineProps> lines = LinePropsOf(section);
  lines[0].indent -= growth - taken;
  if (growth > taken) SetLineProps(section, 0, lines[0]);
}
