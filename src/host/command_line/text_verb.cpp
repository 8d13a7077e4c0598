// The verbs that read the text of pages.

#include <algorithm>
#include <cstdio>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "base/utf8.h"
#include "host/command_line/json.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/shown_pages.h"
#include "host/command_line/verbs.h"
#include "pdf/annot/annotation_display.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance/standard_appearances.h"
#include "pdf/api/page_text_state.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/render/page/optional_content.h"
#include "pdf/text/hyphenated_words.h"
#include "pdf/text/interleaved_texts.h"
#include "pdf/text/text_page.h"

namespace host {

namespace {

// Takes away the texts of a page that nobody sees: those of layers that are switched off, and what lies
// beyond the page's edges. Only this copy of the page loses them.
class HiddenTexts {
 public:
  explicit HiddenTexts(CJXQPDF_Page& page) : page_box_(page.GetBBox()), layers_(*page.GetDocument()) {}

  // Goes down into forms within forms, with to_page leading from the coordinates of these objects
  // to those of the page. Hidden things are emptied but stay in the list that the loop is walking
  // through.
  void Drop(CJXQPDF_PageObjects& objects, const CJXQ_Matrix& to_page = {}) {
    for (const auto& object : objects.GetObjects()) {
      const bool is_shown = layers_.IsObjectVisible(object.get());
      if (CJXQPDF_TextObject* const text = object->AsText()) {
        if (is_shown && !IsSpeck(*text, to_page)) {
          CutAtEdges(*text, to_page);
        } else {
          text->KeepItems(0, 0);
        }
      } else if (CJXQPDF_FormObject* const form = object->AsForm(); form && form->form) {
        const CJXQPDF_Dictionary* const dictionary = form->form->GetDict();
        // A layer can be named by the object or by the form's own dictionary, and either can hide
        // it.
        if (is_shown && (!dictionary || layers_.IsGroupVisible(dictionary->GetDictFor("OC")))) {
          // The form's matrix comes first, as it leads to the surrounding objects, and to_page
          // goes on from there.
          Drop(*form->form, form->matrix * to_page);
        } else {
          form->form.reset();
        }
      }
    }
  }

 private:
  // Word processors paint full stops of one point to give a line its place.
  static bool IsSpeck(const CJXQPDF_TextObject& text, const CJXQ_Matrix& to_page) {
    constexpr float kLeastHeight = 0.15f;  // points
    // Measured on the page, not in the text's own units: a box 12 high in a form scaled by 0.01 is
    // 0.12 and small enough.
    const float height = to_page.TransformRect(text.GetPaintedBox()).Height();
    if (height == 0 || height >= kLeastHeight) return false;
    // One other sign is enough to keep the text, however small it is.
    return std::ranges::all_of(text.GetItems(), [&](const pdf::TextItem& item) {
      const CJXQ_WideString sign = item.IsKerning() ? u" " : text.GetFont()->UnicodeFromCharCode(item.code);
      return sign == u" " || sign == u".";
    });
  }

  void CutAtEdges(CJXQPDF_TextObject& text, const CJXQ_Matrix& to_page) const {
    // An empty page box would put everything outside, so nothing is cut then.
    if (page_box_.IsEmpty() || page_box_.ContainsRect(to_page.TransformRect(text.GetPaintedBox()))) return;
    const CJXQ_Matrix matrix = text.GetTextMatrix() * to_page;
    // Kerning counts as outside, so that none is left over at a cut end. An item without a box
    // stops the cutting.
    const auto is_outside = [&](int item) {
      const auto character = text.GetCharBox(item, &matrix, pdf::CharExtent::Font);
      return character && (text.GetItems()[item].IsKerning() || !character->box.Overlaps(page_box_));
    };
    int first = 0, end = text.CountItems();
    while (end > first && is_outside(end - 1)) --end;
    while (first < end && is_outside(first)) ++first;
    // What is kept is one unbroken run, so an item outside the page stays if there are visible
    // ones on both sides of it.
    text.KeepItems(first, end);
  }

