# The folders of the library stand on one another, in the order in which lib/CMakeLists.txt adds them: a file
# includes from its own folder and from those before it. Names each include that runs upwards.
#   cd lib && awk -f ../tests/floors.awk CMakeLists.txt */*.h */*.cpp

FILENAME == "CMakeLists.txt" {
    if (match($0, /^add_subdirectory\(.*\)/))
        floor[substr($0, 18, RLENGTH - 18)] = ++floors
    next
}
/^#include "/ {
    split(FILENAME, here, "/")
    split(substr($2, 2), there, "/")
    if (floor[there[1]] > floor[here[1]]) {
        print "lib/" FILENAME ":" FNR ": " $2 " lies above " here[1]
        upwards = 1
    }
}
END { exit upwards || !floors }
