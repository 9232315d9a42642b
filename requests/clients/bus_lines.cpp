// The requests about the bus lines and their stops.
#include "routes/lines/bus_lines.h"

#include <algorithm>

#include "base/files.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/server.h"
#include "requests/clients/handlers.h"
#include "routes/lines/diagram.h"
#include "routes/lines/stop_signs.h"

namespace {

// The code that refuses a request of one number about all lines; null when it can be answered.
const char* WhyNoLines(const DbRequest& request) {
    if (int unused = 0; !HasFields(request) || Scan(request.fields, "%d", unused) < 1) return "S";
    return gBusLines.empty() ? kNoLines : nullptr;
}

std::string NameField(const LineStopRecord& stop) {
    std::string name = stop.name;
    std::ranges::replace(name, ',', ' ');
    return name;
}

std::string Ends(const LineDirection& direction) {
    return NameField(direction.stops.front()) + ',' + NameField(direction.stops.back());
}

std::string RouteEntry(const BusLineRecord& line) {
    const LineDirection &out = line.Direction(kForward), &back = line.Direction(kReturn);
    const bool goesOut = out.stops.size() > 1, comesBack = back.stops.size() > 1;
    if (!goesOut && !comesBack) return {};
    if (!goesOut || !comesBack) return Format(",%s,%s,,", line.name, Ends(goesOut ? out : back));
    if (back.stops.front().name.empty() || back.stops.back().name.empty()) return {};
    return Format(",%s,%s,%s", line.name, Ends(out), Ends(back));
}

std::string LineStops(const std::string& name, const LineDirection& direction) {
    std::string numbers;
    for (const LineStopRecord& stop : direction.stops)
        if (!stop.number.empty()) numbers += stop.number + ',';
    return DbLine("$LineStops,%s,%d,%s", name, direction.stops.size(), numbers);
}

}  // namespace

LineRequest::LineRequest(const DbRequest& request) {
    int unused = 0;
    const bool fits = HasFields(request) && Scan(request.fields, "%d,%[^,],%c", unused, name, letter) == 3;
    const int line = FindBusLineByName(name);
    refusal = !fits                            ? "S"
              : gBusLines.empty()              ? kNoLines
              : line < 0                       ? "RN"
              : letter != 'F' && letter != 'B' ? "RD"
                                               : nullptr;
    if (refusal) return;
    const BusLineRecord& found = gBusLines[line];
    const int way = letter == 'F' ? kForward : kReturn;
    route = HasReturnDirection(found.name) ? found.NameOf(way) : found.name;
    direction = found.Direction(way);
}

// The count includes the lines that have no entry for want of stops.
std::string HandleReqRoutes(const DbRequest& request) {
    if (const char* code = WhyNoLines(request)) return DbAnswer("ReqRoutes", code);
    int count = 0;
    std::string entries;
    for (const BusLineRecord& line : gBusLines) {
        if (line.ivrException) continue;
        entries += RouteEntry(line);
        ++count;
    }
    return DbLine("$Routes,0,%d%s", count, entries);
}

std::string HandleReqRouteInfo(const DbRequest& request) {
    if (const char* code = WhyNoLines(request)) return DbAnswer("ReqRouteInfo", code);
    std::string lines;
    for (const BusLineRecord& line : gBusLines) {
        if (const size_t dash = line.shortLabel.find('-'); dash != std::string::npos)
            lines += DbLine("$RouteInfo,%s,%s,%s,%s,%s,%s", line.name, line.shortLabel.substr(dash + 1), line.text3,
                            line.displayName, line.text5, line.text6);
    }
    return lines;
}

std::string HandleReqRoutePrimeDef(const DbRequest& request) {
    const LineRequest asked(request);
    if (asked.refusal) return DbAnswer("RoutePrimeDef", asked.refusal);
    std::string stops;
    for (const LineStopRecord& stop : asked.direction.stops)
        if (stop.diagramStop) stops += Format(",%s,%lf", NameField(stop), stop.share);
    return DbLine("$RoutePrimeDef,0,%s,%c,%d%s", asked.name, asked.letter, asked.direction.namedDiagramStops, stops);
}

std::string HandleReqLineStops(const DbRequest& request) {
    constexpr char kWord[] = "ProcessMsgReqLineStops";
    std::string name;
    if (Scan(request.line, "$ReqLineStops,%s", name) < 1) return DbAnswer(kWord, "S");
    if (gBusLines.empty()) return DbAnswer(kWord, kNoLines);
    const int line = FindBusLineByName(name);
    if (line < 0) return DbAnswer(kWord, "RN");
    return LineStops(name, gBusLines[line].Direction(DirectionOfLine(name) == kForward ? kForward : kReturn));
}

std::string HandleReqAllLineStops(const DbRequest&) {
    if (gBusLines.empty()) return DbAnswer("ProcessMsgReqAllLineStops", kNoLines);
    std::vector<std::string> lines;
    for (const BusLineRecord& line : gBusLines)
        for (const int direction : {kForward, kReturn})
            if (!line.Direction(direction).stops.empty())
                lines.push_back(LineStops(line.NameOf(direction), line.Direction(direction)));
    std::ranges::for_each(lines, BroadcastDbMessage);
    return "$A,ProcessMsgReqAllLineStops\r\n";
}

std::string HandleReqBusStopInfo(const DbRequest& request) {
    gStopInfoToClients = request.client.busStopInfo = true;
    return "$A,ReqBusStopInfo\r\n";
}

std::string HandleAddStopSign(const DbRequest& request) {
    constexpr char kFile[] = "stopSigns.txt";
    std::string sign;
    if (Scan(request.line, "$AddStopSign,%29s", sign) < 1) return DbAnswer("AddStopSign", "S");
    std::vector<std::string> lines = LinesOf(kFile);
    for (const std::string& line : lines)
        if (line.substr(0, line.find(',')) == sign) return DbAnswer("AddStopSign", "Exist");
    lines.push_back(sign);
    WriteTextLines(kFile, lines);
    HandleRouteUpdated();
    return DbAnswer("AddStopSign");
}

std::string HandleInitDiagram(const DbRequest&) {
    CloseLineDiagram();
    HandleRouteUpdated();
    return DbAnswer("InitDiagram");
}