  const CJXQ_FloatRect page_box_;
  CJXQPDF_OCContext layers_;
};

// Filled-in fields and notes are read where they show. Only this copy of the page gets them; the list owns
// what they were made from.
void AddAppearances(CJXQPDF_Page& page, CJXQPDF_AnnotList& list) {
  // Has to come first, as the loop passes over annotations that have no appearance.
  pdf::StandardAppearances().ShowMissingAppearances(list);
  AnnotListForEachShown(list, {}, [&](CJXQPDF_Annot& annot) {
    const auto [form, matrix] =
        AnnotGetAppearanceFormAndMatrix(page, annot, pdf::AppearanceMode::Normal, {}, pdf::NoZoom::Ignore);
    if (!form) return;
    CJXQPDF_FormObject& object = page.AppendObject(std::make_unique<CJXQPDF_FormObject>());
    // The page gets a copy, and the annotation keeps its own form.
    object.form = form->Clone();
    object.matrix = matrix;
  });
}

// Where a font doesn't say what its codes mean, the page text has the codes themselves, of whatever value.
char16_t PrintableUnit(char16_t unit) {
  // A lone line end here is a font's code and not the end of a line, for PrintableText has already
  // taken out the pairs that are.
  if (unit == u'\t' || unit == u'\n' || unit == u'\r') return u' ';
  const bool is_control = unit < u' ' || base::InRange(unit, 0x7F, 0x9F);
  return is_control ? base::kReplacementCharacter : unit;
}

bool IsLetter(char16_t unit) { return MajorOf(GetCharClass(unit)) == base::MajorClass::Letter; }

bool IsCapital(char16_t unit) { return GetCharClass(unit) == base::CharClass::UpperLetter; }

// Tells hyphens that belong to their words from those that only part one at the end of a line.
class OwnHyphens {
 public:
  OwnHyphens(std::u16string_view page_text, CJXQPDF_Page& page, pdf::WordsOfPages& words)
      : text_(page_text), page_(page), words_(words) {}

  // Takes the place of a marker in the text. One at either end of the text has no neighbour to
  // judge by and is dropped. A capital before the marker doesn't matter if a small letter follows
  // the next one, as in "X-Ray". The search through the words of pages comes last, only when the
  // other tests have failed.
  bool Has(size_t marker) {
    if (marker == 0 || marker + 1 >= text_.size()) return false;
    // "mid-April", but not "IMPOR-TANT".
    const bool is_new_word =
        IsCapital(text_[marker + 1]) &&
        (!IsCapital(text_[marker - 1]) ||
         (marker + 2 < text_.size() && IsLetter(text_[marker + 2]) && !IsCapital(text_[marker + 2])));
    return is_new_word || IsInAddress(marker) || IsInHyphenatedWord(marker);
  }

 private:
  static bool IsBlank(char16_t unit) { return unit <= u' ' || unit == u'\u00A0'; }

  bool IsInHyphenatedWord(size_t marker) {
    size_t first = marker, end = marker + 1;
    while (first > 0 && marker - first < kLongestPart && IsLetter(text_[first - 1])) --first;
    while (end < text_.size() && end - marker < kLongestPart && IsLetter(text_[end])) ++end;
    // There must be letters on both sides. For "well-known" the marker is at 4, first at 0 and end
    // at 10, which gives "well" and "known".
    if (first == marker || end == marker + 1) return false;
    // Fetched when the first marker needs it, then kept for the others of this page.
    if (!around_) around_ = &words_.Around(page_);
    return around_->HaveHyphenBetween(text_.substr(first, marker - first),
                                      text_.substr(marker + 1, end - marker - 1));
  }

