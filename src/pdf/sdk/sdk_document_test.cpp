/*
 * Tests permissions and the focus on whole documents: each test builds a small PDF, opens it in a
 * FormSession and questions or drives its CPDFSDK_FormFillDoc. The qpdf program has to be
 * installed.
 */
#include "pdf/sdk/sdk_document.h"

#include <gtest/gtest.h>

#include "testing/files.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"

namespace {

TEST(SdkDocument, OldEncryptionHasNoRightsOfTheirOwnForFormsAndReadingAloud) {
  constexpr uint32_t kFillIn = 0x100, kReadAloud = 0x200;
  const struct {
    const char* rights;
    // With 40 bits, filling in follows the right to annotate and reading aloud the right to
    // extract. With 128 bits both have their own, so losing annotation changes neither.
    bool may_fill_in, may_read_aloud;
  } cases[] = {
      {"40 --annotate=n", false, true},
      {"40 --extract=n", true, false},
      {"128 --use-aes=y --annotate=n", true, true},
  };
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  pdf.AddPage("");
  test::WriteFile(folder.Path("open.pdf"), pdf.Build());
  for (const auto& c : cases) {
    SCOPED_TRACE(c.rights);
    const std::string locked = folder.Path("locked.pdf");
    // Current qpdf refuses to write such weak encryption unless told to allow it.
    ASSERT_EQ(test::RunCommand("qpdf --allow-weak-crypto --encrypt '' owner " + std::string(c.rights) +
                               " -- " + folder.Path("open.pdf") + " " + locked)
                  .status,
              0);
    test::FormSession session(test::ReadFile(locked));
    EXPECT_EQ(session.sdk().CheckPermission(kFillIn), c.may_fill_in);
    EXPECT_EQ(session.sdk().CheckPermission(kReadAloud), c.may_read_aloud);
  }
}

TEST(SdkDocument, AFieldKeepsWhatWasTypedBeforeThePageIsEdited) {
  test::PdfBuilder pdf;
  const std::string field = pdf.Add("<</Subtype/Widget/T(sum)/FT/Tx/F 4/Rect[20 20 90 40]/DA(/F 9 Tf)>>");
  pdf.AddPage("", "/Annots[" + field + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + field + "]>>");
  test::FormSession session(pdf.Build());
  CPDFSDK_ViewPage& view = session.Open(0);
  session.sdk().FormFillEnvSetFocusAnnot(session.Widget(u"sum"));
  view.OnChar('7', 0);
  // Content mode ends the focus, and that is what stores the typed 7 in the field.
  session.sdk().SetEditMode(pdf::EditMode::Content);
  EXPECT_EQ(session.Value(u"sum"), u"7");
}

}  // namespace
