# What run, test, check, bench and setup share. PRESET=asan or PRESET=tsan builds with a sanitizer, in a folder of its own.
preset=${PRESET:-default}
build=build
[ "$preset" = default ] || build=build-$preset

fail() { echo "$(basename "$0"): $*" >&2; exit 1; }

# A command's help is the comment at its head, and an option that isn't told of there is refused.
explain() { sed -nE '2,/^[^#]/s/^# ?//p' "$(basename "$0")"; }
case ${1:-} in
-h | --help) explain; exit ;;
-*) explain | grep -qwFe "$1" || fail "there is no option $1; see ./$(basename "$0") --help" ;;
esac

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

# Builds these targets, or all. A terminal shows how far it is.
make_targets() {
    local quiet=(-- --quiet)
    [ ! -t 1 ] || quiet=()
    cmake --build --preset "$preset" --target "${@:-all}" "${quiet[@]}" || fail "the build failed; see the first error above"
}
