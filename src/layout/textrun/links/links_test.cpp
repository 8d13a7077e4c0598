/*
 * Checks links at three depths: the functions that judge an address by its text, the organizer
 * over one test line, and whole recognized pages with link annotations. Helpers turn a result into
 * a string with links in angle brackets, so that a case compares a single text. An address that
 * goes on needs two lines, and the first has to be processed before the second refers to it.
 */
#include "layout/elements/text/span_text.h"
#include "layout/textrun/links/link_organizer.h"
#include "layout/textrun/links/web_addresses.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

TEST(WebAddresses, TextsAreJudgedByTheirDomains) {
  const struct {
    std::u16string_view text;
    bool is_address, contains_domain;
  } cases[] = {
      {u"example.org", true, true},    {u"organic.org", true, true},  // "org" also stands before the dot
      {u"www.qqq", true, false},       {u"example.org:80/a", true, true}, {u"example.orgs", false, true},
      {u"example", false, false},      {u"a:b.com", false, true},         {u".com", false, true},
      {u"20Tech.degree", true, false}, {u"end.Next", false, false},       {u"https://a", true, false},
      {u"HTTP/1", false, false},       {u"httpd", false, false},          {u"www", false, false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(IsWebAddressCandidate(c.text), c.is_address) << CJXQ_WideString(c.text).UTF8Encode();
    EXPECT_EQ(ContainsDomainName(c.text), c.contains_domain) << CJXQ_WideString(c.text).UTF8Encode();
  }
  EXPECT_TRUE(IsIPv4Address(u"192.168.0.1"));
  // One number over 255, too few parts, too many, an empty part in the middle and a dot at the
  // end.
  for (const char16_t* text : {u"192.168.0.256", u"1.2.3", u"1.2.3.4.5", u"1..2.3", u"1.2.3."})
    EXPECT_FALSE(IsIPv4Address(text));
}

// Links show in angle brackets.
std::string DescribeLinks(const CJXQDFLR_StructureElement& line) {
  std::string text;
  for (const CJXQDFLR_StructureElement* child : MainChildren(line)) {
    const std::string own = TextOf(*child).UTF8Encode();
    // The bar stands between children, not between words. Words that share a child run together,
    // as in "orhere", because the gap between them is no character.
    text += (text.empty() ? "" : "|") + (child->Is(StructureType::kLink) ? "<" + own + ">" : own);
  }
  return text;
}

std::string AfterLinks(TestLine& line) {
  line.After(CJXQDFLR_TextRun_LinkOrganizer::Process);
  return DescribeLinks(*line);
}

TEST(LinkOrganizer, PrintedAddressesBecomeLinksOfTheirCharacters) {
  const struct {
    const char* what;
    std::vector<std::string_view> words;  // each an object
    const char* line;
  } cases[] = {
      {"within a text", {"see www.example.org."}, "see|<www.example.org>|."},
      {"between words that stand apart", {"at", "example.com", "or", "here"}, "at|<example.com>|orhere"},
      {"a number with dots", {"host", "192.168.0.1", "is", "up"}, "host|<192.168.0.1>|isup"},
      {"a number before an address", {"1.2.3.44", "example.com"}, "1.2.3.44example.com"},
      {"the number of a section", {"see", "5.2.10.1", "there"}, "see5.2.10.1there"},
      {"a host with a small number", {"78.46.77.79"}, "<78.46.77.79>"},
      {"none", {"e.g. HTTP/1.1, and 1.2.3 too"}, "e.g. HTTP/1.1, and 1.2.3 too"},
      {"with signs inside",
       {"to a+b@example.org or www.example.org/~c_d"},
       "to|<a+b@example.org>|or|<www.example.org/~c_d>"},
      {"before a leader", {"www.example.org.....12"}, "<www.example.org>|.....12"},
      {"in a sentence", {"is it www.example.org? Yes"}, "is it|<www.example.org>|? Yes"},
      {"with a bracket of its own",
       {"(www.example.org/wiki/Mill_(river))"},
       "(|<www.example.org/wiki/Mill_(river)>|)"},
      {"before a bracket", {"www.example.org/a(see", "there)"}, "<www.example.org/a>|(seethere)"},
  };
  for (const auto& c : cases) {
    TestLine line;
    float x = 10;
    for (const std::string_view word : c.words) {
      line.page().Text(word, {.x = x, .y = 50});
      // Six units for each character and six for the gap: "at" starts at 10 and "example.com" at
      // 28.
      x += 6 * (static_cast<float>(word.size()) + 1);
    }
    EXPECT_EQ(AfterLinks(line), c.line) << c.what;
  }
}

// The spans of each link, a "#" for a figure.
void DescribeAnnotatedLinks(const CJXQDFLR_StructureElement& element, std::string& text) {
  // Goes down until it meets a link and does not look for links inside one.
  if (!element.Is(StructureType::kLink)) {
    for (const CJXQDFLR_StructureElement* child : Children(element)) DescribeAnnotatedLinks(*child, text);
    return;
  }
  text += "<";
  for (const CJXQDFLR_StructureElement* part : Children(element)) {
    if (part->Is(StructureType::kAnnotation)) continue;
    // The bar tells merged links, "<this|page>", from words fused into one span, "<thispage>".
    if (text.back() != '<') text += "|";
    text += part->Is(StructureType::kSpan) ? TextOf(*part).UTF8Encode() : "#";
  }
  text += ">";
}

TEST(LinkOrganizer, AnnotationsTakeTheTextThatTheyCover) {
  struct Word {
    int column;
    std::string_view text;
    uint32_t color = 0;
    std::string_view font = "Courier";
  };
  constexpr uint32_t kBlue = 0x0000FF;
  // In the case with the short word, the blue word alone takes 138 of the annotation's 150 units,
  // and the link must still hold the "a" before it.
  const struct {
    const char* what;
    std::vector<Word> words;
    std::vector<std::array<int, 2>> annotations;  // from which column to which
    bool is_underlined;
    const char* links;
  } cases[] = {
      {"a blue word", {{0, "read"}, {5, "this", kBlue}, {10, "page"}}, {{5, 9}}, false, "<this>"},
      {"several, set differently",
       {{0, "read"}, {5, "this", kBlue}, {10, "page", kBlue, "Courier-Bold"}},
       {{5, 14}},
       false,
       "<thispage>"},
      {"with a short word before it",
       {{0, "a"}, {2, "nearlyallofwhatitcovers", kBlue}, {28, "is"}},
       {{0, 25}},
       false,
       "<a|nearlyallofwhatitcovers>"},
      {"underlined words",
       {{0, "read"}, {5, "this"}, {10, "page"}, {15, "now"}},
       {{5, 14}},
       true,
       "<thispage>"},
      {"black words", {{0, "read"}, {5, "this"}, {10, "page"}}, {{5, 9}}, false, "<this>"},
      {"two side by side", {{0, "this", kBlue}, {5, "page", kBlue}}, {{0, 4}, {5, 9}}, false, "<this|page>"},
      {"nothing", {{0, "read"}}, {{20, 24}}, false, ""},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      // Columns are six units wide, so columns 5 to 9 run from 50 to 74. Text, annotations and
      // underlines all use this and so line up.
      const auto place = [](int column) { return 20 + 6 * column; };
      test::TestPage page(300, 200, edition);
      for (const Word& word : c.words) {
        page.Text(
            word.text,
            {.x = static_cast<float>(place(word.column)), .y = 100, .font = word.font, .color = word.color});
      }
      page.page_entries = "/Annots[";
      for (const auto& [first, end] : c.annotations) {
        page.page_entries += "<</Subtype/Link/Border[0 0 0]/Dest[0/Fit]/Rect[" +
                             std::to_string(place(first)) + " 97 " + std::to_string(place(end)) + " 108]>>";
        // The underline is half a unit high, just below the text's y of 100, and as wide as the
        // annotation.
        if (c.is_underlined) page.Box({place(first) + 0.0f, place(end) + 0.0f, 98, 98.5f});
      }
      page.page_entries += "]";
      std::string links;
      // The whole page is recognized here, so the annotations are read from the page's entries and
      // not set up by hand.
      DescribeAnnotatedLinks(*page.Recognize().root, links);
      EXPECT_EQ(links, c.links) << c.what << (edition == Edition::Lite ? ", lite" : "");
    }
  }
}

