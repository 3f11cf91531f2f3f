// How deep statements run inside each other, through scripts, message boxes and the host's callbacks, in
// whatever player. A script that runs itself would otherwise end the host's process.
#pragma once

namespace qorin {

// One of these lives for as long as a statement runs. All of them are on the user-interface thread.
class Nesting {
public:
    Nesting();
    ~Nesting();
    Nesting(const Nesting&) = delete;
    Nesting& operator=(const Nesting&) = delete;

    // True when the statement must not run.
    bool isTooDeep() const;

    // How often a statement was too deep. A script that sees the number change ends: two statements of a
    // script that each run it again would take for ever to come to an end by themselves.
    static unsigned overflowCount();
};

} // namespace qorin
