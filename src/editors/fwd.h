/*
 * Declares the edit handles and the classes that work with them, so that headers can name them in
 * pointers and references without including their definitions.
 */
#pragma once

class CJXQPDF_EditAlignment;
class CJXQPDF_EditDrawDevice;
class CJXQPDF_EditHandle;
class CJXQPDF_EditManager;
class CJXQPDF_ImageEditHandle;
class CJXQPDF_MixedEditHandle;
class CJXQPDF_PathEditHandle;
class CJXQPDF_ScannedTextEditHandle;
class CJXQPDF_ShadingEditHandle;
class CJXQPDF_TableEditHandle;
class CJXQPDF_TextEditHandle;
class EditClipboard;
class EditHandleLayerOrder;
class EditHandleRegistry;
class EditUndoRecorder;
class IJXQPDF_EditorBase;
class CJXQPDF_PageSectionEdit;

using IJXQPDF_PageSectionEdit = CJXQPDF_PageSectionEdit;
