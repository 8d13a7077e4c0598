#include "editors/table/texts/calculate_cells.h"

// Not built yet.
bool CJXQPDF_TableCellCalcOperator::CalculateCells(CJXQPDF_TableEditHandle*, int) { return false; }
