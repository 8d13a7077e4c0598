/*
 * Checks how a default appearance string is read and rewritten, and how a field's type follows
 * from its own dictionary and its ancestors.
 */
#include <gtest/gtest.h>

#include "pdf/form/model/default_appearance.h"
#include "pdf/form/model/field_type.h"
#include "testing/test_document.h"

namespace {

using pdf::DAPaint;

// The last fill operator wins, and a Tf without a name gives no font. For 1 0 0.5 0.75 k, green is
// 1 - (0 + 0.75) = 0.25, or 40 in hex, while red and blue stop at 0. A g inside a string is no
// operator.
TEST(DefaultAppearance, ReadsFontAndFillColor) {
  const struct {
    const char *text, *font;
    float size;
    uint32_t fill;
  } cases[] = {
      {"/Helv 12 Tf 0 g", "Helv", 12, 0xFF000000}, {"/F#20A 9.5 Tf 1 0 0 RG", "F A", 9.5, 0},
      {"0 0 1 rg 0.5 g", "", 0, 0xFF808080},       {"12 Tf 1 0 0.5 0.75 k", "", 0, 0xFF004000},
      {"(a g) 7 -1 0 rg", "", 0, 0xFFFF0000},      {"", "", 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const CJXQPDF_DAString appearance(c.text);
    EXPECT_EQ(appearance.DAStringGetFont().key, c.font);
    EXPECT_EQ(appearance.DAStringGetFont().size, c.size);
    EXPECT_EQ(appearance.DAStringGetColorARGB(DAPaint::Fill), c.fill);
  }
}

TEST(DefaultAppearance, ReplacesOneComponentAndKeepsTheOthers) {
  CJXQPDF_DAString appearance("/Helv 12 Tf 0 g 1 G 1 0 0 1 0 0 Tm 2 TL 5 Tc");
  appearance.DAStringSetColorRGB(1, 0, 0, DAPaint::Fill);
  // The text is put together anew from the known components, so their order changes and Tc is
  // dropped.
  EXPECT_EQ(appearance.DAStringGetText(), "1 0 0 rg 1 G 1 0 0 1 0 0 Tm /Helv 12 Tf 2 TL ");
  appearance.DAStringSetFont("A B", 10);
  appearance.DAStringSetLeading(3);
  EXPECT_EQ(appearance.DAStringGetText(), "3 TL 1 G 1 0 0 rg 1 0 0 1 0 0 Tm /A#20B 10 Tf ");
}

TEST(FieldType, ComesFromInheritedTypeAndFlags) {
  using enum pdf::FieldType;
  // 98304 sets both button flags, and push button wins. The last dictionary becomes object 3, its
  // own parent, so the search must end.
  const std::pair<const char*, pdf::FieldType> cases[] = {
      {"<</FT/Btn/Ff 98304>>", PushButton},
      {"<</Ff 32768/Parent<</FT/Btn/Ff 65536>>>>", RadioButton},
      {"<</Parent<</Parent<</FT/Btn>>>>>>", CheckBox},
      {"<</FT/Ch/Ff 131072>>", ComboBox},
      {"<</FT/Ch>>", ListBox},
      {"<</Parent 3 0 R>>", Unknown},  // its own parent
  };
  for (const auto& [text, type] : cases) {
    test::TestDocument document;
    EXPECT_EQ(FieldTypeOfDictionary(document.Add(text)->GetDict()), type) << text;
  }
}

}  // namespace
