# What run, test, check and bench share. PRESET=asan or PRESET=tsan builds with a sanitizer, in a folder of its own.
preset=${PRESET:-default}
build=build
[ "$preset" = default ] || build=build-$preset

fail() { echo "$(basename "$0"): $*" >&2; exit 1; }

configure() {
    local output
    echo "$(basename "$0"): building; the first time it takes ten minutes or more" >&2
    output=$(cmake --preset "$preset" "$@" 2>&1) || { echo "$output"; fail "cmake could not prepare the build; see above"; }
}

prepare_running() {
    ./setup --running
    [ -f $build/build.ninja ] || configure -DDEVELOPING=OFF
}

prepare_developing() {
    ./setup
    [ -f $build/build.ninja ] && [ "$(grep -cE '^(DEVELOPING|WARNINGS_AS_ERRORS):BOOL=ON' $build/CMakeCache.txt)" = 2 ] ||
        configure -DDEVELOPING=ON
}

# Builds these targets, or all.
make_targets() {
    cmake --build --preset "$preset" --target "${@:-all}" -- --quiet || fail "the build failed; see the first error above"
}
