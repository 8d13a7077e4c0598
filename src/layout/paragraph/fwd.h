/*
 * Declares the paragraph types by name, for code that needs only pointers or references.
 */
#pragma once

namespace layout {

class CJXQDFLR_StatisticLine;
class CJXQDFLR_TBPOrganizer;
class CJXQDFLR_TBPRecognizer;
class CJXQDFLR_TBPRecord;
class CJXQDFLR_TBPSubProcessor;
class LineContent;
class RecordTable;
struct CJXQDFLR_TextBlockProcessorState;

}  // namespace layout
