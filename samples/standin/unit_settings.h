// The settings of a stand-in unit: it answers each question with what it was last sent, and acknowledges.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

// A message whose body is given as words: hexadecimal bytes, 'text, and @n for zeros up to byte n.
std::string AssembleMessage(int type, const std::string& words);

class UnitSettings {
public:
    // Nothing when the command is not about settings; empty when the unit takes it in silence.
    std::optional<std::string> Answer(std::string_view command);

    // 0 to 2. The models report in different forms, so that a fleet of all three reaches every window.
    int model = 0;

private:
    std::string& Report(int type);
    std::string RegionStatus();

    std::map<int, std::string> reports_;  // by their type
};
