/*
 * Reads content along one cursor, in two ways. ReadStatement puts operands on the caller's stack
 * until an operator comes, which avoids building an object for each number, name or string.
 * ReadObject builds whole objects, and ReadStatement turns to the same code for dictionaries.
 * Every step starts with NextWord and leaves the cursor behind what it has read, so an opening
 * bracket is already consumed when the reader for its contents begins.
 */
#include "pdf/page/content/content_lexer.h"

#include <charconv>
#include <cmath>

#include "base/limits.h"
#include "base/number_text.h"
#include "base/work_limits.h"
#include "pdf/core/objects/name_and_text_codec.h"

using Kind = ContentOperand::Kind;
using pdf::Token;
using pdf::TokenKind;

namespace {

// Rounding to single precision shifts a number by about 6e-8 of its size, well within this.
constexpr double kRounding = 1e-6;  // of a number in single precision

bool IsConstant(std::string_view keyword) {
  return keyword == "true" || keyword == "false" || keyword == "null";
}

// The end of the text counts as well, so an array that is never closed keeps the elements read so
// far.
bool EndsArray(const Token& token) { return token.kind == TokenKind::None || token.text == "]"; }

pdf::ObjectPtr MakeString(std::string_view bytes, bool is_hex) { return NewPdfString(bytes, is_hex); }

}  // namespace

std::string_view CJXQPDF_ContentLexer::ReadStatement(pdf::OperandStack& operands) {
  operands.ClearOperands();
  while (true) {
    const Token token = NextWord();
    if (token.kind == TokenKind::Number) {
      // The place in the text is stored with the number, so that GetExactNumber can read the
      // digits again. It holds only for this content.
      operands.AddNumberOperand(ParseNumber(token.text).real,
                                static_cast<uint32_t>(token.text.data() - cursor_.text().data()),
                                static_cast<uint32_t>(token.text.size()));
    } else if (token.kind == TokenKind::None ||
               (token.kind == TokenKind::Keyword && !IsConstant(token.text))) {
      return token.text;
    } else if (token.text == "[") {
      ReadArrayOperand(operands);
    } else if (token.text == "<<") {
      operands.AddDictionaryOperand(ReadDictionary());
    } else {
      operands.Push(ReadSimpleOperand(token, operands));
    }
  }
}

double CJXQPDF_ContentLexer::GetExactNumber(const ContentOperand& operand) const {
  // A size of 0 means that no place in the text is known, so the stored number is the best there
  // is.
  if (operand.kind != Kind::Number || operand.size == 0) return operand.number;
  const std::string_view text = cursor_.text().substr(operand.start, operand.size);
  double number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed);
  // Damaged numbers are read in a way of our own.
  const bool is_same = std::abs(number - double{operand.number}) <= kRounding * std::abs(number);
  return is_same ? number : operand.number;
}

ContentOperand CJXQPDF_ContentLexer::ReadSimpleOperand(const Token& token, pdf::OperandStack& operands) {
  if (token.kind == TokenKind::Number) return {Kind::Number, ParseNumber(token.text).real};
  if (token.text == "(") return ReadLiteralOperand(operands);
  if (token.text == "<") return operands.StoreBytes(Kind::String, pdf::ReadHexString(cursor_));
  // What is left, such as true, null or a stray bracket, becomes an operand of kind Other.
  if (token.kind != TokenKind::Name) return {};

  const std::string_view name = token.text.substr(1);
  if (name.find('#') == std::string_view::npos) return operands.StoreBytes(Kind::Name, name);
  return operands.StoreBytes(Kind::Name, PdfNameDecode(name));
}

ContentOperand CJXQPDF_ContentLexer::ReadLiteralOperand(pdf::OperandStack& operands) {
  // Most strings need no decoding.
  const std::string_view rest = cursor_.Rest();
  size_t size = 0;
  while (size < rest.size() && rest[size] != ')' && rest[size] != '(' && rest[size] != '\\') ++size;
  // A nested bracket, an escape or a missing end needs the full reader. The cursor has not moved
  // yet, so that one starts at the beginning of the string.
  if (size == rest.size() || rest[size] != ')') {
    return operands.StoreBytes(Kind::String, pdf::ReadLiteralString(cursor_));
  }
  // For "(The)" the size is 3, and one more steps over the closing bracket.
  cursor_.Seek(cursor_.position() + size + 1);
  return operands.StoreBytes(Kind::String, rest.substr(0, size));
}

