/*
 * Tests the loading and evaluation of functions through the public interface alone. Small
 * dictionaries written as text go through CreatePdfFunction, and the results are either called or
 * expected to be null. Tables of cases cover the arithmetic of the four kinds and malformed input;
 * the last test builds linked objects in a document, since circles and shared sub-functions need
 * references.
 */
#include "pdf/core/functions/function.h"

#include <gmock/gmock.h>

#include <string>

#include "testing/test_document.h"

namespace {

using namespace std::string_view_literals;
using testing::FloatNear;
using testing::Pointwise;

// The parsed object is held only for this statement, so a function has to keep for itself what it
// needs for later calls.
std::unique_ptr<CJXQPDF_Function> Make(std::string_view entries, std::string_view data = "") {
  return CreatePdfFunction(test::ParseStream("<<" + std::string(entries) + ">>", data).get());
}

// Outputs start at -1, so one that the function leaves unwritten shows up as -1; the calculator
// case "pop" relies on this.
std::vector<float> Call(const CJXQPDF_Function& function, const std::vector<float>& inputs) {
  std::vector<float> outputs(function.output_count(), -1);
  EXPECT_TRUE(function.Call(inputs, outputs));
  return outputs;
}

TEST(Function, Evaluates) {
  // The ramp returns its input, so a stitched case shows directly which value the segment passed
  // on. With Bounds[1] the second segment covers 1 to 4 and runs backwards: 3.25 becomes 1 + 2.25
  // * -1 / 3 = 0.25.
  const std::string ramp = "<</FunctionType 2/Domain[0 1]/N 1>>";
  const std::string stitched = "/FunctionType 3/Domain[0 4]/Functions[" + ramp + ramp + "]/Encode[0 1 1 0]";
  // Entries without /FunctionType are expected to load as sampled functions. Data that begins with
  // a zero byte needs the sv suffix, as a plain literal would end there. In the two-input case the
  // samples are 0, 4, 8 and 12; inputs 0.25 and 1 select the second row, which gives 8 * 0.75 + 12
  // * 0.25 = 9.
  const struct {
    const char* what;
    std::string entries;
    std::string_view data;
    std::vector<float> inputs, outputs;
  } cases[] = {
      {"plain power", "/FunctionType 2/Domain[0 10]/N 2", "", {3}, {9}},
      {"input clipped", "/FunctionType 2/Domain[0 10]/N 2", "", {15}, {100}},
      {"output clipped", "/FunctionType 2/Domain[0 10]/Range[0 5]/N 2", "", {3}, {5}},
      {"two colours", "/FunctionType 2/Domain[0 1]/N 1/C0[1 0]/C1[0 .5]", "", {0.25}, {0.75, 0.125}},
      {"first segment", stitched + "/Bounds[1]", "", {0.25}, {0.25}},
      {"a bound opens the next segment", stitched + "/Bounds[1]", "", {1}, {1}},
      {"reversed segment", stitched + "/Bounds[1]", "", {3.25}, {0.25}},
      {"segment without width", stitched + "/Bounds[4]", "", {4}, {1}},
      {"between samples", "/Domain[0 2]/Range[0 255]/Size[3]/BitsPerSample 8", "\x00\x64\x14"sv, {1.5}, {60}},
      {"last sample", "/Domain[0 2]/Range[0 255]/Size 3/BitsPerSample 8", "\x00\x64\x14"sv, {2}, {20}},
      {"twelve bits, two outputs",
       "/Domain[0 1]/Range[0 4095 0 4095]/Size[2]/BitsPerSample 12",
       "\x00\x10\x02\x00\x30\x08"sv,
       {0.5},
       {2, 5}},
      {"the first input runs fastest",
       "/Domain[0 1 0 1]/Range[0 15]/Size[2 2]/BitsPerSample 4",
       "\x04\x8C",
       {0.25, 1},
       {9}},
      {"encode and decode",
       "/Domain[0 1]/Range[0 9]/Size[2]/BitsPerSample 1/Encode[1 0]/Decode[2 6]",
       "\x40",
       {0},
       {6}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto function = Make(c.entries, c.data);
    ASSERT_TRUE(function);
    EXPECT_THAT(Call(*function, c.inputs), Pointwise(FloatNear(1e-4), c.outputs));
  }
}

TEST(Function, RunsCalculatorPrograms) {
  // Results are taken from the top of the stack, so the initial 7 appears only where there is an
  // output for it. Rolling three values by -2000000000 equals rolling them by 1, because the two
  // amounts differ by a multiple of 3.
  const struct {
    std::string body;  // starts with 7 on the stack
    std::vector<float> outputs;
  } cases[] = {
      {"2 sub 4 div 3 mul", {3.75}},
      {"dup -2 idiv exch -4 mod", {-3, 3}},
      {"0 idiv 1 0 mod -99999999999 -1 idiv", {0, 0, 0}},
      {"-2.5 round -2.5 truncate -2.5 floor -2.5 ceiling", {-3, -2, -3, -2}},
      {"30 sin 60 cos -1 0 atan 2 3 exp 100 log", {0.5, 0.5, 270, 8, 2}},
      {"2 bitshift -8 -1 bitshift 6 3 xor 6 3 and 0 not", {28, -4, 5, 2, 1}},
      {"dup 7 ge exch 7 gt", {1, 0}},
      {"1 2 3 3 1 roll", {7, 3, 1, 2}},
      {"1 2 3 3 -2000000000 roll", {7, 3, 1, 2}},
      {"1 2 2 copy 4 index", {7, 1, 2, 1, 2, 7}},
      {"9 copy -1 index 9 1 roll", {7}},
      {"5 gt {1 0 eq {2} {3} ifelse} {4} ifelse", {3}},
      {"0.5 {1} if", {7}},
      {"1 if 2", {7, 1}},
      {"pop", {-1}},  // too few results: the output stays as it was
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.body);
    std::string ranges;
    // One pair for each expected value gives the function as many outputs, which Pointwise needs
    // to compare the lists. The pairs are wide enough that clipping changes no result.
    for (size_t i = 0; i < c.outputs.size(); ++i) ranges += "-999 999 ";
    const auto function = Make("/FunctionType 4/Domain[0 9]/Range[" + ranges + "]", "{" + c.body + "}");
    ASSERT_TRUE(function);
    EXPECT_THAT(Call(*function, {7}), Pointwise(FloatNear(1e-4), c.outputs));
  }
}

TEST(Function, RefusesMalformedOnes) {
  const std::string calculator = "/FunctionType 4/Domain[0 1]/Range[0 1]";
  // Each case breaks one rule. Three samples of 8 bits need 3 bytes where "ab" has 2, and 65536 *
  // 65536 entries overflow the 32-bit count. The deeply nested braces must be refused without
  // exhausting the program's own stack.
  const std::pair<std::string, std::string> cases[] = {
      {"/FunctionType 2/Domain[0]/N 1", ""},
      {"/FunctionType 1/Domain[0 1]", ""},
      {"/Domain[0 1]/Range[0 1]/Size[3]/BitsPerSample 8", "ab"},
      {"/Domain[0 1]/Range[0 1]/Size[1]/BitsPerSample 3", "ab"},
      {"/Domain[0 1]/Range[0 1]/Size[-1]/BitsPerSample 8", "ab"},
      {"/Domain[0 1 0 1]/Range[0 1]/Size[65536 65536]/BitsPerSample 8", "ab"},
      {"/FunctionType 3/Domain[0 1]/Functions[]/Bounds[]/Encode[]", ""},
      {calculator, "{ 1 { 2 }"},
      {calculator, "1 }"},
      {calculator, std::string(100'000, '{') + std::string(100'000, '}')},
  };
  // The data is cut to nine characters to keep a failure message short, as one case has 200,000 of
  // them.
  for (const auto& [entries, data] : cases) EXPECT_FALSE(Make(entries, data)) << entries << data.substr(0, 9);
}

TEST(Function, RefusesCirclesAndTreesThatExplode) {
  test::TestDocument document;
  const auto stitch_twice = [&](uint32_t number) {
    const std::string reference = std::to_string(number) + " 0 R ";
    return document.Add("<</FunctionType 3/Domain[0 1]/Bounds[.5]/Encode[0 1 0 1]/Functions[" + reference +
                        reference + "]>>");
  };
  // The circle needs these two objects to get the numbers 3 and 4: the first points ahead to 4,
  // the second back to 3.
  stitch_twice(4);
  EXPECT_FALSE(CreatePdfFunction(stitch_twice(3)));

  const CJXQPDF_Object* top = document.Add("<</FunctionType 2/Domain[0 1]/N 1>>");
  // Every level refers twice to the one below, so 41 objects describe a tree with 2^40 leaves.
  // Level 5, with 32 leaves and 63 functions in all, must still load: sharing alone is no reason
  // to refuse.
  for (int level = 1; level <= 40; ++level) {
    top = stitch_twice(top->GetObjNum());
    if (level == 5) {
      EXPECT_TRUE(CreatePdfFunction(top));
    }
  }
  EXPECT_FALSE(CreatePdfFunction(top));
}

}  // namespace
