#pragma once

class CVQZ_PDFAnnotHandle;
class CVQZ_PDFDocLoader;
class CVQZ_PDFDocument;
class CVQZ_PDFPage;
class CVQZ_PDFPageData;

namespace pdf {
class DocumentHelpers;
class FormFillHolder;
class PageElementEditor;
class PageLoad;
class PageText;
struct HostCallbacks;
struct ObjectEvent;
}  // namespace pdf