TEST(LinkOrganizer, AnnotationsTakePicturesToo) {
  // The image runs from 60 to 72. An annotation from 59 to 73 holds just that; one that ends at
  // 100 also reaches over the "for" that starts at 80. The "go to" on the left stays plain in
  // both.
  for (const auto& [end, expected] : {std::pair(73, "<#>"), std::pair(100, "<#|for>")}) {
    test::TestPage page(300, 200);
    page.Text("go to", {.x = 20, .y = 100});
    page.Image({60, 72, 98, 108}, 0xFF0000);
    page.Text("for more", {.x = 80, .y = 100});
    page.page_entries =
        "/Annots[<</Subtype/Link/Border[0 0 0]/Dest[0/Fit]/Rect[59 97 " + std::to_string(end) + " 109]>>]";
    std::string links;
    DescribeAnnotatedLinks(*page.Recognize().root, links);
    EXPECT_EQ(links, expected);
  }
}

TEST(LinkOrganizer, ANumberInAnotherSpanHidesNoAddress) {
  TestLine line;
  line.page().Text("4.1.2.110", {.x = 10, .y = 50});
  line.page().Text("see example.com", {.x = 70, .y = 50});
  const ElementList elements = line.page().Elements();
  line.SetRuns({{elements[0]}, {elements[1]}});
  EXPECT_EQ(AfterLinks(line), "<4.1.2.110>|see|<example.com>");
}

