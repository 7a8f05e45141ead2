#include "guide/guide.h"

int main(int count, char** arguments) {
    if (count != 4) {
        std::puts("Usage: make_guide <cmark-gfm> <repository> <output folder>");
        return 1;
    }
    try {
        Guide(arguments[1], arguments[3]).make(arguments[2]);
    } catch (const std::exception& error) {
        std::puts(error.what());
        return 1;
    }
}
