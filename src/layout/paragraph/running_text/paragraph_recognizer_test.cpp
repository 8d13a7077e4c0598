/*
 * Checks how lines are joined into paragraphs or kept apart, at two levels. Some tests type lines
 * into a single block, hand a range of them straight to the recognizer and compare the cut as a
 * short string. Others paint a page, run the whole recognition and count paragraphs or the lines
 * below them, so they also depend on how the page was divided before. Where a case needs a certain
 * mark on a line, it writes it into the block before the recognizer is made. A few expectations
 * depend on the edition.
 */
#include "layout/paragraph/running_text/paragraph_recognizer.h"

#include <gtest/gtest.h>

#include "layout/elements/tree/tree_walk.h"
#include "testing/test_block.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using test::TestBlock;

// How the lines of the block, or some of them, are cut, such as "4+2 star"; empty when they are refused.
std::string CutOf(TestBlock& block, CJXQDFLR_IntRange lines = {}) {
  // A null range stands for the whole block, so a test names lines only when its block has others
  // around them.
  if (lines.IsNull()) lines = {0, block->StateGetItemCount()};
  // Made anew for each call, after the test has finished changing the block, so that no
  // measurement of an earlier range or state can enter the answer.
  CJXQDFLR_TBPParagraphRecognizer recognizer(*block);
  const RecordRef record = recognizer.CreateRecord(lines);
  // An empty string can only mean a refusal, since a record yields at least the blank before its
  // alignment.
  if (!record) return {};
  const auto& paragraphs = static_cast<const CJXQDFLR_TBPParagraphRecord&>(*record);
  std::string cut;
  // The ends count lines of the block, not of the range, so the first length is taken from where
  // the range begins. For the range {2, 6}, ends of 4 and 6 give 4 - 2 and 6 - 4, hence "2+2".
  int begin = lines.begin;
  for (const int end : paragraphs.paragraph_ends) {
    cut += (cut.empty() ? "" : "+") + std::to_string(end - begin);
    begin = end;
  }
  return cut + " " + LettersOf(static_cast<Code>(paragraphs.alignment));
}

using Text = std::initializer_list<std::string_view>;

// The parameter is the edition. Each TEST_P hands it on to the blocks and pages it makes; a plain
// TEST leaves it out and takes the default of TestBlock.
class ParagraphRecognizerTest : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(Editions, ParagraphRecognizerTest, testing::ValuesIn(kEditions));

TEST_P(ParagraphRecognizerTest, CutsTextIntoParagraphs) {
  // The third case is exact to one character. Its longest line has 41 and the second 36, which
  // leaves room for 5. "Words" alone would fit, but with the blank before it needs 6, so the short
  // line does not end a paragraph. In the case before it, "paragraph ends." leaves ample room for
  // "The", and the text is cut there.
  const struct {
    const char* what;
    Text lines;
    const char* cut;
  } cases[] = {
      {"first lines indented",
       {"  When the first line of a paragraph is", "indented, all that follows starts at the",
        "margin, until the next one begins.", "  This is the second one, which also has",
        "some lines of its own to show that it is", "a paragraph."},
       "3+3 star"},
      {"short last lines",
       {"Here no line is indented, so it must tell", "from the room at the end of a line that a",
        "paragraph ends.", "The next word would have fitted on it and", "so the text cannot go on."},
       "3+2 jstf"},
      {"room for the next word, but not for the blank before it",
       {"The first line is as long as the longest,", "but this sentence ends a bit sooner.",
        "Words of five letters would have fitted", "if there were no blank before them, and",
        "so the text goes on."},
       "5 star"},
      {"two sentences that each begin a line",
       {"The first sentence is nearly as wide as", "the next, and this one is short.",
        "Everything goes on, as one can see."},
       "3 star"},
      {"a stretched line of a narrow column",
       {"justified text of narrow", "columns        sometimes", "stretches the five words",
        "it has on a line."},
       "4 jstf"},
      {"a name and its price above their description, whose first word had room",
       {"Carrot           $40", "A cake that all like", "to eat."},
       ""},
      {"facts that end at one place", {"     Hour: 19:15", "Table or room: 3", "      Guests: 14"}, ""},
      {"lines to fill in", {"Name ____________________________", "Town ______________ Street ______"}, ""},
      {"text that a picture beside it pushes in",
       {"The town keeps a record of all of its boats, and", "it tells whoever asks for it how many came in",
        "                    this year, and when they", "                    went out again."},
       "4 star"},
      {"a formula in the middle",
       {"The value of all the boats of the harbour is:", "               a = b + c or d                ",
        "Take the largest one that you can find, if it", "is not the last one."},
       ""},
      {"two references, whose last lines are nearly full",
       {"Baker E, Fields T, Hall P (1993) The boats", "  of the harbour. Journal of Lakes 12:40",
        "Carter M, Stone L, Porter H (2009) On many", "  markets by the sea. Forests 38:380-389"},
       "2+2 star"},
      {"centred",
       {"     A long title that takes two lines    ", "               on its page                "},
       "2 cnte"},
      {"centred, and each paragraph begins further in",
       {"          The people of the old harbour keep a", "    record of all boats and tell whoever asks for",
        "      it how many came in this year and when", "     each of them went out again with its crew."},
       "4 cnte"},
  };
  for (const auto& c : cases) {
    // A fresh block for each case, since Type adds to the lines already there.
    TestBlock block(GetParam());
    block.Type(c.lines);
    EXPECT_EQ(CutOf(block), c.cut) << c.what;
  }
}

// The white space below "lands." is wider than elsewhere, since no letter reaches down into it.
TEST_P(ParagraphRecognizerTest, MeasuresEvenLinesByTheirBaselines) {
  // Nine lines of size 10 are set 13 apart, from 270 down to 270 - 8 * 13 = 166. With steps this
  // even, the gap that looks wider below the fifth line must not part the text.
  test::TestPage page(300, 300, GetParam());
  float y = 270;
  for (const char* line :
       {"Many people buy apples and pears in spring,", "and they hope to keep them for a very long",
        "while. They say that it happens only by luck,", "if they get any plums, or grapes to sell by",
        "the end of a warm autumn in all those lands.", "Keep young plants away from anything dry, by",
        "putting them in a shady place. They may grow", "slowly there, yet they will keep their shape,",
        "and only a few of them are going to perish."}) {
    page.Text(line, {.x = 50, .y = y, .size = 10, .font = "Times-Roman"});
    y -= 13;
  }
  EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kParagraph).size(), 1u);
}