  bool IsInAddress(size_t marker) const {
    size_t first = marker, end = marker;
    while (first > 0 && marker - first < kLongestAddress && !IsBlank(text_[first - 1])) --first;
    while (end < text_.size() && end - marker < kLongestAddress && !IsBlank(text_[end])) ++end;
    // All that stands around the marker up to the next blank on either side, the marker included.
    const std::u16string_view token = text_.substr(first, end - first);
    return token.find(u'@') != token.npos || token.find(u"://") != token.npos ||
           token.find(u"www.") != token.npos || BeginsWithHost(token);
  }

  // "example.org/about-us"
  static bool BeginsWithHost(std::u16string_view token) {
    // In the example the slash is at 11 and the last dot before it at 7, with "org" between them.
    // At least two letters are required there, so "1.5/2" and "v1.25/3" are no hosts.
    const size_t slash = token.find(u'/'), dot = token.substr(0, slash).rfind(u'.');
    return slash != token.npos && dot != token.npos && dot > 0 && slash > dot + 2 &&
           std::ranges::all_of(token.substr(dot + 1, slash - dot - 1), IsLetter);
  }

  // Limits for each direction, so that a long text without blanks isn't walked through again for
  // every marker.
  static constexpr size_t kLongestPart = 40, kLongestAddress = 200;

  const std::u16string_view text_;
  CJXQPDF_Page& page_;
  pdf::WordsOfPages& words_;
  const pdf::HyphenatedWords* around_ = nullptr;
};

// With the line ends of this system, and hyphenated words whole.
std::string PrintableText(std::u16string_view page_text, OwnHyphens own_hyphens) {
  std::u16string text;
  // No unit becomes more than one, and the last line end needs one more.
  text.reserve(page_text.size() + 1);
  for (size_t i = 0; i < page_text.size(); ++i) {
    // The pair becomes a single line end, and the second half is skipped.
    if (page_text.substr(i).starts_with(u"\r\n")) {
      text += u'\n';
      ++i;
    } else if (page_text[i] != pdf::kHyphenMarkerText) {
      text += PrintableUnit(page_text[i]);
    } else if (own_hyphens.Has(i)) {
      text += u'-';
    }
  }
  // An empty page stays empty and gets no blank line.
  if (!text.empty()) text += u'\n';
  return Utf16ToUtf8String(text);
}

// Written by length, as a string_view need not end with a null.
void Print(std::string_view text) { std::fwrite(text.data(), 1, text.size(), stdout); }

// Loads the pages that a verb was asked for, each with all the text that it shows.
class TextPages {
 public:
  explicit TextPages(const Arguments& arguments)
      : opened_(arguments.Operands()[0], arguments), pages_(opened_) {}

  // Counted from 0 with the last included. Without pages the last is -1, and loops over the range
  // do nothing.
  PageRange All() const { return {0, pages_.CountPages() - 1}; }
  PageRange Range(std::string_view operand) const { return pages_.Pages(operand); }

  // Null if the file lacks the page.
  CJXQPDF_Page* Load(int index) {
    // The list belongs to the page that the next line replaces, so it goes first.
    notes_.reset();
    CJXQPDF_Page* const page = pages_.Load(index, /*create_render_cache=*/false);
    if (!page) return nullptr;
    page->ParseContent({.text_only = true});
    // Only noted here, so that the remaining pages are still printed before the verb fails.
    if (page->HasLostContent() || pages_.IsCutShort(index)) incomplete_pages_.push_back(index);
    // Appearances are added last, so these two steps see only the page's own content.
    HiddenTexts(*page).Drop(*page);
    pdf::CutInterleavedTexts(*page);
    AddAppearances(*page, notes_.emplace(*page));
    return page;
  }

  // To be called when all is printed.
  void FailIfIncomplete() const { opened_.FailIfIncomplete(incomplete_pages_); }

