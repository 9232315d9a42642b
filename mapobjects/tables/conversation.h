// Talking to one table. MS Access gets a conversation for each matter, a server keeps one. Every failure is silent.
#pragma once

#include <string>
#include <vector>

#include "mapobjects/tables/object_tables.h"

// The answer to the SQL text or, from a server, to the request: "field,field;field,field;". Empty for none.
std::string AskTable(ObjectTableList& list, const ObjectTable& table, const std::string& sql,
                     const std::string& request);

// The rows of such an answer, each as its fields.
using AnswerRow = std::vector<std::string>;
std::vector<AnswerRow> RowsOfAnswer(const std::string& answer);

// 0 for a field that is missing or holds no number.
double NumberIn(const AnswerRow& row, size_t field);
int32_t IntegerIn(const AnswerRow& row, size_t field);

// For MS Access: the commands, up to the first that fails. A change is shown afterwards.
bool ExecuteInTable(const ObjectTable& table, const std::vector<std::string>& commands);
bool ChangeInAccess(const ObjectTable& table, const std::vector<std::string>& commands);

// Marks the rows that meet the condition, and no others.
std::vector<std::string> MarkCommands(const ObjectTable& table, const std::string& condition);

// Shows the operator the row that meets the condition or, at a server, the command. He is told when that fails.
bool LocateInTable(ObjectTableList& list, const ObjectTable& table, const std::string& condition,
                   const std::string& command);

// For a server.
bool ExecuteAtServer(ObjectTableList& list, const ObjectTable& table, const std::string& command);
bool PokeAtServer(ObjectTableList& list, const ObjectTable& table, const std::string& item, const std::string& data);

// The two forms of the command that runs an SQL statement. A bare one is quoted after all when a name in it could end
// it.
std::string QuotedRunSql(const std::string& statement);
std::string BareRunSql(const std::string& statement);

// A text for the place between two apostrophes of SQL, and for a field of a server's line.
std::string SqlText(const std::string& text);
std::string ServerText(std::string text);

// The names in a table: of its objects on the map, or with the other question of those still to be put there.
std::vector<std::string> AskNames(ObjectTableList& list, const ObjectTable& table, const std::string& sql,
                                  const std::string& request);