TEST_P(ParagraphRecognizerTest, JoinsShortLinesInTheMiddleWhereASentenceGoesOn) {
  // In the first case the sentence runs on with "or", so the two short lines are one paragraph,
  // and the wide line makes 2. In the second a capital letter begins the lower line, nothing is
  // joined, and the count is 3.
  const struct {
    std::string_view upper, lower;
    size_t paragraphs;
  } cases[] = {
      {"Pay with a check made out to the harbour", "or send your payment through a bank", 2},
      {"The office of the harbour and its boats", "Ann Lee and Bob Moss, who answer you", 3},
  };
  for (const auto& c : cases) {
    test::TestPage page(595, 300, GetParam());
    const auto type = [&](std::string_view text, float x, float y) {
      page.Text(text, {.x = x, .y = y, .size = 10, .font = "Courier"});
    };
    type("This line is as wide as the page, and what it says ends where it does, too, so.", 60, 200);
    // Courier glyphs are 0.6 of the size wide, here 6, so 3 for each character is half of the
    // line. The 40 characters of the first upper line start at 297 - 120 = 177. The wide line runs
    // from 60 over 79 characters to 534, so its middle is 297 as well.
    type(c.upper, 297 - 3 * static_cast<float>(c.upper.size()), 188);
    type(c.lower, 297 - 3 * static_cast<float>(c.lower.size()), 176);
    EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kParagraph).size(), c.paragraphs)
        << c.lower;
  }
}

// Evenly set lines: only the room at the end of a line tells that the next word begins a paragraph.
TEST_P(ParagraphRecognizerTest, CutsTextOfOtherScripts) {
  // The first three cases leave paragraphs out and so expect three lines and then two: their third
  // line ends a sentence and leaves room for the next word. In the others a single number stands
  // for text that goes on, and a row of ones for lines that stand alone.
  const struct {
    const char* what;
    bool is_leftwards;
    std::initializer_list<std::u16string_view> lines;
    std::vector<size_t> paragraphs = {3, 2};
  } cases[] = {
      {"Russian",
       false,
       {u"Первые строки этого абзаца так", u"же длинны как и все другие на", u"странице.",
        u"Здесь начинается новый абзац и", u"его нельзя присоединить."}},
      {"Hebrew",
       true,
       {u"השורות הראשונות של הפסקה הזאת", u"ארוכות כמו כל האחרות בעמודים", u"האלה.",
        u"כאן מתחילה פסקה חדשה ואי אפשר", u"לצרף אותה."}},
      {"Korean, whose words are not divided",
       false,
       {u"이 문단의 첫 줄은 다른 줄과", u"마찬가지로 길어서 끝까지", u"이어진다.",
        u"여기서 새로운 문단이 시작되고", u"앞의 것과 다르다."}},
      {"Chinese lines of one length, which go on in the next column",
       false,
       {u"城市人民政府研究新的发展问题", u"国家已经开始建设许多花园道路", u"河流经过森林和村庄流到大海去",
        u"人们可以在这里工作和生活很久"},
       {4}},
      {"Chinese lines that begin alike, with a comma",
       false,
       {u"地方，说明我们河流生活还是", u"地方，我们以及发展需要的研", u"究之间已经。"},
       {3}},
      {"Chinese sentences that go on with \"first,\"",
       false,
       {u"市场问题时间的有是河流因为", u"第一，开始水市场需要地方。"},
       {2}},
      {"Japanese text that goes on with a particle behind a bracket",
       false,
       {u"市場問題時間水市場需要地方研究人民政府", u"開始水市場需要地方問題（七年間）",
        u"にわたり市場問題時間水市場。"},
       {3}},
      {"Japanese text that goes on with a sign behind a comma",
       false,
       {u"市場問題時間水市場需要地方研究，", u"# は市場問題時間水市場需要地方の", u"市場問題時間。"},
       {3}},
      {"labels that end with brackets, the longest first",
       false,
       {u"城市人民政府（研究发展）", u"花园（道路）", u"河流森林（村庄）"},
       {1, 1, 1}},
      {"Hebrew names below each other",
       true,
       {u"תודה מיוחדת לכל החברים שתרגמו", u"דוד כהן", u"רות לוי", u"יעל מזרחי"},
       {1, 1, 1, 1}},
  };
  for (const auto& c : cases) {
    constexpr float kSize = 8;
    test::TestPage page(400, 300, GetParam());
    float y = 250;
    for (const std::u16string_view line : c.lines) {
      std::u16string painted(line);
      // The string is painted from the left, so a line that is read from the right has to be
      // turned round first. Reversing UTF-16 units is enough, as the Hebrew strings hold no
      // surrogate pairs or combining marks.
      if (c.is_leftwards) std::ranges::reverse(painted);
      // With 8 for each character, leftwards lines share a right edge at 350: a name of 7
      // characters, its blank included, starts at 350 - 56 = 294.
      page.Ideographs(painted, {.x = c.is_leftwards ? 350 - kSize * line.size() : 50, .y = y, .size = kSize});
      y -= 12;
    }
    std::vector<size_t> lines;
    // The children of a paragraph are its lines, so the vector tells where the text was cut and
    // not just how often. A bare count would take 2 and 3 for 3 and 2.
    for (const auto* paragraph : CollectDescendants(*page.Recognize().root, StructureType::kParagraph))
      lines.push_back(Children(*paragraph).size());
    EXPECT_EQ(lines, c.paragraphs) << c.what;
  }
}

