#include "cevo/errors.h"

#include <algorithm>

namespace cevo {

namespace {

struct Message {
    int code;
    std::string_view text;
};

constexpr Message messages[] = {
    {1201, "file '%s' not found"},
    {1202, "invalid 'bstruct' specifier : '%s' is not a 'struct'"},
    {1203, "invalid union member type: '%s' is not a POD-type"},
    {1204, "cannot cast constant to pointer"},
    {1205, "'%s' not implemented yet"},
    {1206, "type '%s' cannot be used here"},
    {1207, "'%s' already defined"},
    {1208, "invalid global ord '%d'"},
    {1209, "unresolved global '%s'"},
    {1210, "'%s' type mismatch: previously seen as '%s', now as '%s'"},
    {1211, "function address (%x:%x) is out of module code range (0:%x)"},
    {1212, "invalid const ord '%d'"},
    {1213, "invalid type ord '%d'"},
    {1214, "value is not a function"},
    {1215, "value is not an event"},
    {1216, "invalid jump table"},
    {1217, "invalid opcode %d"},
    {1218, "left of '.%s' must have struct/union/object type"},
    {1219, "argument is not a pointer to struct"},
    {1220, "'new::%s' should return value of type 'class %s'"},
    {1221, "'new::%s' returned NULL"},
    {1222, "cannot use 'class %s' in implementation of 'class %s'"},
    {1223, "'%s' already has implementation"},
    {1224, "attempt of write access to a read-only property"},
    {1225, "pointer addition requires integral operand"},
    {1226, "pointer subtraction requires pointers of the same size"},
    {1227, "illegal operator for pointers"},
    {1228, "illegal operator for this type"},
    {1229, "cannot cast from '%s' to '%s'"},
    {1230, "function does not take %d argument(s)"},
    {1231, "index '%d' out of bounds of type '%s'"},
    {1232, "too many initializers for type '%s'"},
    {1234, "duplicate operator"},
    {1235, "'%s': member not found"},
    {1236, "attempt to access NULL pointer"},
    {1237, "invalid pop off an empty stack"},
    {1238, "invalid return"},
    {1239, "invalid doevents"},
    {1240, "cannot create local(s) on stack of free size %d"},
    {1241, "cannot remove local(s) on stack of free size %d"},
    {1242, "cannot create stack frame of %d arguments on stack of free size %d"},
    {1243, "cannot access stack location %d on stack of size %d"},
    {1244, "invalid stack frame access"},
    {1245, "cannot access local %d on stack frame with %d total locals"},
    {1246, "cannot access argument %d on stack frame with %d total arguments"},
    {1247, "invalid bit field"},
    {1248, "must be l-value"},
    {1249, "must be r-value"},
    {1250, "duplicate member '%s'"},
    {1251, "invalid declaration"},
    {1252, "reference to reference is illegal"},
    {1253, "syscall '%s' not found"},
    {1254, "case value '%d' already used"},
    {1255, "'%s': must return a value"},
    {1256, "'%s': not all control paths return a value"},
    {1257, "missing syscall index"},
    {1258, "missing event index"},
    {1259, "pointer out of valid range"},
    {1260, "invalid container member"},
    {1261, "%s not supported yet"},
    {1262, "syntax error: '%s'"},
    {1263, "unexpected end of file"},
    {1264, "'%s' type qualifier used more than once"},
    {1265, "unexpected type qualifier"},
    {1266, "more than one storage class specified"},
    {1267, "more than one type specifier used"},
    {1268, "more than one calling convention modifier used"},
    {1269, "invalid built-in type"},
    {1270, "'%s': undeclared identifier"},
    {1271, "'%s': not a member of namespace '%s'"},
    {1272, "'%s': not a object or namespace name"},
    {1273, "'%s': illegal use of this type as an expression"},
    {1274, "illegal operation on event (only '=', '+=' and '-=' are allowed)"},
    {1275, "term does not evaluate to a function"},
    {1276, "constant expression expected"},
    {1277, "'%s': identifier redefinition"},
    {1278, "subscript requires array or pointer type"},
    {1279, "'%s': local function definitions are illegal"},
    {1280, "illegal indirection"},
    {1281, "function '%s' already has a body"},
    {1282, "'%s' is already defined"},
    {1283, "'declaration specifier(s)' expected"},
    {1284, "'%s::%s': bit field must have integer type"},
    {1285, "'%s::%s': 32-bit bit fields are not supported"},
    {1286, "'%s::%s': type of bit field too small for number of bits"},
    {1287, "function takes %d argument(s); passed %d argument(s)"},
    {1288, "missing default value for argument %d"},
    {1289, "illegal break"},
    {1290, "illegal continue"},
    {1291, "illegal case"},
    {1292, "illegal default"},
    {1293, "more than one default"},
    {1294, "local variables at switch scope are not allowed"},
    {1295, "missing subscript"},
    {1296, "negative subscript"},
    {1297, "cannot allocate an array of constant size 0"},
    {1298, "'%s': unknown size"},
    {1299, "invalid initializer"},
    {1300, "initializer not a constant"},
    {1301, "invalid property declatation"},
    {1302, "can only inherit from interface(s)"},
    {1303, "'%s' cannot use '%s' for implementation"},
    {1304, "'%s' is already using '%s' for implementation"},
    {1305, "invalid declarator"},
    {1306, "constructor should be declared as '%s::%s()'"},
    {1307, "invalid destructor"},
    {1308, "'%s::~%s' : destructor tag mismatch"},
    {1309, "constructor of '%s' is already declared"},
    {1310, "destructor of '%s' is already declared"},
    {1311, "unnamed bit field"},
    {1312, "unnamed declarator"},
    {1313, "variables of class '%s' should be created through 'new' operator"},
    {1314, "invalid 'this' (not a member function scope)"},
    {1315, "'propchange' can only be applied to properties"},
    {1316, "':=' can only be applied to references"},
    {1317, "cannot override '%s': fields are not overridable"},
    {1318, "field '%s' present: pure-functional interface or class must have no field(s)"},
    {1319, "type modifier '%s' cannot be applied"},
    {1320, "newline in constant"},
    {1321, "function pointers are not supported"},
    {1322, "switch expression value is not an integer type"},
    {1323, "switch expression values above 2 bytes are not supported"},
    {1324, "undefined label '%s'"},
    {1325, "function or method call operator () missing"},
    {1326, "string capacity must not exceed 255"},
    {1327, "incomplete type '%s'"},
    {1329, "a string holds only %d of these %d bytes"},
    {2201, "variable '%s' is used without initialization"},
    {2202, "no implicit cast from '%s' to '%s'"},
};

// The arguments as the text's placeholders want them; one that the record lacks is empty.
std::vector<std::string> unpack(std::string_view text, ByteReader packed) {
    std::vector<std::string> arguments;
    for (size_t at = text.find('%'); at != text.npos; at = text.find('%', at + 2)) {
        const std::string_view placeholder = text.substr(at, 2);
        arguments.push_back(placeholder == "%s" ? std::string(orx::sl::UnpackString(packed))
                                                : text::format(placeholder, packed.read<int32_t>()));
        if (packed.failed()) arguments.back().clear();
    }
    return arguments;
}

std::string fill(std::string_view text, const std::vector<std::string>& arguments) {
    std::string filled;
    for (const std::string& argument : arguments) {
        const size_t at = text.find('%');
        (filled += text.substr(0, at)) += argument;
        text.remove_prefix(at + 2);
    }
    return filled += text;
}

}

orx::sl::String ErrorProvider::GetErrorDescription(const orx::err::ErrorRef& error) const {
    const int code = error.GetCode();
    if (code == errorBackEnd) return unpack("%d%s", error.GetArguments())[1];
    const Message* message = std::ranges::find(messages, code, &Message::code);
    if (message == std::end(messages)) return orx::sl::FormatString("C parser error #%d)", code);

    std::vector<std::string> arguments = unpack(message->text, error.GetArguments());
    if (code == errorCannotCast || code == errorNoImplicitCast) std::swap(arguments[0], arguments[1]);
    if (code == 1220 || code == 1306) arguments[1] = arguments[0]; // they name their class twice
    return fill(message->text, arguments);
}

void RegisterErrorProvider() {
    static constexpr ErrorProvider provider;
    [[maybe_unused]] static const bool once = orx::err::GetErrorMgr().AddProvider(compilerErrorDomain, &provider);
}

void RaiseTooBig() {
    kpp::SetParseError(kpp::errorIntegerTooBig);
    throw CompileError();
}

void RaiseBackEndError(HRESULT result) {
    com::ErrorObject error;
    com::takeErrorObject(error);
    Raise(errorBackEnd, result, com::ComError(result, error.description).what());
}

static void printWarning(const kpp::TSrcPos& pos, const GUID& domain, int code, orx::sl::PackArguments numbers) {
    orx::err::ErrorBuf record;
    std::string format;
    for (size_t i = 0; i < numbers.size(); ++i)
        format += "%d";
    record.CreatePacked(domain, code, format.c_str(), numbers);
    text::print("%s(%d) : warning C%d: %s\n", pos.file.GetView(), pos.line + 1, code,
                orx::err::ErrorRef(record).GetDescription().GetView());
}

void PrintWarning(const kpp::TSrcPos& pos, ECompilerError code, orx::sl::PackArguments numbers) {
    RegisterErrorProvider();
    printWarning(pos, compilerErrorDomain, code, numbers);
}

void WarnOfMissingEndif(const kpp::TSrcPos& directive) {
    kpp::RegisterErrorProviders();
    printWarning(directive, kpp::ppErrorDomain, kpp::errorMissingEndif, {});
}

}
