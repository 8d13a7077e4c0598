/*
 * Writes the syntax tree as JavaScript, each node emitting itself and its children into one shared
 * buffer. Expressions become inline text, often calls into the runtime. Statements also get a flag
 * that says whether their value is wanted. A list passes it on only to its last statement, which
 * stores its value in the return variable that EmitProgram and each function definition declare.
 * When the flag is set, branches and loops first set that variable to 0. The emitters rely on the
 * parser for complete nodes and test only the parts that it may leave null.
 */
#include "xfa/formcalc/translator/syntax_tree.h"

#include "base/ascii.h"
#include "xfa/formcalc/translator/built_in_names.h"
#include "xfa/formcalc/translator/names.h"

using xfa::JavaScriptText;
using xfa::kReturnValue;
using xfa::kRuntime;

namespace {

constexpr std::pair<std::u16string_view, std::u16string_view> kShortcuts[] = {
    {u"$", u"this"},
    {u"!", u"xfa.datasets"},
    {u"$data", u"xfa.datasets.data"},
    {u"$event", u"xfa.event"},
    {u"$form", u"xfa.form"},
    {u"$host", u"xfa.host"},
    {u"$layout", u"xfa.layout"},
    {u"$template", u"xfa.template"},
    // Words of JavaScript that scripts use in FormCalc too.
    {u"this", u"this"},
    {u"true", u"true"},
    {u"false", u"false"}};

std::u16string_view FindShortcut(std::u16string_view name) {
  const auto* const found =
      std::ranges::find(kShortcuts, name, &std::pair<std::u16string_view, std::u16string_view>::first);
  return found == std::end(kShortcuts) ? std::u16string_view() : found->second;
}

void EmitList(JavaScriptText& out, const FormCalcExpressions& expressions) {
  for (const FormCalcExpression& expression : expressions) {
    if (&expression != &expressions.front()) out.Write(u", ");
    out.Write(*expression);
  }
}

void EmitStatements(JavaScriptText& out, const FormCalcStatements& statements, bool wants_value) {
  for (const FormCalcStatement& statement : statements)
    statement->EmitJavaScript(out, wants_value && &statement == &statements.back());
}

void EmitCondition(JavaScriptText& out, std::u16string_view word, const FormCalcExpression& condition) {
  out.Write(word, u" (");
  if (condition) {
    out.Call(u"get_fm_value", *condition);
  } else {
    out.Write(u"null");
  }
  out.Write(u")\n");
}

// A loop or branch may run no statement that has a value.
void EmitNoValueYet(JavaScriptText& out, bool wants_value) {
  if (wants_value) out.Write(kReturnValue, u" = 0;\n");
}

bool StartsUnicodeEscape(std::u16string_view text) {  // behind the backslash
  const size_t digits = text[0] == 'u' ? 4 : 2;
  if (text.size() <= digits) return false;
  return std::ranges::all_of(text.substr(1, digits), [](char16_t c) { return base::HexDigitValue(c) >= 0; });
}

}  // namespace

void JavaScriptText::Put(const CXFA_FMSimpleExpression& expression) { expression.EmitJavaScript(*this); }

std::u16string xfa::QuoteForJavaScript(std::u16string_view text) {
  std::u16string result = u"\"";
  for (const char16_t unit : text) {
    if (unit == '"' || unit == '\\') result += u'\\';
    result += unit;
  }
  return result += u'"';
}

// JavaScript reads a number with a leading zero in base 8.
void CXFA_FMNumberExpression::EmitJavaScript(JavaScriptText& out) const {
  // "007" becomes "7" and "00.5" becomes "0.5". "0" and "0.5" stay, since a zero goes only if a
  // digit follows it.
  CJXQ_WideView text = text_;
  while (text.size() > 1 && text[0] == '0' && base::IsAsciiDigit(text[1])) text.remove_prefix(1);
  out.Write(text);
}

