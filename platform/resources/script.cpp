// Reads resource scripts, one statement to a line.
#include "platform/resources/script.h"

#include <algorithm>
#include <cstdlib>

#include "platform/controls.h"
#include "platform/menu.h"
#include "platform/resource.h"
#include "platform/window.h"

namespace platform {
namespace {

struct Token {
    std::string text;
    bool quoted = false;
};

struct Statement {
    const char *keyword, *className;
    DWORD style;
    bool hasText;
};

constexpr Statement kStatements[] = {
    {"LTEXT", "STATIC", SS_LEFT | WS_GROUP, true},
    {"CTEXT", "STATIC", SS_CENTER | WS_GROUP, true},
    {"RTEXT", "STATIC", SS_RIGHT | WS_GROUP, true},
    {"GROUPBOX", "BUTTON", BS_GROUPBOX | WS_GROUP, true},
    {"PUSHBUTTON", "BUTTON", BS_PUSHBUTTON | WS_TABSTOP, true},
    {"DEFPUSHBUTTON", "BUTTON", BS_DEFPUSHBUTTON | WS_TABSTOP, true},
    {"CHECKBOX", "BUTTON", BS_CHECKBOX | WS_TABSTOP, true},
    {"AUTOCHECKBOX", "BUTTON", BS_AUTOCHECKBOX | WS_TABSTOP, true},
    {"RADIOBUTTON", "BUTTON", BS_RADIOBUTTON, true},
    {"AUTORADIOBUTTON", "BUTTON", BS_AUTORADIOBUTTON, true},
    {"EDITTEXT", "EDIT", WS_BORDER | WS_TABSTOP, false},
    {"LISTBOX", "LISTBOX", WS_BORDER | WS_TABSTOP | LBS_NOTIFY, false},
    {"COMBOBOX", "COMBOBOX", WS_TABSTOP, false},
};

// Reads up to the closing quotation mark.
std::string TakeQuoted(std::string_view& line) {
    std::string text;
    size_t at = 1;
    for (; at < line.size() && (line[at] != '"' || line.substr(at, 2) == "\"\""); ++at) {
        const bool escaped = line[at] == '\\' && at + 1 < line.size();
        if (escaped || line[at] == '"') ++at;
        text += !escaped          ? line[at]
                : line[at] == 'n' ? '\n'
                : line[at] == 'r' ? '\r'
                : line[at] == 't' ? '\t'
                                  : line[at];
    }
    line.remove_prefix(std::min(at + 1, line.size()));
    return text;
}

// Commas only separate; '|' is a token.
std::vector<Token> Tokenize(std::string_view line) {
    std::vector<Token> tokens;
    for (;;) {
        line.remove_prefix(std::min(line.find_first_not_of(" \t\r,"), line.size()));
        if (line.empty() || line.starts_with("//")) return tokens;
        if (line[0] == '"') {
            tokens.push_back({FromUtf8(TakeQuoted(line)), true});
            continue;
        }
        const size_t length = line[0] == '|' ? 1 : std::min(line.find_first_of(" \t\r,|\""), line.size());
        tokens.push_back({std::string(line.substr(0, length))});
        line.remove_prefix(length);
    }
}

class Reader {
public:
    Reader(const std::string& fileName, std::string_view source, ResourceSet& set)
        : fileName_(fileName), rest_(source), set_(set) {}

    void ReadAll() {
        while (NextLine()) {
            const std::string name = Take().text;
            if (name == "#define") {
                const std::string defined = Take().text;
                defines_[defined] = Number();
            } else if (name == "STRINGTABLE") {
                ReadStrings(Accept("VERBATIM"));
            } else if (Accept("DIALOGEX")) {
                Add(set_.dialogs, name, ReadDialog(name));
            } else if (Accept("MENU")) {
                Add(set_.menus, name, ReadMenu());
            } else if (Accept("ACCELERATORS")) {
                Add(set_.accelerators, name, ReadAccelerators());
            } else {
                Complain("unknown statement " + name);
            }
        }
    }

private:
    void Complain(const std::string& what) {
        set_.problems.push_back(fileName_ + ":" + std::to_string(lineNumber_) + ": " + what);
    }

    template <class Map, class Key, class Value>
    void Add(Map& map, const Key& key, Value value) {
        if (!map.emplace(key, std::move(value)).second) Complain("what ends here is defined twice");
    }

    bool NextLine() {
        if (!AtEnd()) Complain("too much in this line");
        for (tokens_.clear(), next_ = 0; tokens_.empty() && !rest_.empty(); ++lineNumber_) {
            const size_t end = std::min(rest_.find('\n'), rest_.size() - 1);
            tokens_ = Tokenize(rest_.substr(0, end + (rest_[end] != '\n')));
            rest_.remove_prefix(end + 1);
        }
        return !tokens_.empty();
    }

    // Moves to the next line of a block; false at its END.
    bool NextInBlock() {
        while (NextLine())
            if (!Accept("BEGIN")) return !Accept("END");
        Complain("END is missing");
        return false;
    }

    bool AtEnd() const { return next_ >= tokens_.size(); }

    Token Take() {
        if (AtEnd()) Complain("too little in this line");
        return AtEnd() ? Token{"0"} : tokens_[next_++];
    }

    bool Accept(const char* word) {
        const bool found = !AtEnd() && !tokens_[next_].quoted && tokens_[next_].text == word;
        next_ += found;
        return found;
    }

