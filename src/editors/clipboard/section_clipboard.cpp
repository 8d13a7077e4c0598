#include "editors/clipboard/section_clipboard.h"

#include <algorithm>
#include <cmath>

#include "base/text/unicode_properties.h"
#include "editors/clipboard/clipboard_data.h"
#include "editors/clipboard/section_xml.h"
#include "editors/clipboard/words_html.h"
#include "editors/section/controller/change_sections.h"
#include "editors/section/controller/section_undo.h"
#include "editors/section/copied_content.h"
#include "editors/section/typing_properties.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/edit/word_properties.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"

namespace section_flag = editors::section_flag;

namespace {

using ClipKind = SectionClipRecord::Kind;
using Words = std::vector<CJXQPVT_Word>;

bool IsCopiedWhole(const CJXQPDF_PageSectionEdit& section) {
  return section.HasFlag(section_flag::kBoxSelected | section_flag::kMarked);
}

// From the top of the page, and then from the left.
bool StandsBefore(const CJXQPDF_PageSectionEdit* a, const CJXQPDF_PageSectionEdit* b) {
  constexpr float kSame = 0.0001f;
  const CJXQ_FloatRect &x = a->GetRect(), &y = b->GetRect();
  return std::abs(x.top - y.top) >= kSame ? x.top > y.top : x.left < y.left - kSame;
}

// Where white parts columns of text, the number of the first section to the right of it; 0 without such. The
// columns of tables have single lines.
size_t FindSecondColumn(std::span<CJXQPDF_PageSectionEdit* const> from_left) {
  const auto is_paragraph = [](CJXQPDF_PageSectionEdit* section) {
    return section->GetEdit().GetTotalLines() > 1;
  };
  float right = from_left[0]->GetRect().right;
  for (size_t i = 1; i < from_left.size(); ++i) {
    const CJXQ_FloatRect& rect = from_left[i]->GetRect();
    if (rect.left > right && std::ranges::any_of(from_left.first(i), is_paragraph) &&
        std::ranges::any_of(from_left.subspan(i), is_paragraph))
      return i;
    right = std::max(right, rect.right);
  }
  return 0;
}

// Columns of text one after the other, all else from the top and from the left.
void SortForReading(std::span<CJXQPDF_PageSectionEdit*> sections) {
  while (sections.size() > 1) {
    std::ranges::stable_sort(sections, {}, [](const auto* section) { return section->GetRect().left; });
    if (const size_t second = FindSecondColumn(sections)) {
      SortForReading(sections.first(second));
      sections = sections.subspan(second);
      continue;
    }
    std::ranges::stable_sort(sections, StandsBefore);
    // What stands alone in its height may be the title of columns below.
    float bottom = sections[0]->GetRect().bottom;
    size_t end = 1;
    for (; end < sections.size() && sections[end]->GetRect().Center().y > bottom; ++end)
      bottom = std::min(bottom, sections[end]->GetRect().bottom);
    sections = sections.subspan(end);
  }
}

// Arabic letters in the forms in which they join have names of their own, which no other program looks for.
bool IsArabic(char16_t unit) {
  return (unit >= 0x600 && unit <= 0x6FF) || (unit >= 0x750 && unit <= 0x77F) ||
         (unit >= 0xFB50 && unit <= 0xFDFF) || (unit >= 0xFE70 && unit <= 0xFEFF);
}

void AppendPlain(const Words& words, Words& all, std::u16string& text) {
  for (const CJXQPVT_Word& word : words) {
    const bool ends_line_only =
        word.props.HasStyle(pdf::word_style::kLineEndHyphen);  // others break lines anew
    if (!word.character || ends_line_only) continue;
    if (!IsArabic(word.character)) {
      all.push_back(word);
      text += word.character;
      continue;
    }
    const std::u16string plain = DecomposeUnicodeChar(word.character);
    for (const char16_t unit : plain.empty() ? std::u16string(1, word.character) : plain) {
      all.push_back(word);
      all.back().character = unit;
      text += unit;
    }
  }
}

// Each box begins on a line of its own.
void AppendBox(const Words& box, Words& all, std::u16string& text) {
  int paragraphs_before = 0;
  if (!all.empty()) {
    paragraphs_before = all.back().props.laid_out.section + 1;
    pdf::AppendBreak(all, pdf::kParagraphEnd, all.back());
    text += pdf::kParagraphEnd;
  }
  const size_t begin = all.size();
  AppendPlain(box, all, text);
  for (size_t i = begin; i < all.size(); ++i) all[i].props.laid_out.section += paragraphs_before;
}

// Hosts may write line ends in their own way.
std::u16string WithoutReturns(std::u16string_view text) {
  std::u16string plain(text);
  std::erase(plain, u'\r');
  return plain;
}

// The words of a record stand from left to right.
Words InReadingOrder(Words words) {
  for (auto begin = words.begin(); begin != words.end();) {
    const auto end = std::find_if(begin, words.end(), pdf::IsHalfBreak);
    std::stable_sort(begin, end,
                     [](const CJXQPVT_Word& a, const CJXQPVT_Word& b) { return a.place < b.place; });
    begin = std::find_if_not(end, words.end(), pdf::IsHalfBreak);
  }
  return words;
}

// A callout takes the room of its line and arrow head as well.
CJXQ_FloatRect WithCalloutLine(CJXQ_FloatRect box, const SectionClipRecord& record) {
  constexpr float kArrowHead = 5;
  if (record.kind != ClipKind::Callout || !record.properties.Has(pdf::free_text_prop::kArrowPoint))
    return box;
  const CJXQ_PointF middle = box.Center();
  for (const CJXQ_PointF from_middle : {record.properties.arrow_point, record.properties.knee_point}) {
    const CJXQ_PointF point = middle + from_middle;
    box.UnionPoint(point.x - kArrowHead, point.y - kArrowHead);
    box.UnionPoint(point.x + kArrowHead, point.y + kArrowHead);
  }
  return box;
}

// How far the box must move to lie on the sheet. Where that has no room, its left and upper edge do.
CJXQ_PointF WayOntoSheet(const CJXQ_FloatRect& sheet, const CJXQ_FloatRect& box) {
  const float left = std::clamp(box.right - sheet.right, 0.0f, std::max(box.left - sheet.left, 0.0f));
  const float up = std::clamp(sheet.bottom - box.bottom, 0.0f, std::max(sheet.top - box.top, 0.0f));
  return {std::max(sheet.left - box.left, 0.0f) - left, up - std::max(box.top - sheet.top, 0.0f)};
}

CJXQ_PointF UpperLeftOnPage(const SectionClipRecord& record) {
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(record.page_box, record.angle);
  return turn.Transform(CJXQ_PointF{record.rect.left, record.rect.top});
}

// The direction in which words run; their places are not in it.
CJXQ_Matrix WritingTurn(float degrees) { return MakeRectCenterRotationMatrix({}, degrees); }

// Pasting ends the tools that select and place boxes.
void LeaveBoxTools(CPDFSDK_FormFillDoc& document) {
  constexpr int kFirstTool = 1, kLastTool = 2;
  if (document.GetEditTool() >= kFirstTool && document.GetEditTool() <= kLastTool) document.ResetEditTool();
}

}  // namespace