// Backslashes reach JavaScript as they are, so "\n" is a line feed. Only those that would make the literal
// invalid, or swallow its end, are written twice.
void CXFA_FMStringExpression::EmitJavaScript(JavaScriptText& out) const {
  CJXQ_WideView text = text_.substr(1);
  // Quotes inside the text are doubled, so an odd run at the end includes the closing quote.
  // Behind the opening quote, a""" ends in three: one is dropped, and the pair left over becomes
  // \". With an even run there is no closing quote to remove.
  size_t quotes = 0;
  while (quotes < text.size() && text[text.size() - 1 - quotes] == '"') ++quotes;
  if (quotes % 2) text.remove_suffix(1);

  std::u16string result = u"\"";
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t unit = text[i];
    if (unit == '"') {
      result += u"\\\"";
      ++i;
    } else if (unit == '\n') {
      // A raw line break would end a JavaScript literal with a syntax error. Carriage returns are
      // dropped, so CR LF gives one "\n".
      result += u"\\n";
    } else if (unit == '\\') {
      const CJXQ_WideView rest = text.substr(i + 1);
      const bool is_escape = !rest.empty() && rest[0] != '"' && rest[0] != '\n' && rest[0] != '\r' &&
                             ((rest[0] != 'u' && rest[0] != 'x') || StartsUnicodeEscape(rest));
      result += u'\\';
      // An escape is copied with its character, so the second backslash of a pair can't start
      // another escape.
      result += is_escape ? text[++i] : u'\\';
    } else if (unit != '\r') {
      result += unit;
    }
  }
  out.Write(result, u"\"");
}

// Tells whether the emitted name can stand left of "=" in JavaScript. "$", "this", "true" and
// "false" can't, since they come out as this, true and false. "!" and "$data" come out as
// properties such as xfa.datasets, which can.
bool CXFA_FMIdentifierExpressionn::IsVariable() const {
  return FindShortcut(name_).empty() || name_ == u"!" || (name_.size() > 1 && name_[0] == '$');
}

// The runtime gets this name as text, so "net:sum" keeps its FormCalc spelling here, where
// EmitJavaScript writes the encoded variable.
std::u16string CXFA_FMIdentifierExpressionn::NameForRuntime() const {
  const std::u16string_view shortcut = FindShortcut(name_);
  return std::u16string(shortcut.empty() ? name_ : shortcut);
}

void CXFA_FMIdentifierExpressionn::EmitJavaScript(JavaScriptText& out) const {
  const std::u16string_view shortcut = FindShortcut(name_);
  if (shortcut.empty()) {
    out.Write(xfa::JavaScriptName(name_));
  } else {
    out.Write(shortcut);
  }
}

const CXFA_FMIdentifierExpressionn* CXFA_FMAssignExpression::Variable() const {
  const auto* const identifier = dynamic_cast<const CXFA_FMIdentifierExpressionn*>(left_.get());
  return identifier && identifier->IsVariable() ? identifier : nullptr;
}

// This form is for an assignment inside an expression. The right side is passed in as "value", so
// it is evaluated once although both outcomes use it. A target that isn't a variable can't stand
// before a JavaScript "=", so it is left to the runtime alone.
void CXFA_FMAssignExpression::EmitJavaScript(JavaScriptText& out) const {
  if (!Variable()) {
    out.Call(u"assign_value_operator", *left_, *right_);
    return;
  }
  out.Write(u"(function (value) { return ");
  out.Call(u"is_fm_object", *left_);
  out.Write(u" ? ");
  out.Call(u"assign_value_operator", *left_, u"value");
  out.Write(u" : ", *left_, u" = ");
  out.Call(u"assign_value_operator", *left_, u"value");
  out.Write(u"; }).call(this, ", *right_, u")");
}

// An object of the form is assigned its value; a variable of the script is assigned itself.
void CXFA_FMAssignExpression::EmitStatement(JavaScriptText& out, bool wants_value) const {
  const auto emit_target = [&] {
    if (wants_value) out.Write(kReturnValue, u" = ");
  };
  // The right side is written in both branches, but only one of them runs, so it is evaluated once
  // without a function around it. If the target isn't a variable there is no else branch, and
  // nothing is assigned unless it is an object.
  out.Write(u"if (");
  out.Call(u"is_fm_object", *left_);
  out.Write(u")\n{\n");
  emit_target();
  out.Call(u"assign_value_operator", *left_, *right_);
  out.Write(u";\n}\n");
  if (!Variable()) return;
  out.Write(u"else\n{\n");
  emit_target();
  out.Write(*left_, u" = ");
  out.Call(u"assign_value_operator", *left_, *right_);
  out.Write(u";\n}\n");
}

