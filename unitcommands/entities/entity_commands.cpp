// A circle or a rectangle is one command; a polygon or a line is a header and blocks of points.
#include "unitcommands/entities/entity_commands.h"

#include <span>

#include "alerts/regions/record.h"
#include "alerts/regions/regions.h"
#include "alerts/regions/sets.h"
#include "base/byte_writer.h"
#include "base/geo/projection.h"
#include "base/text.h"
#include "mapengine/city_codes.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/dispatch/region_sending.h"

namespace {

constexpr size_t kNameLength = kNameLengthInUnits, kStateNameLength = 3;
constexpr size_t kAbsolutePoints = 13, kDeltaPoints = 26;
constexpr uint8_t kDeltaForm = 1, kStateForm = 2;

// 10 name; 19 actions; 20 creation time.
ByteWriter Head(uint8_t type, const AlertRegionRecord& region) {
    ByteWriter command{BlankUnitMessage(type)};
    command.Text(FieldText(region.name), kNameLength + 1).U8(region.actions).U32(region.creationTime);
    return command;
}

const UnitMessage& WithSettings(ByteWriter& command, const AlertRegionRecord& region) {
    command.U16(region.margin).U8(region.delaySeconds).U8(region.days).U16(region.startMinute).U16(region.endMinute);
    return command.U8(region.speedLimit).U8(region.options & 0x3F).bytes;
}

// The unit answers with as much of the name as it was given.
UnitMessage AnswerAbout(EntityKind kind, const AlertRegionRecord& region, uint8_t type = kRegionDefinedType) {
    const std::string name = FieldText(region.name).substr(0, kind == kStateEntity ? kStateNameLength : kNameLength);
    return ByteWriter{AckPattern(type)}.U8(kind).Text(name, kNameLength + 1).U32(region.creationTime).bytes;
}

void QueueEntity(int track, UnitMessageView command, EntityKind kind, const AlertRegionRecord& region) {
    QueueUnitMessage(command, AnswerAbout(kind, region), track);
}

UnitMessage CircleCommand(const AlertRegionRecord& region, GeoPoint centre, int32_t radius) {
    ByteWriter command = Head(kDefineCircleType, region);
    return WithSettings(command.U32(centre.lat).U32(centre.lon).U32(radius), region);
}

void QueueCircle(int track, const AlertRegionRecord& region, GeoPoint centre, int32_t radius) {
    QueueEntity(track, CircleCommand(region, centre, radius), kCircleEntity, region);
}

void QueueCircleOfBox(int track, const AlertRegionRecord& box) {
    const GeoPoint centre{(box.north + box.south) / 2,
                          WrapLongitude(box.west + WrapLongitude(box.east - box.west) / 2)};
    QueueCircle(track, box, centre, TruncateInt(GeoDistance(box.south, centre.lon, box.north, centre.lon)) / 2);
}

void QueueRectangle(int track, const AlertRegionRecord& box) {
    ByteWriter command = Head(kDefineRectangleType, box);
    command.U32(box.north).U32(box.south).U32(box.east).U32(box.west);
    QueueEntity(track, WithSettings(command, box), kRectangleEntity, box);
}

bool IsState(const std::string& name) {
    const int code = FindStateCode(name);
    return gAlertTableIsStates || (name.size() == 2 && code > 0 && StateAbbreviation(code) == name);
}

EntityKind QueuePolygonHeader(int track, const AlertRegion& polygon) {
    const AlertRegionRecord& region = polygon.record;
    if (!IsState(polygon.Name())) {
        ByteWriter command = Head(kDefinePolygonType, region);
        QueueEntity(track, WithSettings(command.U16(polygon.points.size()), region), kPolygonEntity, region);
        return kPolygonEntity;
    }
    ByteWriter command{BlankUnitMessage(kDefinePolygonType)};
    command.Text(polygon.Name(), kStateNameLength + 1).U32(region.creationTime).U16(polygon.points.size());
    QueueEntity(track, command.bytes, kStateEntity, region);
    return kStateEntity;
}

// A line has no action "store the position on entry": the higher ones move down into its bit.
EntityKind QueueLineHeader(int track, const AlertRegion& line) {
    AlertRegionRecord region = line.record;
    region.actions = (region.actions & 1) | (region.actions >> 2 << 1);
    ByteWriter command = Head(kDefineLineType, region);
    command.U16(region.margin).U16(line.points.size()).U16(region.startMinute).U16(region.endMinute);
    QueueEntity(track, command.U8(region.days & kWeekDays).U8(0).bytes, kLineEntity, region);
    return kLineEntity;
}

// How many of the first points can travel as steps of 16 bits.
size_t LeadingSmallSteps(std::span<const GeoPoint> points) {
    const auto isSmall = [](int64_t from, int64_t to) { return std::abs(to - from) <= INT16_MAX; };
    size_t count = 1;
    while (count < std::min(points.size(), kDeltaPoints) && isSmall(points[count - 1].lat, points[count].lat) &&
           isSmall(points[count - 1].lon, points[count].lon))
        ++count;
    return count;
}

// Returns how many points the block has taken.
size_t QueuePointBlock(int track, const AlertRegion& region, EntityKind kind, size_t start) {
    const std::span<const GeoPoint> points = std::span(region.points).subspan(start);
    const size_t steps = LeadingSmallSteps(points);
    const bool asSteps = steps > kAbsolutePoints;
    const size_t count = asSteps ? steps : std::min(points.size(), kAbsolutePoints);

    ByteWriter block{BlankUnitMessage(kind == kLineEntity ? kDefineLineType : kPolygonPointsType)};
    block.U8((asSteps ? kDeltaForm : 0) | (kind == kStateEntity ? kStateForm : 0)).U8(count);
    block.U32(region.record.creationTime).U16(start);
    for (size_t i = 0; i < count; ++i) {
        if (asSteps && i > 0)
            block.U16(points[i].lat - points[i - 1].lat).U16(points[i].lon - points[i - 1].lon);
        else
            block.U32(points[i].lat).U32(points[i].lon);
    }
    block.bytes.resize(asSteps ? 126 : 122);

    ByteWriter answer{AckPattern(kind == kLineEntity ? kDefineLineType : kPolygonPointsAckType)};
    answer.U32(region.record.creationTime).U16(start);
    if (kind == kLineEntity) answer.U16(1);
    QueueUnitMessage(block.bytes, answer.bytes, track, true);
    return count;
}

void QueueShape(int track, const AlertRegion& region) {
    const EntityKind kind =
        region.record.shape == 'T' ? QueueLineHeader(track, region) : QueuePolygonHeader(track, region);
    size_t lastBlock = 0;
    for (size_t start = 0; start < region.points.size(); start += lastBlock)
        lastBlock = QueuePointBlock(track, region, kind, start);

    TrackActivity& activity = gTrackActivity[track];
    if (activity.entityDownloadPending == 0) return;
    ++activity.shapesSent;
    activity.pointsTotal += region.points.size();
    for (EntityDownloadEntry& entry : activity.entityDownloadList)
        if (entry.id == region.record.creationTime) entry.points = lastBlock;
}

uint8_t ActionBits(const EntityActions& actions) {
    return (actions.storeEvent & 1) | (actions.storePosition & 1) << 1 | (actions.transmit == 1) << 2 |
           (actions.transmit == 2) << 3;
}

uint8_t LowestBits(std::span<const int> values) {
    uint8_t bits = 0;
    for (size_t i = 0; i < values.size(); ++i) bits |= (values[i] & 1) << i;
    return bits;
}

}  // namespace

