#include "cevo/compiler.h"

#include "common/c/scanner.h"
#include "common/orx/io/mapping.h"
#include "interfaces/celko.h"
#include "interfaces/mofa.h"

namespace cevo {

CCompiler::CCompiler() : CPreProcessor(kc::compilerScanner, kc::GetCompilerTokenName, true) {
    kc::DefineVersionMacros(macros);
    macros.functionName = [this] { return orx::sl::String(function_ ? nameOf(*function_) : ""); };
    macros.scanner.onOpenLiteral = [](const TToken& literal) { ReportWarning(literal.pos, warningOpenLiteral); };
    onMissingEndif = WarnOfMissingEndif;
}

CCompiler::~CCompiler() = default;

bool CCompiler::Initialize(const TCompilerOptions& options) {
    options_ = options;
    packing = options.packing;
    for (const std::string& directory : options.includeDirectories)
        includeDirectories.InsertTail(directory);

    return Succeeds([&] {
        CheckHResult(com::getClassObject(CLSID_KvModule, moduleFactory_));
        CheckHResult(com::guard([&] { formatter_ = com::create<IKvLangFormatter>(CLSID_KvCLangFormatter); }));
        module_ = CreateModule();
        FetchManagers();
        check(generator_->put_IsDebug(variantBool(options_.flags & ECompilerFlag_Debug)));
        scopes_.push_back({com::get(*scopeMgr_, &IKvScopeMgr::get_GlobalScope)});

        check(generator_->put_Section(MOFA_SECTION_INIT));
        SetCurrentBlock(CreateBlock("!global_initializer"), EKvSetCurrentBlock_MarkReachable);
        check(generator_->put_Section(MOFA_SECTION_CODE));
    });
}

Ref<IKvModule> CCompiler::CreateModule() {
    void* created = nullptr;
    check(moduleFactory_->CreateInstance(nullptr, IKvModule::iid, &created));
    const auto module = Ref<IKvModule>::adopt(static_cast<IKvModule*>(created));
    const Ref<IKvCodeGenMgr> generator = com::get(*module, &IKvModule::get_CodeGenMgr);
    check(generator->put_CodeAddressSize(ULONG_PTR(options_.codeBits / 8)));
    check(generator->put_DataAddressSize(ULONG_PTR(options_.dataBits / 8)));
    return module;
}

void CCompiler::FetchManagers() {
    generator_ = com::get(*module_, &IKvModule::get_CodeGenMgr);
    decls_ = com::get(*module_, &IKvModule::get_DeclMgr);
    moves_ = com::get(*module_, &IKvModule::get_MoveMgr);
    operators_ = com::get(*module_, &IKvModule::get_OperatorMgr);
    types_ = com::get(*module_, &IKvModule::get_TypeMgr);
    constants_ = com::get(*module_, &IKvModule::get_ConstMgr);
    variables_ = com::get(*module_, &IKvModule::get_VariableMgr);
    functions_ = com::get(*module_, &IKvModule::get_FunctionMgr);
    scopeMgr_ = com::get(*module_, &IKvModule::get_ScopeMgr);
    files_ = com::get(*module_, &IKvModule::get_FileMgr);
}

bool CCompiler::CompileFile(std::string_view path, bool isHtml) {
    orx::io::MappedFile file;
    if (!file.Open(path)) {
        kpp::SetNestedParseError({path, -1}); // of no line
        return false;
    }
    check(module_->put_FilePath(Bstr(path)));
    return CompileSource(path, file.GetView(), isHtml);
}

bool CCompiler::CompileSource(std::string_view name, std::string_view text, bool isHtml) {
    Reset();
    if (!PushSource(name, text, isHtml ? kc::pageMode : 0)) return false;
    if (!isHtml) return CompileIncluded();
    return Succeeds([&] { CompilePage(name); }) || FailAtNextToken();
}

bool CCompiler::CompileIncluded() {
    return Succeeds([&] { ParseTranslationUnit(); }) || FailAtNextToken();
}

bool CCompiler::GetPos(TSrcPos& pos) {
    if (IsTokenizing()) return CPreProcessor::GetPos(pos);
    pos = GetTokenPos();
    return true;
}

bool CCompiler::FailAtNextToken() {
    if (kpp::LastErrorHasPosition()) return false;
    const orx::err::ErrorRef error = orx::err::GetLastError(); // reading a token may leave another
    const TToken& next = GetToken();
    orx::err::SetError(error);
    return Fail(next);
}

bool CCompiler::Accept(int code) {
    if (Peek() != code) return false;
    NextToken();
    return true;
}

const TToken& CCompiler::Expect(int code) {
    const TToken* token = ExpectToken(code);
    if (!token) throw CompileError();
    return *token;
}

const TToken& CCompiler::Take(int code) {
    const TToken& token = Expect(code);
    NextToken();
    return token;
}

}
