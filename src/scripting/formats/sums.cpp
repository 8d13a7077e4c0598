/*
 * Applies a named operation to two numbers or to a whole list. Both entries look the name up with
 * OperationOf and run Combine, which only adds up for an average, so each entry divides afterwards
 * by its own count. Lists of field names given as one text are taken apart here as well.
 */
#include "scripting/formats/sums.h"

#include <algorithm>
#include <cmath>

namespace scripting {
namespace {

enum class SimpleOperation { None, Sum, Product, Average, Least, Most };

SimpleOperation OperationOf(CJXQ_WideString name) {
  name.MakeUpper();
  if (name == u"SUM") return SimpleOperation::Sum;
  if (name == u"PRD") return SimpleOperation::Product;
  if (name == u"AVG") return SimpleOperation::Average;
  if (name == u"MIN") return SimpleOperation::Least;
  return name == u"MAX" ? SimpleOperation::Most : SimpleOperation::None;
}

double Combine(SimpleOperation operation, double a, double b) {
  switch (operation) {
    case SimpleOperation::Sum:
    case SimpleOperation::Average:
      return a + b;
    case SimpleOperation::Product:
      return a * b;
    case SimpleOperation::Least:
      return a < b ? a : b;
    case SimpleOperation::Most:
      return a > b ? a : b;
    case SimpleOperation::None:
      break;
  }
  return a;
}

}  // namespace

double CombineSimple(std::u16string_view operation, double a, double b) {
  const SimpleOperation known = OperationOf(operation);
  return Combine(known, a, b) / (known == SimpleOperation::Average ? 2 : 1);
}

double CalculateSimple(std::u16string_view operation, std::span<const double> numbers) {
  const SimpleOperation known = OperationOf(operation);
  // With no numbers at all this start is the result: 1 for a product, otherwise 0.
  double result = known == SimpleOperation::Product ? 1 : 0;
  // Starting from 0, the least of 3 and 5 would be 0.
  if (!numbers.empty() && (known == SimpleOperation::Least || known == SimpleOperation::Most))
    result = numbers[0];
  for (const double number : numbers) result = Combine(known, result, number);
  if (known == SimpleOperation::Average && !numbers.empty()) result /= static_cast<double>(numbers.size());

  constexpr double kDecimals = 1e6;
  const double scaled = result * kDecimals;
  // 0.1 + 0.2 becomes 0.3 here. Adding 0.49 sends an exact half down. If scaling overflows, the
  // result stays unrounded.
  return std::isfinite(scaled) ? std::floor(scaled + 0.49) / kDecimals : result;
}

std::vector<CJXQ_WideString> SplitFieldNames(std::u16string_view names) {
  std::vector<CJXQ_WideString> result;
  while (!names.empty()) {
    const size_t end = std::min(names.find(u','), names.size());
    CJXQ_WideString name(names.substr(0, end));
    name.TrimLeftChar(u' ');
    name.TrimRightChar(u' ');
    result.push_back(std::move(name));
    // "a,,b" gives an empty name in the middle, while "a," gives just "a".
    names.remove_prefix(std::min(end + 1, names.size()));
  }
  return result;
}

}  // namespace scripting
