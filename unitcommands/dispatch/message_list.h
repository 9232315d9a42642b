// The organisation's fixed messages, which drivers send by their number: the server's file "messages".
#pragma once

#include <string>
#include <vector>

constexpr char kMessageListFile[] = "messages";

// The texts of its lines "number,text". A message's number is its place in the file, from 0.
std::vector<std::string> ReadMessageList();
// `shown` is the list with which the operator's change began.
bool WriteMessageList(const std::vector<std::string>& texts, const std::vector<std::string>& shown);
void RegisterMessageList();
