/*
 * Checks FindReadingOrder on whole lines. A case holds a line as it stands on the page, with the
 * leftmost character first, and the text that must come out of it. Read gets from one to the
 * other: it takes the runs in the order in which they are returned, walks each in its own
 * direction and turns brackets where needed. The tables therefore test the order of the runs,
 * their bounds and their directions together, through the text alone.
 */
#include "base/text/displayed_line.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "base/text/unicode_properties.h"
#include "base/text/writing_habits.h"

namespace base {
namespace {

// The runs come in reading order, but `shown` stays in page order, so a leftward run has to be
// taken from its right end.
std::u32string Read(std::u32string_view shown, BidiDirection line) {
  // Found once for the whole line, since it is asked by places in `shown` and not by places in a
  // run.
  const std::vector<bool> named_as_meant = FindNamedAsMeant(shown);
  std::u32string text;
  for (const BidiRun& run : FindReadingOrder(shown, line)) {
    const bool is_leftward = run.direction == BidiDirection::RightToLeft;
    for (int i = 0; i < run.length; ++i) {
      // With start 5 and length 3, a leftward run gives the places 7, 6, 5 and a rightward one 5,
      // 6, 7.
      const int index = run.start + (is_leftward ? run.length - 1 - i : i);
      // When "(SAMM)" is read from the right, its ")" comes first and must become "(". A character
      // that is named as meant would be spoiled by this. Nothing here asks for a bracket, so
      // letters of a leftward run can go through the lookup too.
      const bool is_mirrored = is_leftward && !named_as_meant[index];
      text +=
          is_mirrored ? GetUnicodeCharProps(static_cast<char16_t>(shown[index]), true, false) : shown[index];
    }
  }
  return text;
}

struct Case {
  // Printed when the case fails, to tell it from the others in its table.
  const char* what;
  const char32_t *shown, *read;
  // The tables leave it out for lines that are read from the right.
  BidiDirection line = BidiDirection::RightToLeft;
};

// What programs show for these texts by the Unicode Bidirectional Algorithm.
TEST(DisplayedLine, ReadsWhatTheAlgorithmDisplays) {
  using enum BidiDirection;
  // The script before a number matters. The Hebrew line shows "5%" just as it is read, while the
  // Arabic one shows "%5" for the same text, and 2017-12-31 stands as 31-12-2017 after an Arabic
  // word. So a case can't be carried over to the other script by changing its words alone.
  const Case cases[] = {
      {"an English name", U"החותפ הליהק אוה Open Web Application Security Project (OWASP) טקיורפה",
       U"הפרויקט Open Web Application Security Project (OWASP) הוא קהילה פתוחה"},
      {"percent, behind a comma and a full stop", U".3% לש הדירי ,5% לש היילע", U"עלייה של 5%, ירידה של 3%."},
      {"percent in Arabic text", U"ضافخنا مث ،%5 ةبسنب ةدايز", U"زيادة بنسبة 5%، ثم انخفاض"},
      {"prices", U"$70 וא (מ\"עמ ללוכ) ₪ 250 :ריחמ", U"מחיר: 250 ₪ (כולל מע\"מ) או $70"},
      {"a full stop before a name", U"Microsoft לש NET. תכרעמה", U"המערכת .NET של Microsoft"},
      {"plus signs", U".דואמ תוצופנ Python-ו Java, C++, PHP ומכ תופש",
       U"שפות כמו Java, C++, PHP ו-Python נפוצות מאוד."},
      {"a version in brackets", U"השדח (SAMM) 2.0 הסרג", U"גרסה 2.0 (SAMM) חדשה"},
      {"brackets before a number", U"שדח 2.0 (SAMM)-ב םג", U"גם ב-(SAMM) 2.0 חדש"},
      {"times", U"16:00 - 08:00 :החיתפה תועש", U"שעות הפתיחה: 08:00 - 16:00"},
      {"a date", U"ريخألا وه 31-12-2017 خيراتلا", U"التاريخ 2017-12-31 هو الأخير"},
      {"a range", U"موي لك يف 5-3 ماقرألا", U"الأرقام 3-5 في كل يوم"},
      {"telephone numbers", U"972-3-7654321+ :סקפ ,03-1234567 :'לט", U"טל': 03-1234567, פקס: +972-3-7654321"},
      {"a Persian telephone number", U"۱۲۳۴۵۶۷۸-۰۲۱ :نفلت", U"تلفن: ۰۲۱-۱۲۳۴۵۶۷۸"},
      {"a mail address", U"test@test.com :ל\"אוד", U"דוא\"ל: test@test.com"},
      {"an address", U"ديزملل https://example.com/a/b?x=1 رظنا", U"انظر https://example.com/a/b?x=1 للمزيد"},
      {"a unit", U"ךרעב GB 80 ץבוקה לדוג", U"גודל הקובץ 80 GB בערך"},
      {"a list of names", U"תוצופנ (Bootstrap, Electron, React) תוירפס",
       U"ספריות (Bootstrap, Electron, React) נפוצות"},
      {"a label", U"הקרזה - A1", U"A1 - הזרקה"},
      {"an item", U"תורדגה 2.1", U"2.1 הגדרות"},
      {"typographic quotes", U"הצופנ ”Top Ten“ המישרה", U"הרשימה “Top Ten” נפוצה"},
      {"guillemets", U"لجرلا لاق «ابحرم»", U"«مرحبا» قال الرجل"},
      {"a path", U"קחמנ C:\\Temp\\a.txt ץבוקה", U"הקובץ C:\\Temp\\a.txt נמחק"},
      {"a phrase in English text", U"The words םלוע םולש mean hello world.",
       U"The words שלום עולם mean hello world.", LeftToRight},
      {"a number within it", U"Version 2 of the םלוע 12 םולש text.", U"Version 2 of the שלום 12 עולם text.",
       LeftToRight},
      {"a number behind it", U"Author: 2017 ,ןהכ דוד", U"Author: דוד כהן, 2017", LeftToRight},
  };
  // Read returns a std::u32string, so this compares characters and not pointers. EXPECT_EQ goes on
  // after a failure, so one run of the test names every case that fails.
  for (const Case& c : cases) EXPECT_EQ(Read(c.shown, c.line), c.read) << c.what;
}

// Some texts hold marks that overrule the algorithm, and some programs follow rules of their own.
TEST(DisplayedLine, ReadsWhatPeopleWrite) {
  using enum BidiDirection;
  // Small differences decide here. In ",CC ,BB ,AA" the commas stand on the left of the names, so
  // they belong to the line and AA is read first. In "AA, BB," they stand on the right, so the
  // names stay in Latin order.
  const Case cases[] = {
      {"names between commas of the line", U"ב ,CC ,BB ,AA א", U"א AA, BB, CC, ב"},
      {"a comma of the names", U"ב AA, BB, א", U"א AA, BB, ב"},
      {"a name with its marks", U"ב C++ א", U"א C++ ב"},
      {"percent on the wrong side", U"ב %5 א", U"א 5% ב"},
      {"a telephone number in Arabic text", U"ب +972-3-1234567 ا", U"ا +972-3-1234567 ب"},
      {"a number typed among Persian words", U"ב Java \u06F8 א", U"א \u06F8 Java ב"},
      {"brackets named as they are meant", U"ב )L1( 1 א", U"א 1 (L1) ב"},
      {"the same around a phrase", U"ב )AA BB( CC א", U"א CC (AA BB) ב"},
      {"an acronym before its phrase", U"ב (TLS) Transport Layer א", U"א Transport Layer (TLS) ב"},
      {"brackets that close on the next line, as a link of their own", U"(C9, .irreversible א",
       U"א irreversible. (C9,"},
      {"quotation marks that are not mirrored", U"ב “one” א", U"א “one” ב"},
      {"a label on the right", U"ב ,Cross-Site (XSS) - A8 א", U"א A8 - Cross-Site (XSS), ב"},
      {"cells of a table", U"CC\tBB\tAA\tא", U"א\tAA\tBB\tCC"},
      {"a full stop on the right", U"םולש דחא.", U"אחד שלום."},
      {"a bullet on the left", U"• םולש דחא", U"• אחד שלום"},
      {"Latin order with a prefix", U"הנכות AutoCAD ו-Office.", U"תוכנה AutoCAD ו-Office."},
      {"a full stop before the first word", U"ב AA ם.", U".ם AA ב"},
      {"no such letters", U"(String) page += \"<a id='b'\"", U"(String) page += \"<a id='b'\""},
      {"the end of a sentence without such letters", U".Java 8", U"Java 8."},
      {"its beginning", U"Transport Layer (", U"( Transport Layer"},
      {"most words are Latin", U"persa (זר, el) mu (רז,", U"persa (רז, el) mu (זר,", LeftToRight},
  };
  for (const Case& c : cases) EXPECT_EQ(Read(c.shown, c.line), c.read) << c.what;
}

// A word that is longer than any run, and a control character that counts as a letter.
TEST(DisplayedLine, TakesAnyText) {
  // The letters of the long word are all alike, so this shows that none is lost or doubled and
  // that the word stays between its neighbours, but not in which order its letters are read.
  for (const std::u32string& word : {std::u32string(3000, U'a'), std::u32string(U"\u200E")}) {
    const std::u32string shown = U"ב " + word + U" א";
    EXPECT_EQ(Read(shown, BidiDirection::RightToLeft), U"א " + word + U" ב");
  }
}

}  // namespace
}  // namespace base
