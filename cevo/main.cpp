#include "cevo/driver.h"
#include "common/tools/memory.h"

int main(int count, char** arguments) {
    growInLargePieces();
    return cevo::RunCompiler(count, arguments);
}
