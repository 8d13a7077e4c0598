// The texts that an XFA engine shows. Forms may compare them, so their wording stays as it is.

#include <algorithm>

#include "pdf/sdk/xfa_application.h"

namespace {

struct Message {
  int id;
  std::string_view text;
};

constexpr Message kMessages[] = {
    {1, "%ls validate failed"},
    {2, "Calculate Override"},
    {3, "Are you sure you want to modify this field?"},
    {4, "You are not allowed to modify this field."},
    {5, "Varko"},
    {6, "Image Files(*.bmp;*.jpg;*.png;*.gif;*.tif)|*.bmp;*.jpg;*.png;*.gif;*.tif|All Files(*.*)|*.*||"},
    {7, "unknown error is catched!"},
    {8, "Unable to set "},
    {9, " value!"},
    {10, "Invalid enumerated value: "},
    {11, "unsupport %s method."},
    {12, "unsupport %s property."},
    {13, "Invalid property set operation;"},
    {14, " doesn't have a default property"},
    {15, "Unable to set language value!"},
    {16, "Unable to set numPages value!"},
    {17, "Unable to set platform value!"},
    {18, "Unable to set validationsEnabled value!"},
    {19, "Unable to set variation value!"},
    {20, "Unable to set version value!"},
    {21, "Unable to set ready value!"},
    {22, "The element [%s] has violated its allowable number of occurrences"},
    {23, "Unable to set className value!"},
    {24, "Unable to set length value!"},
    {25, "unsupported char '%c'"},
    {26, "bad suffix on number"},
    {27, "expected identifier instead of '%s'"},
    {28, "expected '%s' instead of '%s'"},
    {29, "invalidate char '%c'"},
    {30, "'%s' redefinition "},
    {31, "invalidate token '%s'"},
    {32, "invalidate expression '%s'"},
    {33, "undefined identifier '%s'"},
    {34, "invalidate left-value '%s'"},
    {35, "compiler error"},
    {36, "can't modify the '%s' value"},
    {37, "function '%s' has not %d parameters"},
    {38, "expected 'endif' instead of '%s'"},
    {39, "unexpected expression '%s'"},
    {40, "condition is null"},
    {41, "illegal break"},
    {42, "illegal continue"},
    {43, "expected operator '%s' instead of '%s'"},
    {44, "divide by zero"},
    {45, "%s.%s can not covert to object"},
    {46, "can not found container '%s'"},
    {47, "can not found property '%s'"},
    {48, "can not found method '%s'"},
    {49, "can not found const '%s'"},
    {50, "can not direct assign value to object"},
    {51, "invalidate instruction"},
    {52, "expected number instead of '%s'"},
    {53, "validate access index '%s' out of array"},
    {54, "can not assign to %s"},
    {55, "can not found '%s' function"},
    {56, "'%s' doesn't an array"},
    {57, "out of range of '%s' array"},
    {58, "'%s' operator can not support array calculate"},
    {59, "'%s' function's %d argument can not be array"},
    {60, "'%s' argument expected a container"},
    {61, "an attempt was made to reference property '%ls' of a non-object in SOM expression %ls"},
    {62, "function '%s' is buildin"},
    {63, "%s : %s"},
    {64, "Index value is out of bounds"},
    {65, "Incorrect number of parameters calling method '%ls'"},
    {66, "Argument mismatch in property or function argument"},
    {67, "Invalid enumerated value: %s"},
    {68, "Invalid append operation: %s cannot have a child element of %s"},
    {69, "SOM expression returned list when single result was expected"},
    {70, "'%ls' doesn't have property '%ls'"},
    {71, "Invalid node type : '%s'"},
    {72, "The element [%ls] has violated its allowable number of occurrences"},
    {73, "Server does not permit"},
    {94, "Message limit exceeded. Remaining %d validation errors not reported."},
    {95, "%ls cannot be left blank. To ignore validations for %ls, click Ignore."},
    {96, "%ls cannot be left blank."},
    {97, "The value you entered for %ls is invalid. To ignore validations for %ls, click Ignore."},
    {98, "The value you entered for %ls is invalid."},
    {99, "Out of memory"},
    {100, "'%ls' has no file that it may use"},
};

}  // namespace

std::string_view CPDFXFA_App::LoadString(int id) const {
  const Message* found = std::ranges::find(kMessages, id, &Message::id);
  return found == std::end(kMessages) ? std::string_view() : found->text;
}