 private:
  // Must stay ahead of pages_, which keeps a reference to it.
  const OpenedDocument opened_;
  ShownPages pages_;
  std::optional<CJXQPDF_AnnotList> notes_;  // of the present page
  std::vector<int> incomplete_pages_;
};

std::string JsonBoxes(std::span<const CJXQ_FloatRect> boxes) {
  std::string list;
  // The first box gets no comma before it, and no boxes at all give "[]".
  for (const CJXQ_FloatRect& box : boxes) list.append(list.empty() ? "" : ", ").append(JsonBox(box));
  return "[" + list + "]";
}

}  // namespace

void RunText(const Arguments& arguments) {
  TextPages pages(arguments);
  const bool has_range = arguments.Operands().size() > 1;
  const auto [first, last] = has_range ? pages.Range(arguments.Operands()[1]) : pages.All();
  // Outside the loop, so that one collection of words serves all pages.
  pdf::WordsOfPages words;
  for (int index = first; index <= last; ++index) {
    if (CJXQPDF_Page* const page = pages.Load(index)) {
      CJXQPDF_TextPage text(page, {.text_only = true});
      text.ExtractPage();
      const CJXQ_WideString page_text = text.GetRangeText(0, pdf::kToTheEnd);
      Print(PrintableText(page_text, OwnHyphens(page_text, *page, words)));
    }
    // A form feed ends each page, even one that the file lacks, so that counting them still gives
    // the page number. A range of pages 2 to 4 prints three, but a single requested page prints
    // none.
    if (!has_range || last > first) Print("\f");
  }
  pages.FailIfIncomplete();
}

void RunFind(const Arguments& arguments) {
  const CJXQ_WideString phrase = CJXQ_WideString::FromUTF8(arguments.Operands()[1]);
  const pdf::SearchFlags flags{.match_case = arguments.Has("--match-case"),
                               .whole_words = arguments.Has("--whole-words")};
  TextPages pages(arguments);
  for (int index = 0; index <= pages.All().last; ++index) {
    CJXQPDF_Page* const page = pages.Load(index);
    PageTextState text;
    if (!page || !text.Load(*page)) continue;
    // Owns the finder, so it must live as long as the search on this page.
    const std::unique_ptr<pdf::PageTextFind> find = text.MakeFind();
    CJXQPDF_TextPageFind& finder = *find->GetFinder();
    if (!finder.StartSearch(phrase, flags)) throw Failure("PHRASE is empty");
    while (finder.SearchForward()) {
      std::vector<CJXQ_FloatRect> boxes;
      // One match can have several boxes, which go together into one line of output.
      for (const pdf::SelectionRect& piece : finder.GetResultRects()) boxes.push_back(piece.rect);
      // Each match is a JSON object on its own line, with pages counted from 1.
      Print("{\"page\": " + std::to_string(index + 1) + JsonField("boxes", JsonBoxes(boxes)) + "}\n");
    }
  }
  pages.FailIfIncomplete();
}

void RunLinks(const Arguments& arguments) {
  TextPages pages(arguments);
  const bool has_range = arguments.Operands().size() > 1;
  const auto [first, last] = has_range ? pages.Range(arguments.Operands()[1]) : pages.All();
  for (int index = first; index <= last; ++index) {
    CJXQPDF_Page* const page = pages.Load(index);
    PageTextState text;
    // Pages that are missing, or without text or links, print nothing.
    if (!page || !text.Load(*page) || !text.GetLinks()) continue;
    const CJXQPDF_LinkExtract& links = *text.GetLinks();
    for (int i = 0; i < links.GetLinkCount(); ++i) {
      Print("{\"page\": " + std::to_string(index + 1) + JsonField("url", JsonString(links.GetLinkUrl(i))) +
            JsonField("boxes", JsonBoxes(links.GetLinkRects(i))) + "}\n");
    }
  }
  // Comes after the loop, so that all links that were found are printed even if a page was
  // incomplete.
  pages.FailIfIncomplete();
}

}  // namespace host