// The digit is the enum value of the kind, so kind_ must lie within 0 to 3, and renumbering the
// enum would change the calls to the runtime. kAll writes "1" alone, without a position. An index
// without a value gets position 0.
void CXFA_FMIndexExpression::EmitJavaScript(JavaScriptText& out) const {
  if (kind_ == kAll) {
    out.Write(u"1");
    return;
  }
  constexpr std::u16string_view kDigits = u"0123";
  out.Write(kDigits.substr(kind_, 1), u", ");
  if (value_) {
    out.Write(*value_);
  } else {
    out.Write(u"0");
  }
}

// The runtime gets the object, its name as text, the member and the index. For "$data.x" the name
// is "xfa.datasets.data"; it is empty unless the object is a bare identifier. "a[2]" has no
// object, so null and an empty name precede "a".
void CXFA_FMDotAccessorExpression::EmitJavaScript(JavaScriptText& out) const {
  const bool among_descendants = access_ == FormCalcTokenKind::kDotDot;
  out.Write(kRuntime, among_descendants ? u"dotdot_accessor(" : u"dot_accessor(");
  if (object_) {
    out.Write(*object_);
  } else {
    out.Write(u"null");
  }
  const auto* const object = dynamic_cast<const CXFA_FMIdentifierExpressionn*>(object_.get());
  const std::u16string member =
      (access_ == FormCalcTokenKind::kDotClass ? u"#" : u"") + std::u16string(member_);
  out.Write(u", ", xfa::QuoteForJavaScript(object ? object->NameForRuntime() : u""), u", ",
            xfa::QuoteForJavaScript(member), u", ", *index_, u")");
}

CXFA_FMCallExpression::CXFA_FMCallExpression(FormCalcExpression callee, FormCalcExpressions arguments)
    : callee_(std::move(callee)), arguments_(std::move(arguments)) {
  Adopt(callee_);
  for (const FormCalcExpression& argument : arguments_) Adopt(argument);
}

void CXFA_FMCallExpression::EmitJavaScript(JavaScriptText& out) const {
  // Only a bare name can be a built-in function. The matched name is written instead of the
  // script's spelling, and a built-in takes precedence over a function of the script.
  if (const auto* const identifier = dynamic_cast<const CXFA_FMIdentifierExpressionn*>(callee_.get())) {
    const std::u16string_view built_in = MatchBuiltInFunction(identifier->Name());
    if (!built_in.empty()) return EmitBuiltIn(out, built_in);
  }
  out.Write(*callee_, u"(");
  EmitList(out, arguments_);
  out.Write(u")");
}

void CXFA_FMCallExpression::EmitBuiltIn(JavaScriptText& out, std::u16string_view name) const {
  if (name == u"Exists") {
    // An object that is not there must not end the script.
    out.Write(kRuntime, u"Exists(\n(\nfunction ()\n{\ntry\n{\nreturn ");
    if (arguments_.empty()) {
      out.Write(u"0");
    } else {
      out.Write(*arguments_.front());
    }
    // The argument may contain "$", which is written as this, so the function must run with the
    // script's own this.
    out.Write(u";\n}\ncatch(accessExceptions)\n{\nreturn 0;\n}\n}\n).call(this)\n)");
    return;
  }
  const bool is_eval = name == u"Eval";
  // The runtime's Translate gets the arguments, and eval runs the text that it returns.
  if (is_eval) out.Write(u"eval.call(this, ");
  out.Write(kRuntime, is_eval ? u"Translate" : name, u"(");
  EmitList(out, arguments_);
  out.Write(is_eval ? u"))" : u")");
}

CXFA_FMMethodCallExpression::CXFA_FMMethodCallExpression(FormCalcExpression object, CJXQ_WideView method,
                                                         FormCalcExpressions arguments)
    : object_(std::move(object)), method_(method), arguments_(std::move(arguments)) {
  Adopt(object_);
  for (const FormCalcExpression& argument : arguments_) Adopt(argument);
}

