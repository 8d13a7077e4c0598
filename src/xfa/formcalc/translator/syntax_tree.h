/*
 * Models a script as two kinds of node: expressions, which append a JavaScript expression to the
 * text they are given, and statements, which are also told whether their value is wanted. Parents
 * own their children through unique pointers, so a tree is built from the leaves up and written
 * from the root down. Expression nodes measure their height while they are built, which lets a
 * caller stop before recursion gets too deep. Names and literals point into the script's text,
 * which has to outlive the tree.
 */
#pragma once

// What the parser makes of a script. Each node writes its own JavaScript. Texts are views of the script.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "xfa/formcalc/translator/javascript_text.h"
#include "xfa/formcalc/translator/lexer.h"

class CXFA_FMSimpleExpression {
 public:
  virtual ~CXFA_FMSimpleExpression() = default;
  virtual void EmitJavaScript(xfa::JavaScriptText& out) const = 0;
  // Returns whether its value has to be reduced before it can be the value of a script.
  virtual bool IsMemberAccess() const { return false; }

  // Returns how deeply nodes lie in each other: they are written and destroyed recursively.
  int Height() const { return height_; }

 protected:
  // Constructors call this on the member, after the move: the parameter of nearly the same name is
  // null by then and would leave the height at 1. It is a template because a pointer to a derived
  // node, such as an index, would have to give up its child to become a pointer to the base.
  template <class Child>
  void Adopt(const std::unique_ptr<Child>& child) {
    // The tallest child counts: in 1 + 2 * 3 the numbers have height 1, the product 2 and the sum
    // 3.
    if (child) height_ = std::max(height_, child->Height() + 1);
  }

 private:
  int height_ = 1;
};

using FormCalcExpression = std::unique_ptr<CXFA_FMSimpleExpression>;
using FormCalcExpressions = std::vector<FormCalcExpression>;

class CXFA_FMNullExpression final : public CXFA_FMSimpleExpression {
 public:
  void EmitJavaScript(xfa::JavaScriptText& out) const override { out.Write(u"null"); }
};

class CXFA_FMNumberExpression final : public CXFA_FMSimpleExpression {
 public:
  explicit CXFA_FMNumberExpression(CJXQ_WideView text) : text_(text) {}
  // Leading zeros are dropped, so 010 is written as 10 and 007.5 as 7.5; JavaScript could
  // otherwise take 010 for the octal number 8.
  void EmitJavaScript(xfa::JavaScriptText& out) const override;

 private:
  CJXQ_WideView text_;
};

class CXFA_FMStringExpression final : public CXFA_FMSimpleExpression {
 public:
  explicit CXFA_FMStringExpression(CJXQ_WideView text) : text_(text) {}  // with its quotes
  // A doubled quote becomes an escaped one and a line break becomes \n, since a quoted JavaScript
  // string can't run over a line. An escape \n that the script already has stays.
  void EmitJavaScript(xfa::JavaScriptText& out) const override;

 private:
  CJXQ_WideView text_;
};

class CXFA_FMIdentifierExpressionn final : public CXFA_FMSimpleExpression {
 public:
  explicit CXFA_FMIdentifierExpressionn(CJXQ_WideView name) : name_(name) {}
  void EmitJavaScript(xfa::JavaScriptText& out) const override;

  CJXQ_WideView Name() const { return name_; }
  // False for $, which is written as "this": JavaScript can't assign to that, so its assignment
  // has no branch that sets a variable.
  bool IsVariable() const;                // and can be assigned to
  std::u16string NameForRuntime() const;  // by which the runtime finds the object

 private:
  CJXQ_WideView name_;
};

// The operators with one and two operands. They differ in the runtime's member that does the work.
class CXFA_FMUnaryExpression final : public CXFA_FMSimpleExpression {
 public:
  // The member's name is kept as a view, so it needs storage that outlives the node, as a literal
  // has.
  CXFA_FMUnaryExpression(std::u16string_view member, FormCalcExpression operand)
      : member_(member), operand_(std::move(operand)) {
    Adopt(operand_);
  }
  void EmitJavaScript(xfa::JavaScriptText& out) const override { out.Call(member_, *operand_); }

 private:
  std::u16string_view member_;
  FormCalcExpression operand_;
};

class CXFA_FMBinExpression final : public CXFA_FMSimpleExpression {
 public:
  CXFA_FMBinExpression(std::u16string_view member, FormCalcExpression left, FormCalcExpression right)
      : member_(member), left_(std::move(left)), right_(std::move(right)) {
    Adopt(left_);
    Adopt(right_);
  }
  void EmitJavaScript(xfa::JavaScriptText& out) const override { out.Call(member_, *left_, *right_); }

