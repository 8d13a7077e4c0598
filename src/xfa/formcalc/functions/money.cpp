// Loans and savings. Periods count as whole ones: two and a half pay three times.

#include <algorithm>
#include <cmath>

#include "xfa/formcalc/functions/groups.h"

namespace {

using enum xfa::Domain;
using xfa::Value;

// What one unit becomes.
double Growth(double rate, double periods) { return std::pow(1 + rate, std::ceil(periods)); }

// The yearly rate in percent at which regular payments pay off a loan; null if the search does not end.
Value Apr(double principal, double payment, double periods) {
  // Newton's method on the rate per period. It starts from this estimate and seeks the zero of the
  // payment that a rate calls for, less the real one, both as shares of the principal.
  double rate = 2 * (periods * payment - principal) / (periods * principal);
  for (int step = 0; step < 100; ++step) {
    const double growth = Growth(rate, periods);
    const double error = rate * growth / (growth - 1) - payment / principal;
    // The negated test also stops on NaN. For 1200 paid off in 12 payments of 100, rate starts at
    // 0, error is 0/0, and the answer is 0.
    if (!(std::abs(error) > 1e-8)) return rate * 12;
    // The derivative of growth by the rate, for whole periods; slope then follows by the quotient
    // rule.
    const double inner = periods * growth / (rate + 1);
    const double slope =
        ((rate * inner + growth) * (growth - 1) - rate * growth * inner) / ((growth - 1) * (growth - 1));
    // A flat curve gives no next step.
    if (slope == 0) return nullptr;
    rate -= error / slope;
  }
  return nullptr;
}

// Solves present * (1 + rate)^n = future for n and does not round it: 100 becomes 200 at 0.1 after
// about 7.27 periods.
double Cterm(double rate, double future, double present) {
  return std::log(future / present) / std::log(1 + rate);
}

// What regular payments grow to. Without interest they just add up.
double FutureValue(double payment, double rate, double periods) {
  // The formula below would divide zero by zero. With interest, two payments of 100 at 0.1 give
  // 100 * 0.21 / 0.1 = 210, the last one earning nothing.
  if (rate == 0) return payment * periods;
  return payment * (Growth(rate, periods) - 1) / rate;
}

double PresentValue(double payment, double rate, double periods) {
  if (rate == 0) return payment * periods;
  return payment * (1 - 1 / Growth(rate, periods)) / rate;
}

// The inverse of PresentValue for a rate above zero; at zero it would be 0/0.
double Payment(double principal, double rate, double periods) {
  const double growth = Growth(rate, periods);
  return principal * rate * growth / (growth - 1);
}

double Rate(double future, double present, double periods) {
  return std::pow(future / present, 1 / periods) - 1;
}

// The inverse of FutureValue: payments of 100 at 0.1 reach 210 after log(1.21) / log(1.1) = 2
// periods.
double Term(double payment, double rate, double future) {
  return std::log(1 + rate * (future / payment)) / std::log(1 + rate);
}

// A loan with monthly payments, seen from one month to another.
class LoanSpan {
 public:
  LoanSpan(double principal, double yearly_rate, double payment, double first, double months)
      : principal_(principal), rate_(yearly_rate / 12), payment_(payment) {
    const double share = payment / principal;
    // The full payments until the debt is gone. For 1000 at 0.12 a year and 100 a month this is
    // 10.58, cut to 10. If the payment does not exceed the first month's interest, the logarithm
    // yields NaN or infinity, which the test for end_ catches.
    const double duration =
        std::trunc((std::log10(share) - std::log10(share - rate_)) / std::log10(1 + rate_));
    start_ = std::max(0.0, std::ceil(first - 1));
    end_ = std::isfinite(duration) ? std::min(duration, std::trunc(first + months - 1)) : 0;
    // A span that begins after the last payment becomes empty, not negative.
    end_ = std::max(start_, end_);
  }

  bool GrowsForEver() const { return rate_ * principal_ > payment_; }
  double PaidOff() const { return end_ > start_ ? DebtAfter(start_) - DebtAfter(end_) : 0; }
  // What was paid in the span, less what lowered the debt. In the example above, months 1 to 3 pay
  // 300, of which 272.71 is principal and 27.29 interest.
  double Interest() const { return (end_ - start_) * payment_ - PaidOff(); }

 private:
  double DebtAfter(double months) const {
    const double growth = std::pow(1 + rate_, months);
    return principal_ * growth - payment_ * (growth - 1) / rate_;
  }

  double principal_, rate_, payment_;
  double start_ = 0, end_ = 0;  // in months from the beginning
};

double InterestPart(double principal, double rate, double payment, double first, double months) {
  const LoanSpan span(principal, rate, payment, first, months);
  return span.GrowsForEver() ? 0 : span.Interest();
}

double PrincipalPart(double principal, double rate, double payment, double first, double months) {
  const LoanSpan span(principal, rate, payment, first, months);
  // Here a debt that never shrinks is an error, while InterestPart answers 0.
  if (span.GrowsForEver()) ThrowScriptError(xfa::kMessageArgumentMismatch);
  return span.PaidOff();
}

// What later payments are worth today.
Value NetPresentValue(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  for (const Value& argument : arguments) {
    if (runtime.IsEmptyValue(argument)) return nullptr;
  }
  const double rate = runtime.ToDoubleValue(arguments[0]);
  // Written so that NaN is refused too.
  if (!(rate > 0)) ThrowScriptError(xfa::kMessageArgumentMismatch);
  double sum = 0;
  double growth = 1;
  // growth is raised before it divides, so even the first payment is discounted by one period: 110
  // and 121 at 0.1 give 100 + 100.
  for (const Value& payment : arguments.subspan(1))
    sum += runtime.ToDoubleValue(payment) / (growth *= 1 + rate);
  return sum;
}

// The domains stand in the order of the parameters. FV and PV admit a rate of zero and handle it
// apart.
constexpr xfa::FormCalcFunction kMoney[] = {
    xfa::Call<Apr>(u"Apr", {kPositive, kPositive, kPositive}),
    xfa::Call<Cterm>(u"Cterm", {kPositive, kPositive, kPositive}, u"CTerm"),
    xfa::Call<FutureValue>(u"FV", {kPositive, kNotNegative, kPositive}),
    xfa::Call<InterestPart>(u"Ipmt", {kPositive, kPositive, kPositive, kNotNegative, kNotNegative}, u"IPmt"),
    xfa::CallWith<NetPresentValue>(u"NPV", 3),
    xfa::Call<Payment>(u"Pmt", {kPositive, kPositive, kPositive}),
    xfa::Call<PrincipalPart>(u"PPmt", {kPositive, kPositive, kPositive, kNotNegative, kNotNegative}),
    xfa::Call<PresentValue>(u"PV", {kPositive, kNotNegative, kPositive}),
    xfa::Call<Rate>(u"Rate", {kPositive, kNotNegative, kPositive}),
    xfa::Call<Term>(u"Term", {kPositive, kPositive, kPositive}),
};

}  // namespace

std::span<const xfa::FormCalcFunction> xfa::GetMoneyFunctions() { return kMoney; }