TEST_P(ParagraphRecognizerTest, TellsParagraphsOfOneLineFromText) {
  // The step alone decides nothing. At 1.9, names stand alone, while text whose lines go on with
  // small letters is one paragraph. At 2.4, two complete sentences are parted, while the text with
  // double spacing stays whole, since its second line runs on into the third. A change that judges
  // by distance only would break one of each pair.
  const struct {
    const char* what;
    float step;  // from line to line, in font sizes
    std::vector<const char*> lines;
    std::vector<size_t> paragraphs;
  } cases[] = {
      {"names, set apart",
       1.9f,
       {"Anna Berger", "Christopher Longfellow", "Maria Da Silva", "Peter Hall", "Julia Bo"},
       {1, 1, 1, 1, 1}},
      {"statements",
       1.2f,
       {"The shop opens at nine.", "Nobody may enter before that hour.", "Dogs stay outside.",
        "Please keep the receipt."},
       {1, 1, 1, 1}},
      {"an address",
       1.2f,
       {"Mill and Harbour Office", "Mill Lane 57", "58738 Longfellow", "Phone 38089405"},
       {1, 1, 1, 1}},
      {"bank details in lines of many words",
       1.2f,
       {"Savings bank of the harbour town and lake", "Account of the rowing club: 1234 5678",
        "Sort code of the branch office: 20 30 40", "Please name the number of your boat"},
       {1, 1, 1, 1}},
      {"things to do, the longest first",
       1.2f,
       {"Call the plumber about the kitchen tap", "Pay the electricity bill", "Return the library books"},
       {1, 1, 1}},
      {"expenses, each with its amount",
       1.2f,
       {"Lawn cutting twice a month in the whole summer 1370",
        "New signs for the pond and for the old gate 31", "Paint 106"},
       {1, 1, 1}},
      {"amounts in any order",
       1.2f,
       {"Buy all of it on Monday.", "300 grams of flour, or a bit more of it", "20 eggs", "7 spoons of salt"},
       {1, 1, 1, 1}},
      {"numbered lines of a program",
       1.2f,
       {"49 print(the boats of the harbour and the lake)", "50", "51 }", "52"},
       {1, 1, 1, 1}},
      {"text with numbers at the head of three lines",
       1.2f,
       {"In the year of the flood there were in all some", "300 people who had left the houses by the river,",
        "120 boats that had been lost, and not fewer than", "14 horses. Most of them came back later."},
       {4}},
      {"who does what, month by month",
       1.2f,
       {"OCTOBER:", "     Sweep the Hall and the Steps — Anna Baker", "     Garden Gate — Peter Long",
        "     Mop Floors — Maria Hill", "NOVEMBER:", "     Windows — Peter Long"},
       {1, 1, 1, 1, 1, 1}},
      {"a title in two lines",
       1.2f,
       {"The Harbours and the Lakes of the North and", "Their Boats", "Second Part"},
       {2, 1}},
      {"text with numbers where lines begin",
       1.2f,
       {"The office opened in the spring of the year", "2014 and has kept records since then. By",
        "2019 it had 57 rooms."},
       {3}},
      {"sentences across an empty line",
       2.4f,
       {"Nobody may enter before that hour, they say.", "Dogs have to stay outside all day."},
       {1, 1}},
      {"sentences across an empty line, above a list",
       2.15f,
       {"Nobody may enter before that hour, they say.", "The order of the day is read to all.",
        "      1. Boats", "      2. Crews"},
       {1, 1}},
      {"text with double spacing",
       2.4f,
       {"The town keeps a record of all of its boats.", "It tells how many of them came in, and when",
        "they went out."},
       {3}},
      {"text with a number behind an abbreviation",
       1.2f,
       {"In the year of the flood there were approx.", "300 people who had left the houses by the",
        "river, and most of them came back later."},
       {3}},
      {"text above a list of numbered steps",
       1.2f,
       {"Wash all of the bottles you find, and then", "begin, with the largest of them in front.",
        "1 fill it with milk", "2 close it well"},
       {2}},
      {"a notice in a narrow column, with a year and an address",
       1.2f,
       {"Trip to the harbour of York", "on the lake, 26th August", "2019. Members pay half for",
        "beds. Please write to", "Anna at anna@harbour.org", "or come to the old office."},
       {6}},
      {"a date cut before its year, which had room",
       1.2f,
       {"We meet at the old mill on 3 March", "2021 and go on to the lake, where the boats",
        "wait for all who have paid. The way back is", "long, so take a coat."},
       {4}},
      {"a notice whose second line ends with a colon and begins with a long word",
       1.2f,
       {"Yearly Harbour Walk", "Association: 'Along the Lake':", "it begins at noon, and all who",
        "want to come should write to", "us until the end of May."},
       {5}},
      {"what someone says, below the words that announce it",
       1.2f,
       {"When all are there the captain will say:", "\"Thank you, and good luck.\"",
        "1. The boats leave the harbour as soon as they have said so, and not", "before."},
       {1, 1, 2}},
      {"text with wide spacing",
       1.9f,
       {"Lines of text may stand as far apart as", "names do. Each goes on with a small letter,",
        "and so they are a single paragraph that", "ends here."},
       {4}},
      {"text with a sign where a line begins, behind a comma",
       1.2f,
       {"These are the names of all signs on the keys,", "* and some others that nobody used in the year",
        "of the flood, when all was lost."},
       {3}},
      {"a remark in a program, of which a line begins with a bracket",
       1.2f,
       {"% The name of the harbour stands in the record", "% (beside the one of the lake), and whoever asks",
        "% for it will get it."},
       {3}},
      {"titles in capitals, the longest first",
       1.9f,
       {"THE BOATS OF THE HARBOUR AND THEIR CREWS", "LETTERS TO THE MASTER", "SALT AND WIND",
        "THE LAST WINTER"},
       {1, 1, 1, 1}},
      {"titles in capitals as close as text",
       1.2f,
       {"SALT AND WIND", "THE BOATS OF THE HARBOUR AND THEIR CREWS", "LETTERS TO THE MASTER",
        "THE LAST WINTER"},
       {1, 1, 1, 1}},
      {"text with names where lines begin",
       1.9f,
       {"In the spring, as they say, all those whom", "Anna knows go out.", "They like it.",
        "Only when it is raining in the old town of", "York does nobody go out."},
       {2, 1, 2}},
  };
  for (const auto& c : cases) {
    test::TestPage page(400, 300, GetParam());
    float y = 250;
    for (const char* line : c.lines) {
      page.Text(line, {.x = 50, .y = y, .size = 10, .font = "Times-Roman"});
      y -= 10 * c.step;
    }
    std::vector<size_t> lines;
    for (const auto* paragraph : CollectDescendants(*page.Recognize().root, StructureType::kParagraph))
      lines.push_back(Children(*paragraph).size());
    EXPECT_EQ(lines, c.paragraphs) << c.what;
  }
}

