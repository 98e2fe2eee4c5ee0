#pragma once

#include "support/ProductFolder.h"

#include <boost/test/unit_test.hpp>

#include <boost/test/data/monomorphic.hpp>
#include <boost/test/data/test_case.hpp>

const auto wrappers = boost::unit_test::data::make({QUILLANE_LIBRARY, QUILLANE_BUNDLE});

/// A case for every interface that hosts load us through: `plugin` is the path to load. Instances write into their
/// product's folder, so each has one of its own.
#define EVERY_WRAPPER(name) BOOST_DATA_TEST_CASE_F(ProductFolder, name, wrappers, plugin)
