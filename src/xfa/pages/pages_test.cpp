/*
 * Builds small forms from template and data strings, lays them out and compares where the fields
 * end up. LaidOutForm merges and lays out in its constructor, and its Places turns the result into
 * one string that can be compared whole. Top and Field put the template together, by default with
 * content areas that hold four fields of 20 points one below the other. Some tests then change the
 * form, call LayOut again and compare with what was there before or with a newly built form.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "testing/test_form.h"
#include "xfa/data/merge.h"
#include "xfa/layout/layout_item.h"
#include "xfa/locale/locale_manager.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/som/plain_names.h"

namespace {

// Pages of 200 by 100 points with content in the middle 180 by 80.
const std::string kPage =
    "<contentArea x='10pt' y='10pt' w='180pt' h='80pt'/><medium short='200pt' long='100pt'/>";
const std::string kPages = "<pageSet><pageArea name='P'>" + kPage + "</pageArea></pageSet>";

std::string Field(const std::string& name, const std::string& size = "w='50pt' h='20pt'",
                  const std::string& content = "") {
  return "<field name='" + name + "' " + size + ">" + content + "</field>";
}

struct LaidOutForm : test::TestForm {
  explicit LaidOutForm(const std::string& form_template, const std::string& data = "<f/>")
      : test::TestForm(form_template, data,
                       {.scripts = xfa::MakeNamesOnlyContext,
                        .layout = MakeLayoutProcessor,
                        .merge = MakeDataMerge,
                        .locales = MakeLocaleMgr}) {
    // The layout works on what the merge makes of template and data, so the merge comes first.
    document.GetMerge()->MergeFormData();
    LayOut();
  }
  void LayOut() { EXPECT_TRUE(document.EnsureLayoutProcessor()->RelayoutChanged()); }

  // "a 10,10 b 10,30 | c 10,10": fields and drawings, a stroke between pages. With sizes "a 10,10 50x20".
  std::string Places(bool with_sizes = false) {
    std::string text;
    IXFA_DocLayout& layout = *document.EnsureLayoutProcessor();
    for (int i = 0; i < layout.GetPageCount(); ++i) {
      // Each entry ends with a space, so an expected text does too, and a later page without
      // fields still shows by its stroke.
      text += i == 0 ? "" : "| ";
      AddPlaces(*static_cast<CXFA_ContainerLayoutItem*>(layout.GetPageAt(i)), with_sizes, text);
    }
    return text;
  }

 private:
  // Goes through the items depth first, in the order in which they are linked. Containers are not
  // listed themselves but entered, and a field that is cut appears once for each part.
  static void AddPlaces(const CXFA_LayoutItem& parent, bool with_sizes, std::string& text) {
    for (CXFA_LayoutItem* item = parent.GetFirstChild(); item; item = item->GetNextSibling()) {
      const CXFA_Node& node = item->GetFormNode();
      if (item->AsContent() && (node.Is(XfaElement::kField) || node.Is(XfaElement::kDraw))) {
        const xfa::Box box = item->AsContent()->GetItemRect(false);
        text += std::string(node.GetName().UTF8Encode()) + " " + std::to_string(std::lround(box.x)) + "," +
                std::to_string(std::lround(box.y)) + " ";
        if (with_sizes)
          text +=
              std::to_string(std::lround(box.width)) + "x" + std::to_string(std::lround(box.height)) + " ";
      }
      AddPlaces(*item, with_sizes, text);
    }
  }
};

std::string Top(const std::string& content, const std::string& pages = kPages,
                const std::string& layout = "tb") {
  return "<subform name='f' layout='" + layout + "' w='180pt'>" + pages + content + "</subform>";
}

// Four fields of 60 points need a page each. The inner sets and their pages may come once, while
// the outer set has no limit, so after A and B it starts over. A set that was used has already met
// its min of 1; filling it up again would show as an extra stroke.
TEST(FormPages, UsedUpPageSetsAddNoBlankPages) {
  const auto set = [](const std::string& name) {
    return "<pageSet><occur min='1' max='1'/><pageArea name='" + name + "'><occur min='1' max='1'/>" + kPage +
           "</pageArea></pageSet>";
  };
  const std::string high = "w='50pt' h='60pt'";
  LaidOutForm form(Top(Field("a", high) + Field("b", high) + Field("c", high) + Field("d", high),
                       "<pageSet>" + set("A") + set("B") + "</pageSet>"));
  EXPECT_EQ(form.Places(), "a 10,10 | b 10,10 | c 10,10 | d 10,10 ");
}

// The content area reaches from 10 to 90 down the page, so what would end below 90 moves on or is
// cut. A field too high for the rest of the page takes its whole row along: behind x 50 points are
// left, b needs 60, and a and c go overleaf with it.
TEST(FormPages, ContentFlowsFromPageToPage) {
  const std::string five = Field("a") + Field("b") + Field("c") + Field("d") + Field("e");
  const std::string three = Field("a") + Field("b") + Field("c");
  const auto subform = [](const std::string& attributes, const std::string& content) {
    return "<subform " + attributes + ">" + content + "</subform>";
  };
  // The insets leave 70 points for content. That is three rows of 20, which is why the framed
  // table of five splits into 3 and 2.
  const std::string kFrame = "<margin topInset='5pt' bottomInset='5pt'/>";
  const auto rows = [&](const std::string& height, int count) {
    std::string text;
    for (int i = 0; i < count; ++i) text += subform("layout='row'", Field("p", "h='" + height + "pt'"));
    return text;
  };
  // Behind x and the upper inset, p goes from 35 to 65 and q would end at 95, so q starts
  // overleaf. There q, r and both insets take 70, which puts c at 80.
  const std::string high = "w='50pt' h='30pt'";
  const std::string kKeepNext = "<keep next='contentArea'/>",
                    kKeepPrevious = "<keep previous='contentArea'/>";
  // One letter for each row: those in capitals stay with the next.
  const auto table = [&](const std::string& names) {
    std::string text;
    // Capitals sort before small letters. In abCDef, C and D would still fit below a and b, but e
    // would not, so all three go overleaf. In ABCDEf the chain is longer than a page and is cut
    // where the page ends, behind D.
    for (const char name : names)
      text += subform("layout='row'", (name < 'a' ? kKeepNext : "") + Field({name}));
    return subform("layout='table' columnWidths='50pt'", text);
  };
  struct Case {
    const char* what;
    std::string form, places;
  };
  // The anchored field has its lower right corner at 30,40, so its upper left is at -20,20 in the
  // area and -10,30 on the page. The field of 300 points is cut into 80, 80, 80 and 60, and b
  // follows at 70. A hidden field is listed but takes no room. Columns of 30, 60 and 40 start at
  // 10, 40 and 100, and d spans two of them, which sends e to 100. A break at the very beginning
  // adds no page.
  const Case cases[] = {
      {"one below the other", Top(five), "a 10,10 b 10,30 c 10,50 d 10,70 | e 10,10 "},
      {"side by side", Top(five, kPages, "lr-tb"), "a 10,10 b 60,10 c 110,10 d 10,30 e 60,30 "},
      {"from the right", Top(five, kPages, "rl-tb"), "a 110,10 b 60,10 c 10,10 d 60,30 e 10,30 "},
      {"placed", Top(subform("", Field("a", "x='30pt' y='40pt' w='50pt' h='20pt' anchorType='bottomRight'"))),
       "a -10,30 "},
      {"hidden", Top(Field("a", "w='50pt' h='20pt' presence='hidden'") + Field("b")), "a 10,10 b 10,10 "},
      {"a subform in the middle", Top(Field("a") + subform("layout='tb'", five)),
       "a 10,10 a 10,30 b 10,50 c 10,70 | d 10,10 e 10,30 "},
      {"one that stays whole",
       Top(Field("x") + Field("y") + subform("layout='tb'", "<keep intact='contentArea'/>" + three)),
       "x 10,10 y 10,30 | a 10,10 b 10,30 c 10,50 "},
      {"one that stays whole, though no page has room for it and the frame around it",
       Top(Field("x") +
           subform("layout='tb'", "<margin topInset='5pt' bottomInset='5pt'/>" + Field("y") +
                                      subform("layout='tb'", "<keep intact='contentArea'/>" +
                                                                 Field("a", "w='50pt' h='75pt'")))),
       "x 10,10 y 10,35 | a 10,15 "},
      {"one that stays with the next",
       Top(Field("x") + Field("y") + Field("z") +
           Field("a", "w='50pt' h='20pt'", "<keep next='contentArea'/>") + Field("b")),
       "x 10,10 y 10,30 z 10,50 | a 10,10 b 10,30 "},
      {"rows that stay with the next", Top(table("abCDef")),
       "a 10,10 b 10,30 | C 10,10 D 10,30 e 10,50 f 10,70 "},
      {"more of them than a page can hold", Top(table("ABCDEf")),
       "A 10,10 B 10,30 C 10,50 D 10,70 | E 10,10 f 10,30 "},
      {"a high block, with one below that should stay with it",
       Top(subform("", subform("layout='tb'", Field("x") + subform("", Field("a", "h='70pt' w='50pt'")) +
                                                  Field("b", "w='50pt' h='20pt'", kKeepPrevious))) +
           Field("c")),
       "x 10,10 | a 10,10 | b 10,10 c 10,30 "},
      {"a placed block in a frame, higher than a page",
       Top(subform("", kFrame + Field("a", "w='50pt' h='40pt'") + Field("b", "y='40pt' w='50pt' h='40pt'") +
                           Field("c", "y='80pt' w='50pt' h='40pt'"))),
       "a 10,15 | b 10,15 | c 10,15 "},
      {"a row of which one is too high",
       Top(Field("x", "w='180pt' h='30pt'") + Field("a") + Field("b", "w='50pt' h='60pt'") + Field("c"),
           kPages, "lr-tb"),
       "x 10,10 | a 10,10 b 60,10 c 110,10 "},
      {"sections of a set height",
       Top(Field("x") + Field("y") + Field("z") + subform("layout='tb' h='25pt'", Field("a", "h='25pt'")) +
           subform("layout='lr-tb' h='25pt'", Field("b", "h='25pt'")) + Field("c")),
       "x 10,10 y 10,30 z 10,50 | a 10,10 b 10,35 c 10,60 "},
      {"one with free space at its end",
       Top(Field("x", high) + subform("layout='tb' h='60pt'", Field("a") + Field("b"))),
       "x 10,10 a 10,40 | b 10,10 "},
      {"one that goes on overleaf, from where a row did not fit",
       Top(Field("x") +
           subform("layout='lr-tb' w='50pt' h='100pt'",
                   kFrame + Field("p", high) + Field("q", high) + Field("r", high)) +
           Field("c", "w='50pt' h='10pt'")),
       "x 10,10 p 10,35 | q 10,15 r 10,45 c 10,80 "},
      {"a break",
       Top(Field("a") +
           subform("layout='tb'", "<breakBefore targetType='pageArea' startNew='1'/>" + Field("b"))),
       "a 10,10 | b 10,10 "},
      {"a break at the beginning",
       Top(subform("layout='tb'", "<breakBefore targetType='pageArea' startNew='1'/>" + Field("b"))),
       "b 10,10 "},
      {"an old break behind",
       Top(subform("layout='tb'", "<break after='pageArea'/>" + Field("a")) + Field("b")),
       "a 10,10 | b 10,10 "},
      {"higher than a page", Top(Field("a", "w='50pt' h='300pt'") + Field("b")),
       "a 10,10 | a 10,10 | a 10,10 | a 10,10 b 10,70 "},
      {"no page at all", "<subform name='f' layout='tb'>" + three + "</subform>", "a 18,18 b 18,38 c 18,58 "},
      {"a table",
       Top(subform("layout='table' columnWidths='30pt 60pt 40pt'",
                   subform("layout='row'", Field("a") + Field("b") + Field("c")) +
                       subform("layout='row'", Field("d", "colSpan='2' h='20pt'") + Field("e")))),
       "a 10,10 b 40,10 c 100,10 d 10,30 e 100,30 "},
      {"a table in a frame", Top(subform("layout='table'", kFrame + rows("20", 5))),
       "p 10,15 p 10,35 p 10,55 | p 10,15 p 10,35 "},
      {"rows that fill a page without the frame", Top(subform("layout='table'", kFrame + rows("75", 2))),
       "p 10,15 | p 10,15 "},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(LaidOutForm(c.form).Places(), c.places);
  }
}

// The areas start at 10 and 50. Field a already stands in C when the last break asks for it, so C
// has to come on a new page. In the second form nothing has been put into C, and the break goes
// back to it on the same page.
TEST(FormPages, ABreakBackToAFilledAreaGoesToTheNextPage) {
  const auto area = [](const std::string& id, const std::string& y) {
    return "<contentArea id='" + id + "' x='10pt' y='" + y + "pt' w='180pt' h='30pt'/>";
  };
  const auto at = [](const std::string& id, const std::string& name) {
    return "<subform layout='tb'><breakBefore targetType='contentArea' target='#" + id + "'/>" + Field(name) +
           "</subform>";
  };
  const std::string pages = "<pageSet><pageArea>" + area("C", "10") + area("D", "50") +
                            "<medium short='200pt' long='100pt'/></pageArea></pageSet>";
  EXPECT_EQ(LaidOutForm(Top(Field("a") + at("D", "b") + at("C", "c"), pages)).Places(),
            "a 10,10 b 10,50 | c 10,10 ");
  // One that nothing stands in is free.
  EXPECT_EQ(LaidOutForm(Top(at("D", "b") + at("C", "c"), pages)).Places(), "b 10,50 c 10,10 ");
}

// Field a asks for 5 by 10 but gets the 30 of its column and the 35 of the tallest cell. Field b
// has no width of its own and starts where the first column ends, at 10 + 30.
TEST(FormPages, CellsTakeTheSizeOfTheirColumnAndRow) {
  LaidOutForm form(Top("<subform layout='table' columnWidths='30pt 60pt'><subform layout='row'>" +
                       Field("a", "w='5pt' h='10pt'") + Field("b", "h='35pt'") + "</subform></subform>"));
  EXPECT_EQ(form.Places(true), "a 10,10 30x35 b 40,10 60x35 ");
}

// A page has room for four rows of 20. Since content goes on overleaf, the trailer takes the
// fourth place, and on the second page the leader takes the first, above the last three rows. No
// trailer stands there, because nothing is cut.
TEST(FormPages, LeadersAndTrailersStandAroundWhatIsCut) {
  // With min 0 the leader and trailer do not stand in the content by themselves, and max -1 lets
  // the layout add as many as it needs.
  const std::string rows =
      "<subform name='T' layout='tb'><overflow leader='Head' trailer='Foot'/>"
      "<subform name='Head' layout='tb'><occur min='0' max='-1'/>" +
      Field("h") +
      "</subform>"
      "<subform name='Foot' layout='tb'><occur min='0' max='-1'/>" +
      Field("t") +
      "</subform>"
      "<subform name='Row' layout='tb'><occur max='-1'/><keep intact='contentArea'/>" +
      Field("p") + "</subform></subform>";
  std::string data;
  for (int i = 0; i < 6; ++i) data += "<Row><p>1</p></Row>";
  LaidOutForm form(Top(rows), "<f><T>" + data + "</T></f>");
  EXPECT_EQ(form.Places(), "p 10,10 p 10,30 p 10,50 t 10,70 | h 10,10 p 10,30 p 10,50 p 10,70 ");
  // A second full layout must not add to the leaders and trailers of the first.
  form.document.EnsureLayoutProcessor()->MarkAllChanged();
  form.LayOut();
  EXPECT_EQ(form.Places(), "p 10,10 p 10,30 p 10,50 t 10,70 | h 10,10 p 10,30 p 10,50 p 10,70 ");
}

// Two rows of 30 and the trailer of 10 take 70 of 80, and two rows of 35 with it take exactly 80.
// On the page with the leader a second row of 35 would fit by itself, 10 + 35 + 35, but leave the
// trailer no room, so it moves on. The leader may come once, so later pages have none. The seven
// rows split into 2, 2, 2, 1 and into 2, 1, 2, 2.
TEST(FormPages, TrailersStandUnderTheLastRowThatLeavesThemRoom) {
  const auto form = [](const std::string& height, const std::string& leader) {
    const auto around = [](const std::string& name, const std::string& max, const std::string& field) {
      return "<subform name='" + name + "' layout='tb'><occur min='0' max='" + max + "'/>" +
             Field(field, "w='50pt' h='10pt'") + "</subform>";
    };
    std::string rows;
    for (int i = 0; i < 7; ++i)
      rows += "<subform layout='tb'>" + Field("p", "w='50pt' h='" + height + "pt'") + "</subform>";
    return Top("<subform layout='tb'><overflow trailer='Foot' " + leader + "/>" + around("Foot", "-1", "t") +
               around("Head", "1", "h") + rows + "</subform>");
  };
  EXPECT_EQ(LaidOutForm(form("30", "")).Places(),
            "p 10,10 p 10,40 t 10,70 | p 10,10 p 10,40 t 10,70 | p 10,10 p 10,40 t 10,70 | p 10,10 ");
  EXPECT_EQ(LaidOutForm(form("35", "leader='Head'")).Places(),
            "p 10,10 p 10,45 t 10,80 | h 10,10 p 10,20 t 10,55 | p 10,10 p 10,45 t 10,80 | p 10,10 p 10,45 ");
}

// What users and scripts have written into them, and what the application knows about them.
TEST(FormPages, LeadersOutliveTheirLayout) {
  // The first page holds four fields and each later one three below its leader: 4, 3, 3 and 2 make
  // twelve, so there are three leaders.
  std::string rows;
  for (int i = 0; i < 12; ++i) rows += Field("p");
  LaidOutForm form(
      Top("<subform name='T' layout='tb'><overflow leader='Head'/><subform name='Head' "
          "layout='tb'><occur min='0' max='-1'/>" +
          Field("h") + "</subform>" + rows + "</subform>"));
  std::vector<CXFA_Node*> leaders;
  for (CXFA_Node& node : form.document.GetPacket(u"form")->Descendants()) {
    if (node.GetName() == u"h") leaders.push_back(&node);
  }
  ASSERT_EQ(leaders.size(), 3u);
  // Texts of different lengths show later whether each leader has kept its own.
  for (size_t i = 0; i < leaders.size(); ++i) leaders[i]->WriteContent(std::u16string(i + 1, u'x'));
  const std::string places = form.Places();
  form.host.events.clear();
  form.document.EnsureLayoutProcessor()->MarkAllChanged();
  form.LayOut();
  EXPECT_EQ(form.Places(), places);
  EXPECT_EQ(std::ranges::count(form.host.events, "ready Head"), 0);
  CJXQ_WideString texts;
  for (CXFA_Node* const leader : leaders) {
    EXPECT_TRUE(leader->GetLayoutItem());
    texts += leader->GetContentText() + u" ";
  }
  EXPECT_EQ(texts, u"x xx xxx ");
}

// The names of the pages are compared, one letter each. 12 fields fill three pages and 20 fill
// five. Pages beyond that come from minimum counts, covers or closing pages, such as the two B in
// AAABB.
TEST(FormPages, PageSetsChooseTheirPages) {
  const auto page = [](const std::string& name, const std::string& attributes,
                       const std::string& occur = "") {
    return "<pageArea name='" + name + "' " + attributes + ">" + occur + kPage + "<draw name='" + name +
           "' x='0pt' y='0pt' w='9pt' h='9pt'/></pageArea>";
  };
  struct Case {
    const char* what;
    std::string page_set;
    CJXQ_WideString pages;
    int fields = 12;  // four go on a page
  };
  // In ADADB, A and D may come once in each round of their set, and the set may come twice, so B
  // follows after A, D, A, D. The inner count is cleared for the second round, so that D can take
  // content again. Three pages end on an odd one: a closing page for even sides comes behind as
  // the fourth, one for odd sides replaces the third. With too few pages the set starts over with
  // A, as it has no limit itself.
  const Case cases[] = {
      {"one for all", "<pageSet>" + page("A", "") + "</pageSet>", u"AAA"},
      {"two at most", "<pageSet>" + page("A", "", "<occur max='2'/>") + page("B", "") + "</pageSet>", u"AAB"},
      {"too few", "<pageSet>" + page("A", "", "<occur max='1'/>") + "</pageSet>", u"AAA"},
      {"at least two more", "<pageSet>" + page("A", "") + page("B", "", "<occur min='2'/>") + "</pageSet>",
       u"AAABB"},
      {"first, rest and last",
       "<pageSet relation='simplexPaginated'>" + page("F", "pagePosition='first'") +
           page("R", "pagePosition='rest'") + page("L", "pagePosition='last'") + "</pageSet>",
       u"FRL"},
      {"left and right",
       "<pageSet relation='duplexPaginated'>" + page("O", "oddOrEven='odd'") + page("E", "oddOrEven='even'") +
           "</pageSet>",
       u"OEO"},
      {"a cover without content",
       "<pageSet relation='simplexPaginated'>" + page("R", "pagePosition='rest'") +
           "<pageArea name='C' pagePosition='first'/></pageSet>",
       u"CRRR"},
      {"a back cover, on the back of the last sheet",
       "<pageSet relation='duplexPaginated'>" + page("A", "pagePosition='any'") +
           page("B", "pagePosition='last' oddOrEven='even'") + "</pageSet>",
       u"AAAB"},
      {"an end for the front of a sheet",
       "<pageSet relation='duplexPaginated'>" + page("A", "pagePosition='any'") +
           page("F", "pagePosition='last' oddOrEven='odd'") + "</pageSet>",
       u"AAF"},
      {"a set within another that comes twice",
       "<pageSet><pageSet><occur max='2'/>" + page("A", "", "<occur max='1'/>") +
           "<pageSet><occur min='1' max='1'/>" + page("D", "", "<occur min='1' max='1'/>") +
           "</pageSet></pageSet>" + page("B", "") + "</pageSet>",
       u"ADADB", 20},
      {"a set within another, with pages of its own for its end",
       "<pageSet><pageSet relation='simplexPaginated'>" + page("R", "pagePosition='rest'") +
           page("L", "pagePosition='last'") + "</pageSet></pageSet>",
       u"RRL"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    std::string content;
    for (int i = 0; i < c.fields; ++i) content += Field("x", "h='20pt' w='9pt'");
    LaidOutForm form(Top(content, c.page_set));
    IXFA_DocLayout& layout = *form.document.EnsureLayoutProcessor();
    CJXQ_WideString pages;
    for (int i = 0; i < layout.GetPageCount(); ++i) pages += layout.GetPageAt(i)->GetPageAreaNode().GetName();
    EXPECT_EQ(pages, c.pages);
    EXPECT_TRUE(layout.GetPageAt(0)->GetPageAreaNode().IsIn(xfa::kFormPacket));
  }
}

// 400000 points need 5000 pages, below the limit of 20,000 in PageChoice, while 9999999 would need
// about 125,000.
TEST(FormPages, OnlyFormsOfFarTooManyPagesAreCutShort) {
  struct Case {
    const char* height;
    bool is_cut_short;
  };
  for (const Case& c : {Case{"400000", false}, Case{"9999999", true}}) {  // each page takes 80
    SCOPED_TRACE(c.height);
    LaidOutForm form(Top(Field("a", "w='50pt' h='" + std::string(c.height) + "pt'") + Field("end")));
    const IXFA_DocLayout& layout = *form.document.EnsureLayoutProcessor();
    EXPECT_EQ(layout.IsCutShort(), c.is_cut_short);
    EXPECT_GE(layout.GetPageCount(), 5000);
    // Even in a form that is cut short, the field behind the high one has a place, and it is on
    // the last page.
    CXFA_LayoutItem* const end = form.Find(u"form", {u"f", u"end"})->GetLayoutItem();
    ASSERT_TRUE(end && end->GetPageOfItem());
    EXPECT_EQ(end->GetPageOfItem()->IndexOfPage(), layout.GetPageCount() - 1);
  }
}

// A bookend that leads to its own subform adds nothing, so inA stands once. In the second form B
// stands before and after A, and the bookend of B, which leads back to A, is not followed.
TEST(FormPages, BookendsEndWhereTheyLeadBack) {
  const auto subform = [](const std::string& name, const std::string& bookend, const std::string& occur) {
    return "<subform name='" + name + "' id='" + name + "' layout='tb'>" + occur + "<bookend leader='#" +
           bookend + "' trailer='#" + bookend + "'/>" + Field("in" + name) + "</subform>";
  };
  // With min and initial 0, B does not stand in the form by itself but comes as a bookend.
  const std::string only_bookend = "<occur min='0' initial='0' max='-1'/>";
  EXPECT_EQ(LaidOutForm(Top(subform("A", "A", ""))).Places(), "inA 10,10 ");
  EXPECT_EQ(LaidOutForm(Top(subform("A", "B", "") + subform("B", "A", only_bookend))).Places(),
            "inB 10,10 inA 10,30 inB 10,50 ");
}

// Six rows split into 4 and 2. The first row keeps its field and the very same layout item when
// others are added, and back at one row the second page is gone.
TEST(FormPages, RowsThatAreAddedShowInTheNextLayout) {
  LaidOutForm form(Top("<subform name='Row' layout='tb'><occur max='-1'/>" + Field("p") + "</subform>"),
                   "<f><Row><p>1</p></Row></f>");
  EXPECT_EQ(form.Places(), "p 10,10 ");
  CXFA_Node* const field = form.Find(u"form", {u"f", u"Row", u"p"});
  CXFA_LayoutItem* const box = field->GetLayoutItem();
  // _Row is the instance manager of Row, which adds and removes its instances.
  form.Find(u"form", {u"f", u"_Row"})->SetInstanceCount(6);
  EXPECT_TRUE(form.document.EnsureLayoutProcessor()->IsLayoutPending());
  form.LayOut();
  EXPECT_EQ(form.Places(), "p 10,10 p 10,30 p 10,50 p 10,70 | p 10,10 p 10,30 ");
  EXPECT_EQ(field->GetLayoutItem(), box);
  form.Find(u"form", {u"f", u"_Row"})->SetInstanceCount(1);
  form.LayOut();
  EXPECT_EQ(form.Places(), "p 10,10 ");
}

// Rows come and go, and data are merged anew; each time the pages must be those of a form that began like
// that.
TEST(FormPages, EveryLayoutIsThatOfAFreshForm) {
  const std::string form_template =
      Top("<subform name='T' layout='tb'><overflow leader='Head'/><subform name='Head' layout='tb'><occur "
          "min='0' "
          "max='-1'/>" +
          Field("h") + "</subform><subform name='Row' layout='tb'><occur min='0' max='-1'/>" + Field("p") +
          "</subform></subform>" + Field("end"));
  const auto rows = [](int count) {
    std::string data = "<f><T>";
    for (int i = 0; i < count; ++i) data += "<Row><p>1</p></Row>";
    return data + "</T></f>";
  };
  LaidOutForm form(form_template, rows(3));
  // A fixed seed makes the steps the same in each run, so a failure can be repeated.
  std::minstd_rand random(1);
  for (int step = 0; step < 60; ++step) {
    const int count = static_cast<int>(random() % 14);
    form.Find(u"form", {u"f", u"T", u"_Row"})->SetInstanceCount(count);
    // In about one step of four the data are merged again after the change, and the new count must
    // outlast that.
    if (random() % 4 == 0) form.document.GetMerge()->RemergeFormData(true);
    form.LayOut();
    // Stops at the first difference, since later steps build on the same form.
    ASSERT_EQ(form.Places(), LaidOutForm(form_template, rows(count)).Places())
        << "step " << step << ", " << count;
  }
}

}  // namespace