CircleOrder NewCircleOrder(const char* name, uint8_t actions, GeoPoint centre, int32_t radius) {
    AlertRegionRecord region;
    SetFieldText(region.name, name);
    region.actions = actions;
    region.creationTime = CurrentUnixTime();
    region.days = kWeekDays;
    return {CircleCommand(region, centre, radius), AnswerAbout(kCircleEntity, region)};
}

void QueueEntityDeletion(int track, uint8_t kind, const std::string& name) {
    const auto about = [&](uint8_t type) {
        return ByteWriter{BlankUnitMessage(type)}.U8(kind).Text(name, kNameLength + 1).bytes;
    };
    QueueUnitMessage(about(kDeleteRegionType), about(kRegionDeletedType), track);
}

void BuildUnitAlertConfigCommand(int track, const AlertRegion& region) {
    if (!IsTrack(track)) return;
    const char shape = region.record.shape;
    if (shape == 'C') QueueCircleOfBox(track, region.record);
    if (shape == 'R') QueueRectangle(track, region.record);
    if (IsOneOf(shape, "PT")) QueueShape(track, region);
    if (IsOneOf(shape, "CR") && gTrackActivity[track].entityDownloadPending != 0) ++gTrackActivity[track].regionsSent;
    UpdateUnitCountersRow(track);
}

int BuildUnitConfigCommand(const std::string& trackName, const std::string& regionName, const EntityActions& entry,
                           const EntityActions& exit) {
    const int track = FindTrackByName(trackName, kGatewayTrack);
    if (track < 0) return kEntityNoTrack;
    const AlertRegion* found = FindAlertRegionByName(regionName);
    if (!found) return kEntityNoRegion;

    AlertRegionRecord region = found->record;
    region.actions = ActionBits(entry) | ActionBits(exit) << 4;
    if (region.shape == 'C') QueueCircleOfBox(track, region);
    if (region.shape == 'R') QueueRectangle(track, region);
    if (region.shape == 'P') {
        ByteWriter command = Head(kActivatePolygonType, region);
        QueueUnitMessage(WithSettings(command, region), AnswerAbout(kPolygonEntity, region, kRegionEditedType), track);
    }
    return kEntityQueued;
}

int BuildUnitConfigCommandBits(const std::string& trackName, const ClientEntity& entity) {
    const int track = FindTrackByName(trackName, kGatewayTrack);
    if (track < 0) return kEntityNoTrack;

    AlertRegionRecord region;
    SetFieldText(region.name, entity.name);
    region.actions = LowestBits(entity.flags);
    region.creationTime = entity.creationTime;
    region.margin = entity.margin;
    region.delaySeconds = entity.delaySeconds;
    region.days = (entity.days & kWeekDays) | (entity.safeRegion & 1 ? kSafeRegion : 0);
    region.startMinute = entity.startMinute;
    region.endMinute = entity.endMinute;
    region.speedLimit = entity.speedLimit;
    region.options = LowestBits(entity.options);
    region.north = entity.coordinates[0];
    region.west = entity.coordinates[1];
    region.south = entity.coordinates[2];
    region.east = entity.coordinates[3];
    if (entity.kind == kCircleEntity) QueueCircle(track, region, {region.north, region.west}, entity.radius);
    if (entity.kind == kRectangleEntity) QueueRectangle(track, region);
    return kEntityQueued;
}
