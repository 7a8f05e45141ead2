#pragma once
// The scanner of Kavor C, for the compiler and for the language service.
//
//   kpp::CPreProcessor preprocessor(kc::compilerScanner, kc::GetCompilerTokenName, true);
//   kc::DefineVersionMacros(preprocessor.macros);
//   preprocessor.PushSource("index.html", text, kc::pageMode);

#include "common/c/tokens.h"
#include "common/kpp/macros.h"

namespace kc {

extern const kpp::TScannerCallbacks compilerScanner;
extern const kpp::TScannerCallbacks serviceScanner; // also makes tokens of block comments and of "#line"

// The mode to push a page with: its text outside "<?" and "?>" comes as tokenPageText. A page always begins with one,
// which may be empty; no later one is.
constexpr uint32_t pageMode = kpp::modePage | 7;

// The service's tokens as they are written, without the preprocessor.
class CLexer : public kpp::TRagelParser {
public:
    CLexer() : TRagelParser(serviceScanner, GetServiceTokenName) {}
};

void DefineVersionMacros(kpp::CMacroProcessor& macros); // __KAVOR_C__ and its three parts

}