bool SectionClipboard::ClipboardMatchesText(std::u16string_view text) const {
  return !records_.empty() && WithoutReturns(text) == WithoutReturns(sent_text_);
}

// ---- Copying ----

SectionClipRecord SectionClipboard::RecordOf(Section& section, bool selected_only) const {
  SectionClipRecord record{.content = editors::CopyContent(section, selected_only),
                           .rect = section.GetRect(),
                           .angle = section.GetAngle()};
  const CPDFSDK_Annot* const sdk_annot = section.GetAnnot();
  const CJXQPDF_Annot* const annot = sdk_annot ? sdk_annot->GetPDFAnnot() : nullptr;
  if (annot) {
    record.kind = AnnotIsFreeText(*annot)          ? ClipKind::Note
                  : AnnotIsFreeTextCallout(*annot) ? ClipKind::Callout
                                                   : ClipKind::Typewriter;
    // Somebody has chosen the size of a box, and the line of a callout ends at it.
    if (record.kind == ClipKind::Typewriter) record.rect = section.GetContentRect();
    record.intent = record.kind == ClipKind::Callout      ? "FreeTextCallout"
                    : record.kind == ClipKind::Typewriter ? "FreeTextTypewriter"
                                                          : "";
    controller_.GetFreeTextProps(&section, record.properties);
  }
  if (const CJXQPDF_Page* const page = section.GetPDFPage()) {
    record.page_rotation = page->GetRotation();
    record.page_box = page->GetBBox();
  }
  return record;
}