TEST_P(ParagraphRecognizerTest, KnowsWhereTextEndsAboveAFullLine) {
  constexpr const char *kPlain = "Times-Roman", *kBold = "Times-Bold", *kTyped = "Courier";
  // Font and indent have defaults, so a case names them only where they matter. The indent is
  // added to the left margin of 50.
  struct Piece {
    std::string_view text;
    const char* font = kPlain;
    float indent = 0;
  };
  // The cases set a change of font, an indent or an empty line against what the words say. A bold
  // title stays alone even though the word below it begins with a small letter, whereas a bold
  // sentence that runs on in plain type remains one block of three lines.
  const struct {
    const char* what;
    std::vector<Piece> lines;
    std::vector<size_t> blocks;  // a title may be a heading
  } cases[] = {
      {"a bold title over a word that begins with a small letter",
       {{"Storage", kBold}, {"mRNA vaccines need a cold room. Call the pharmacy"}, {"before you come."}},
       {1, 2}},
      {"a bold title below a full line without a full stop",
       {{"Publishing what others told you at home or on the road"},
        {"Our responsibilities", kBold},
        {"The board looks after the rules and tells everybody"},
        {"about them."}},
       {1, 1, 2}},
      {"bold words that go on in plain ones",
       {{"The office of the harbour is closed on all of the public", kBold},
        {"holidays, and from the end of July to the middle of"},
        {"August."}},
       {3}},
      {"a name in bold that fills its line",
       {{"“We have kept a record of all of the boats ever since,” said"},
        {"Johanna Miller, the head of the society for the old boats", kBold},
        {"of the harbour.", kBold}},
       {3}},
      {"a paragraph that is set in, below a sentence in brackets",
       {{"The town keeps a record of its boats, and it tells whoever"},
        {"asks how many came in. (The list is long, and in print.)"},
        {"This paper names the boats that have gone. Fleets of", kPlain, 14},
        {"Types that nobody has seen for years are named in it, too."}},
       {2, 2}},
      {"a paragraph that is set in, whose first line ends with a comma",
       {{"The town keeps a record of all of its boats, and", kTyped},
        {"it tells whoever asks for it when they went out.", kTyped},
        {"They have been counted since the last flood,", kTyped, 18},
        {"when all of the older lists were lost, and those", kTyped},
        {"boats of the harbour that nobody had taken away.", kTyped}},
       {2, 3}},
      {"references, of which all lines but the first are set in",
       {{"References", kTyped},
        {},
        {"Lynch F, Ernst A, Hummel W, Walsh T, Hannon M, S", kTyped},
        {"Nash J (1993) Outcome to the women with adults", kTyped, 12},
        {"and with measures for all aggressive children.", kTyped, 12},
        {"Journal of Behaviour 76:848. FullText Abs", kTyped, 12},
        {"Fincham S, Cohen W, Gandiga P, Raine M (1999) On", kTyped},
        {"the behaviour of adults and disorders of their", kTyped, 12},
        {"brain. Epidemiology 27:843. FullText Abst", kTyped, 12},
        {"Powell J, Hall W (2007) Cortex of the young women", kTyped},
        {"of the north. Brain 32:80. FullText", kTyped, 12}},
       {1, 4, 3, 2}},
      {"a paragraph below a centred title, whose lines begin with names",
       {{"Declaration No. 34/2008", kBold, 58},
        {"On 14 March the society for old boats met in the", kPlain, 12},
        {"Great Hall of the school in Elmwood and heard the"},
        {"Report of the harbour master about the floods of the"},
        {"Winter 2012, in which 14 boats were lost and 3 were"},
        {"found again."}},
       {1, 5}},
      {"a date at the right, below the title of a letter",
       {{"Notice to all families", kBold, 70},
        {"Elmwood, Monday, 31 July 2023", kPlain, 150},
        {"Dear families,"},
        {},
        {"The school is closed in August, but we would like to tell"},
        {"you already how lessons are going to begin."}},
       {1, 1, 1, 2}},
      {"steps that a sentence names",
       {{"The rules of the boat house have to be read by all who want"},
        {"to use it. Whoever has done steps (a) and (b) of the list may turn to"},
        {"A. Berg, who keeps the keys of the boats and the book of all visits."}},
       {3}},
      {"a compound in two lines, above wider text",
       {{"Information on the way to the new office of the Baden-"},
        {"Wurttemberg harbour society and on its boats."},
        {},
        {"The town keeps a record of all of its boats, and tells whoever asks how many came in"},
        {"this year."}},
       {2, 2}},
  };
  for (const auto& c : cases) {
    test::TestPage page(400, 300, GetParam());
    float y = 250;
    for (const Piece& line : c.lines) {
      // An empty piece paints nothing, but y still moves, so the lines around it lie 24 apart and
      // not 12. It has no part in the expected counts: the references have eleven pieces but ten
      // painted lines, 1 + 4 + 3 + 2.
      if (!line.text.empty())
        page.Text(line.text, {.x = 50 + line.indent, .y = y, .size = 10, .font = line.font});
      y -= 12;
    }
    std::vector<size_t> lines;
    const CJXQDFLR_StructureElement* block = nullptr;
    // Starts from the lines and not from the paragraphs, since a search for paragraphs would miss
    // a title that has become a heading.
    for (const auto* line : CollectDescendants(*page.Recognize().root, StructureType::kLine)) {
      // A new count begins whenever the owner changes. This needs the lines of one owner to follow
      // each other in the walk; an owner met again after another would get a second entry. As
      // block is null at first, the first line opens a count before back() is used.
      if (line->GetOwner() != block) lines.push_back(0);
      block = line->GetOwner();
      ++lines.back();
    }
    EXPECT_EQ(lines, c.blocks) << c.what;
  }
}

TEST_P(ParagraphRecognizerTest, ChoicesBesideDrawnBoxesStandForThemselves) {
  const struct {
    const char* what;
    std::vector<std::string_view> lines;  // a star stands for a box
    std::vector<size_t> paragraphs;
  } cases[] = {
      {"short choices",
       {"*Artists, painters and singers", "*Merchants of cloth", "*Taverns", "*Bakers and cooks"},
       {1, 1, 1, 1}},
      {"a choice of two lines",
       {"*I have read the rules of the club and will keep to them", "as long as I am a member."},
       {2}},
  };
  for (const auto& c : cases) {
    test::TestPage page(400, 300, GetParam());
    float y = 250;
    for (const std::string_view line : c.lines) {
      // A line without a star has no box but still starts at 68, so the second line of a long
      // choice stands below the words of the first and not below its box.
      const bool has_box = line.front() == '*';
      // The box ends at 60 and leaves 8 before the text. It is 10 high while the lines are 14
      // apart, so each box stands beside its own line only.
      if (has_box) page.Box({50, 60, y - 2, y + 8}, {.fill = std::nullopt, .stroke = 0});
      // The bool converts to 1 or 0, so the star is dropped where there is one and the line is
      // kept whole elsewhere.
      page.Text(line.substr(has_box), {.x = 68, .y = y, .size = 10, .font = "Times-Roman"});
      y -= 14;
    }
    std::vector<size_t> lines;
    for (const auto* paragraph : CollectDescendants(*page.Recognize().root, StructureType::kParagraph))
      lines.push_back(Children(*paragraph).size());
    EXPECT_EQ(lines, c.paragraphs) << c.what;
  }
}

// Between wider text. A title breaks where its words ask for it, a paragraph where its lines are full.
TEST_P(ParagraphRecognizerTest, TellsCentredTextFromCentredLines) {
  // The text has lines of 34, 33 and 34 characters before its short last one, as if they filled a
  // column. The others have 18, 37, 13 and 13, and the short ones had room for words that come
  // after them, so each stands for itself.
  const struct {
    const char* what;
    std::vector<std::string_view> lines;
    size_t paragraphs;
  } cases[] = {
      {"text",
       {"Nobody may enter before that hour,", "and all who want to see the boats",
        "wait at the gate until it has been", "opened."},
       1},
      {"lines of their own",
       {"The Harbour Office", "Mill Lane in the Old Town by the Lake", "Open all Year", "Ring the Bell"},
       4},
  };
  for (const auto& c : cases) {
    test::TestPage page(600, 400, GetParam());
    float y = 350;
    const auto write = [&](std::string_view text) {
      // The middle of the page is 300, and 3 for each character is half of a line whose glyphs are
      // 6 wide. A line of 34 characters starts at 300 - 102 = 198.
      page.Text(text, {.x = 300 - 3.0f * static_cast<float>(text.size()), .y = y, .size = 10});
      y -= 12;
    };
    const auto write_wide_text = [&] {
      write("The town keeps a record of all of its boats, and tells whoever asks how many came");
      write("in this year, and when each of them went out again, with all the people on board.");
    };
    write_wide_text();
    // The step of 12 is already taken, so these 10 put 22 between the wide text and the first
    // centred line. The same room follows the last one.
    y -= 10;
    for (const std::string_view line : c.lines) write(line);
    y -= 10;
    write_wide_text();
    // The wide text above and below makes one paragraph each, hence the 2.
    EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kParagraph).size(), 2 + c.paragraphs)
        << c.what;
  }
}

