// Drawing, pixel by pixel; printing, the clipboard and sounds.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <climits>
#include <csignal>
#include <filesystem>

#include "platform/clipboard.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/print.h"
#include "platform/socket.h"
#include "platform/sound.h"
#include "tests/support/canvas.h"
#include "tests/support/windows.h"

namespace {

constexpr COLORREF kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);

void Line(HDC dc, int x1, int y1, int x2, int y2) {
    MoveToEx(dc, x1, y1);
    LineTo(dc, x2, y2);
}

// Two by two, with 0 bits on the falling diagonal.
HBITMAP Diagonal() {
    const uint8_t rows[] = {0x40, 0, 0x80, 0};
    return CreateBitmap(2, 2, 1, 1, rows);
}

TEST(Drawing, ShapesCoverExactlyTheirPixels) {
    const struct {
        const char* expected;
        void (*draw)(HDC);
    } cases[] = {
        {"###../...../...../.....", [](HDC dc) { Line(dc, 0, 0, 3, 0); }},
        {"...../.#.../..#../...#.", [](HDC dc) { Line(dc, 3, 3, 0, 0); }},
        {"...../#####/...../.....", [](HDC dc) { Line(dc, INT_MIN, 1, INT_MAX, 1); }},
        {"####./#oo#./####./.....", [](HDC dc) { Rectangle(dc, 4, 3, 0, 0); }},
        {"ooo../ooo../...../.....",
         [](HDC dc) { SelectObject(dc, GetStockObject(NULL_PEN)), Rectangle(dc, 0, 0, 4, 3); }},
        {"#####/#ooo#/#ooo#/#####",
         [](HDC dc) {
             const POINT p[] = {{0, 0}, {4, 0}, {4, 3}, {0, 3}};
             Polygon(dc, p, 4);
         }},
        {".###./#ooo#/#ooo#/.###.", [](HDC dc) { Chord(dc, 0, 0, 5, 4, 0, 0, 0, 0); }},
        {".o#o./.#o#./.o#o./.....", [](HDC dc) { SetSmoothing(dc, true), Ellipse(dc, 1, 0, 4, 3); }},
        {"o.ooo/o.ooo/ooooo/ooooo", [](HDC dc) { ExcludeClipRect(dc, 1, 0, 2, 2), PatBlt(dc, 0, 0, 9, 9, PATCOPY); }},
        {"...../...../...#./.....",
         [](HDC dc) { SetWindowOrgEx(dc, -3, -2), SetPixel(dc, 0, 0, 0), SetWindowOrgEx(dc, 0, 0); }},
        {"###../...../...../.....", [](HDC dc) { SelectObject(dc, CreatePen(PS_DOT, 0, 0)), Line(dc, 0, 0, 5, 0); }},
        {"ooooo/#####/ooooo/.....",
         [](HDC dc) {
             SetSmoothing(dc, true), SelectObject(dc, CreatePen(PS_SOLID, 2, 0)), Line(dc, INT_MIN, 1, INT_MAX, 1);
         }},
        {".#.#./#.#.#/.#.#./#.#.#",
         [](HDC dc) {
             SelectObject(dc, CreatePatternBrush(Diagonal())), SetBrushOrgEx(dc, 1, 0), PatBlt(dc, 0, 0, 5, 4, PATCOPY);
         }},
    };
    for (const auto& test : cases) {
        Canvas canvas(5, 4);
        const ScopedObject brush(canvas.dc, CreateSolidBrush(kRed | 0x02000000));
        test.draw(canvas.dc);
        EXPECT_EQ(canvas.Sketch(), test.expected);
    }
}

TEST(Drawing, ASmoothLineHasNeitherBumpsNorGapsAtItsJoins) {
    Canvas whole(60, 40), pieces(60, 40);
    const POINT straight[] = {{8, 8}, {48, 28}}, joined[] = {{8, 8}, {8, 8}, {18, 13}, {20, 14}, {20, 14}, {48, 28}};
    for (const HDC dc : {whole.dc, pieces.dc}) {
        SetSmoothing(dc, true);
        SelectObject(dc, CreatePen(PS_SOLID, 8, 0));
    }
    Polyline(whole.dc, straight, 2);
    Polyline(pieces.dc, joined, 6);
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 60; ++x)
            ASSERT_NEAR(GetRValue(pieces.At(x, y)), GetRValue(whole.At(x, y)), 2) << x << " " << y;

    const POINT hairpin[] = {{10, 30}, {50, 30}, {49, 31}, {10, 34}};
    Polyline(pieces.dc, hairpin, 4);
    for (const POINT point : {POINT{53, 30}, {50, 30}, {52, 28}, {51, 33}}) EXPECT_EQ(pieces.At(point.x, point.y), 0u);
}