bool SectionClipboard::Copy(Page& page, bool cuts) {
  std::vector<Section*> sections = controller_.CollectMarkedSections(&page);
  const bool as_group = !sections.empty();
  Section* const focus = controller_.GetFocusEdit();
  if (!as_group && !focus) return false;
  if (!cuts || (!as_group && focus->HasFlag(section_flag::kBoxSelected)))
    controller_.LoadSectionIntent(focus);
  if (!as_group) sections = {focus};
  SortForReading(sections);

  std::vector<SectionClipRecord> records;
  Words words;
  std::u16string text;
  for (Section* const section : sections) {
    const bool selected_only = !IsCopiedWhole(*section);
    Words of_section = section->GetWords(selected_only);
    if (of_section.empty()) continue;
    editors::JoinAccents(of_section);
    AppendBox(of_section, words, text);
    records.push_back(RecordOf(*section, selected_only));
  }
  if (records.empty()) return false;
  text = ComposeThaiSaraAm(text);

  ClipboardData data{.text = text, .html = editors::GetWordsHtml(words, controller_.GetFontMap())};
  const bool are_notes =
      std::ranges::all_of(records, [](const auto& record) { return record.kind == ClipKind::Note; });
  if (are_notes && IsCopiedWhole(*sections.back()))
    data.formats[editors::kSectionFormat] = WriteSectionClipXml(records, controller_.GetFontMap());
  if (!editors::WriteClipboard(controller_.GetEnvironment().GetHost(), data)) return false;
  records_ = std::move(records);
  sent_text_ = std::move(text);
  if (!cuts) return true;
  if (!as_group && !IsCopiedWhole(*focus)) return focus->DeleteSelection();
  return RecordSectionUndo(
      controller_.GetEnvironment(),
      std::make_unique<CSectionDeleteUndoAction>(controller_, editors::IdsOf(sections), as_group));
}

// ---- Pasting ----

bool SectionClipboard::FinishPaste(Page& page, const std::vector<Section*>& pasted, bool takes_focus) {
  if (pasted.empty()) return false;
  // The host's first Redo takes the focus away: it is given afterwards.
  for (Section* const section : pasted) section->NotifyChanged();
  RecordSectionUndo(controller_.GetEnvironment(),
                    std::make_unique<CSectionPasteUndoAction>(controller_, editors::IdsOf(pasted)));
  if (takes_focus) {
    controller_.SetFocusEdit(&page, pasted.back());
    pasted.back()->SetFocus(true);
  }
  LeaveBoxTools(page.GetSDKDocument());
  return true;
}

SectionClipboard::Section* SectionClipboard::MakeSection(Page& page, CJXQ_PointF point,
                                                         const CJXQ_FloatRect& rect, float angle,
                                                         bool is_plain) {
  const CJXQ_FloatRect on_page = editors::TurnedBox(rect, angle, *page.PageViewGetPDFPage()).OnPage();
  CPDFSDK_Annot* const annot =
      controller_.CreateSectionAnnot(&page, point, on_page, /*is_pasted=*/true, is_plain);
  Section* const section = controller_.CreateSection(&page, rect, annot, /*fill=*/true);
  if (!section) return nullptr;
  section->SetAngle(angle);
  section->SetBox(rect);
  return section;
}

