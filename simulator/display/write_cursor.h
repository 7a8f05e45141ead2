#pragma once
// Fills a rectangle of the display pixel by pixel, row after row.

#include "simulator/panel/panel.h"

class WriteCursor {
public:
    explicit WriteCursor(Panel& panel) : panel_(panel) {}

    // From the first column and row; the last ones are included. With bottomUp the rows run from the last to the first.
    void SetWriteWindow(int firstColumn, int firstRow, int lastColumn, int lastRow, bool bottomUp = false) {
        first_ = column_ = firstColumn;
        last_ = lastColumn;
        row_ = bottomUp ? lastRow : firstRow;
        end_ = bottomUp ? firstRow - 1 : lastRow + 1;
        step_ = bottomUp ? -1 : 1;
    }
    // Pixels behind the last row are lost.
    void WritePixel(Panel::Colour colour) {
        if (first_ > last_ || step_ * (end_ - row_) <= 0) return;
        panel_.SetLcdPixel(column_, row_, colour);
        if (column_++ < last_) return;
        column_ = first_;
        row_ += step_;
    }

private:
    Panel& panel_;
    int first_ = 0, last_ = -1, column_ = 0, row_ = 0, end_ = 0, step_ = 1;
};
