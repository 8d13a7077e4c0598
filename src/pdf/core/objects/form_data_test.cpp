/*
 * Runs form queries and form data files against tiny documents written out as PDF text. The form
 * tests add numbered objects first and then install a form that refers to them. The first object
 * added to a test document is number 3, and the references in the texts count on that order.
 */
#include <gmock/gmock.h>

#include "pdf/core/objects/fdf_document.h"
#include "pdf/core/objects/form_queries.h"
#include "testing/test_document.h"

namespace {

void SetForm(const test::TestDocument& document, std::string_view form) {
  document->GetRoot()->SetFor("AcroForm", test::ParseObject(form, document.get()));
}

TEST(FormQueries, SignaturesAloneAreNotFillable) {
  // With "SigFlags" 1 a single field is enough for a yes, even a signature. With 3, or without the
  // entry, the types of the fields decide. The last form leads to object 3, its own kid, so the
  // walk passes its node limit and answers yes.
  const std::pair<const char*, bool> cases[] = {
      {"<</SigFlags 1/Fields[]>>", false},
      {"<</SigFlags 1/Fields[<</FT/Sig>>]>>", true},
      {"<</SigFlags 3/Fields[<</FT/Sig>><</Kids[<</FT/Sig>>]>>]>>", false},
      {"<</Fields[<</FT/Sig>><</Kids[<</FT/Tx>>]>>]>>", true},
      {"<</Fields[3 0 R]>>", true},
  };
  test::TestDocument document;
  document.Add("<</Kids[3 0 R]>>");
  for (const auto& [form, fillable] : cases) {
    SetForm(document, form);
    EXPECT_EQ(document->HasFillableFields(), fillable) << form;
  }
}

TEST(FormQueries, FindsThePlaceOfAFullName) {
  test::TestDocument document;
  document.Add("<</T(a)/Kids[4 0 R]>>");
  document.Add("<</T(b)/FT/Tx/Parent 3 0 R>>");
  document.Add("<</T(radio)/FT/Btn/Kids[<</Parent 5 0 R>><</Parent 5 0 R>>]>>");
  document.Add("<</T(loop)/Kids[6 0 R]>>");
  SetForm(document, "<</Fields[3 0 R 5 0 R 6 0 R]>>");
  struct Case {
    const char16_t* name;
    uint32_t field;
    int level;
    bool terminal, several_widgets, not_found;
  };
  // "a.new" stops beside object 4 and gives its parent 3. "a.b.c" finds 4 typed but without kids,
  // so it gives 3 too. "radio.x" meets two nameless widgets of one typed field. "new" has no
  // parent to name, and "loop" never reaches a type.
  const Case cases[] = {
      {u"a.b", 4, 1, true, false, false},    {u"a.new", 3, 1, false, false, false},
      {u"a.b.c", 3, 1, false, false, false}, {u"radio.x", 0, 1, false, true, false},
      {u"new", 0, 0, false, false, false},   {u"loop", 0, 0, false, false, true},
  };
  for (const Case& c : cases) {
    const pdf::FieldSearch found = document->FindFieldByFullName(c.name);
    EXPECT_EQ(std::tuple(found.field ? found.field->GetObjNum() : 0, found.level, found.is_terminal,
                         found.has_several_widgets, found.not_found),
              std::tuple(c.field, c.level, c.terminal, c.several_widgets, c.not_found))
        << CJXQ_ByteString::FromUnicode(c.name);
  }
}

TEST(FormQueries, RemovesTheRightOneOfTwoDirectFields) {
  const test::TestDocument document;
  // Neither field has an object number, so only its address can tell one from the other.
  SetForm(document, "<</Fields[<</T(stays)>><</T(goes)>>]>>");
  const CJXQPDF_Array* fields = document->GetRoot()->GetDictFor("AcroForm")->GetArrayFor("Fields");
  ASSERT_TRUE(document->RemoveFormField(*fields->GetDictAt(1)));
  EXPECT_TRUE(fields->Equals(test::ParseObject("[<</T(stays)>>]").get()));
}

TEST(Fdf, IsReadAndWritten) {
  const std::string_view new_file =
      "%FDF-1.2\r\n1 0 obj\r\n<</FDF<<>>>>\r\nendobj\r\n\r\ntrailer\r\n<</Root 1 0 R>>\r\n%%EOF\r\n";
  // A direct root becomes object 1, which makes the second output equal the first. The last two
  // inputs give no document: one root refers to nothing, and the other object lacks its "endobj".
  const std::pair<std::string_view, std::string_view> cases[] = {
      {new_file, new_file},
      {"trailer<</Root<</FDF<<>>>>>>", new_file},
      {"trailer<</Root 1 0 R>>", ""},
      {"1 0 obj<<>> trailer<</Root 1 0 R>>", ""},
  };
  for (const auto& [input, output] : cases) {
    std::string text;
    if (const auto document = CJXQPDF_FDFDocument::ParseFDFMemory(base::AsBytes(input)))
      document->WriteFDF(text);
    EXPECT_EQ(text, output) << input;
  }
  std::string text;
  CJXQPDF_FDFDocument::CreateNewFDF()->WriteFDF(text);
  EXPECT_EQ(text, new_file);
}

}  // namespace