// Arrays among operands do not nest: an inner "[" is passed over, and the first "]" ends the array.
void CJXQPDF_ContentLexer::ReadArrayOperand(pdf::OperandStack& operands) {
  operands.AddArrayOperand();
  for (Token token = NextWord(); !EndsArray(token); token = NextWord()) {
    if (token.text == "<<") {
      // Read only to move the cursor past it; the result is dropped.
      ReadDictionary();
    } else if (const ContentOperand element = ReadSimpleOperand(token, operands);
               element.kind != Kind::Other) {
      // Elements of kind Other are left out and those after them move up: [1 null 2] holds 1 and
      // 2.
      operands.AddElement(element);
    }
  }
}

pdf::ObjectPtr CJXQPDF_ContentLexer::ReadObject() {
  return ReadObject(NextWord(), /*allow_nested_arrays=*/true);
}

pdf::ObjectPtr CJXQPDF_ContentLexer::ReadObject(const Token& token, bool allow_nested_arrays) {
  if (token.kind == TokenKind::Number) return std::make_unique<CJXQPDF_Number>(token.text);
  if (token.kind == TokenKind::Name) return NewPdfName(PdfNameDecode(token.text.substr(1)));
  if (token.text == "(") return MakeString(pdf::ReadLiteralString(cursor_), /*is_hex=*/false);
  if (token.text == "<") return MakeString(pdf::ReadHexString(cursor_), /*is_hex=*/true);
  if (token.text == "<<") return ReadDictionary();
  if (token.text == "[") return ReadArray(allow_nested_arrays);
  // Must come before the test for constants, which accepts null too and would turn it into false.
  if (token.text == "null") return NewPdfNull();
  if (IsConstant(token.text)) return std::make_unique<CJXQPDF_Boolean>(token.text == "true");
  return nullptr;
}

std::unique_ptr<CJXQPDF_Array> CJXQPDF_ContentLexer::ReadArray(bool allow_nested_arrays) {
  // Arrays and dictionaries share this count, since they can contain each other; it bounds the
  // recursion, and with it the use of the stack.
  const base::DepthGuard level(nesting_, base::limits::kMaxOperandNesting);
  if (!level) return nullptr;
  std::unique_ptr<CJXQPDF_Array> array = NewPdfArray();
  for (Token token = NextWord(); !EndsArray(token); token = NextWord()) {
    // Without nesting the first "]" ends the array: of "[1 [2] 3]" it takes 1 and 2, and leaves
    // "3]" to be read next.
    if (token.text == "[" && !allow_nested_arrays) continue;
    pdf::ObjectPtr element = ReadObject(token, allow_nested_arrays);
    // Surplus elements are still read, so that the cursor ends up behind the array.
    if (array->size() < base::limits::kMaxOperandArrayElements) array->Add(std::move(element));
  }
  return array;
}

std::unique_ptr<CJXQPDF_Dictionary> CJXQPDF_ContentLexer::ReadDictionary() {
  const base::DepthGuard level(nesting_, base::limits::kMaxOperandNesting);
  if (!level) return nullptr;
  std::unique_ptr<CJXQPDF_Dictionary> dictionary = NewPdfDictionary();
  for (Token key = NextWord(); key.text != ">>"; key = NextWord()) {
    // Content may hold no references; the rest of one is passed over.
    if (key.kind == TokenKind::Number || key.text == "R") continue;
    pdf::ObjectPtr value = key.kind == TokenKind::Name ? ReadObject() : nullptr;
    // A key that is no name, or one without a readable value, gives up the whole dictionary. This
    // also ends the loop at the end of the text.
    if (!value) return nullptr;
    // A bare "/" has its value read but not stored.
    if (key.text.size() > 1) dictionary->SetFor(PdfNameDecode(key.text.substr(1)), std::move(value));
  }
  return dictionary;
}

std::optional<size_t> CJXQPDF_ContentLexer::SkipPastKeyword(std::string_view keyword) {
  while (true) {
    // Taken before the word is read, so that the result leaves out the keyword and the space
    // before it.
    const size_t end_of_previous = GetPosition();
    const Token token = NextWord();
    if (token.kind == TokenKind::None) return std::nullopt;
    if (token.text == keyword) return end_of_previous;
    // Passing over whole objects hides keywords inside them: searching "(EMC) EMC" for EMC returns
    // 5, not a place within the string.
    if (token.kind == TokenKind::Delimiter) ReadObject(token, /*allow_nested_arrays=*/false);
  }
}
