#include "vexa/editor/items/images.h"

#include "common/look/look.h"
#include "vexa/editor/items/code_items.h"
#include "vexa/shell/widgets/small_icons.h"

#include <QPainter>
#include <map>

namespace vexa {

namespace {

constexpr QColor code{142, 68, 173}, data = look::colours::accent, types{211, 110, 0}, platform{0, 131, 143};
constexpr QColor unused = look::colours::disabledText;

// The theme has no pictures for a constant and an event.
QIcon pi(const QColor& colour) {
    return paintedIcon([&](QPainter& painter) {
        for (const QRect stroke : {QRect(3, 4, 10, 1), QRect(5, 4, 1, 9), QRect(10, 4, 1, 9), QRect(10, 12, 3, 1)})
            painter.fillRect(stroke, colour);
    });
}

QIcon bolt(const QColor& colour, bool isFilled) {
    return paintedIcon([&](QPainter& painter) {
        painter.setPen(QPen(colour, 1, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        if (isFilled) painter.setBrush(colour);
        painter.drawPolygon(QPolygonF({{9.5, 2}, {4, 8.5}, {7.5, 8.5}, {6.5, 14}, {12, 6.5}, {8.5, 6.5}}));
    });
}

QIcon draw(CodeImage image) {
    switch (image) {
    case CodeImage::none: break;
    case CodeImage::object: return look::icon("code-class", platform);
    case CodeImage::unusedObject: return look::icon("code-class", unused);
    case CodeImage::procedure: return look::icon("code-function", code);
    case CodeImage::syscall:
    case CodeImage::method: return look::icon("code-function", platform);
    case CodeImage::unusedSyscall:
    case CodeImage::unusedMethod: return look::icon("code-function", unused);
    case CodeImage::event: return bolt(look::colours::waiting, true);
    case CodeImage::unhandledEvent: return bolt(unused, false);
    case CodeImage::property: return look::icon("configure", platform);
    case CodeImage::unusedProperty: return look::icon("configure", unused);
    case CodeImage::variable: return look::icon("code-variable", data);
    case CodeImage::type: return look::icon("code-typedef", types);
    case CodeImage::unusedType: return look::icon("code-typedef", unused);
    case CodeImage::enumeration: return look::icon("enum", types);
    case CodeImage::constant: return pi(look::colours::good);
    case CodeImage::unusedConstant: return pi(unused);
    case CodeImage::callers: return look::icon("document-import", code);
    case CodeImage::callees: return look::icon("document-export", code);
    case CodeImage::project: return smallIcon("project-development");
    case CodeImage::expression: return look::icon("code-block", data);
    case CodeImage::member: return look::icon("code-variable", look::colours::quietText);
    case CodeImage::blank: return look::icon("folder", Qt::transparent);
    case CodeImage::folder: return smallIcon("folder");
    }
    return {};
}

}

CodeImage imageOf(IKvSrcItem& item) {
    switch (KindOf(item)) {
    case EKvSrcItem_Type: {
        const EKvType type = typeKindOf(item);
        return type == EKvType_Enum || type == EKvType_EnumH ? CodeImage::enumeration : CodeImage::type;
    }
    case EKvSrcItem_Const: return CodeImage::constant;
    case EKvSrcItem_Variable: return CodeImage::variable;
    case EKvSrcItem_Function:
        return handlesEvent(*Ref(&item).as<IKvFunction>()) ? CodeImage::event : CodeImage::procedure;
    default: return CodeImage::none;
    }
}

QIcon codeIcon(CodeImage image, bool isMarked) {
    // Never destroyed: pictures can't outlive the application.
    static auto& icons = *new std::map<std::pair<CodeImage, bool>, QIcon>;
    const auto [entry, isNew] = icons.try_emplace({image, isMarked});
    if (isNew) entry->second = isMarked ? withMark(codeIcon(image)) : draw(image);
    return entry->second;
}

// A yellow triangle with an exclamation mark.
QIcon withMark(const QIcon& icon) {
    return paintedIcon([&](QPainter& painter) {
        painter.drawPixmap(0, 0, 16, 16, icon.pixmap({painter.device()->width(), painter.device()->height()}, 1));
        painter.setPen(QPen(look::colours::paper, 1, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.setBrush(QColor(253, 188, 25));
        painter.drawPolygon(QPolygonF({{10.5, 5}, {16.5, 16.5}, {4.5, 16.5}}));
        painter.fillRect(10, 9, 1, 4, look::colours::text);
        painter.fillRect(10, 14, 1, 1, look::colours::text);
    });
}

}