bool SectionClipboard::PasteSectionsAt(Page& page, CJXQ_PointF point) {
  const CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  if (!pdf_page) return false;
  if (records_.empty()) return last_copy_kind == CopyKind::Note || last_copy_kind == CopyKind::Callout;
  constexpr float kGap = 1.5f;
  const SectionClipRecord& first = records_.front();
  std::vector<Section*> pasted;
  CJXQ_FloatRect last;
  bool complete = true;
  for (const SectionClipRecord& record : records_) {
    editors::SectionContent content = record.content;
    float angle = record.angle;
    if (const int turns = record.page_rotation - pdf_page->GetRotation();
        record.page_rotation >= 0 && turns != 0) {
      angle = std::fmod(angle - 90.0f * static_cast<float>(turns) + 720, 360.0f);
      for (CJXQPVT_Word& word : content.words) {
        word.props.text_matrix = WritingTurn(angle);
        word.props.style_matrix = {};
        pdf::ApplySyntheticItalic(word.props, word.props.HasStyle(pdf::word_style::kSyntheticItalic));
      }
    }
    const bool keeps_distance = !record.rect.IsEmpty() && !first.rect.IsEmpty() &&
                                record.page_rotation >= 0 && first.page_rotation >= 0;
    CJXQ_PointF corner = point;
    if (&record != &first && keeps_distance) {
      const CJXQ_PointF from = UpperLeftOnPage(first), to = UpperLeftOnPage(record);
      // As the sections stood on their page, so they stand on this one, however that is shown.
      CJXQ_Matrix turn;
      turn.Rotate(
          base::DegreesToRadians(90.0f * static_cast<float>(pdf_page->GetRotation() - first.page_rotation)));
      const CJXQ_PointF distance = turn.Transform(CJXQ_PointF{to.x - from.x, to.y - from.y});
      corner = {point.x + distance.x, point.y + distance.y};
    }
    corner = MakeRectCenterRotationMatrix(pdf_page->GetBBox(), angle, /*reverse=*/true).Transform(corner);
    CJXQ_FloatRect rect{corner.x, corner.x + record.rect.Width(), corner.y - record.rect.Height(), corner.y};
    if (&record != &first && !keeps_distance) {
      rect = {last.left, last.left + record.rect.Width(), last.bottom - kGap - record.rect.Height(),
              last.bottom - kGap};
    }
    if (records_.size() == 1 && (record.kind == ClipKind::Note || record.kind == ClipKind::Callout)) {
      const CJXQ_FloatRect sheet = MakeRectCenterRotationMatrix(pdf_page->GetBBox(), angle, /*reverse=*/true)
                                       .TransformRect(pdf_page->GetBBox());
      const CJXQ_PointF way = WayOntoSheet(sheet, WithCalloutLine(rect, record));
      rect.Translate(way.x, way.y);
    }
    last = rect;

    if (record.IsFreeText()) {
      CJXQPDF_FreeTextProps properties = record.properties;
      properties.flags |= pdf::free_text_prop::kRotation;
      properties.rotation = angle;
      properties.ending_index = static_cast<int>(content.paragraphs.size());
      controller_.SetNewSectionProps(properties, record.intent);
    }
    Section* const section = MakeSection(page, point, rect, angle, /*is_plain=*/false);
    if (section) {
      complete = section->SetRichText(content.words, content.paragraphs, content.lines);
      if (!complete) controller_.RemoveSectionEdit(&page, section);
    }
    complete = complete && section;
    if (!complete) break;
    pasted.push_back(section);
  }
  return FinishPaste(page, pasted, /*takes_focus=*/records_.size() == 1) && complete;
}

