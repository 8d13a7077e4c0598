/*
 * Checks how a path expression is cut into steps, and which nodes a search then finds or makes.
 * The first test needs only the parser; the others share a fixture with a small form and one
 * record of data. Its fake for the scripts answers from constants and searches again from within a
 * condition. Find turns a result into one string of full names, so that a table of cases compares
 * nodes, their order and attributes at once. Each test has a fixture of its own, and nodes made in
 * one are not there in another.
 */
#include <gtest/gtest.h>

#include "base/utf8.h"
#include "testing/test_form.h"
#include "xfa/som/missing_nodes.h"
#include "xfa/som/som_names.h"
#include "xfa/som/som_resolver.h"

namespace {

using xfa::SomStep;

TEST(SomPath, IsReadStepByStep) {
  using enum SomStep::Kind;
  using enum SomStep::Pick;
  // An index that is not closed, as in "a.b[1", drops its step and leaves the one before it. A
  // quoted parenthesis does not count as an open one.
  struct Case {
    const char16_t* expression;
    xfa::SomPath path;
  };
  const Case cases[] = {
      {u"form1.Row[2].a\\.b",
       {{.name = u"form1"}, {.name = u"Row", .pick = kIndex, .index = 2}, {.name = u"a.b"}}},
      {u"a[ -1 ].#field[+1]",
       {{.name = u"a", .pick = kRelativeIndex, .index = -1},
        {.kind = kClass, .name = u"field", .pick = kRelativeIndex, .index = 1}}},
      {u"$data..Item[*]", {{.name = u"$data"}, {.kind = kAnyDepth, .name = u"Item", .pick = kAll}}},
      {u"..#field", {{.kind = kAnyDepth, .name = u"field", .by_class = true}}},
      {u"a.[b.c == \"(\"].*",
       {{.name = u"a", .pick = kFormCalcPredicate, .predicate = u"b.c == \"(\""},
        {.kind = kAllChildren, .name = u"*"}}},
      {u"a.(f(x[1]))", {{.name = u"a", .pick = kJavaScriptPredicate, .predicate = u"f(x[1])"}}},
      {u"a.b[1", {{.name = u"a"}}},
      {u"", {}},
  };
  for (const Case& c : cases)
    EXPECT_EQ(xfa::ParseSomPath(c.expression), c.path) << Utf16ToUtf8String(c.expression);
}

// Fields have the attribute "rawValue"; "parent" leads to an object.
class FakeScripts : public xfa::SomScripts {
 public:
  // The addresses of two chars serve as members: this class compares them and reads nothing
  // through them.
  const xfa::Member* FindScriptAttribute(CXFA_Object&, CJXQ_WideView name) override {
    if (name == u"rawValue") return reinterpret_cast<const xfa::Member*>(&raw_value);
    if (name == u"parent") return reinterpret_cast<const xfa::Member*>(&parent);
    return nullptr;
  }
  // Null for "rawValue" means plain data, so the attribute itself is the result; "parent" gives a
  // node from which "parent.Price" goes on.
  CXFA_Object* ReadObjectAttribute(CXFA_Object& object, const xfa::Member& attribute) override {
    return reinterpret_cast<const char*>(&attribute) == &parent ? object.AsNode()->GetParent() : nullptr;
  }
  // True for the node whose own name and index are the script: of three rows, "Row[2]" fits the
  // last. The inner result is dropped; what counts is that the outer search goes on undisturbed,
  // although the resolver keeps state in its members.
  bool MeetsCondition(CXFA_Object& object, CJXQ_WideView script, bool) override {
    // The script looks up a name while the search waits for it.
    resolver->ResolveSomExpression(&object, u"Price", xfa::kSomFromScript);
    return xfa::BuildSomName(*object.AsNode(), false) == script;
  }
  CXFA_Object* GetCurrentThis() override { return current; }

  // Set in SetUp, because the resolver is built after this object and takes a reference to it.
  SomResolver* resolver = nullptr;
  CXFA_Object* current = nullptr;
  char raw_value = 0, parent = 0;
};

class Som : public testing::Test {
 protected:
  void SetUp() override {
    scripts_.resolver = &resolver_;
    form_.CopyTemplate();
  }
  // The full names of what is found, without those of the root.
  std::string Find(CXFA_Object* reference, CJXQ_WideView expression, unsigned style = xfa::kSomFromScript) {
    const SomResult result = resolver_.ResolveSomExpression(reference, expression, style);
    std::string names;
    for (CXFA_Object* object : result.objects) {
      const std::string name = Utf16ToUtf8String(xfa::BuildSomName(*object->AsNode(), true));
      // "form1[0]." has nine characters. A name without it, such as that of form1 itself, stays
      // whole.
      const size_t start = name.find("form1[0].");
      names += (names.empty() ? "" : " ") + (start == name.npos ? name : name.substr(start + 9));
    }
    return result.attribute ? names + " attribute" : names;
  }
  // Null unless exactly one node fits.
  CXFA_Node* Node(std::u16string_view expression) {
    const SomResult result =
        resolver_.ResolveSomExpression(form_.document.GetPacket(u"form"), expression, xfa::kSomChildren);
    return result.objects.size() == 1 ? result.objects[0]->AsNode() : nullptr;
  }