TEST_P(ParagraphRecognizerTest, KeepsNarrowColumnsOfTextTogether) {
  test::TestPage page(300, 400, GetParam());
  float y = 350;
  // Each line but the last has 15 characters, so the lines are full for their column although they
  // hold just three or four words. Measured by the width of the page they would all look short and
  // could pass for separate lines.
  for (const char* line : {"many people ask", "where the boats", "when they come,", "who will go out",
                           "and how long it", "takes until all", "are back home."}) {
    page.Text(line, {.x = 50, .y = y, .size = 10});
    y -= 15;
  }
  EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kParagraph).size(), 1u);
}

TEST_P(ParagraphRecognizerTest, KeepsPricesWithinTextInTheLinesOfTheirGoods) {
  test::TestPage page(500, 300, GetParam());
  const auto write = [&](std::string_view text, float x, float y) {
    page.Text(text, {.x = x, .y = y, .size = 10, .font = "Times-Roman"});
  };
  write("The shop at the harbour sells what people need for their boats, and for their houses as", 50, 250);
  write("well. These are its prices, which hold until the end of the year for all who buy there.", 50, 238);
  float y = 218;
  // The first element names std::pair so that the type of the list can be deduced; the braces
  // after it have no type of their own and are converted to it.
  for (const auto& [goods, price] :
       {std::pair{"Bolts", "28.12"}, {"Nuts", "96.20"}, {"Wood", "81.26"}, {"Paint", "87.76"}}) {
    // Goods and price share a baseline, 90 apart, and have to come out as one line. Prices read as
    // lines of their own, or as a column, would change the ones in the expected list.
    write(goods, 50, y);
    write(price, 140, y);
    y -= 12;
  }
  // After four rows y is 218 - 4 * 12 = 170, so this line lies at 162, 20 below the last row. The
  // room between the text at 238 and the first row at 218 is the same.
  write("Whoever wants to buy more than a few of them should ask before, since the shop is small", 50, y - 8);
  write("and keeps few things in store.", 50, y - 20);
  std::vector<size_t> lines;
  for (const auto* paragraph : CollectDescendants(*page.Recognize().root, StructureType::kParagraph))
    lines.push_back(Children(*paragraph).size());
  EXPECT_EQ(lines, (std::vector<size_t>{2, 1, 1, 1, 1, 2}));
}

// A year or a mark stands beside the first line only; the others begin below its text.
TEST_P(ParagraphRecognizerTest, KeepsTextBesideLabelTogether) {
  // The text starts at 82, 110 or 130 while the label stays at 50, so an entry has to hold
  // together whether its label stands near or far.
  for (const float gap : {12, 40, 60}) {
    test::TestPage page(500, 300, GetParam());
    float y = 250;
    const auto write = [&](std::string_view text, float x) {
      page.Text(text, {.x = x, .y = y, .size = 10, .font = "Times-Roman"});
    };
    for (const char* label : {"2014", "2017", "2019"}) {
      // Written before y moves, so the label shares the baseline of the first line. The next entry
      // follows at the same 12 as the lines within this one; only the label and the short third
      // line tell where an entry ends.
      write(label, 50);
      for (const char* line : {"Keeps the records of the harbour, and tells all who ask.",
                               "Writes to those who want to know when the boats", "come in."}) {
        write(line, 70 + gap);
        y -= 12;
      }
    }
    std::vector<size_t> lines;
    for (const auto* paragraph : CollectDescendants(*page.Recognize().root, StructureType::kParagraph))
      lines.push_back(Children(*paragraph).size());
    // The labels add neither a paragraph nor a line to these counts.
    EXPECT_EQ(lines, (std::vector<size_t>{3, 3, 3})) << gap;
  }
}

// No line begins a speech with "http:", and a coloured address that had no room above is no heading.
TEST_P(ParagraphRecognizerTest, KeepsTextWithWebAddressesTogether) {
  struct Piece {
    const char* text;
    uint32_t color = 0;
  };
  // The first case has addresses within its sentences. The second gives the address a line and a
  // colour of its own, as a heading might have, but the words above lead into it and those below
  // go on with a small letter.
  const std::vector<Piece> cases[] = {
      {{"Before you go out ask http://tides.example. That is"},
       {"free, and so is all of http://boats.example. It is"},
       {"new."}},
      {{"The rules of the port are found at"},
       {"http://www.pilots.example/rules/entering-the-port", 0x0000CC},
       {"and nobody may leave them out."}},
  };
  for (const auto& lines : cases) {
    test::TestPage page(400, 300, GetParam());
    float y = 250;
    for (const Piece& line : lines) {
      page.Text(line.text, {.x = 50, .y = y, .size = 10, .font = "Times-Roman", .color = line.color});
      y -= 12;
    }
    EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kParagraph).size(), 1u)
        << lines.front().text;
  }
}

// The fraction makes its line higher than the room before it.
TEST_P(ParagraphRecognizerTest, KeepsNumberedFractionsOutOfText) {
  test::TestPage page(400, 300, GetParam());
  const auto write = [&](std::string_view text, float x, float y) {
    page.Text(text, {.x = x, .y = y, .size = 10, .font = "Times-Roman"});
  };
  write("Many people ask how far they have to go until", 50, 250);
  write("they are there, which leads to this formula:", 50, 238);
  // The formula consists of five pieces at several heights: the numerator at 222, the bar at 218,
  // the left side and the number at 215, the denominator at 208. All of them have to end up in a
  // single line, which is the 1 in the expected list.
  write("t =", 68, 215);
  write("a + b", 85, 222);
  page.Line({84, 218}, {110, 218}, 0.5f);
  write("c", 95, 208);
  write("(12)", 215, 215);
  // This line lies 16 below the denominator, just as the numerator lies 16 below the text at 238.
  // With 12 between the lines of the text, the distance alone hardly sets the formula apart.
  write("Here the first two are lengths and the last one", 50, 192);
  write("is how fast they go, on foot or in any other way.", 50, 180);
  std::vector<size_t> lines;
  for (const auto* paragraph : CollectDescendants(*page.Recognize().root, StructureType::kParagraph))
    lines.push_back(Children(*paragraph).size());
  EXPECT_EQ(lines, (std::vector<size_t>{2, 1, 2}));
}