bool SectionClipboard::PasteSectionsIntoFocus(Page& /*page*/, Section& focus) {
  if (records_.empty()) return focus.Paste(/*plain_only=*/false);
  const CJXQPVT_WordProps& typed = focus.GetWordProps();
  Words words;
  for (const SectionClipRecord& record : records_) {
    if (!words.empty()) {
      pdf::AppendBreak(words, pdf::kParagraphEnd, words.back());
    }
    const Words reading = InReadingOrder(record.content.words);
    // Paragraphs stay, lines are set anew.
    for (size_t i = 0; i < reading.size(); ++i) {
      CJXQPVT_Word word = reading[i];
      if (pdf::IsHalfBreak(word) && word.character == u'\n') {
        ++i;
        continue;
      }
      word.props.text_matrix = typed.text_matrix;
      word.props.style_matrix = typed.style_matrix;
      pdf::ApplySyntheticItalic(word.props, word.props.HasStyle(pdf::word_style::kSyntheticItalic));
      words.push_back(word);
      if (pdf::IsHalfBreak(word)) ++i;  // its other half
    }
  }
  return focus.InsertWords(std::move(words));
}

bool SectionClipboard::PasteTextAsSection(Page& page, CJXQ_PointF point, std::u16string_view text) {
  constexpr float kSize = 12, kMargin = 3;
  const CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  if (text.empty() || !pdf_page) return false;
  const CJXQ_FloatRect& box = pdf_page->GetBBox();
  const float turned = page.PageViewGetRotationDegrees();
  const CJXQ_PointF start = MakeRectCenterRotationMatrix(box, turned, /*reverse=*/true).Transform(point);
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(box, turned);
  const float right = std::max(turn.TransformRect(box).right - kMargin, start.x + kSize);
  const CJXQ_FloatRect rect{start.x, right, start.y - kSize, start.y};
  Section* const section = MakeSection(page, point, rect, turned, /*is_plain=*/true);
  if (!section) return false;
  CPWL_FontMap& fonts = controller_.GetFontMap();
  CJXQPVT_WordProps props;
  props.font_size = kSize;
  props.text_matrix = WritingTurn(turned);
  props.font_index = fonts.FontIndexForName(DefaultFontName(),
                                            fonts.CharsetOfChar(text.front(), pdf::FontCharset::kDefault));
  section->SetWordProps(props);
  section->GetEdit().EnableUndo(false);  // the whole section is undone
  const bool inserted = section->InsertText(text);
  section->GetEdit().EnableUndo(true);
  if (!inserted) {
    controller_.RemoveSectionEdit(&page, section);
    return false;
  }
  return FinishPaste(page, {section}, /*takes_focus=*/true);
}

bool SectionClipboard::PasteAnnotXml(Page& page, CJXQ_PointF point, std::string_view xml) {
  const CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  std::optional<SectionClipRecord> note;
  if (pdf_page) note = ReadSectionClipXml(xml, controller_.GetFontMap());
  if (!note) return false;
  const float turned = page.PageViewGetRotationDegrees();
  for (CJXQPVT_Word& word : note->content.words) word.props.text_matrix = WritingTurn(turned);
  CJXQ_FloatRect rect = note->rect;
  const CJXQ_PointF corner =
      MakeRectCenterRotationMatrix(pdf_page->GetBBox(), turned, /*reverse=*/true).Transform(point);
  rect.Translate(corner.x, corner.y);
  controller_.SetNewSectionProps(note->properties, note->intent);
  Section* const section = MakeSection(page, point, rect, turned, /*is_plain=*/false);
  if (!section) return false;
  if (!section->SetRichText(note->content.words, note->content.paragraphs, note->content.lines)) {
    controller_.RemoveSectionEdit(&page, section);
    return false;
  }
  return FinishPaste(page, {section}, /*takes_focus=*/records_.size() <= 1);
}