TEST(Drawing, ARubberBandDrawnTwiceLeavesNoTrace) {
    Canvas canvas(60, 60);
    SetSmoothing(canvas.dc, true);
    SetROP2(canvas.dc, R2_NOT);
    SelectObject(canvas.dc, GetStockObject(NULL_BRUSH));
    for (const int width : {1, 3}) {
        const ScopedObject pen(canvas.dc, CreatePen(PS_SOLID, width, kRed));
        for (const bool erased : {false, true}) {
            const RECT focus{2, 2, 30, 30};
            Line(canvas.dc, 3, 5, 50, 41);
            Chord(canvas.dc, 5, 5, 55, 55, 9, 9, 9, 9);
            Rectangle(canvas.dc, 10, 10, 40, 50);
            DrawFocusRect(canvas.dc, &focus);
            BitBlt(canvas.dc, 7, 7, 1, 1, nullptr, 0, 0, DSTINVERT);
            EXPECT_EQ(canvas.IsBlank(), erased);
        }
    }
}

TEST(Drawing, MonochromeBitmapsTakeTheColoursOfTheContext) {
    Canvas canvas(4, 2);
    const HDC memory = CreateCompatibleDC(canvas.dc);
    SelectObject(memory, Diagonal());
    BitBlt(canvas.dc, 0, 0, 2, 2, memory, 0, 0, SRCAND);
    SetTextColor(canvas.dc, kRed);
    SetBkColor(canvas.dc, 0);
    BitBlt(canvas.dc, 0, 0, 2, 2, memory, 0, 0, SRCPAINT);
    StretchBlt(canvas.dc, 2, 1, 2, -2, memory, 0, 0, 2, 2, SRCCOPY);
    EXPECT_EQ(canvas.Sketch(), "o.#o/.oo#");
    EXPECT_EQ(canvas.At(0, 0), kRed);

    SetBkColor(canvas.dc, kRed);
    BitBlt(memory, 0, 0, 2, 2, canvas.dc, 0, 0, SRCCOPY);
    canvas.Clear();
    DrawMask(canvas.dc, 1, 0, static_cast<HBITMAP>(SelectObject(memory, Diagonal())), kBlue);
    EXPECT_EQ(canvas.Sketch(), "..o./.o..");
}

TEST(Drawing, APatternInTwoPassesLeavesTheMapBetweenItsBits) {
    Canvas canvas(2, 2);
    FillSolidRect(canvas.dc, {0, 0, 2, 2}, kBlue);
    SelectObject(canvas.dc, CreatePatternBrush(Diagonal()));
    SetTextColor(canvas.dc, kRed);
    for (const auto& [rop, back] : {std::pair{R2_MERGEPEN, COLORREF{0}}, {R2_MASKPEN, Canvas::kWhite}}) {
        const POINT corners[] = {{-5, -5}, {9, -5}, {9, 9}, {-5, 9}};
        SetROP2(canvas.dc, rop);
        SetBkColor(canvas.dc, back);
        Polygon(canvas.dc, corners, 4);
    }
    EXPECT_EQ(canvas.At(1, 1), kRed);
    EXPECT_EQ(canvas.At(1, 0), kBlue);
}

TEST(Drawing, RowsOfEveryDepthComeBackAsTheyWent) {
    Canvas original(3, 2);
    SetPixel(original.dc, 2, 0, kRed);
    for (const uint16_t depth : {1, 4, 8, 16, 24, 32}) {
        BITMAPINFO info{{.biWidth = 3, .biHeight = 2, .biBitCount = depth}, {{255, 255, 255}, {0, 0, 255}}};
        std::vector<uint8_t> rows(DibRowBytes(3, depth) * 2);
        ASSERT_EQ(GetDIBits(original.dc, original.bitmap, 0, 2, rows.data(), &info), 2);
        if (depth == 8) {
            EXPECT_EQ(rows, (std::vector<uint8_t>{0, 0, 0, 0, 0, 0, 1, 0}));
        }
        Canvas copy(6, 2);
        StretchDIBits(copy.dc, 0, 0, 6, 2, 0, 0, 3, 2, rows.data(), &info, DIB_RGB_COLORS, SRCCOPY);
        EXPECT_EQ(copy.Sketch(), "....oo/......") << depth;
        EXPECT_EQ(copy.At(5, 0), kRed);
        EXPECT_EQ(StretchDIBits(copy.dc, 0, 0, 6, 2, 0, 1, 3, 2, rows.data(), &info, DIB_RGB_COLORS, SRCCOPY), 0);
    }
}

