#include <cstdio>
#include <string>
#include <vector>

#include "base/utf8.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/shown_pages.h"
#include "host/command_line/verbs.h"
#include "pdf/annot/annotation_display.h"
#include "pdf/annot/annotation_list.h"
#include "pdf/annot/appearance/standard_appearances.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/text/text_page.h"

namespace host {

namespace {

// Filled-in fields and notes are read where they show. Only this copy of the page gets them.
void AddAppearances(CJXQPDF_Page& page) {
  CJXQPDF_AnnotList list(page);
  pdf::StandardAppearances().ShowMissingAppearances(list);
  AnnotListForEachShown(list, {}, [&](CJXQPDF_Annot& annot) {
    const auto [form, matrix] =
        AnnotGetAppearanceFormAndMatrix(page, annot, pdf::AppearanceMode::Normal, {}, pdf::NoZoom::Ignore);
    if (!form) return;
    CJXQPDF_FormObject& object = page.AppendObject(std::make_unique<CJXQPDF_FormObject>());
    object.form = form->Clone();
    object.matrix = matrix;
  });
}

// With the line ends of this system, and hyphenated words whole.
std::string PageText(CJXQPDF_Page& page, int index, std::vector<int>& incomplete_pages) {
  page.ParseContent({.text_only = true});
  if (page.HasLostContent()) incomplete_pages.push_back(index);
  AddAppearances(page);
  CJXQPDF_TextPage text_page(&page, {.text_only = true});
  text_page.ExtractPage();

  CJXQ_WideString text = text_page.GetRangeText(0, pdf::kToTheEnd);
  std::erase_if(text, [](char16_t unit) { return unit == u'\r' || unit == pdf::kHyphenMarkerText; });
  if (!text.empty()) text += u'\n';
  return Utf16ToUtf8String(text);
}

void Print(std::string_view text) { std::fwrite(text.data(), 1, text.size(), stdout); }

}  // namespace

void RunText(const Arguments& arguments) {
  const OpenedDocument opened(arguments.Operands()[0], arguments);
  ShownPages pages(opened);
  std::vector<int> incomplete_pages;
  const auto print_page = [&](int index) {
    CJXQPDF_Page* const page = pages.Load(index, /*create_render_cache=*/false);
    if (page) Print(PageText(*page, index, incomplete_pages));
  };
  const bool has_range = arguments.Operands().size() > 1;
  const auto [first, last] =
      has_range ? pages.Pages(arguments.Operands()[1]) : PageRange{0, pages.CountPages() - 1};
  for (int index = first; index <= last; ++index) {
    print_page(index);
    if (!has_range || last > first) Print("\f");
  }
  opened.FailIfIncomplete(incomplete_pages);
}

}  // namespace host
