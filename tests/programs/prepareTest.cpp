#include <cstdlib>
#include <gtest/gtest.h>

/// Users start several programs at once, each in a terminal of its own, and each builds first.
TEST(prepareTest, letsBuildsWaitForEachOther)
{
  const char* const twoBuilds = R"(
    set -e
    folder=$(mktemp -d)
    trap 'rm -r "$folder"' EXIT
    mkdir "$folder/cmake" "$folder/tools"
    cp "$LIRKA_SOURCE_DIR/cmake/prepare.sh" "$folder/cmake"
    cd "$folder"
    echo 'echo installed' >tools/dpkg-query
    echo 'mkdir busy && sleep 0.2 && rmdir busy' >tools/cmake
    chmod +x tools/*
    export PATH="$folder/tools:$PATH"
    build='. cmake/prepare.sh; build release'
    bash -c "$build" &
    other=$!
    bash -c "$build"
    wait $other
  )";
  EXPECT_EQ(0, std::system(twoBuilds));
}
