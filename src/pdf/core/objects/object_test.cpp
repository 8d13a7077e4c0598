#include "pdf/core/objects/object.h"

#include <gmock/gmock.h>

#include <climits>

#include "pdf/core/objects/object_writer.h"
#include "pdf/core/objects/stream_reader.h"
#include "testing/test_document.h"

namespace {

using test::ParseDictionary;
using test::ParseObject;

std::string Written(const CJXQPDF_Object* object) {
  std::string text;
  WritePdfObject(text, object);
  return text;
}

TEST(Object, ReadersConvertOrGiveTheNeutralValue) {
  test::TestDocument document;
  document.Add("7");      // 3
  document.Add("3 0 R");  // 4
  document.Add("6 0 R");  // 5 and 6 name each other
  document.Add("5 0 R");
  struct Case {
    const char* text;
    int integer;
    float number;
    const char* string;
  };
  const Case cases[] = {
      {"-2.9", -2, -2.9f, "-2.9"}, {"true", 1, 0, "true"},
      {"/N", 0, 0, "N"},           {"[1]", 0, 0, ""},
      {"4 0 R", 7, 7, "7"},        {"5 0 R", 0, 0, ""},
      {"99 0 R", 0, 0, ""},        {"4294967296.0", INT_MIN, 4294967296.0f, nullptr},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.text);
    const pdf::ObjectPtr object = ParseObject(c.text, document.get());
    EXPECT_EQ(object->GetInteger(), c.integer);
    EXPECT_EQ(object->GetNumber(), c.number);
    EXPECT_TRUE(!c.string || object->GetString() == c.string);
    EXPECT_EQ(object->IsReferenceLoop(), c.text == std::string_view("5 0 R"));
  }
}

TEST(Object, CloneCopiesEachNumberedObjectOnce) {
  test::TestDocument document;
  document.Add("<</Self 3 0 R>>");
  const pdf::ObjectPtr array = ParseObject("[3 0 R 99 0 R 3 0 R]", document.get());
  EXPECT_EQ(Written(array->Clone(true).get()), "[<</Self 3 0 R >> 3 0 R ]");
  EXPECT_EQ(Written(array->Clone().get()), Written(array.get()));
}

TEST(Object, RealsAreWrittenAsTheyWereRead) {
  for (const std::string text : {"791.03998", "0.1", "-0.00012345678", "12345.678901", "4.0"}) {
    const CJXQPDF_Number number(text);
    std::string written;
    WritePdfObject(written, number.Clone().get(), pdf::Reals::Exact);
    EXPECT_EQ(written, " " + text);
  }
  std::string calculated;
  const CJXQPDF_Number tenth(0.1f);
  WritePdfObject(calculated, &tenth, pdf::Reals::Exact);
  EXPECT_EQ(calculated, " 0.1");
}

TEST(Object, Equals) {
  test::TestDocument document;
  // Two circles whose references never meet each other.
  document.Add("[[3 0 R]]");
  document.Add("[[4 0 R]]");
  struct Case {
    const char *a, *b;
    bool equal;
  };
  const Case cases[] = {
      {"1", "1.0", false},
      {"16777217", "16777216", false},
      {"(abc)", "/abc", false},
      {"(abc)", "<616263>", true},
      {"<</A 1/B[2]>>", "<</B[2]/A 1>>", true},
      {"<</A 1>>", "<</A 1/B 2>>", false},
      {"<</Length 1>>stream\na\nendstream", "<</Length 1>>stream\nb\nendstream", false},
      {"3 0 R", "[4 0 R]", true},
      {"99 0 R", "null", false},
  };
  for (const Case& c : cases) {
    const pdf::ObjectPtr a = ParseObject(c.a, document.get()), b = ParseObject(c.b, document.get());
    EXPECT_EQ(a->Equals(b.get()), c.equal) << c.a << " and " << c.b;
    EXPECT_EQ(b->Equals(a.get()), c.equal) << c.b << " and " << c.a;
  }
}

