#pragma once
// The two functions of ours that engine.js calls. An engine reaches C++ only through Qt's meta-objects.

#include <QObject>
#include <functional>

class Gate : public QObject {
    Q_OBJECT

public:
    Q_INVOKABLE QString ask(const QString& request, bool hasNews) { return answer(request, hasNews); }
    Q_INVOKABLE QString task() const { return nextTask; }

    std::function<QString(const QString& request, bool hasNews)> answer;
    QString nextTask;
};
