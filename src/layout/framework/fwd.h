/*
 * Declares framework types by name alone, for headers that need only pointers or references to
 * them.
 */
#pragma once

class CJXQPDF_Page;
class IJXQPDF_OCContext;

namespace layout {

class CJXQDFLR_CompositeProcessor;
class CJXQDFLR_FontUtils;
class CJXQDFLR_RecognizeContext;
class IJXQDFLR_CallBack;
class IJXQDFLR_UserTask;
class RecognitionObserver;
struct CJXQDFLR_RecognizeOptions;
struct CJXQDFLR_Rect;
struct DocumentMemory;

}  // namespace layout
