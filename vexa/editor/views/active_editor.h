#pragma once
// The way from documents to their editors. Each gives null, or nothing, for a document without text.

#include <string>

namespace vexa {

class CSourceEditCtrl;
class CSourceEditCtrlBase;
class CVexaDocument;

CSourceEditCtrlBase* editorOf(const CVexaDocument* document);
CSourceEditCtrl* sourceEditorOf(const CVexaDocument* document);
CSourceEditCtrlBase* GetActiveEditor();

std::string GetEditorSelectionOrWord();
void GoToLineInActiveEditor(int line);

}
