// A key press in a long text that is being edited on its page.

#include <benchmark/benchmark.h>

#include "editors/section/controller/controller_holder.h"
#include "host/own_host.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/text_box_merge.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

// Only the loop around OnChar is timed. Building the document, opening the page and filling in the
// long text all come before it.
void TypeIntoLongSection(benchmark::State& state) {
  host::InstallOwnHost();
  test::PdfBuilder pdf;
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
  pdf.AddPage("BT /F 8 Tf 50 700 Td (A text) Tj ET",
              "/MediaBox[0 0 600 800]/Resources<</Font<</F " + font + ">>>>");
  test::FormSession session(pdf.Build());
  CPDFSDK_ViewPage& view = session.Open(0);
  session.sdk().SetEditMode(pdf::EditMode::Sections);
  view.PageViewGetPDFPage()->ParseContent();
  CPDFSDK_TextBoxMerge merge;
  merge.Merge(view.PageViewGetPDFPage(), pdf::merge_mode::kBlocks);
  SectionEditCtrlHolder holder(*session.environment);
  CJXQPDF_PageSectionEditCtrl& controller = holder.GetOrCreateCtrl();
  controller.SetPageTextBoxes(&view, merge.GetBlocks());
  // This click has to open the text box and give it the focus, since the typing, the caret and the
  // character count below all go to the focused section.
  controller.OnPointer(&view, {pdf::PointerKind::LeftDown, {70, 703}});
  controller.OnPointer(&view, {pdf::PointerKind::LeftUp, {70, 703}});

  constexpr int kWords = 20'000, kWordsInParagraph = 100;
  std::u16string text;
  // Every hundredth word ends a paragraph: 19,800 words of 6 characters and 200 of 7 make 120,200,
  // so the caret is set to 60,100, in the middle.
  for (int i = 1; i <= kWords; ++i) text += i % kWordsInParagraph == 0 ? u"words\r\n" : u"words ";
  controller.OnTextInput(&view, text, /*composing=*/false, 0);
  controller.SetCaretIndex(static_cast<int>(text.size()) / 2);
  for (auto _ : state) controller.OnChar(&view, U'x', 0);
  state.counters["characters"] = controller.GetFocusWordCount();
}
// Each iteration leaves one more x in the text, so the fixed count limits its growth to 100
// characters.
BENCHMARK(TypeIntoLongSection)->Unit(benchmark::kMillisecond)->Iterations(100);

}  // namespace