 private:
  std::u16string_view member_;
  FormCalcExpression left_, right_;
};

class CXFA_FMAssignExpression final : public CXFA_FMSimpleExpression {
 public:
  CXFA_FMAssignExpression(FormCalcExpression left, FormCalcExpression right)
      : left_(std::move(left)), right_(std::move(right)) {
    Adopt(left_);
    Adopt(right_);
  }
  // Writes the expression as it stands inside another one.
  void EmitJavaScript(xfa::JavaScriptText& out) const override;
  // Tests at run time whether the left side holds a form object: if so, the object takes the
  // value, otherwise the variable itself is set. That takes an if and an else, which can't stand
  // inside an expression, hence the two ways to write an assignment. The right side appears in
  // both branches; repeating it in the nested form too would double the text with each level.
  void EmitStatement(xfa::JavaScriptText& out, bool wants_value) const;

 private:
  const CXFA_FMIdentifierExpressionn* Variable() const;

  FormCalcExpression left_, right_;
};

class CXFA_FMIndexExpression final : public CXFA_FMSimpleExpression {
 public:
  // The first four agree with the numbers in the translation: a.b gives 0, f(1)[2] gives 1, [+1]
  // gives 2 and [-2] gives 3, each followed by the position. [*] is written as 1 with no position
  // after it, and not as 4.
  enum Kind { kNone, kAbsolute, kForward, kBackward, kAll };  // [n] [+n] [-n] [*]

  CXFA_FMIndexExpression(Kind kind, FormCalcExpression value) : kind_(kind), value_(std::move(value)) {
    Adopt(value_);
  }
  void EmitJavaScript(xfa::JavaScriptText& out) const override;

 private:
  Kind kind_;
  FormCalcExpression value_;
};

// a.b, a.#b, a.*, a..b, b[1] and, without a member name, f()[1].
class CXFA_FMDotAccessorExpression final : public CXFA_FMSimpleExpression {
 public:
  CXFA_FMDotAccessorExpression(FormCalcTokenKind access, FormCalcExpression object, CJXQ_WideView member,
                               std::unique_ptr<CXFA_FMIndexExpression> index)
      : access_(access), object_(std::move(object)), member_(member), index_(std::move(index)) {
    Adopt(object_);
    Adopt(index_);
  }
  // Passes the object both as a value and as the text of its name, as in a, "a", "b" for a.b. For
  // a call such as f(1) that text is empty.
  void EmitJavaScript(xfa::JavaScriptText& out) const override;
  // a.b is reduced when it ends a script, but f(1)[2] has no member name and its value is used as
  // it stands.
  bool IsMemberAccess() const override { return !member_.empty(); }

 private:
  FormCalcTokenKind access_;
  FormCalcExpression object_;  // may be null
  CJXQ_WideView member_;
  std::unique_ptr<CXFA_FMIndexExpression> index_;
};

class CXFA_FMCallExpression final : public CXFA_FMSimpleExpression {
 public:
  CXFA_FMCallExpression(FormCalcExpression callee, FormCalcExpressions arguments);
  void EmitJavaScript(xfa::JavaScriptText& out) const override;

 private:
  // A built-in name is written in the runtime's spelling, so ABS becomes Abs, while f(1) stays a
  // plain JavaScript call. The argument of eval is FormCalc and passes through the runtime's
  // Translate first.
  void EmitBuiltIn(xfa::JavaScriptText& out, std::u16string_view name) const;

  FormCalcExpression callee_;
  FormCalcExpressions arguments_;
};

class CXFA_FMMethodCallExpression final : public CXFA_FMSimpleExpression {
 public:
  CXFA_FMMethodCallExpression(FormCalcExpression object, CJXQ_WideView method, FormCalcExpressions arguments);
  void EmitJavaScript(xfa::JavaScriptText& out) const override;
  bool IsMemberAccess() const override { return true; }

 private:
  void EmitCall(xfa::JavaScriptText& out) const;

  FormCalcExpression object_;
  CJXQ_WideView method_;
  FormCalcExpressions arguments_;
};

// A statement. When its value is wanted, it is the last of a function, which returns that value.
class CXFA_FMExpression {
 public:
  // Statements record no height, so whoever builds them must bound their nesting in another way;
  // they too are destroyed recursively.
  virtual ~CXFA_FMExpression() = default;
  // A wanted value goes into the result variable. In "if (a) 5", where the missing "then" leaves a
  // call of If followed by 5, the call is written bare and 5 is stored.
  virtual void EmitJavaScript(xfa::JavaScriptText& out, bool wants_value) const = 0;
};