TEST_P(ParagraphRecognizerTest, KnowsJapaneseLabelsOfTwoLines) {
  // The second line decides. The particle が attaches to the word before it, so the label reads on,
  // while 電気代 is a noun of its own. おわり is written in hiragana like the particle but is a word by
  // itself, so the script alone must not join the lines.
  for (const auto& [second, are_joined] :
       {std::pair{u"が来る", true}, {u"電気代", false}, {u"おわり", false}}) {
    TestBlock block(GetParam());
    // The typed words only provide two lines with their positions and heights. Their text is
    // replaced below while the geometry stays, and both text fields are set alike so that neither
    // keeps the old words.
    block.Type({"one", "two"});
    block->region_kind = RegionKind::kFigure;
    block->lines[0]->text = block->lines[0]->run_text = u"検知日";
    block->lines[1]->text = block->lines[1]->run_text = second;
    EXPECT_EQ(!CutOf(block).empty(), are_joined);
  }
}

// Two rows of two cells; the left ones are narrow.
void DrawCells(test::TestPage& page, float right) {
  // The columns meet at 120, so the left cells are 70 wide and the right ones take the rest: 100
  // when right is 220, and 200 when it is 320. The rows meet at 200 and are 50 high.
  for (const float x : {50.0f, 120.0f, right}) page.Line({x, 150}, {x, 250}, 1);
  for (const float y : {150, 200, 250}) page.Line({50, y}, {right, y}, 1);
}

TEST_P(ParagraphRecognizerTest, KeepsBracketsInNarrowCellsWhole) {
  test::TestPage page(400, 300, GetParam());
  DrawCells(page, 220);
  page.Ideographs(u"调研报告", {.x = 65, .y = 235, .size = 10});
  // The bracket opens here and closes in the next line. Whole, it has six glyphs of 10 and would
  // reach from 65 to 125, past the rule at 120, so the break comes from the narrow cell and not
  // from the sense.
  page.Ideographs(u"（设计报", {.x = 65, .y = 222, .size = 10});
  page.Ideographs(u"告）讲解", {.x = 65, .y = 209, .size = 10});
  page.Ideographs(u"系统", {.x = 65, .y = 170, .size = 10});
  for (const float y : {170, 220}) page.Ideographs(u"数据中心服务", {.x = 135, .y = y, .size = 10});
  // Three cells hold one paragraph each, which leaves two for the three lines at the upper left.
  EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kParagraph).size(), 5u);
}

TEST_P(ParagraphRecognizerTest, KeepsTitlesOfThreeLinesWhole) {
  test::TestPage page(400, 300, GetParam());
  DrawCells(page, 220);
  // Starts of 72.5, 60 and 75 centre the three lines roughly on one another, so they have no
  // common left edge that could hold them together.
  page.Text("Less:", {.x = 72.5f, .y = 235, .font = "Helvetica"});
  page.Text("Exclusions", {.x = 60, .y = 222, .font = "Helvetica"});
  page.Text("paid", {.x = 75, .y = 209, .font = "Helvetica"});
  page.Text("12", {.x = 80, .y = 170, .font = "Helvetica"});
  for (const float y : {170, 220}) page.Text("Harbour dues", {.x = 135, .y = y, .font = "Helvetica"});
  // The title counts once in spite of its three lines. The number below it and the two cells at
  // the right make 4.
  EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kParagraph).size(), 4u);
}

// Speakers, each with an affiliation in brackets: the cell had room for the next one.
TEST_P(ParagraphRecognizerTest, PartsLinesThatStopShortOfTheirCell) {
  test::TestPage page(400, 300, GetParam());
  DrawCells(page, 320);
  // These 14 glyphs take 140 and end at 265, which leaves 55 before the rule at 320. The next line
  // has five glyphs before its bracket, 50 wide, and they would have fitted here, so the line was
  // broken on purpose.
  page.Ideographs(u"林群国董事长（信息安全学会）", {.x = 125, .y = 228, .size = 10});
  page.Ideographs(u"杨士萱教授（科技大学）", {.x = 125, .y = 214, .size = 10});
  page.Ideographs(u"闭幕", {.x = 125, .y = 170, .size = 10});
  for (const float y : {170, 220}) page.Ideographs(u"时间", {.x = 65, .y = y, .size = 10});
  EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kParagraph).size(), 5u);
}

// A coloured box may lie behind a whole table, and makes no labels of the lines in its cells. The number of a
// room is no rest of its name.
TEST_P(ParagraphRecognizerTest, JoinsShortLinesInCellsOnAGround) {
  for (const bool is_number : {false, true}) {
    TestBlock block(GetParam());
    // Both strings are five characters long, blanks included, so the shorter word stands in the
    // middle above the longer one, as in a centred cell.
    block.Type({" one ", "(two)"});
    block->region_kind = RegionKind::kTable;
    // The case needs a ground behind the block; the block's own element serves as one, so no box
    // has to be built.
    block->backdrop = block->element;
    for (const auto& line : block->lines) {
      line->text = line->run_text = line == block->lines.front() ? u"부모님"
                                    : is_number                  ? u"221"
                                                                 : u"(보호자)";
      line->latin_only = false;
    }
    // Such marks are stored beside the text and do not follow when it is replaced, so they have to
    // be set to match the new words.
    block->lines.back()->is_digits_and_punct = is_number;
    // Both editions join the name with the remark in brackets. Only the full one keeps the number
    // apart, so a refusal is expected just there.
    EXPECT_EQ(CutOf(block).empty(), is_number && GetParam() == Edition::Full);
  }
}

TEST_P(ParagraphRecognizerTest, CutsTextAtTheEdgeOfAColouredBoxOnly) {
  // The two runs differ in nothing but the colour. A white box must leave the text whole, while
  // the same edge in a visible colour has to part it.
  for (const Argb color : {0xFFFFFFFF, 0xFFFFCC00}) {
    TestBlock block(GetParam());
    block.Type({"The text of this paragraph goes on from", "line to line without a word that would",
                "make anybody think of something else."});
    CJXQDFLR_Rect box = block->block_rect;
    // With its top lowered to that of the second line, the box leaves the first line outside, so
    // its edge runs through the range and not around it.
    box.top = block->lines[1]->bbox.top;
    CJXQDFLR_StructureElement& backdrop =
        NewLeaf(*block->context, StructureType::kFigure,
                {&block->context->New<test::BoxElement>(*block->context, box, 0)});
    backdrop.SetAttr(attr::kColor, color);
    block->backdrop = &backdrop;
    EXPECT_EQ(CutOf(block).empty(), color != 0xFFFFFFFF);
  }
}

