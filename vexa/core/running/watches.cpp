#include "vexa/core/running/watches.h"

#include "system/properties.h"
#include "vexa/core/core.h"

namespace vexa {

template <class Face> static Ref<Face> createFrom(IClassFactory& factory) {
    Ref<Face> made;
    com::check(factory.CreateInstance(nullptr, Face::iid, reinterpret_cast<void**>(made.put())));
    return made;
}

Ref<IKvWatch> compileWatch(const Core& core, std::string_view expression, const LanguageDefinition& language) {
    const auto watch = createFrom<IKvWatch>(*core.watches);
    const auto compiler = createFrom<IKvWatchCompiler>(*language.watchCompilers);
    const Ref<IKvTypeMgr> types = com::get(*core.database.module(), &IKvModule::get_TypeMgr);
    com::check(watch->put_LangFormatter(language.formatter.get()));
    com::check(compiler->Compile(Bstr(expression), types.get(), watch.as<IKvWatchProgram>().get()));
    return watch;
}

Ref<IKvOnWatchComplete> watchSink(WatchCompletion completion) {
    struct COnWatchComplete : com::Object<IKvOnWatchComplete> {
        explicit COnWatchComplete(WatchCompletion completion) : completion(std::move(completion)) {}
        HRESULT OnWatchComplete(HRESULT result, IKvWatchValue* value) override {
            return com::guard([&] { completion(result, value); });
        }
        WatchCompletion completion;
    };
    return com::make<COnWatchComplete>(std::move(completion));
}

}
