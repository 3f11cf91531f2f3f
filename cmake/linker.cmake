# A small change waits for the linker most of the time, so the fastest one that the compiler can use is taken.
include(CheckLinkerFlag)
foreach(linker mold lld)
    check_linker_flag(CXX -fuse-ld=${linker} QORIN_HAS_${linker})
    if(QORIN_HAS_${linker})
        add_link_options(-fuse-ld=${linker})
        break()
    endif()
endforeach()

# Debug information is nine tenths of what it would copy into each program. So most of that stays in files beside the
# objects, where debuggers find it. The sanitizers do not, and their reports need no more than the lines.
if(QORIN_SANITIZE)
    add_compile_options(-g1)
else()
    add_compile_options(-gsplit-dwarf -gz)
endif()
add_link_options(-gz)
