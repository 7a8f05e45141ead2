#pragma once

namespace cevo {

// One run of the program. Gives its exit code: -1 for a wrong command line, -2 for an error in what is compiled, and
// the result of ReportComError when a component fails.
int RunCompiler(int count, const char* const* arguments);

}
