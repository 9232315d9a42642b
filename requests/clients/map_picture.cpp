// "$J" and "$JFOV": a picture of the map, drawn off the screen and written to a bitmap file.
#include <algorithm>

#include "base/byte_writer.h"
#include "base/files.h"
#include "integration/clients/server.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "requests/clients/handlers.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "tracks/drawing/live_tracks.h"

namespace {

constexpr int64_t kMostPixels = 4096 * 4096;
constexpr double kLeastMetresPerPixel = 0.01, kMostMetres = 40'000'000;

struct Picture {
    int16_t width = 0, height = 0;
    GeoPoint centre;
    double metres = 0;  // across
    std::string file;
};

// The layers draw by the main map's view. While this lives that is the picture's, at the scale which the main map would
// have with pixels of the same size.
class PictureView {
public:
    explicit PictureView(const Picture& picture) {
        const double metres = std::clamp(picture.metres, picture.width * kLeastMetresPerPixel, kMostMetres);
        gMapScale = gViewWidth * metres / picture.width;
        gViewWidth = picture.width;
        gViewHeight = picture.height;
        gMainView = {};
        SetViewScale(gMainView, gViewWidth, gViewHeight, metres, picture.centre.lat, picture.centre.lon);
    }
    ~PictureView() {
        gMainView = view_;
        gViewWidth = width_;
        gViewHeight = height_;
        gMapScale = scale_;
    }

private:
    const MapView view_ = gMainView;
    const int width_ = gViewWidth, height_ = gViewHeight;
    const double scale_ = gMapScale;
};

void DrawMapPicture(HDC dc, const Picture& picture) {
    const PictureView view(picture);
    const RECT all{0, 0, picture.width, picture.height};
    FillSolidRect(dc, all, kMapBackground);
    DrawPaintLayer(Layer::RasterMaps, dc, all);
    {
        const ScopedDCState state(dc);
        ExcludeRasterMaps(dc);
        for (const Layer layer : {Layer::Polygons, Layer::ShapefileAreas, Layer::Streets})
            DrawPaintLayer(layer, dc, all);
    }
    for (const Layer layer :
         {Layer::Landmarks, Layer::PlaceTags, Layer::StreetSigns, Layer::ShapefileLines, Layer::Icons})
        DrawPaintLayer(layer, dc, all);
    DrawPictureTracks(dc, all);
}

// A client may replace an older picture, but none of the program's own files.
bool IsOtherThanPicture(const std::string& path) {
    char mark[2] = {};
    File(path, FileMode::Read).Read(mark, sizeof mark);
    return FileExists(path) && std::string_view(mark, sizeof mark) != "BM";
}

bool WriteBitmapFile(HDC dc, HBITMAP bitmap, const Picture& picture) {
    constexpr int kHeadersSize = 54, kPixelsPerMetre = 2835;
    const std::string path = ClientFilePath(picture.file);
    if (!HasExtension(path, ".bmp") || IsOtherThanPicture(path)) return false;
    BITMAPINFO info{{.biWidth = picture.width,
                     .biHeight = picture.height,
                     .biBitCount = 16,
                     .biXPelsPerMeter = kPixelsPerMetre,
                     .biYPelsPerMeter = kPixelsPerMetre}};
    std::string row(DibRowBytes(picture.width, 16), '\0');
    const auto head = ByteWriter().Bytes("BM").U32(kHeadersSize + row.size() * picture.height).U32(0).U32(kHeadersSize);

    File file(path, FileMode::Create);
    bool written = file.Write(head.bytes.data(), head.Size()) && file.Write(&info.bmiHeader, sizeof info.bmiHeader);
    for (int line = 0; written && line < picture.height; ++line)
        written = GetDIBits(dc, bitmap, line, 1, row.data(), &info) == 1 && file.Write(row);
    return written;
}

// Returns the code of the answer.
const char* MakePicture(const Picture& picture) {
    if (int64_t{picture.width} * picture.height > kMostPixels) return "M";
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP bitmap = CreateCompatibleBitmap(dc, picture.width, picture.height);
    const char* code = "M";
    if (bitmap) {
        SelectObject(dc, bitmap);
        DrawMapPicture(dc, picture);
        code = WriteBitmapFile(dc, bitmap, picture) ? "" : "F";
    }
    DeleteDC(dc);
    DeleteObject(bitmap);
    return code;
}

}  // namespace

// The area reaches eastward from the first longitude to the second.
std::string HandleDbMapPicture(const DbRequest& request) {
    Picture picture;
    double south = 0, west = 0, north = 0, east = 0;
    ScanWithRest(request.line, "$J,%lf,%lf,%lf,%lf,%hd,%hd,%n", picture.file, south, west, north, east, picture.width,
                 picture.height);
    if (south >= north || west == east || picture.width < 1 || picture.height < 1) return DbAnswer("J", "S,");
    const GeoPoint from = PointOfDms(south, west), to = PointOfDms(north, east);
    picture.metres = std::max(GeoDistance(from.lat, from.lon, from.lat, to.lon),
                              GeoDistance(from.lat, from.lon, to.lat, from.lon) * picture.width / picture.height);
    picture.centre = {(from.lat + to.lat) / 2, WrapLongitude(from.lon + WrapLongitude(to.lon - from.lon) / 2)};
    return DbAnswer("J", MakePicture(picture));
}

// The field of view spans the shorter side.
std::string HandleDbMapPictureFov(const DbRequest& request) {
    Picture picture;
    double latitude = 0, longitude = 0, field = 0;
    const int count = ScanWithRest(request.line, "$JFOV,%lf,%lf,%hd,%hd,%lf,%n", picture.file, latitude, longitude,
                                   picture.width, picture.height, field);
    if (count < 5 || picture.width < 1 || picture.height < 1) return DbAnswer("JFOV", "S,");
    picture.centre = PointOfDms(latitude, longitude);
    picture.metres = std::max(field, field * picture.width / picture.height);
    return DbAnswer("JFOV", MakePicture(picture));
}
