#pragma once
// A stopped program with addresses of 16 bits, and a watch on it whose nodes are given as words:
//   a i 1 + []    p -> .x    sizeof( a )    100 <u2> & cast ->    "text"    2.5

#include "testing/code/test_module.h"
#include "testing/code/watches.h"

#include <gtest/gtest.h>
#include <map>

class WatchFixture : public testing::Test, protected TestModule {
protected:
    WatchFixture();

    void speak(EKvLang language);
    void compile(std::string_view words);
    Ref<IKvWatchValue> prepare(std::string_view words); // a failure is thrown
    std::string shown(std::string_view words);          // the value, or the reason for a failure
    std::vector<BYTE> serve(const LateReader::Request& request) const;
    HRESULT answer() { return reader->answer(serve(reader->pending.front())); }
    HRESULT fetch() { return watch->Fetch(reader.get(), sink.get()); }

    struct Row {
        const char *words, *expected;
    };
    void expectShown(std::initializer_list<Row> rows) {
        for (const auto& [words, expected] : rows)
            EXPECT_EQ(shown(words), expected) << words;
    }

    Ref<IKvWatch> watch = com::create<IKvWatch>(CLSID_KvWatch);
    const Ref<LateReader> reader = com::make<LateReader>();
    const Ref<WatchSink> sink = com::make<WatchSink>();

private:
    void declare(const Ref<IKvSrcItem>& item);
    void variable(const char* name, const Type& type, uint16_t address, std::initializer_list<int> words);
    void variable(const char* name, const Type& type, uint16_t address, std::string_view bytes);
    void declareObject(const Type& point);
    HRESULT add(IKvWatchProgram& program, const std::string& word);
    Ref<IKvValue> literal(const std::string& word) const;

    std::vector<BYTE> memory_ = std::vector<BYTE>(0x11000);
    std::map<LONG, std::vector<BYTE>> properties_;
};
