#pragma once
// Opens, finds and closes the documents. Lines count from 0.

#include "vexa/shell/documents/document_template.h"

namespace vexa {

class CVEXAApp;

class CVexaDocManager {
public:
    explicit CVexaDocManager(CVEXAApp& application);
    void addCommands();

    std::span<CVexaDocTemplate> templates() { return templates_; }
    CVexaDocTemplate& GetTemplateByKind(std::string_view kind);           // the binary one for an unknown kind
    CVexaDocTemplate* GetTemplateByExtension(std::string_view extension); // ".kbs"; null for an unknown one
    CVexaDocTemplate& templateForFile(std::string_view name);             // by its extension, else the binary one

    // They open the document or bring it to the front; null when that can't be done.
    CVexaDocument* OpenItem(IPlixItem& item);
    CVexaDocument* OpenDocumentByPath(std::string_view path);
    CVexaDocument* ShowSourceLine(std::string_view path, int line, CVexaDocument::LineOptions options);
    void showExecutionPoint();                 // again, when one may have gone elsewhere
    CVexaDocument* GetActiveOrFirstBasicDoc(); // neither a page nor a header counts as one
    // Without bringing it to the front, unless it is the first.
    CVexaDocument* openBehind(IPlixItem& item);

    std::vector<CVexaDocument*> all() const; // in the order in which they were opened
    CVexaDocument* FindOpenDocument(std::string_view path) const;
    CVexaDocument* documentOf(IPlixItem& item) const;
    bool IsAnyModified() const; // or the project

    CVexaDocument* GetActiveDocument() const { return active_; }
    const LanguageDefinition& GetActiveLanguage() const; // BASIC without an active source
    void activate(CVexaDocument* document);
    void FocusActiveView();

    bool reload(CVexaDocument& document);
    bool ReopenLibraryDocuments();
    void ClearJumpMarkers();
    void SetFileExtensionInTab(bool isShown);

    // Asks about each that was changed, and once about all whose files are gone; false when the user cancels.
    bool SaveModified(const std::vector<CVexaDocument*>& documents);
    // They ask likewise.
    bool close(CVexaDocument& document);
    bool CloseAllDocuments(bool allButActive);
    void closeWithoutAsking(CVexaDocument& document);
    void closeWithoutAsking();

    Notification<CVexaDocument&> opened, closing, titleChanged;
    Notification<CVexaDocument*> activated; // null when the last one has gone

private:
    CVexaDocument* create(IPlixItem& item);
    void updateReadOnly(CVexaDocument& document);

    CVEXAApp& app_;
    std::vector<CVexaDocTemplate> templates_ = RegisterTemplates();
    std::vector<std::unique_ptr<CVexaDocument>> documents_;
    std::vector<CVexaDocument*> activations_; // the latest last
    CVexaDocument* active_ = nullptr;
    Listening listening_;
};

}