TEST(Dictionary, KeepsOrderAndValuesAsItGrowsAndShrinks) {
  CJXQPDF_Dictionary dictionary;
  const auto key = [](int number) { return std::to_string(number); };
  for (int round = 0; round < 2; ++round) {
    for (int i = 0; i < 100; ++i) dictionary.SetIntegerFor(key(i), i);
    for (int gone = 0; gone < 100; ++gone) {
      ASSERT_EQ(dictionary.begin()->key, key(gone));
      dictionary.RemoveFor(key(gone));
      for (int i = 0; i < 100; ++i) ASSERT_EQ(dictionary.GetIntegerForOr(key(i), -1), i > gone ? i : -1);
    }
  }
}

TEST(Dictionary, ReplacedValueKeepsItsPlaceAndStaysReadable) {
  const auto dictionary = ParseDictionary("<</A(a string too long to be kept inline)/B 2>>");
  const std::string_view old_value = dictionary->GetConstStringFor("A");
  for (int i = 0; i < 1000; ++i) dictionary->SetStringFor("A", "another string of about the same length");
  dictionary->SetNameFor("A", "New");
  EXPECT_EQ(old_value, "a string too long to be kept inline");
  EXPECT_EQ(Written(dictionary.get()), "<</A/New/B 2>>");
}

TEST(Dictionary, CreatesContainersOnlyWhereNothingIsInTheWay) {
  test::TestDocument document;
  const auto dictionary = ParseDictionary("<</Name/N/Lost 99 0 R>>", document.get());
  EXPECT_FALSE(dictionary->GetOrCreateDictFor("Name"));
  EXPECT_FALSE(dictionary->GetOrCreateArrayFor("Lost"));
  EXPECT_TRUE(dictionary->GetOrCreateDictFor("Lost", document.get()));
  EXPECT_TRUE(dictionary->GetOrCreateArrayFor("New"));
  EXPECT_EQ(Written(dictionary.get()), "<</Name/N/Lost 3 0 R /New[]>>");
}

TEST(Stream, IsReadDecodedOrRawAndLosesItsFiltersWithItsData) {
  const auto stream = test::ParseStream("<</Filter[/ASCIIHexDecode/DCTDecode]/Length 99>>", "4142>");
  EXPECT_EQ(CJXQPDF_StreamReader(stream.get(), {.raw = true}).GetText(), "4142>");
  const CJXQPDF_StreamReader reader(stream.get());
  EXPECT_EQ(reader.GetText(), "AB");
  EXPECT_EQ(reader.GetImageFilter(), "DCTDecode");

  stream->SetData({'x'});
  EXPECT_EQ(Written(stream.get()), "<</Length 1>>stream\r\nx\r\nendstream");
}

TEST(IndirectObjects, OnlyAHigherGenerationReplacesAnObject) {
  CJXQPDF_IndirectObjects table;
  EXPECT_TRUE(table.ReplaceIndirectObject(150, ParseObject("1")));
  EXPECT_FALSE(table.ReplaceIndirectObject(150, ParseObject("2")));
  pdf::ObjectPtr newer = ParseObject("3");
  newer->SetGenNum(1);
  EXPECT_TRUE(table.ReplaceIndirectObject(150, std::move(newer)));
  EXPECT_EQ(table.GetIndirectObject(150)->GetInteger(), 3);
  EXPECT_EQ(table.AddIndirectObject(NewPdfNull())->GetObjNum(), 151U);
}

TEST(ResourceName, AvoidsTakenKeys) {
  CJXQPDF_Dictionary dictionary;
  const int last = std::stoi(MakeUniqueResourceName(dictionary, "Font").substr(4));
  dictionary.SetIntegerFor("JXQF" + std::to_string(last + 1), 0);
  EXPECT_EQ(MakeUniqueResourceName(dictionary, "Form"), "JXQF" + std::to_string(last + 2));
}

}  // namespace
