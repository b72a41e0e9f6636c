launcher_test(tst_Program)
add_dependencies(tst_Program tarnwick-launcher)
