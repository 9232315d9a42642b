// The texts of the string table in the language of the interface.
#include "model/language.h"

#include "platform/draw.h"
#include "platform/resource.h"

std::string LoadResString(int id) {
    return LoadString(id);
}

int InterfaceCharset() {
    return gHebrew > 0 ? HEBREW_CHARSET : DEFAULT_CHARSET;
}