using FormCalcStatement = std::unique_ptr<CXFA_FMExpression>;
using FormCalcStatements = std::vector<FormCalcStatement>;

// Also a "do" statement, which is no loop.
class CXFA_FMBlockExpression final : public CXFA_FMExpression {
 public:
  explicit CXFA_FMBlockExpression(FormCalcStatements statements) : statements_(std::move(statements)) {}
  void EmitJavaScript(xfa::JavaScriptText& out, bool wants_value) const override;

 private:
  FormCalcStatements statements_;
};

class CXFA_FMExpExpression final : public CXFA_FMExpression {
 public:
  explicit CXFA_FMExpExpression(FormCalcExpression expression) : expression_(std::move(expression)) {}
  void EmitJavaScript(xfa::JavaScriptText& out, bool wants_value) const override;

 private:
  FormCalcExpression expression_;
};

class CXFA_FMVarExpression final : public CXFA_FMExpression {
 public:
  CXFA_FMVarExpression(CJXQ_WideView name, FormCalcExpression value)
      : name_(name), value_(std::move(value)) {}
  void EmitJavaScript(xfa::JavaScriptText& out, bool wants_value) const override;

 private:
  CJXQ_WideView name_;
  FormCalcExpression value_;  // may be null
};

class CXFA_FMIfExpression final : public CXFA_FMExpression {
 public:
  CXFA_FMIfExpression(FormCalcExpression condition, FormCalcStatement then_branch,
                      FormCalcStatement else_branch)
      : condition_(std::move(condition)), then_(std::move(then_branch)), else_(std::move(else_branch)) {}
  void EmitJavaScript(xfa::JavaScriptText& out, bool wants_value) const override;

 private:
  // Null for "if ()", which is accepted although empty parentheses would not compile in
  // JavaScript.
  FormCalcExpression condition_;  // may be null
  FormCalcStatement then_, else_;
};

class CXFA_FMWhileExpression final : public CXFA_FMExpression {
 public:
  CXFA_FMWhileExpression(FormCalcExpression condition, FormCalcStatement body)
      : condition_(std::move(condition)), body_(std::move(body)) {}
  void EmitJavaScript(xfa::JavaScriptText& out, bool wants_value) const override;

 private:
  FormCalcExpression condition_;  // may be null
  FormCalcStatement body_;
};

class CXFA_FMForExpression final : public CXFA_FMExpression {
 public:
  struct Parts {
    CJXQ_WideView variable = {};
    FormCalcExpression start = {}, end = {};
    // True for "upto", false for "downto".
    bool goes_up = true;
    FormCalcExpression step = {};  // may be null
    FormCalcStatement body = {};
  };
  explicit CXFA_FMForExpression(Parts parts) : parts_(std::move(parts)) {}
  void EmitJavaScript(xfa::JavaScriptText& out, bool wants_value) const override;

 private:
  Parts parts_;
};

class CXFA_FMForeachExpression final : public CXFA_FMExpression {
 public:
  CXFA_FMForeachExpression(CJXQ_WideView variable, FormCalcExpressions values, FormCalcStatement body)
      : variable_(variable), values_(std::move(values)), body_(std::move(body)) {}
  void EmitJavaScript(xfa::JavaScriptText& out, bool wants_value) const override;

 private:
  CJXQ_WideView variable_;
  // At least one in a parsed script, since "in ()" is an error.
  FormCalcExpressions values_;
  FormCalcStatement body_;
};

// "break" and "continue"
class CXFA_FMBreakExpression final : public CXFA_FMExpression {
 public:
  explicit CXFA_FMBreakExpression(std::u16string_view word) : word_(word) {}
  void EmitJavaScript(xfa::JavaScriptText& out, bool wants_value) const override;

 private:
  std::u16string_view word_;
};

class CXFA_FMFunctionDefinition final : public CXFA_FMExpression {
 public:
  CXFA_FMFunctionDefinition(CJXQ_WideView name, std::vector<CJXQ_WideView> parameters,
                            FormCalcStatements body)
      : name_(name), parameters_(std::move(parameters)), body_(std::move(body)) {}
  // The last statement of the body gives the function's value, whatever wants_value says about the
  // definition itself.
  void EmitJavaScript(xfa::JavaScriptText& out, bool wants_value) const override;

 private:
  CJXQ_WideView name_;
  std::vector<CJXQ_WideView> parameters_;
  FormCalcStatements body_;
};

// The whole script.
std::u16string EmitProgram(const FormCalcStatements& statements);
