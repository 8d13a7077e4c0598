#pragma once

class CJXQPDF_FormControl;
class CJXQPDF_FormField;
class CJXQPDF_FormNotify;
class CJXQPDF_InterForm;

namespace pdf {

// Whether a change is reported, and can be refused.
enum class Notify : bool { No, Yes };

}  // namespace pdf
