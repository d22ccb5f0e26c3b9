# Puts the command, texts and desktop files of a Debian package into the folders where a system looks for them.
set(top ${CPACK_TEMPORARY_DIRECTORY})
file(MAKE_DIRECTORY ${top}/usr/bin)
file(CREATE_LINK /opt/velmora-pro/bin/velmora-pro ${top}/usr/bin/velmora-pro SYMBOLIC)
file(RENAME ${top}/opt/velmora-pro/share ${top}/usr/share)
file(REMOVE ${top}/opt/velmora-pro/version) # the package manager looks after updates

set(texts ${top}/usr/share/doc/velmora-pro)
file(COPY ${CMAKE_CURRENT_LIST_DIR}/copyright DESTINATION ${texts}
     FILE_PERMISSIONS OWNER_READ OWNER_WRITE GROUP_READ WORLD_READ)
execute_process(COMMAND gzip -9nc ${CMAKE_CURRENT_LIST_DIR}/changelog OUTPUT_FILE ${texts}/changelog.gz
                COMMAND_ERROR_IS_FATAL ANY)