TEST_P(ParagraphRecognizerTest, TakesHangingLinesThatStopShortOfTheBlock) {
  TestBlock block(GetParam());
  // The first two lines only make the block wider than what is tested, and the range {2, 6} leaves
  // them out. Of the other four, those that begin an item have four blanks before them and those
  // that follow have six, so the cut has to fall before the lines that start further out.
  block.Type({"This line is as wide as the whole block, which none", "below is.",
              "    a The first line begins further out than", "      those that follow it and go on a while.",
              "    b Another one hangs out, and goes on", "      in the same way for yet another while."});
  EXPECT_EQ(CutOf(block, {2, 6}), "2+2 star");
}

// A quotation fills lines of its own width; verses end where they like, and a label begins something new.
TEST_P(ParagraphRecognizerTest, TakesTextIndentedAtBothSides) {
  // The second line of the verses stops after 16 characters although the next word had plenty of
  // room, which running text would not do. In the last case the lines are full, but the final one
  // opens with a label and a colon, so the four lines are no single text.
  const struct {
    Text lines;
    const char* cut;
  } cases[] = {
      {{"      The words of another are set narrower than the",
        "      text around them, so that each can see where",
        "      they begin and where they end. They go on", "      as any other text does."},
       "4 star"},
      {{"      The rose that in the garden grew was white,", "      and nobody knew,",
        "      what it had seen in all the night,", "      or who had brought it dew."},
       ""},
      {{"      An abstract is set narrower than all the text",
        "      that comes after it, and so are the words that",
        "      help others to find it, on lines of theirs.", "      Descriptors: quotations, abstracts"},
       ""},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    // Type returns the height at which the next line can be set, and the second call goes on from
    // there. The wide line is number 0, so the range {1, 5} holds exactly the four lines of the
    // case.
    const float y = block.Type({"This line is as wide as the whole block, and so it reaches much further."});
    block.Type(c.lines, {.x = 50, .y = y});
    EXPECT_EQ(CutOf(block, {1, 5}), c.cut) << *c.lines.begin();
  }
}

TEST_P(ParagraphRecognizerTest, TakesTwoFullLinesReadFromTheRight) {
  // Reading from the right makes the right edge the one where lines start. Both lines have 26
  // characters, so they are even at both edges, and no indent or short end gives a clue.
  TestBlock block(GetParam(), {BlockRotation::kUpright, WritingDirection::kRightToLeft});
  block.Type({"Both of these lines are as", "long as the block is wide,"});
  // Only the joining is tested. Two full lines leave their alignment open, so the cut itself is
  // not compared.
  EXPECT_FALSE(CutOf(block).empty());
}

// Two bold lines of ideographs in a small box are labels; where words are set apart, they are one text.
TEST_P(ParagraphRecognizerTest, JoinsBoldLinesInSmallBox) {
  const struct {
    const char* script;
    const char16_t *first, *second;
    bool are_joined;
  } cases[] = {
      {"Cyrillic", u"Безопасность", u"данных сети", true},
      {"Arabic", u"استخدام مكونات", u"معروفة الضعف", true},
      {"Chinese", u"网络安全管理系统", u"数据中心服务平台", GetParam() == Edition::Lite},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    // These words have 14 characters in each line and set the size of the box, whatever text is
    // put in their place.
    block.Type({"Both lines are", "in a small box"});
    // All cases get the same marks on both lines, so a difference between their results can only
    // come from the text itself.
    for (const auto& line : block->lines) {
      line->text = line->run_text = line == block->lines.front() ? c.first : c.second;
      line->latin_only = false;
      line->is_emphasized = true;
    }
    EXPECT_EQ(!CutOf(block).empty(), c.are_joined) << c.script;
  }
}

TEST_P(ParagraphRecognizerTest, RefusesLinesThatAreNoRunningText) {
  // An initializer_list does not own its strings. The array behind it lives as long as kBody,
  // since kBody is initialised directly from the braces, and so it can be used again for each
  // case.
  const Text kBody = {"The text of this paragraph goes on from", "line to line without a word that would",
                      "make anybody think of something else."};
  // The first three headings differ from the text in one respect each and have no extra room below
  // them. The last is set like the text and stands apart only by the 30 units of its gap.
  const struct {
    const char* what;
    test::TextStyle heading;
    float gap;
  } cases[] = {
      {"a large heading", {.size = 20}, 0},
      {"a bold heading", {.font = "Courier-Bold"}, 0},
      {"a red heading", {.color = 0xFF0000}, 0},
      {"a line far above", {}, 30},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    test::TextStyle heading = c.heading;
    heading.x = 50;
    heading.y = 700;
    const float y = block.Type({"A heading"}, heading);
    block.Type(kBody, {.x = 50, .y = y - c.gap});
    // The whole block is offered, heading included, so the empty cut means that a heading is not
    // taken into the text below it.
    EXPECT_EQ(CutOf(block), "") << c.what;
  }
}

TEST_P(ParagraphRecognizerTest, RefusesShortStatementsBelowEachOther) {
  // The last two cases both break behind a percentage. In the German one the number needs the noun
  // that follows, as "3% Skonto" is a discount, while "Cotton, 60%" is complete and the next line
  // only adds another share. The second case ends with "for", which asks for the name below even
  // though that begins with a capital.
  const struct {
    std::string_view first, second;
    bool are_joined;
  } cases[] = {
      {"Moved by the chair of the club in the hall", "All of the members are in favour of that boat", false},
      {"Words of thanks to all who helped us out for", "Anna Miller and the others from the harbour", true},
      {"Die Rechnung ist bis zum 4. April zu zahlen, 3%", "Skonto gibt es bis zum 15. Februar", true},
      {"Cotton, 60%", "Polyester, 40%", false},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    const float y = block.Type({"This line is as wide as the whole block, which neither of those below is."});
    // Below a line that is much wider, both of these stop short of the block, so their ends cannot
    // show that the text goes on, and the words have to.
    block.Type({c.first, c.second}, {.x = 50, .y = y});
    EXPECT_EQ(!CutOf(block, {1, 3}).empty(), c.are_joined) << c.first;
  }
}

TEST(ParagraphRecognizer, RefusesLinesOnOppositeSides) {
  TestBlock block;
  block.Type({"                    Date of sale: 5 May 2024", "                    Date of end:  8 May 2024",
              "Seller:", "The harbour office"});
  // The range joins the second date, which is set far in, with "Seller:" at the margin. Each of
  // them has its partner outside the range, so nothing holds these two together.
  EXPECT_EQ(CutOf(block, {1, 3}), "");
}

// The white space below the second line is wider than that above it, by less than a line.
TEST_P(ParagraphRecognizerTest, LeavesLastLinesToTheTextAbove) {
  TestBlock block(GetParam());
  const float y = block.Type({"The text of this paragraph goes on from", "line to line, and ends here."});
  // Taking 7 off the returned height adds that much white to the usual step, and only between the
  // second line and the third.
  block.Type({"Another one begins, and is as long as"}, {.x = 50, .y = y - 7});
  // The middle line is offered twice, first with the line above and then with the one below. It
  // may go with the closer one only, or two ranges would compete for it.
  EXPECT_EQ(CutOf(block, {0, 2}), "2 star");
  EXPECT_EQ(CutOf(block, {1, 3}), "");
}