TEST(Drawing, DeadHandlesAreHarmless) {
    Canvas canvas(3, 1);
    const HPEN pen = CreatePen(PS_SOLID, 1, kRed);
    SelectObject(canvas.dc, pen);
    EXPECT_TRUE(DeleteObject(pen));
    EXPECT_FALSE(DeleteObject(pen));
    EXPECT_EQ(SelectObject(canvas.dc, pen), nullptr);
    Line(canvas.dc, 0, 0, 2, 0);
    EXPECT_EQ(canvas.Sketch(), "oo.");

    const HDC gone = CreateCompatibleDC(nullptr);
    DeleteDC(gone);
    EXPECT_FALSE(TextOut(gone, 0, 0, "x") || LineTo(gone, 1, 1) || BitBlt(canvas.dc, 0, 0, 1, 1, gone, 0, 0, SRCCOPY));
    EXPECT_EQ(CreateCompatibleBitmap(canvas.dc, 100000, 100000), nullptr);
    EXPECT_EQ(LoadBitmap("NoSuchPicture"), nullptr);
    EXPECT_EQ(LoadBitmapFile("missing.ico"), nullptr);
}

TEST(Drawing, TextTurnsAboutTheCornerOfItsCell) {
    Canvas canvas(200, 200);
    SetBkColor(canvas.dc, kBlue);
    const SIZE size = [&] {
        const ScopedObject font(canvas.dc, CreateFont(12));
        return GetTextExtent(canvas.dc, "Main Street");
    }();
    EXPECT_EQ(size.cy, 12);
    const std::pair<int, RECT> cells[] = {{3600, {100, 100, 100 + size.cx, 112}},
                                          {900, {100, 100 - size.cx, 112, 100}}};
    for (const auto& [angle, cell] : cells) {
        const LOGFONT description{.lfHeight = 12, .lfEscapement = angle};
        const ScopedObject font(canvas.dc, CreateFontIndirect(&description));
        canvas.Clear();
        TextOut(canvas.dc, 100, 100, "Main Street");
        EXPECT_EQ(GetTextExtent(canvas.dc, "Main Street"), size);
        EXPECT_EQ(canvas.Inked(), cell);
        EXPECT_LT(canvas.Count(kBlue), size.cx * size.cy - 80);
    }
}

TEST(Drawing, HebrewRunsFromTheRightUnlessItIsInDisplayOrder) {
    const auto drawn = [](const char* text, UINT align) {
        Canvas canvas(60, 20);
        SetTextAlign(canvas.dc, align);
        TextOut(canvas.dc, 2, 2, text);
        return canvas.Sketch();
    };
    EXPECT_EQ(drawn("A \xE0\xE1", 0), drawn("A \xE1\xE0", TA_VISUALORDER));
    EXPECT_EQ(drawn("A \xE0\xE1", TA_RTLREADING), drawn("\xE1\xE0 A", TA_VISUALORDER));
    EXPECT_NE(drawn("A \xE0\xE1", 0), drawn("A \xE1\xE0", 0));
}

TEST(Drawing, TextIsLaidOutInItsRectangle) {
    Canvas canvas(200, 100);
    const SIZE words = GetTextExtent(canvas.dc, "one two");
    RECT rect{0, 0, words.cx + 2, 0};
    DrawText(canvas.dc, "one two one two\r\nx", -1, &rect, DT_CALCRECT | DT_WORDBREAK);
    EXPECT_EQ(rect, (RECT{0, 0, words.cx, 3 * words.cy}));

    SetBkColor(canvas.dc, kBlue);
    rect = {0, 0, 200, 100};
    DrawText(canvas.dc, "one two", -1, &rect, DT_SINGLELINE | DT_RIGHT | DT_BOTTOM);
    EXPECT_EQ(canvas.Inked(), (RECT{200 - words.cx, 100 - words.cy, 200, 100}));
    canvas.Clear();
    rect = {0, 0, 40, 20};
    DrawText(canvas.dc, "a text that is too long", -1, &rect, DT_SINGLELINE | DT_END_ELLIPSIS | DT_NOCLIP);
    EXPECT_LE(canvas.Inked().right, 40);
}

