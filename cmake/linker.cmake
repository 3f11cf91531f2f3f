# A small change waits for the linker most of the time, so the fastest one that the compiler can use is taken.
include(CheckLinkerFlag)
foreach(linker mold lld)
    check_linker_flag(CXX -fuse-ld=${linker} QORIN_HAS_${linker})
    if(QORIN_HAS_${linker})
        add_link_options(-fuse-ld=${linker})
        break()
    endif()
endforeach()