TEST(LinkOrganizer, AnAddressGoesOnInTheNextLine) {
  // The second line starts at 10 like the first, or at 60. Indented, it keeps its start as plain
  // text, though that looks like the rest of an address.
  for (const bool is_indented : {false, true}) {
    TestLine lines;
    lines.page().Text("you will find it at www.example.org/with/a", {.x = 10, .y = 62});
    lines.page().Text("/long/path.html and many other places", {.x = is_indented ? 60.0f : 10.0f, .y = 50});
    const ElementList elements = lines.page().Elements();
    lines.SetRuns({{elements[0]}});
    // Taken before SetRuns is called again, because *lines then stands for the second line.
    CJXQDFLR_StructureElement& first = *lines;
    AfterLinks(lines);
    lines.SetRuns({{elements[1]}});
    {
      LineEdit second(*lines, {.previous = &first});
      CJXQDFLR_TextRun_LinkOrganizer::Process(second);
    }
    EXPECT_EQ(DescribeLinks(*lines), is_indented ? "/long/path.html and many other places"
                                                 : "</long/path.html>|and many other places");
    // The -1 is the fallback for a line without the attribute.
    EXPECT_EQ(lines->GetAttr(attr::kLinkWrap, -1), is_indented ? -1 : 1);
  }
}

TEST(LinkOrganizer, OnlyTheRestOfAnAddressIsTakenFromTheNextLine) {
  // The end of the line above matters: after ".com" nothing is taken, while after a hyphen or a
  // slash the next word may be. Even after a slash "and" is left alone, but "tools" is taken
  // without its comma.
  const struct {
    std::string_view above, below, after;
  } cases[] = {
      {"you will find it at www.example.com", "together with 2.5 others", "together with 2.5 others"},
      {"you will find it at www.example.com", "and/or elsewhere", "and/or elsewhere"},
      {"you will find it at www.example.org/wi", "th/a/page.html and", "<th/a/page.html>|and"},
      {"you will find it at www.example.org/a-", "page of it", "<page>|of it"},
      {"you will find it at www.example.org/", "~me. It is", "<~me>|. It is"},
      {"you will find it at www.example.org/", "and in many places", "and in many places"},
      {"you will find it at www.example.org/", "tools, which is", "<tools>|, which is"},
  };
  for (const auto& c : cases) {
    TestLine lines;
    lines.page().Text(c.above, {.x = 10, .y = 62});
    lines.page().Text(c.below, {.x = 10, .y = 50});
    const ElementList elements = lines.page().Elements();
    lines.SetRuns({{elements[0]}});
    CJXQDFLR_StructureElement& first = *lines;
    AfterLinks(lines);
    lines.SetRuns({{elements[1]}});
    {
      LineEdit second(*lines, {.previous = &first});
      CJXQDFLR_TextRun_LinkOrganizer::Process(second);
    }
    EXPECT_EQ(DescribeLinks(*lines), c.after) << c.above;
  }
}

TEST(LinkOrganizer, RowsOfDotsGetTextElementsOfTheirOwn) {
  TestLine line;
  // The five dots before the number form a row; the three at the end stay with their text.
  line.page().Text("Results ..... 12, and so on...", {.x = 10, .y = 50});
  AfterLinks(line);
  // Stops the test if the count differs, since the loop below reads the first child.
  ASSERT_EQ(MainChildren(*line).size(), 1u);
  std::vector<std::string> texts;
  for (const CJXQDFLR_ContentElement* element : Content(*MainChildren(*line)[0]))
    texts.push_back(GetElementText(*element).UTF8Encode());
  EXPECT_EQ(texts, (std::vector<std::string>{"Results", ".....", "12, and so on..."}));
}

}  // namespace
}  // namespace layout