void CXFA_FMMethodCallExpression::EmitCall(JavaScriptText& out) const {
  // Bit i decides about argument i, counted from 0: a mask of 2 passes the second argument as an
  // object and the others as values. The remainder keeps the shift below 32, as C++ requires, so
  // argument 32 uses bit 0 again.
  const uint32_t object_arguments = ObjectArgumentMask(method_);
  out.Write(u"(");
  for (size_t i = 0; i < arguments_.size(); ++i) {
    if (i > 0) out.Write(u", ");
    out.Call(object_arguments >> i % 32 & 1 ? u"get_fm_jsobj" : u"get_fm_value", *arguments_[i]);
  }
  out.Write(u")");
}

// Calls the method on each object of a list, the last one first. Lists begin with two elements that are no
// objects. The names must not hide those of the script.
void CXFA_FMMethodCallExpression::EmitJavaScript(JavaScriptText& out) const {
  const std::u16string method = xfa::IsJavaScriptIdentifier(method_)
                                    ? u"." + std::u16string(method_)
                                    : u"[" + xfa::QuoteForJavaScript(method_) + u"]";
  // The arguments are written inside the second function, so they are evaluated anew for each
  // object of a list. The result kept is that of index 2, which is called last, or null if the
  // list has no such element. JavaScriptName spells out script names with this prefix, so they
  // can't clash.
  out.Write(
      u"(\nfunction (varko_xfa_formcalc_object, varko_xfa_formcalc_call)\n{\n"
      u"var varko_xfa_formcalc_result = null;\n"
      u"if (");
  out.Call(u"is_fm_array", u"varko_xfa_formcalc_object");
  out.Write(
      u")\n{\n"
      u"for (var varko_xfa_formcalc_index = varko_xfa_formcalc_object.length - 1; "
      u"varko_xfa_formcalc_index > 1; varko_xfa_formcalc_index--)\n{\n"
      u"varko_xfa_formcalc_result = "
      u"varko_xfa_formcalc_call.call(this, varko_xfa_formcalc_object[varko_xfa_formcalc_index]);\n}\n}\n"
      u"else\n{\n"
      u"varko_xfa_formcalc_result = varko_xfa_formcalc_call.call(this, varko_xfa_formcalc_object);\n}\n"
      u"return varko_xfa_formcalc_result;\n}\n).call(this, ",
      *object_, u", function (varko_xfa_formcalc_object) { return varko_xfa_formcalc_object", method);
  EmitCall(out);
  out.Write(u"; })");
}

void CXFA_FMBlockExpression::EmitJavaScript(JavaScriptText& out, bool wants_value) const {
  out.Write(u"{\n");
  EmitStatements(out, statements_, wants_value);
  out.Write(u"}\n");
}

void CXFA_FMExpExpression::EmitJavaScript(JavaScriptText& out, bool wants_value) const {
  // An assignment is written as an if statement, which can't follow "=", so it stores its value
  // itself.
  if (const auto* const assignment = dynamic_cast<const CXFA_FMAssignExpression*>(expression_.get()))
    return assignment->EmitStatement(out, wants_value);
  if (wants_value) out.Write(kReturnValue, u" = ");
  if (wants_value && expression_->IsMemberAccess()) {
    out.Call(u"get_fm_value", *expression_);
  } else {
    out.Write(*expression_);
  }
  out.Write(u";\n");
}

void CXFA_FMVarExpression::EmitJavaScript(JavaScriptText& out, bool wants_value) const {
  const std::u16string name = xfa::JavaScriptName(name_);
  out.Write(u"var ", name, u" = ");
  if (value_) {
    out.Write(*value_, u";\n", name, u" = ");
    out.Call(u"fm_var_filter", name);
  } else {
    out.Write(u"\"\"");
  }
  out.Write(u";\n");
  if (wants_value) out.Write(kReturnValue, u" = ", name, u";\n");
}

void CXFA_FMIfExpression::EmitJavaScript(JavaScriptText& out, bool wants_value) const {
  EmitNoValueYet(out, wants_value);
  EmitCondition(out, u"if", condition_);
  then_->EmitJavaScript(out, wants_value);
  if (!else_) return;
  // An "elseif" is a nested if node, which may write "… = 0;" in front of its "if". Without the
  // braces only that first statement would belong to the else.
  const bool is_block = dynamic_cast<const CXFA_FMBlockExpression*>(else_.get());
  out.Write(is_block ? u"else\n" : u"else\n{\n");
  else_->EmitJavaScript(out, wants_value);
  if (!is_block) out.Write(u"}\n");
}

