/*
 * Declares the wrapper and helper types by name, so that headers can refer to them without
 * including their definitions.
 */
#pragma once

#include <memory>

class CVQZ_PDFAnnotHandle;
class CVQZ_PDFDocLoader;
class CVQZ_PDFDocument;
class CVQZ_PDFPage;

namespace pdf {

class DocumentHelpers;
class FormFillHolder;
class PageElementEditor;
class PageLoad;
class PageText;
class PageTextFind;
enum class PageElement;
struct HostCallbacks;
struct ObjectEvent;

using PagePtr = std::shared_ptr<CVQZ_PDFPage>;

}  // namespace pdf