TEST(Drawing, TextsOfAnySizeAndAngleGetTheirHalo) {
    Canvas canvas(520, 300);
    FillSolidRect(canvas.dc, {0, 0, 520, 300}, RGB(190, 215, 180));
    SetBkMode(canvas.dc, TRANSPARENT);
    SetTextHalo(canvas.dc, Canvas::kWhite);
    for (int angle = 0; angle < 3600; angle += 225) {
        const LOGFONT description{.lfHeight = 12, .lfWidth = 6, .lfEscapement = angle, .lfWeight = FW_BOLD};
        const ScopedObject font(canvas.dc, CreateFontIndirect(&description));
        TextOut(canvas.dc, 150, 150, "            Church St \xE4\xF8\xF6\xEC");
    }
    EXPECT_GT(canvas.Count(Canvas::kWhite), 500);
    const ScopedObject font(canvas.dc, CreateFont(INT_MIN));
    TextOut(canvas.dc, 200, -1200, "Huge");
    EXPECT_GT(canvas.Count(0), 5000);
    canvas.Screenshot("turned_text");
}

TEST(Printing, WritesItsPages) {
    StopClock();  // a print server is waited for only so long
    PrintToFile("map.pdf");
    const HDC printer = PrintDlg(nullptr);
    EXPECT_GT(GetDeviceCaps(printer, HORZRES), 2500);
    EXPECT_EQ(StartPage(printer), 0);
    ASSERT_GT(StartDoc(printer, "Map"), 0);
    EXPECT_TRUE(StartPage(printer) && Ellipse(printer, 0, 0, 500, 500) && EndPage(printer) && EndDoc(printer));
    DeleteDC(printer);
    EXPECT_NE(ReadWholeFile("map.pdf").value_or("").find("/Subtype /Image"), std::string::npos);
}

TEST(Printing, AFileThatTheDiskHasNoRoomForIsNotPrinted) {
    StopClock();
    PrintToFile("map.pdf");
    const HDC printer = PrintDlg(nullptr);
    ASSERT_TRUE(StartDoc(printer, "Map") > 0 && StartPage(printer) > 0 && EndPage(printer) > 0);
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit full{1000, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_EQ(EndDoc(printer), 0);
    DeleteDC(printer);
}

TEST(Printing, AServerThatDoesNotAnswerIsGivenUp) {
    const SOCKET server = OpenTcpListener({kLoopbackAddress, 0});
    setenv("CUPS_SERVER", ("127.0.0.1:" + std::to_string(LocalSocketAddress(server).port)).c_str(), 1);
    PrintToFile("map.pdf");
    const double start = OwnMilliseconds();
    EXPECT_EQ(PrintDlg(nullptr), nullptr);
    EXPECT_LT(OwnMilliseconds() - start, 10000);
    EXPECT_EQ(MessageBoxTexts(), std::vector<std::string>{"The print server does not answer."});
}

TEST(Clipboard, KeepsThePictureAsItWas) {
    Canvas canvas(2, 1);
    SetPixel(canvas.dc, 1, 0, kRed);
    ASSERT_TRUE(SetClipboardBitmap(canvas.bitmap));
    canvas.Clear();
    DrawBitmap(canvas.dc, 0, 0, GetClipboardBitmap());
    EXPECT_EQ(canvas.Sketch(), ".o");
}

TEST(Sound, ALoopGoesOnUntilItIsStopped) {
    ReplaceFile("Alarm.WAV", "RIFF");
    EXPECT_TRUE(sndPlaySound("alarm.wav", SND_ASYNC | SND_LOOP));
    EXPECT_FALSE(sndPlaySound("alarm.wav", SND_ASYNC | SND_NOSTOP));
    EXPECT_EQ(GetSoundLog().looping, "alarm.wav");
    sndPlaySound(nullptr, 0);
    EXPECT_EQ(GetSoundLog().looping, "");
    EXPECT_FALSE(sndPlaySound("missing.wav", SND_ASYNC));
}

// The player ends at once here, as it does when the sound server goes away.
TEST(Sound, ASirenIsStartedAgainUntilItIsStopped) {
    ReplaceFile("player", "#!/bin/sh\necho \"$1 ${2##*/}\" >>played\n");
    std::filesystem::permissions("player", std::filesystem::perms(0700));
    PlaySoundsWith("player");
    ReplaceFile("alarm.wav", "RIFF");
    const auto hasPlayed = [](const std::string& sounds) {
        return [=] { return ReadWholeFile("played").value_or("").starts_with(sounds); };
    };
    sndPlaySound("alarm.wav", SND_ASYNC);
    EXPECT_TRUE(RunUntil(hasPlayed("once alarm.wav\n")));
    sndPlaySound("alarm.wav", SND_ASYNC | SND_LOOP);
    EXPECT_TRUE(RunUntil(hasPlayed("once alarm.wav\nloop alarm.wav\nloop alarm.wav\n")));
    sndPlaySound(nullptr, 0);
    EXPECT_FALSE(RunUntil(hasPlayed("once alarm.wav\nloop alarm.wav\nloop alarm.wav\nloop"), 1500));
}

}  // namespace
