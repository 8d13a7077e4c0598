#pragma once

#include <memory>
#include <type_traits>
#include <utility>

namespace base {

// Something callable, borrowed for one call: a parameter type that takes any lambda without allocating and
// without making the callee a template. Never keep one.
template <class Signature>
class FunctionRef;

template <class Result, class... Arguments>
class FunctionRef<Result(Arguments...)> {
 public:
  template <class Callable>
  requires(!std::is_function_v<Callable> && std::is_invocable_r_v<Result, const Callable&, Arguments...>)
      FunctionRef(const Callable& callable)
      : target_{.object = std::addressof(callable)},
        call_([](Target target, Arguments... arguments) -> Result {
          return (*static_cast<const Callable*>(target.object))(std::forward<Arguments>(arguments)...);
        }) {}

  FunctionRef(Result (*function)(Arguments...))
      : target_{.function = function}, call_([](Target target, Arguments... arguments) -> Result {
          return target.function(std::forward<Arguments>(arguments)...);
        }) {}

  Result operator()(Arguments... arguments) const {
    return call_(target_, std::forward<Arguments>(arguments)...);
  }

 private:
  union Target {
    const void* object;
    Result (*function)(Arguments...);
  };

  Target target_;
  Result (*call_)(Target, Arguments...);
};

}  // namespace base
