// The texts of the string table in the language of the interface.
#include "model/language.h"

#include "base/text.h"
#include "platform/resource.h"

std::string LoadResString(int id) {
    return Translate(LoadString(id));
}

std::string LoadPassedOnString(int id) {
    return LoadString(id);
}

std::string WithShownStrings(std::string text, std::initializer_list<int> ids) {
    if (gHebrew || !HasHebrewLetter(text)) return text;
    for (const int id : ids) {
        const std::string passedOn = LoadPassedOnString(id), shown = LoadResString(id);
        for (size_t at = 0; passedOn != shown && (at = text.find(passedOn, at)) != text.npos; at += shown.size())
            text.replace(at, passedOn.size(), shown);
    }
    return text;
}
