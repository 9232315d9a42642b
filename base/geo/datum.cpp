// The table of local datums and the abridged Molodensky shift between them and WGS-84.
#include "base/geo/datum.h"

#include <cmath>

#include "base/geo/ellipsoid.h"

namespace {

// The published shifts of the Defense Mapping Agency; the codes are ours, and stored settings hold the row numbers.
constexpr DatumShift kDatums[kDatumCount] = {
    {1, -162, -12, 206, -112.145, -5.4750714e-05},
    {2, -143, -90, -294, -112.145, -5.4750714e-05},
    {3, -133, -48, 148, -23.0, -8.1204e-08},
    {4, -384, 664, -48, 739.845, 1.0037483e-05},
    {5, -104, -129, 239, -251.0, -1.4192702e-05},
    {6, -377, 681, -50, 739.845, -1.0037483e-05},
    {7, -87, -98, -121, -251.0, -1.4192702e-05},
    {8, 84, -22, 209, -251.0, -1.4192702e-05},
    {9, -100, -248, 259, -69.4, -3.7264639e-05},
    {10, -403, 684, 41, 739.845, 1.0037483e-05},
    {11, -333, -222, 114, -251.0, -1.4192702e-05},
    {12, -73, 46, -86, -251.0, -1.4192702e-05},
    {13, 173, 750, 264, 860.655, 2.8361368e-05},
    {14, 506, -122, 611, 796.811, 1.1960023e-05},
    {15, -11, 851, 5, 832.937, 2.8361368e-05},
    {16, -90, 40, 88, -112.145, -5.4750714e-05},
    {17, -133, -77, -54, -69.4, -3.7264639e-05},
    {18, 31, 146, 47, -112.145, -5.4750714e-05},
    {19, -92, -93, 122, -112.145, -5.4750714e-05},
    {20, -8, 160, 176, -69.4, -3.7264639e-05},
    {21, -9, 151, 185, -69.4, -3.7264639e-05},
    {39, -9, 161, 179, -69.4, -3.7264639e-05},
    {40, 0, 0, 0, 0.0, -1.6e-11},
    {22, 210, -230, -357, -251.0, -1.4192702e-05},
    {23, 201, -224, -349, -251.0, -1.4192702e-05},
    {24, 190, -230, -341, -251.0, -1.4192702e-05},
    {25, 375, -111, 431, 573.604, 1.1960023e-05},
    {26, 164, 138, -189, -251.0, -1.4192702e-05},
    {27, -148, 136, 90, -251.0, -1.4192702e-05},
    {28, -134, 229, -29, -251.0, -1.4192702e-05},
    {29, -206, 172, -6, -251.0, -1.4192702e-05},
    {30, -288, 175, -375, -251.0, -1.4192702e-05},
    {31, -155, 171, 37, -251.0, -1.4192702e-05},
    {32, -189, -242, -91, -251.0, -1.4192702e-05},
    {33, -689, 691, -46, 860.655, 2.8361368e-05},
    {34, -128, 481, 664, 739.845, 1.0037483e-05},
    {35, 173, 750, 264, 860.655, 2.8361368e-05},
    {36, -133, -77, -54, -69.4, -3.7264639e-05},
    {37, -128, 481, 664, 739.845, 1.0037483e-05},
    {38, 0, 0, 4, 2.0, 3.1211e-08},
};

enum Direction { ToWgs84 = 1, FromWgs84 = -1 };

GeoPoint Shift(int32_t lat, int32_t lon, const DatumShift* datum, Direction direction, int32_t (*toUnits)(double)) {
    if (!datum) return {lat, lon};
    const Ellipsoid from = EllipsoidOf(direction == ToWgs84 ? datum : nullptr);
    const double phi = lat * kRadiansPerUnit;
    const double lambda = lon * kRadiansPerUnit;
    const double sinPhi = std::sin(phi), cosPhi = std::cos(phi);
    const double sinLambda = std::sin(lambda), cosLambda = std::cos(lambda);

    const double northMetres = -datum->dX * sinPhi * cosLambda - datum->dY * sinPhi * sinLambda + datum->dZ * cosPhi +
                               (from.a * datum->df + from.f * datum->da) * std::sin(2 * phi);
    const double eastMetres = -datum->dX * sinLambda + datum->dY * cosLambda;

    constexpr double kSinOfOneSecond = 4.848136811e-06;
    const double unitsPerRadian = static_cast<int>(direction) * 100 / kSinOfOneSecond;
    const bool atPole = std::fabs(cosPhi) < 1e-12;  // where every longitude is as good as another
    const double north = northMetres / from.MeridianRadius(phi) * unitsPerRadian;
    const double east = atPole ? 0 : eastMetres / (from.NormalRadius(phi) * cosPhi) * unitsPerRadian;
    return {toUnits(lat + north), WrapLongitude(toUnits(lon + east))};
}

const DatumShift* DatumAt(int index) {
    return index >= 0 && index < kDatumCount ? &kDatums[index] : nullptr;
}

}  // namespace

const DatumShift* FindDatumShift(int code) {
    for (const DatumShift& datum : kDatums)
        if (datum.code == code) return &datum;
    return nullptr;
}

GeoPoint ApplyDatumShift(int32_t lat, int32_t lon, const DatumShift* datum) {
    return Shift(lat, lon, datum, ToWgs84, NearestInt);
}

GeoPoint ApplyDatumShiftByIndex(int32_t lat, int32_t lon, int index) {
    return Shift(lat, lon, DatumAt(index), ToWgs84, TruncateInt);
}

GeoPoint ShiftToDatumByCode(int32_t lat, int32_t lon, int code) {
    return Shift(lat, lon, FindDatumShift(code), FromWgs84, TruncateInt);
}

GeoPoint ShiftToDatumByIndex(int32_t lat, int32_t lon, int index) {
    return Shift(lat, lon, DatumAt(index), FromWgs84, TruncateInt);
}
