#include "vexa/project/dialogs/icon_file.h"

#include "system/files.h"
#include "vexa/core/scope_exit.h"

#include <QBuffer>
#include <QImageReader>

namespace vexa {

QIcon readIcon(const std::string& path) {
    constexpr int mostBytes = 1 << 20, mostMegabytes = 1, mostPictures = 16;
    QByteArray bytes(mostBytes, Qt::Uninitialized);
    try {
        const std::span content(reinterpret_cast<uint8_t*>(bytes.data()), size_t(mostBytes));
        bytes.truncate(qsizetype(files::Input(path).read(0, content)));
    } catch (const errors::SystemError&) {
        return {};
    }
    const ScopeExit restored([limit = QImageReader::allocationLimit()] { QImageReader::setAllocationLimit(limit); });
    QImageReader::setAllocationLimit(mostMegabytes); // for one picture, however small its file

    QBuffer buffer(&bytes);
    QImageReader reader(&buffer, "ico");
    reader.setAutoDetectImageFormat(false);
    QIcon icon;
    for (int picture = 0; picture < mostPictures && reader.jumpToImage(picture); ++picture)
        if (const QImage image = reader.read(); !image.isNull()) icon.addPixmap(QPixmap::fromImage(image));
    return icon;
}

}
