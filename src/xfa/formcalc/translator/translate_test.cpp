/*
 * Checks the translator from outside, through text alone: scripts go in, and the JavaScript or the
 * error message is compared. One table pins the exact output, another the messages; further tests
 * bound the depth and size of what is accepted and check that names survive a round trip. The last
 * test lets node compile a large mix of templates and names, which can find broken output that no
 * table foresees.
 */
#include "xfa/formcalc/translator/translate.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "base/utf8.h"
#include "xfa/formcalc/translator/names.h"

namespace {

// Gives an error as text too, so that one comparison covers both outcomes. The names have to be
// shortened before the frame is cut off, because the head and tail below are spelled with the
// short marks.
std::string Translate(std::u16string_view script) {
  std::u16string javascript, error;
  if (!FormCalcToJavaScript(script, javascript, error)) return "error: " + Utf16ToUtf8String(error);
  std::string text = Utf16ToUtf8String(javascript);
  // Shorter, so that the tables below can be read.
  for (const auto& [name, mark] : {std::pair("varko_xfa_formcalc_runtime_func_return_value", "R"),
                                   std::pair("varko_xfa_formcalc_runtime.", "_")}) {
    for (size_t at; (at = text.find(name)) != text.npos;)
      text.replace(at, std::string_view(name).size(), mark);
  }
  const std::string_view head = "(\nfunction ()\n{\nvar R = null;\n";
  const std::string_view tail = "return _get_fm_value(R);\n}\n).call(this);\n";
  // Text without the complete frame is returned whole: a script of nothing but comments has no
  // frame, and a damaged frame makes the comparison fail.
  if (text.starts_with(head) && text.ends_with(tail))
    text = text.substr(head.size(), text.size() - head.size() - tail.size());
  return text;
}

TEST(FormCalcToJavaScript, WritesExpressions) {
  struct Case {
    const char16_t* script;
    const char* javascript;
  };
  // Some cases pin what may surprise: arguments need no comma between them, "if" without "then" is
  // a function call, a semicolon starts a comment as // does, and a stray "endif" ends the script,
  // so that y is dropped.
  const Case cases[] = {
      {u"1 + 2 * 3", "R = _plus_operator(1, _multiple_operator(2, 3));\n"},
      {u"1 - 2 - 3", "R = _minus_operator(_minus_operator(1, 2), 3);\n"},
      {u"not a EQ b | c And d",
       "R = _logical_or_operator(_equality_operator(_logical_not_operator(a), b), _logical_and_operator(c, "
       "d));\n"},
      {u"010 + 007.5", "R = _plus_operator(10, 7.5);\n"},
      {u"a.b", "R = _get_fm_value(_dot_accessor(a, \"a\", \"b\", 0, 0));\n"},
      {u"$form.x", "R = _get_fm_value(_dot_accessor(xfa.form, \"xfa.form\", \"x\", 0, 0));\n"},
      {u"x[*]", "R = _get_fm_value(_dot_accessor(null, \"\", \"x\", 1));\n"},
      {u"a.b[-2]", "R = _get_fm_value(_dot_accessor(a, \"a\", \"b\", 3, 2));\n"},
      {u"a.#b[+1]", "R = _get_fm_value(_dot_accessor(a, \"a\", \"#b\", 2, 1));\n"},
      {u"a..b", "R = _get_fm_value(_dotdot_accessor(a, \"a\", \"b\", 0, 0));\n"},
      {u"ABS(-1 2)", "R = _Abs(_negative_operator(1), 2);\n"},
      {u"f(1)[2]", "R = _dot_accessor(f(1), \"\", \"\", 1, 2);\n"},
      {u"eval(\"1\")", "R = eval.call(this, _Translate(\"1\"));\n"},
      {u"if (a) 5", "_If(a);\nR = 5;\n"},
      {u"\"it\"\"s\n\\n\"", "R = \"it\\\"s\\n\\n\";\n"},
      {u"x = 1",
       "if (_is_fm_object(x))\n{\nR = _assign_value_operator(x, 1);\n}\n"
       "else\n{\nR = x = _assign_value_operator(x, 1);\n}\n"},
      {u"$ = 1", "if (_is_fm_object(this))\n{\nR = _assign_value_operator(this, 1);\n}\n"},
      {u"; only\n// comments", "// comments only"},
      {u"", ""},
      {u"x endif y", "R = x;\n"},
  };
  for (const Case& c : cases) EXPECT_EQ(Translate(c.script), c.javascript) << Utf16ToUtf8String(c.script);
}

TEST(FormCalcToJavaScript, ReportsWhatIsWrong) {
  struct Case {
    const char16_t* script;
    const char* message;
  };
  // Most messages name the token at which parsing stopped, where '' is the end of the script. The
  // first error wins, so the last case reports \x1 and neither \x2 nor the open quote.
  const Case cases[] = {
      {u"var 5", "expected identifier instead of '5'"},
      {u"12abc", "bad suffix on number"},
      {u"x = nan", "unexpected expression 'nan'"},
      {u"if (a) then x", "expected 'endif' instead of ''"},
      {u"a[1", "expected ']' instead of ''"},
      {u"f(1", "expected ')' instead of ''"},
      {u"for i upto 3 do endfor", "expected '=' instead of 'upto'"},
      {u"for i = 1 to 3 do endfor", "expected 'upto or downto' instead of 'to'"},
      {u"foreach x in () do endfor", "unexpected expression ''"},
      {u"do f(\x1) \"\x2", "unsupported char '\x1'"},  // ends although nothing is closed
  };
  for (const Case& c : cases)
    EXPECT_EQ(Translate(c.script), std::string("error: ") + c.message) << Utf16ToUtf8String(c.script);
}

TEST(FormCalcToJavaScript, BoundsNestingOnly) {
  const auto repeat = [](std::u16string_view text, int times) {
    std::u16string result;
    while (times--) result += text;
    return result;
  };
  // Each script repeats one construct 100,000 times, enough for unbounded recursion to exhaust the
  // stack. Those with minus, plus and .b are complete scripts, so they can fail for their depth
  // alone; others also lack their closing words or brackets.
  for (const std::u16string& hostile :
       {repeat(u"(", 100'000), repeat(u"-", 100'000) + u"1", repeat(u"do ", 100'000),
        repeat(u"1+", 100'000) + u"1", u"a" + repeat(u".b", 100'000), repeat(u"a[", 100'000),
        repeat(u"if(a)then ", 100'000), u"if(a)then b " + repeat(u"elseif(a)then b ", 100'000)})
    EXPECT_TRUE(Translate(hostile).starts_with("error: ")) << Utf16ToUtf8String(hostile.substr(0, 40));

  // A chain of 300 branches must still pass, so the limit can't be set below what that needs.
  const std::u16string countries = u"if(a)then b " + repeat(u"elseif(a)then b ", 300) + u"endif";
  EXPECT_FALSE(Translate(countries).starts_with("error: "));
  // Text that grows with each level would not end.
  EXPECT_LT(Translate(repeat(u"a.f(", 200) + u"1" + repeat(u")", 200)).size(), 200'000u);
  // Were the inner assignment written twice at each level, 200 levels would need 2 to the power of
  // 200 copies. The bound leaves about 1000 bytes a level.
  EXPECT_LT(Translate(repeat(u"(x = ", 200) + u"1" + repeat(u")", 200)).size(), 200'000u);
}

TEST(JavaScriptName, CanBeTurnedBack) {
  // Covers reserved words, signs that JavaScript forbids in names, a character outside the basic
  // plane and names that look like the translator's own. Turning back must be exact, or two names
  // could merge into one variable.
  for (const std::u16string_view name :
       {u"total", u"new", u"class", u"!data", u"!a:b", u"a#b", u"net$", u"x:y", u"größe", u"合計", u"a–b",
        u"😀", u"varko_xfa_formcalc_runtime", u"varko_xfa_formcalc__name__x"}) {
    const std::u16string written = xfa::JavaScriptName(name);
    EXPECT_TRUE(xfa::IsJavaScriptIdentifier(written)) << Utf16ToUtf8String(written);
    EXPECT_EQ(xfa::FormCalcName(written), name);
  }
  EXPECT_EQ(xfa::JavaScriptName(u"größe"), u"größe");
}

// Every script must be one that a JavaScript engine can compile, whatever its names.
TEST(FormCalcToJavaScript, WritesValidJavaScript) {
  if (std::system("command -v node > /dev/null 2>&1")) GTEST_SKIP() << "node is not installed";
  const std::u16string_view names[] = {u"total", u"new", u"class", u"default",  u"case", u"!new",
                                       u"a#b",   u"x:y", u"let",   u"this",     u"true", u"Größe",
                                       u"a\\u",  u"?",   u"😀",     u"arguments"};
  const std::u16string_view templates[] = {
      u"@",
      u"@ = @ + 1",
      u"@.@ = @[@].@",
      u"@ = @ = @",
      u"var @",
      u"var @ = @ @",
      u"func @(@) do @ endfunc",
      u"@(@)",
      u"@.@(@, @.@())[1]",
      u"@..@ @.*.@",
      u"@.#@[*]",
      u"exists(@) exists()",
      u"if (@) then @ elseif (@ = 1) then else @ endif",
      u"if () then endif while () do endwhile",
      u"if (@, @) @",
      u"for @ = @ downto @ step @ do @ continue endfor",
      u"foreach @ in (@, @) do foreach @ in (@) do break endfor endfor",
      u"while (@) do @ endwhile func f() do endfunc",
      u"do @ end",
      u"eval(@)",
      u"-@ * (@ = 2) / not @",
      u"0x1F + 1.(2) + 00 + 1e5 + .5 + 0.5(1)",
      u"\"\\\" \"\\u12\" \"\\\"\"\" \"\\\n\" \"\\x\" \"\\\\\" \"\"\"\" \"@",
      u"\"\"\"",
      u"\"a",
      u"null(1) (1)(2) \"a\"(3)"};
  const std::filesystem::path file =
      std::filesystem::temp_directory_path() / ("formcalc" + std::to_string(getpid()) + ".js");
  std::ofstream out(file);
  int functions = 0;
  for (const std::u16string_view form : templates) {
    for (const std::u16string_view name : names) {
      std::u16string script(form);
      // Each @ in a template gets the same name. The loop ends because no name contains @.
      for (size_t at; (at = script.find(u'@')) != script.npos;) script.replace(at, 1, name);
      std::u16string javascript, error;
      ASSERT_TRUE(FormCalcToJavaScript(script, javascript, error))
          << Utf16ToUtf8String(script) << ": " << Utf16ToUtf8String(error);
      // A numbered function around each script keeps its variables apart from the others', so one
      // run of node can check all 416.
      out << "function f" << functions++ << "() {\n" << Utf16ToUtf8String(javascript) << "\n}\n";
    }
  }
  out.close();
  // Node parses the file without running it, so the runtime object need not exist.
  EXPECT_EQ(std::system(("node --check " + file.string()).c_str()), 0);
  std::filesystem::remove(file);
}

}  // namespace
