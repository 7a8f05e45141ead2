#pragma once
// The values of scripts and pages as VARIANTs, and back.

#include "system/automation.h"

#include <QJsonValue>

Variant toVariant(const QJsonValue& value);
QJsonValue fromVariant(const VARIANT& value);

// ["list", [values]]
QJsonValue listValue(const QJsonArray& values);

// A shared array of numbers or of texts as a SAFEARRAY; empty for all else.
Variant toSafeArray(const QJsonValue& value);
