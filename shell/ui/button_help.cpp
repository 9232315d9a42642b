// Which text of the string table explains which button.
#include <algorithm>
#include <span>
#include <utility>

#include "model/language.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/ui/notes.h"

namespace {

struct ButtonHelp {
    int button;
    int text;
};

constexpr ButtonHelp kToolBarHelp[] = {
    {105, 958},  {110, 959},   {160, 960},   {364, 961},   {161, 962},  {163, 963},  {164, 964},   {165, 965},
    {286, 966},  {287, 1178},  {166, 967},   {167, 968},   {288, 969},  {289, 970},  {295, 971},   {296, 972},
    {290, 973},  {291, 974},   {162, 975},   {176, 976},   {159, 986},  {177, 1261}, {1121, 1191}, {1116, 1169},
    {405, 1298}, {1117, 1170}, {1715, 1302}, {1143, 1303}, {409, 1309}, {412, 1317}, {410, 1316},  {413, 1318},
    {414, 1320}, {415, 1321},  {416, 1323},  {418, 1324},  {417, 1325}, {419, 1326},
};

// For the buttons that have no text there.
constexpr std::pair<int, const char*> kButtonNames[] = {
    {158, "Measure a distance..."},
    {1276, "Sending on this port"},
    {1277, "Receiving on this port"},
    {109, "Drag to change the scale"},
    {180, "Vehicle list without its filters"},
    {178, "Scroll bar of the vehicle list"},
    {411, "Send the vehicles to the plug-ins"},
};

constexpr ButtonHelp kTrackControlsHelp[] = {
    {447, 1060},  {1067, 1061}, {1391, 1062}, {1087, 1063}, {1390, 1064}, {1399, 1087}, {1437, 1065}, {1392, 1066},
    {179, 1067},  {181, 1068},  {1104, 1069}, {1393, 1070}, {1394, 1071}, {1395, 1072}, {1396, 1073}, {1016, 1074},
    {1158, 1075}, {1397, 1076}, {1398, 1077}, {1153, 1078}, {1154, 1110}, {1156, 1111}, {174, 1079},  {171, 1080},
    {173, 1081},  {293, 1082},  {297, 1083},  {298, 1084},  {1063, 1088}, {1064, 1086}, {1065, 1089}, {1066, 1090},
    {1069, 1092}, {1068, 1091}, {111, 1093},  {1071, 1104}, {1072, 1094}, {1259, 1095}, {1260, 1096}, {274, 1097},
    {302, 1098},  {303, 1099},  {1406, 1109}, {304, 1100},  {510, 1101},  {511, 1102},  {112, 1106},  {1122, 1160},
    {1123, 1194}, {1070, 1107}, {1105, 1108}, {1402, 1085}, {1296, 1112}, {1157, 1113}, {1159, 1124}, {1160, 1134},
    {1162, 1138}, {1161, 1135}, {1108, 1141}, {1109, 1142}, {1111, 1144}, {1110, 1143}, {1112, 1154}, {1113, 1157},
    {1115, 1159}, {1121, 1191}, {1116, 1169}, {1117, 1170}, {1118, 1173}, {1119, 1179}, {1120, 1180}, {1124, 1195},
    {1125, 1196}, {1168, 1201}, {184, 1204},  {1126, 1211}, {1127, 1243}, {1129, 1244}, {1130, 1245}, {1131, 1246},
    {1132, 1249}, {1133, 1253}, {1134, 1254}, {1135, 1262}, {1136, 1263}, {1137, 1269}, {1139, 1270}, {1140, 1271},
    {1141, 1276}, {1142, 1277}, {1144, 1278}, {1145, 1297}, {1128, 1299}, {1143, 1303}, {405, 1298},  {406, 1304},
    {407, 1306},  {408, 1307},  {392, 1308},  {409, 1313},  {393, 1319},  {2258, 1322}, {2264, 1372}, {411, 1315},
    {412, 1327},  {410, 1316},  {413, 1318},  {414, 1320},  {415, 1321},  {416, 1323},  {418, 1324},  {417, 1325},
    {419, 1326},  {2259, 1330}, {420, 1350},  {421, 1360},  {422, 1361},  {2260, 1362}, {2261, 1363}, {2262, 1364},
    {2263, 1366}, {423, 1367},  {424, 1368},  {425, 1369},  {426, 1370},  {427, 1371},  {428, 1373},  {429, 1374},
    {430, 1375},  {2265, 1376}, {2266, 1377}, {2268, 1380}, {2269, 1381}, {2270, 1383}, {2271, 1384}, {2272, 1385},
    {2273, 1386}, {431, 1387},  {2274, 1388}, {2275, 1389}, {2276, 1390}, {1024, 1391}, {1025, 1392}, {1026, 1393},
    {1027, 1394}, {2277, 1395}, {1028, 1396}, {1029, 1400}, {1030, 1401}, {1031, 1420}, {1032, 1423}, {1033, 1424},
};

std::string HelpText(std::span<const ButtonHelp> table, int button) {
    const auto row = std::ranges::find(table, button, &ButtonHelp::button);
    const std::string text = row == table.end() ? "" : LoadResString(row->text);
    if (text.empty()) {
        for (const auto& [id, name] : kButtonNames)
            if (id == button) return Translate(name);
    }
    return text;
}

void ShowHelp(std::string (*helpOf)(int id), HWND control) {
    static HWND explained;
    if (std::exchange(explained, control) == control && gPostItWindow) return;
    const std::string text = helpOf(GetDlgCtrlID(control));
    DestroyPostIt();
    if (!text.empty()) ShowPostItMessage(text, control);
}

}  // namespace

std::string ToolButtonHelp(int id) {
    return HelpText(kToolBarHelp, id);
}

std::string TrackButtonHelp(int id) {
    return HelpText(kTrackControlsHelp, id);
}

void ShowControlHelp(HWND control) {
    ShowHelp(ToolButtonHelp, control);
}

void ShowControlHelp2(HWND control) {
    ShowHelp(TrackButtonHelp, control);
}