  // The rows are subforms too, so by class the two groups without names have the indexes 3 and 4.
  // The second row has its price one group deeper than the others.
  test::TestForm form_{R"(
      <subform name='form1'>
        <field name='Total'/>
        <subform name='Row'><field name='Price'/><field name='a.b'/></subform>
        <subform name='Row'><subform><field name='Price'/></subform><field name='Count'/></subform>
        <subform name='Row'><field name='Price'/></subform>
        <subform><field name='x'/></subform>
        <subform><field name='x'/><field name='y'/></subform>
      </subform>)",
                       "<form1><Row><Price>1</Price></Row></form1>"};
  FakeScripts scripts_;
  SomResolver resolver_{form_.document, scripts_};
};

TEST_F(Som, FindsNodesFromWhereAScriptStands) {
  // The middle row has a neighbour on either side for "[-1]" and "[+1]".
  CXFA_Node* const count = Node(u"form1.Row[1].Count");
  ASSERT_TRUE(count);
  scripts_.current = count;
  struct Case {
    const char16_t* expression;
    const char* found;
  };
  const Case cases[] = {
      {u"Total", "Total[0]"},
      {u"Price", "Row[1].#subform[0].Price[0]"},  // through the group without a name
      {u"Row.Price", "Row[1].#subform[0].Price[0]"},
      {u"Row[0].Price", "Row[0].Price[0]"},
      {u"Row[+1].Price", "Row[2].Price[0]"},
      {u"Row[-1].a\\.b", "Row[0].a\\.b[0]"},
      {u"Row[*].Price", "Row[0].Price[0] Row[1].#subform[0].Price[0] Row[2].Price[0]"},
      {u"Row[9]", ""},
      {u"Row.[Row[2]]", "Row[2]"},
      {u"x", "#subform[4].x[1]"},  // the second, as the row
      {u"x[0]", "#subform[3].x[0]"},
      {u"y", "#subform[4].y[0]"},
      {u"this", "Row[1].Count[0]"},
      {u"parent.Price", "Row[1].#subform[0].Price[0]"},
      {u"Total.rawValue", "Total[0] attribute"},
      {u"$form.form1.Row[2]", "Row[2]"},
      {u"Row.$form", ""},
      {u"nobody", ""},
  };
  for (const Case& c : cases)
    EXPECT_EQ(Find(count, c.expression), c.found) << Utf16ToUtf8String(c.expression);
  // The search starts above the rows, belongs to none of them, and takes the first price.
  EXPECT_EQ(Find(Node(u"form1"), u"..Price"), "Row[0].Price[0]");
  EXPECT_EQ(Find(Node(u"form1"), u"#subform[3]", xfa::kSomChildren), "#subform[3]");
  EXPECT_EQ(Find(nullptr, u"!data.form1.Row.Price"), "Row[0].Price[0]");
}

TEST_F(Som, MakesPropertiesThatAreNamed) {
  CXFA_Node* const total = Node(u"form1.Total");
  ASSERT_TRUE(total);
  // The search itself adds the font, which then stays in the tree.
  EXPECT_FALSE(total->FindChildByElement(XfaElement::kFont));
  EXPECT_EQ(Find(total, u"font", xfa::kSomChildren | xfa::kSomProperties), "Total[0].#font[0]");
  EXPECT_TRUE(total->FindChildByElement(XfaElement::kFont));
}

TEST_F(Som, MakesMissingData) {
  CXFA_Node* const data = form_.Data({u"form1"});
  CXFA_Node* const field = Node(u"form1.Total");
  ASSERT_TRUE(data && field);
  const auto bind = [&](CJXQ_WideView expression) {
    return resolver_.ResolveSomExpression(data, expression, xfa::kSomChildren | xfa::kSomCreateNode, field);
  };
  // Neither is there yet: Sum becomes a group, and Total a value in it.
  SomResult result = bind(u"Sum.Total");
  ASSERT_EQ(result.objects.size(), 1u);
  EXPECT_EQ(result.objects[0], form_.Data({u"form1", u"Sum", u"Total"}));
  EXPECT_TRUE(result.objects[0]->Is(XfaElement::kDataValue));
  EXPECT_EQ(result.type, SomResult::Type::kCreatedOne);

  result = bind(u"Sum.Total");  // it is there now
  EXPECT_EQ(result.type, SomResult::Type::kExisting);
  EXPECT_EQ(result.objects[0], form_.Data({u"form1", u"Sum", u"Total"}));

  // One row exists, so the index 3 takes three more.
  bind(u"Row[3].Price");
  EXPECT_EQ(data->TallyChildren(XfaElement::kDataGroup), 5);  // four rows and the sum

  // So high an index is refused as a whole: no row is made on the way to it.
  EXPECT_TRUE(bind(u"Row[2000000].Price").objects.empty());
  EXPECT_EQ(data->TallyChildren(XfaElement::kDataGroup), 5);
}

}  // namespace