TEST_P(ParagraphRecognizerTest, TakesWidelySpacedTextBelowCloseLines) {
  TestBlock block(GetParam());
  float y = block.Type({"1) The first of the items, which", "takes two lines."});
  // Typed one by one, so that 14 more can be taken off after each line. The first of the three
  // still follows the item at the usual step; the extra white lies between them.
  for (const auto* line : {"     This is set with more white between the lines, and",
                           "so it goes on further below than any other text, until", "it ends here."}) {
    y = block.Type({line}, {.x = 50, .y = y}) - 14;
  }
  // The gaps within this range are wider than the one above it, and that must not make its first
  // line part of the item.
  EXPECT_EQ(CutOf(block, {2, 5}), "3 star");
}

// Marks that single lines carry, and whether the paragraph around them survives.
TEST_P(ParagraphRecognizerTest, HeedsWhatIsKnownOfItsLines) {
  using Line = CJXQDFLR_StatisticLine;
  // Goes into the table as a value, since the marks are plain function pointers and their lambdas
  // can capture nothing.
  const bool is_full = GetParam() == Edition::Full;
  // The first case sets no mark and shows that the text is taken as it stands, so a refusal in
  // another case is due to its mark. Some marks come in two forms: a label does no harm after a
  // full line but does after a short one, and one caption line is accepted where two are not.
  const struct {
    const char* what;
    void (*mark)(Line& second, Line& third, Line& last);
    bool survives;
  } cases[] = {
      {"nothing", [](Line&, Line&, Line&) {}, true},
      {"a frame of dashes", [](Line&, Line& third, Line&) { third.is_symmetric_decoration = true; }, false},
      {"a label in a full text",
       [](Line&, Line& third, Line&) { third.labels = {{.code = 0x100, .form = 1}}; }, true},
      {"a label after a short line",
       [](Line& second, Line& third, Line&) {
         // Makes the second line end 60 before the edge without a change to its text, so the label
         // below it can begin something new.
         second.end_indent = 60;
         third.labels = {{.code = 0x100, .form = 1}};
       },
       false},
      {"gaps as in a table", [](Line& second, Line&, Line&) { second.has_column_gaps = true; }, false},
      {"a gap around a figure",
       [](Line& second, Line&, Line&) { second.has_column_gaps = second.widest_gap_holds_region = true; },
       true},
      {"a contents entry inside",
       [](Line& second, Line&, Line&) { second.has_leader = second.is_contents_entry = true; }, false},
      {"a contents entry at the end",
       [](Line&, Line&, Line& last) { last.has_leader = last.is_contents_entry = true; }, is_full},
      {"a caption", [](Line&, Line& third, Line&) { third.is_caption_number_line = true; }, true},
      {"two captions",
       [](Line&, Line& third, Line& last) {
         third.is_caption_number_line = last.is_caption_number_line = true;
       },
       false},
      {"choices below choices",
       [](Line& second, Line& third, Line&) { second.options_abc = third.options_abc = true; }, false},
      {"a formula with its number", [](Line&, Line& third, Line&) { third.has_equation_number = true; },
       false},
      {"Arabic lines, one of them with signs high above it",
       [](Line& second, Line& third, Line&) {
         // The two marks exclude each other, so they change together.
         second.arabic_only = third.arabic_only = true;
         second.latin_only = third.latin_only = false;
         // Only the third line grows, by 4, while its type and its step stay the same. The greater
         // height must not make it look like larger type and so part it from the others.
         third.line_height += 4;
       },
       true},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    block.Type({"The text of this paragraph goes on from", "line to line without a word that would",
                "make anybody think of something else or", "of nothing."});
    c.mark(*block->lines[1], *block->lines[2], *block->lines[3]);
    EXPECT_EQ(!CutOf(block).empty(), c.survives) << c.what;
  }
}

TEST_P(ParagraphRecognizerTest, AnswersTheSameForRangesInAnyOrder) {
  TestBlock block(GetParam());
  const float y = block.Type({"Heading"}, {.x = 50, .y = 700, .font = "Courier-Bold"});
  block.Type({"Some text that goes on to the next line,", "and ends here.", "Some more text."},
             {.x = 50, .y = y});
  const int count = block->StateGetItemCount();
  // This one sees all ranges in turn, while fresh starts anew for each. If anything measured for
  // an earlier range stayed behind, their answers would differ.
  CJXQDFLR_TBPParagraphRecognizer grown(*block);
  // Four lines give 4 + 3 + 2 + 1 = 10 ranges. With each new begin the range is short again, so
  // the reused recognizer has to cope with ranges that shrink and move, and not just with those
  // that grow.
  for (int begin = 0; begin < count; ++begin) {
    bool gave_up = false;
    for (int end = begin + 1; end <= count; ++end) {
      CJXQDFLR_TBPParagraphRecognizer fresh(*block);
      const RecordRef expected = fresh.CreateRecord({begin, end}), record = grown.CreateRecord({begin, end});
      EXPECT_EQ(!expected, !record) << begin << "-" << end;
      // EXPECT_EQ does not end the test when it fails, and both may rightly be null, so the two
      // are checked before their scores are read.
      if (expected && record) {
        // Compared exactly, since a score may not depend even slightly on the ranges seen before.
        EXPECT_EQ(expected->score, record->score);
      }
      // Checked before gave_up is updated, so it speaks of shorter ranges with the same begin.
      // Once the recognizer has given up, no longer range may yield a record; otherwise a caller
      // that stops there would miss one.
      EXPECT_FALSE(gave_up && record);
      gave_up |= !record && grown.GivesUp();
    }
  }
}

TEST(ParagraphRecognizer, BuildsParagraphsOfLines) {
  TestBlock block;
  block.Type({"  One paragraph with an indented first", "line and another one.",
              "  Another paragraph of the same sort, two", "lines long."});
  CJXQDFLR_TBPParagraphRecognizer recognizer(*block);
  const RecordRef record = recognizer.CreateRecord({0, 4});
  // Ends the test on a refusal, as the record is dereferenced below. The next ASSERT does the same
  // for the access to paragraphs[1].
  ASSERT_TRUE(record);
  StructureList paragraphs;
  recognizer.BuildElements(*record, paragraphs);
  ASSERT_EQ(paragraphs.size(), 2u);
  EXPECT_EQ(Children(*paragraphs[1]).front(), block->lines[2]->element);
  // Looks at the last line of the range, the one that an end too low by one would leave out.
  EXPECT_TRUE(block->lines[3]->is_used);
  std::vector<int> levels;
  record->CollectEvidence(levels);
  // One level for each line and not for each paragraph: two paragraphs of two lines give 2 + 2.
  EXPECT_EQ(levels.size(), 4u);
}

}  // namespace
}  // namespace layout