    int Number() {
        const Token token = Take();
        if (token.quoted && token.text.size() == 1) return token.text[0];
        if (defines_.contains(token.text)) return defines_[token.text];
        if (const auto constant = NamedConstant(token.text)) return static_cast<int>(*constant);
        char* end = nullptr;
        const long value = std::strtol(token.text.c_str(), &end, token.text.starts_with("0x") ? 16 : 10);
        if (*end || token.quoted) Complain("unknown name " + token.text);
        return static_cast<int>(value);
    }

    DWORD Style(DWORD style) {
        if (AtEnd()) return style;
        do style = Accept("NOT") ? style & ~Number() : style | Number();
        while (Accept("|"));
        return style;
    }

    RECT Rectangle() {
        const int x = Number(), y = Number(), width = Number(), height = Number();
        return {x, y, x + width, y + height};
    }

    ControlTemplate ReadControl() {
        const std::string keyword = Take().text;
        const auto statement = std::ranges::find(kStatements, keyword, &Statement::keyword);
        const bool isGeneral = statement == std::end(kStatements);
        if (isGeneral && keyword != "CONTROL") Complain("unknown statement " + keyword);
        ControlTemplate control;
        if (isGeneral || statement->hasText) control.text = Take().text;
        control.id = Number();
        control.className = isGeneral ? Take().text : statement->className;
        if (isGeneral) control.style = Style(WS_VISIBLE);
        control.rect = Rectangle();
        if (!isGeneral) control.style = Style(WS_VISIBLE | statement->style);
        control.exStyle = Style(0);
        return control;
    }

    DialogTemplate ReadDialog(const std::string& name) {
        DialogTemplate form{.name = name, .style = WS_POPUP | WS_CAPTION | WS_SYSMENU};
        if (Accept("LIKE"))
            form.like = Take().text;
        else
            form.rect = Rectangle();
        while (NextInBlock()) {
            if (Accept("STYLE"))
                form.style = Style(0);
            else if (Accept("EXSTYLE"))
                form.exStyle = Style(0);
            else if (Accept("CAPTION"))
                form.caption = Take().text;
            else if (Accept("LAYOUT"))
                form.fixedLayout = Accept("FIXED");
            else
                form.controls.push_back(ReadControl());
        }
        return form;
    }

    std::vector<MenuEntry> ReadMenu() {
        std::vector<MenuEntry> entries;
        while (NextInBlock()) {
            MenuEntry entry{.flags = Accept("POPUP") ? MF_POPUP : 0};
            if (!entry.flags && !Accept("MENUITEM")) Complain("MENUITEM or POPUP expected");
            if (Accept("SEPARATOR"))
                entry.flags = MF_SEPARATOR;
            else
                entry.text = Take().text;
            if (!entry.flags) entry.command = Number();
            for (int option = 0; option < 2; ++option)
                entry.flags |= Accept("GRAYED") ? MF_GRAYED : Accept("CHECKED") ? MF_CHECKED : 0;
            if (entry.flags & MF_POPUP) entry.entries = ReadMenu();
            entries.push_back(std::move(entry));
        }
        return entries;
    }

    std::vector<Accelerator> ReadAccelerators() {
        std::vector<Accelerator> keys;
        while (NextInBlock()) {
            Accelerator key{static_cast<UINT>(Number()), Number()};
            for (int option = 0; option < 4; ++option) {
                Accept("VIRTKEY");
                key.shift |= Accept("SHIFT");
                key.control |= Accept("CONTROL");
                key.alt |= Accept("ALT");
            }
            keys.push_back(key);
        }
        return keys;
    }

    void ReadStrings(bool verbatim) {
        while (NextInBlock()) {
            const int id = Number();
            Add(set_.strings, id, StringEntry{Take().text, verbatim});
        }
    }

    std::string fileName_;
    std::string_view rest_;
    ResourceSet& set_;
    int lineNumber_ = 0;
    std::vector<Token> tokens_;
    size_t next_ = 0;
    std::map<std::string, int> defines_;
};

}  // namespace

bool ControlTemplate::ShowsText() const {
    if (SameIgnoringCase(className, "BUTTON")) return (style & BS_TYPEMASK) != BS_OWNERDRAW;
    return SameIgnoringCase(className, "STATIC") && (style & SS_TYPEMASK) != SS_BITMAP &&
           (style & SS_TYPEMASK) != SS_OWNERDRAW;
}

// The text of an owner-drawn button may also be a caption.
bool ControlTemplate::NamesPicture() const {
    if (text.empty() || ShowsText()) return false;
    return SameIgnoringCase(className, "STATIC") ? (style & SS_TYPEMASK) == SS_BITMAP
                                                 : text.ends_with("Bmp") || text.ends_with("BMP");
}

void ReadScript(const std::string& fileName, std::string_view source, ResourceSet& set) {
    Reader(fileName, source, set).ReadAll();
}

void CompleteTemplates(ResourceSet& set) {
    for (auto& [name, form] : set.dialogs) {
        if (form.like.empty()) continue;
        const auto model = set.dialogs.find(form.like);
        if (model == set.dialogs.end() || !model->second.like.empty()) {
            set.problems.push_back(name + ": no whole template " + form.like);
            continue;
        }
        DialogTemplate whole = model->second;
        whole.name = name;
        whole.like = form.like;
        if (!form.caption.empty()) whole.caption = form.caption;
        whole.controls.insert(whole.controls.end(), form.controls.begin(), form.controls.end());
        form = std::move(whole);
    }
}

}  // namespace platform
