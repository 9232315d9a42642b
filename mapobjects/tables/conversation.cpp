// The transactions with MS Access and with the icon and shape servers.
#include "mapobjects/tables/conversation.h"

#include <algorithm>

#include "base/geo/projection.h"
#include "base/scan.h"
#include "mapobjects/register.h"
#include "model/language.h"
#include "model/steps.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"

namespace {

constexpr char kAccessService[] = "MSAccess";
constexpr int kNotLocatedText = 589;

HCONV ConnectServer(ObjectTableList& list, const ObjectTable& table) {
    const ObjectTable* entry = list.Find(table.Name());
    if (!entry || IsDdeConnected(entry->conversation)) return entry ? entry->conversation : nullptr;
    const HCONV conversation = DdeConnect(gDdeInstance, table.server, list.topic);
    if (ObjectTable* still = list.Find(table.Name())) return still->conversation = conversation;
    DdeDisconnect(conversation);
    return nullptr;
}

bool Execute(const std::string& topic, const std::vector<std::string>& commands) {
    const HCONV conversation = DdeConnect(gDdeInstance, kAccessService, topic);
    const bool done =
        std::ranges::all_of(commands, [&](const auto& command) { return DdeExecute(conversation, command); });
    DdeDisconnect(conversation);
    return done;
}

bool ExecuteInDatabase(const ObjectTable& table, const std::vector<std::string>& commands) {
    return Execute(table.server, commands);
}

std::string AskAccess(const ObjectTable& table, const std::string& sql) {
    const HCONV conversation = DdeConnect(gDdeInstance, kAccessService, Format("%s;SQL %s;", table.server, sql));
    std::string answer = DdeRequest(conversation, "Data").value_or("");
    DdeDisconnect(conversation);
    std::erase(answer, '\r');
    std::ranges::replace(answer, '\t', ',');
    std::ranges::replace(answer, '\n', ';');
    return answer.empty() || answer.ends_with(';') ? answer : answer + ';';
}

std::string Doubled(const std::string& text, char quote) {
    std::string result;
    for (const char c : text) result.append(c == quote ? 2 : 1, c);
    return result;
}

std::string SelectObjectCommand(const ObjectTable& table) {
    return Format("[SelectObject %d, \"%s\", %d]", 2, table.table, 0);
}

// Brings the table's window to the front, with the table in it.
void SelectTableInAccess(ObjectTable table) {
    if (IsIconic(table.window)) ShowWindow(table.window, SW_RESTORE);
    BringWindowToTop(table.window);
    if (table.IsAccess()) ExecuteInDatabase(table, {SelectObjectCommand(table)});
}

}  // namespace

std::string AskTable(ObjectTableList& list, const ObjectTable& table, const std::string& sql,
                     const std::string& request) {
    return table.IsAccess() ? AskAccess(table, sql) : DdeRequest(ConnectServer(list, table), request).value_or("");
}

std::vector<AnswerRow> RowsOfAnswer(const std::string& answer) {
    std::vector<AnswerRow> rows;
    for (const std::string& line : SplitFields(answer, ';'))
        if (!line.empty()) rows.push_back(SplitFields(line));
    return rows;
}

double NumberIn(const AnswerRow& row, size_t field) {
    double number = 0;
    if (field < row.size()) Scan(row[field], "%lf", number);
    return number;
}

int32_t IntegerIn(const AnswerRow& row, size_t field) {
    return TruncateInt(NumberIn(row, field));
}

bool ExecuteInTable(const ObjectTable& table, const std::vector<std::string>& commands) {
    return Execute(Format("%s;TABLE %s", table.server, table.table), commands);
}

bool ChangeInAccess(const ObjectTable& table, const std::vector<std::string>& commands) {
    if (!ExecuteInTable(table, commands)) return false;
    ExecuteInDatabase(table, {"[ShowUpdates]"});
    return true;
}

std::vector<std::string> MarkCommands(const ObjectTable& table, const std::string& condition) {
    return {BareRunSql(Format("UPDATE %s SET mark = 'no'", table.table)),
            BareRunSql(Format("UPDATE %s SET mark = 'yes' WHERE %s", table.table, condition))};
}

bool LocateInTable(ObjectTableList& list, const ObjectTable& table, const std::string& condition,
                   const std::string& command) {
    const bool located = table.IsAccess() ? ExecuteInTable(table, MarkCommands(table, condition)) &&
                                                ExecuteInDatabase(table, {SelectObjectCommand(table), "[SeekMark]"})
                                          : ExecuteAtServer(list, table, command);
    if (located)
        SelectTableInAccess(table);
    else
        MessageBox(gMainWindow, LoadResString(kNotLocatedText), gWindowTitleBase, MB_ICONEXCLAMATION);
    return located;
}

bool ExecuteAtServer(ObjectTableList& list, const ObjectTable& table, const std::string& command) {
    return DdeExecute(ConnectServer(list, table), command);
}

bool PokeAtServer(ObjectTableList& list, const ObjectTable& table, const std::string& item, const std::string& data) {
    return DdePoke(ConnectServer(list, table), item, data);
}

std::string QuotedRunSql(const std::string& statement) {
    return "[RunSQL \"" + Doubled(statement, '"') + "\";]";
}

std::string BareRunSql(const std::string& statement) {
    return statement.find_first_of("\"[];,") == statement.npos ? "[RunSQL " + statement + ";]"
                                                               : QuotedRunSql(statement);
}

std::string SqlText(const std::string& text) {
    return Doubled(text, '\'');
}

std::string ServerText(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c == ',' || c == ';'; }, ' ');
    return text;
}

std::vector<std::string> AskNames(ObjectTableList& list, const ObjectTable& table, const std::string& sql,
                                  const std::string& request) {
    std::vector<std::string> names = SplitFields(AskTable(list, table, sql, request), ';');
    std::erase(names, "");
    return names;
}

void RegisterObjectTables() {
    for (ObjectTableList* list : {&gIconTables, &gShapeTables}) {
        SetCommandBlock(list->firstCommand, [list](int number) {
            const auto table = std::ranges::find(list->tables, list->firstCommand + number, &ObjectTable::command);
            if (table != list->tables.end()) SelectTableInAccess(*table);
        });
    }
    SetStep(ViewStep::ForgetShapeAnswers, [] {
        for (ObjectTable& table : gShapeTables.tables) table.viewAnswer.reset();
    });
}
