// A database client: shows where the vehicles are, follows two of them, sends their drivers a text, and draws an alert
// region. Its lines are explained in docs/clients.md.
//
//     c++ -std=c++20 -o follow follow.cpp
//     ./follow ~/dispatch "Taxi 1" "Ambulance 1"
#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <fstream>
#include <iostream>
#include <sstream>
#include <string>
#include <vector>

namespace {

int gProgram = -1;

// Without its line end; empty when the program has closed the connection.
std::string ReadLine() {
    std::string line;
    for (char byte = 0; read(gProgram, &byte, 1) == 1 && byte != '\n';)
        if (byte != '\r') line += byte;
    return line;
}

// The answer is "$A,<keyword>...", or begins with `data`. Reports may come before it.
std::string Ask(const std::string& request, const std::string& data = "") {
    const std::string bytes = request + "\r\n", result = "$A," + request.substr(1, request.find(',') - 1);
    if (write(gProgram, bytes.data(), bytes.size()) != ssize_t(bytes.size())) return {};
    for (std::string line = ReadLine(); !line.empty(); line = ReadLine()) {
        if (line.starts_with(result) || (!data.empty() && line.starts_with(data))) return line;
        std::cout << "  meanwhile  " << line << '\n';
    }
    return {};
}

std::vector<std::string> Fields(const std::string& line) {
    std::vector<std::string> fields;
    std::istringstream rest(line);
    for (std::string field; std::getline(rest, field, ',');) fields.push_back(field);
    return fields;
}

}  // namespace

int main(int count, char** words) {
    if (count < 4) return std::cerr << "Usage: follow DATA-FOLDER VEHICLE VEHICLE [PORT]\n", 2;
    const uint16_t number = count > 4 ? uint16_t(std::stoi(words[4])) : 21953;
    gProgram = socket(AF_INET, SOCK_STREAM, 0);
    const sockaddr_in port{.sin_family = AF_INET, .sin_port = htons(number), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    if (connect(gProgram, reinterpret_cast<const sockaddr*>(&port), sizeof port) != 0)
        return std::cerr << "Nobody listens: start the program and log in.\n", 1;
    // Any name will do for a program of the operator's own account.
    if (const std::string answer = Ask("$L,name,password"); answer != "$A,L,")
        return std::cerr << "Not let in: " << answer << '\n', 1;

    const std::vector<std::string> names = Fields(Ask("$Q,0", "$Q,"));
    for (size_t i = 2; i < names.size(); ++i) std::cout << Ask("$Y," + names[i] + ",2", "$S," + names[i]) << '\n';

    for (const std::string name : {words[2], words[3]}) {
        std::cout << Ask("$N," + name) << '\n';
        std::cout << Ask("$M," + name + ",S,4000,50,1000,50,20,Crane in Ferry Lane") << '\n';
    }

    std::ofstream(std::string(words[1]) + "/crane.txt") << "Crane,405213.23,-735720.64,Crane in Ferry Lane\r\n";
    std::cout << Ask("$DrawAlerts,crane.txt") << std::endl;

    for (std::string line = ReadLine(); !line.empty(); line = ReadLine()) std::cout << line << std::endl;
}
