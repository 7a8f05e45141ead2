#pragma once
// The web engine, which starts when the first of its two profiles is asked for. Neither stores anything.

class QWebEngineProfile;

// Throws a ComError in a program without windows.
void startWebEngine();

// What has been left to deleteLater so far is deleted at the latest when the application ends.
void deleteAtTheEnd();

// Has our scheme and local files, the font of the windows, and no network.
QWebEngineProfile& formProfile();
// Has http and https, and no scripts.
QWebEngineProfile& webProfile();
