#pragma once

#include "support/ProductFolder.h"

#include <boost/test/unit_test.hpp>

#include <boost/test/data/monomorphic.hpp>
#include <boost/test/data/test_case.hpp>

const auto wrappers = boost::unit_test::data::make({QUILLANE_LIBRARY, QUILLANE_BUNDLE});

/// A case for every interface that hosts load us through: `plugin` is the path to load. Instances write into their
/// product's folder, so each has one of its own.
#define EVERY_WRAPPER(name) BOOST_DATA_TEST_CASE_F(ProductFolder, name, wrappers, plugin)

// VST 3 projects keep the length before the text.

inline std::string toState(const std::string& text, const std::string& plugin) {
    if (plugin != QUILLANE_BUNDLE)
        return text;
    const int32_t length = int32_t(text.size());
    return std::string(reinterpret_cast<const char*>(&length), sizeof length) + text;
}

inline std::string toText(const std::string& state, const std::string& plugin) {
    return state.substr(plugin == QUILLANE_BUNDLE ? sizeof(int32_t) : 0);
}
