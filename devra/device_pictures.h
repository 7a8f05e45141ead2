#pragma once
// The small picture at the start of a row: a box with a network socket, and a sign for what its application does. An
// arrow before it marks the host's current device.

#include "devra/explorer/device_entry.h"

#include <QIcon>

constexpr QSize devicePictureSize{35, 16};

QIcon iconOf(DevicePicture picture, bool isCurrent);
QString descriptionOf(DevicePicture picture, bool isCurrent); // for those who can't see it