void CXFA_FMWhileExpression::EmitJavaScript(JavaScriptText& out, bool wants_value) const {
  EmitNoValueYet(out, wants_value);
  EmitCondition(out, u"while", condition_);
  body_->EmitJavaScript(out, wants_value);
}

void CXFA_FMForExpression::EmitJavaScript(JavaScriptText& out, bool wants_value) const {
  const std::u16string name = xfa::JavaScriptName(parts_.variable);
  EmitNoValueYet(out, wants_value);
  // Start and step are made numbers: to text from a field, "+=" would append.
  out.Write(u"{\nvar ", name, u" = null;\nfor (", name, u" = ");
  out.Call(u"positive_operator", *parts_.start);
  // The end is part of the loop condition, so it is evaluated again before each pass. "upto"
  // compares with <= and adds the step; "downto" compares with >= and subtracts it.
  out.Write(u"; ", name, parts_.goes_up ? u" <= " : u" >= ");
  out.Call(u"get_fm_value", *parts_.end);
  out.Write(u"; ", name, parts_.goes_up ? u" += " : u" -= ");
  if (parts_.step) {
    out.Call(u"positive_operator", *parts_.step);
  } else {
    out.Write(u"1");
  }
  out.Write(u")\n");
  parts_.body->EmitJavaScript(out, wants_value);
  out.Write(u"}\n");
}

void CXFA_FMForeachExpression::EmitJavaScript(JavaScriptText& out, bool wants_value) const {
  const std::u16string name = xfa::JavaScriptName(variable_);
  std::u16string list = u"varko_xfa_formcalc_runtime_block_temp_array";
  std::u16string index = list + u"_index";
  // In JavaScript a var belongs to the whole function, so an inner loop with the same names would
  // overwrite the outer one's list and position. Number 0 adds nothing; number 12 gives names
  // ending in "_array12" and "_array_index12".
  if (const int number = out.TakeLoopNumber()) {  // loops may lie inside each other
    for (const char digit : std::to_string(number)) {
      list += digit;
      index += digit;
    }
  }
  EmitNoValueYet(out, wants_value);
  out.Write(u"{\nvar ", name, u" = null;\nvar ", list, u" = ", kRuntime, u"concat_fm_object(");
  EmitList(out, values_);
  // The index moves on before the body runs, so a "continue" can't repeat an element.
  out.Write(u");\nvar ", index, u" = 0;\nwhile(", index, u" < ", list, u".length)\n{\n", name, u" = ", list,
            u"[", index, u"++];\n");
  body_->EmitJavaScript(out, wants_value);
  out.Write(u"}\n}\n");
}

void CXFA_FMBreakExpression::EmitJavaScript(JavaScriptText& out, bool) const {
  // Written whether a value is wanted or not: leaving a pass early resets the value to 0, whatever
  // the body stored before.
  out.Write(kReturnValue, u" = 0;\n", word_, u";\n");
}

void CXFA_FMFunctionDefinition::EmitJavaScript(JavaScriptText& out, bool) const {
  out.Write(u"function ", xfa::JavaScriptName(name_), u"(");
  for (size_t i = 0; i < parameters_.size(); ++i)
    out.Write(i > 0 ? u", " : u"", xfa::JavaScriptName(parameters_[i]));
  // With a variable of its own the body can't overwrite the return value of the surrounding
  // program. The body's last statement provides the result, whatever flag the definition itself
  // was given.
  out.Write(u")\n{\nvar ", kReturnValue, u" = null;\n");
  EmitStatements(out, body_, true);
  out.Write(u"return ", kReturnValue, u";\n}\n");
}

std::u16string EmitProgram(const FormCalcStatements& statements) {
  if (statements.empty()) return u"// comments only";
  JavaScriptText out;
  // The function keeps variables declared by the script local, and call(this) hands on the outer
  // this. For a script of "1 2" only the 2 is stored and then returned through get_fm_value.
  out.Write(u"(\nfunction ()\n{\nvar ", kReturnValue, u" = null;\n");
  EmitStatements(out, statements, true);
  out.Write(u"return ");
  out.Call(u"get_fm_value", kReturnValue);
  out.Write(u";\n}\n).call(this);\n");
  return out.Take();
}
