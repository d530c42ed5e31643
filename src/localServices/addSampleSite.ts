/*
 * Makes up the site of the sample project and saves it in `Sites`, under the names by which the
 * map's records are read. Places are written as metres to the east and north of the building, and
 * `offsetFromBuilding` turns them into longitude and latitude. Boundary, photos and features are
 * worked out once, when the module loads. Pins stay short rows until `addSampleSite` runs, because
 * their due dates count from that moment.
 */
import type {
  CoordinateDto,
  Feature,
  Geometry,
  LayerDescription,
  PhotoRecord,
  PinRecord,
  ProjectBoundaryDto,
} from "#clients/site/siteRecords.ts";
import { offsetFromBuilding } from "./maps/madeUpPlace.ts";
import type { Sites } from "./Sites.ts";

/**
 * Five corners give six points, as `toRing` repeats the first one to close the line.
 */
const boundary: ProjectBoundaryDto = {
  coordinates: toRing([-70, -60], [95, -60], [110, 20], [60, 75], [-70, 75]),
  center: offsetFromBuilding(0, 0),
};

/**
 * The ids of the two symbol layers return in `pins/issues` and `pins/inspections`, the names under
 * which their pins are saved, so they must change together. The sheet has just four corners:
 * `slice` drops the fifth point, with which `toRing` closes a ring.
 */
const layers: readonly LayerDescription[] = [
  { type: "boundary", layerId: "projectboundary" },
  { type: "symbol", layerId: "issues", name: "Issues", groupName: "Field work", image: "issues_pin" },
  { type: "symbol", layerId: "inspections", name: "Inspections", groupName: "Field work", image: "inspections_pin" },
  {
    type: "polygon",
    layerId: "storage",
    name: "Storage area",
    coordinates: toRing([55, -50], [90, -50], [90, -15], [55, -15]),
    fillColor: "#f59e0b",
    fillOpacity: 0.3,
    strokeColor: "#b45309",
  },
  {
    type: "tile",
    layerId: "pdfgis_sheet",
    name: "Ground floor",
    sheets: [
      { name: "Ground floor", imageId: "plan", corners: toRing([-6, 14], [22, 14], [22, 0], [-6, 0]).slice(0, 4) },
    ],
  },
  { type: "tile", layerId: "weather", name: "Weather" },
  { type: "gis", layerId: "gis", name: "Roads and services" },
];

/** Title, who has it, priority, status, days until it is due, and metres to the east and north. */
type PinRow = readonly [string, string, "Low" | "Medium" | "High", string, number, readonly [number, number]];

/** As forms write them: with a number, the most urgent first. */
const priorities = { High: "2 - High", Medium: "3 - Medium", Low: "4 - Low" } as const;

/**
 * The place in the list makes the id: the third row becomes `iss-3` with the form number
 * `ISS-0003`, so a row put in before it would renumber it. That row is of high priority, two days
 * late and not closed, and so gets both the urgent and the overdue icon.
 */
const issues: readonly PinRow[] = [
  ["Crack in the plaster beside the entrance", "Ada Brandt", "Medium", "Open", 9, [2, -9]],
  ["Door of the lobby scrapes on the floor", "Jonas Weber", "Low", "Open", 21, [4, -8]],
  ["Water under the roof unit", "Ada Brandt", "High", "In progress", -2, [12, 6]],
  ["Window on the second floor doesn't close", "Mira Novak", "Medium", "Open", 5, [13, 7]],
  ["Railing of the stairs is loose", "Jonas Weber", "High", "Open", 1, [11, 5]],
  ["Paint is missing behind the radiator", "Mira Novak", "Low", "Closed", -14, [14, 5]],
  ["Gully in the courtyard is blocked", "Ada Brandt", "Medium", "Open", 3, [-45, 38]],
  ["Fence is bent", "Jonas Weber", "Low", "Closed", -30, [-66, -30]],
  ["Lamp at the gate is out", "Mira Novak", "Low", "Open", 12, [-62, -56]],
];

/**
 * The overdue icon follows from the days and not from the word "Overdue": the crane has it for its
 * -1, while the solar panels at -5 have none, since "Done" counts as closed.
 */
const inspections: readonly PinRow[] = [
  ["Fire doors, ground floor", "Ada Brandt", "High", "Planned", 7, [0, 0]],
  ["Fire doors, upper floors", "Ada Brandt", "High", "Planned", 8, [3, 2]],
  ["Solar panels", "Mira Novak", "Medium", "Done", -5, [8, 12]],
  ["Crane before use", "Jonas Weber", "High", "Overdue", -1, [72, -32]],
  ["Drainage of the courtyard", "Mira Novak", "Low", "Planned", 40, [-40, 45]],
];

const photos: readonly PhotoRecord[] = [
  {
    id: "photo-1",
    title: "Entrance",
    location: offsetFromBuilding(-2, -14),
    thumbnailId: "entrance_small",
    imageId: "entrance",
  },
  { id: "photo-2", title: "Roof", location: offsetFromBuilding(9, 10), thumbnailId: "roof_small", imageId: "roof" },
  {
    id: "photo-3",
    title: "Courtyard",
    location: offsetFromBuilding(-48, 42),
    thumbnailId: "courtyard_small",
    imageId: "courtyard",
  },
];

/**
 * A polygon in GeoJSON is a list of rings, the outer one first, hence the extra brackets around
 * the car park's only ring.
 */
const features: readonly Feature[] = [
  toFeature("Access road", "LineString", [toPosition([-120, -75]), toPosition([-20, -72]), toPosition([110, -78])]),
  toFeature("Water pipe", "LineString", [toPosition([-110, -68]), toPosition([-12, -66]), toPosition([-12, -10])]),
  toFeature("Gate", "Point", toPosition([-20, -60])),
  toFeature("Car park", "Polygon", [toRing([-65, -55], [-30, -55], [-30, -25], [-65, -25]).map(toPair)]),
];

/** Adds what the map of the sample project shows, unless it is there. */
export function addSampleSite(sites: Sites, daxelId: string): void {
  // The layers stand for the whole site: once they are saved, a later call leaves the other
  // records as people have changed them.
  if (sites.read(daxelId, "layers")) return;
  sites.save(daxelId, "boundary", boundary);
  sites.save(daxelId, "layers", layers);
  // `map` passes the index as second argument, from which the pin's number is made.
  sites.save(daxelId, "pins/issues", issues.map(toPin("ISS")));
  sites.save(daxelId, "pins/inspections", inspections.map(toPin("INS")));
  sites.save(daxelId, "photos", photos);
  sites.save(daxelId, "gis", [{ type: "geojson", gisInfo: [{ name: "Roads and services" }] }]);
  sites.save(daxelId, "gis/data", { type: "FeatureCollection", features });
  sites.save(daxelId, "gis/options", { layerId: "Roads and services" });
}

/**
 * Returns the function that turns rows into pins, with the prefix for their ids. Due dates are
 * fixed when the pins are saved and don't move with the calendar. Where a condition for an icon is
 * false, spreading it adds no property at all.
 */
function toPin(prefix: string) {
  return ([title, assignedTo, priority, status, days, offset]: PinRow, index: number): PinRecord => {
    const isClosed = status === "Closed" || status === "Done";
    return {
      id: `${prefix.toLowerCase()}-${index + 1}`,
      formId: `${prefix}-${String(index + 1).padStart(4, "0")}`,
      title,
      assignedTo,
      priority: priorities[priority],
      status,
      dueDate: new Date(Date.now() + days * 86_400_000).toISOString(),
      location: offsetFromBuilding(...offset),
      isSynced: true,
      isClosed,
      ...(priority === "High" && { upperLeftIconId: "urgent" }),
      ...(days < 0 && !isClosed && { upperRightIconId: "overdue" }),
    };
  };
}

/**
 * How deep the coordinates are nested depends on the type: one pair for a point, a list of pairs
 * for a line, a list of rings for a polygon.
 */
function toFeature(name: string, type: Geometry["type"], coordinates: readonly unknown[]): Feature {
  return { type: "Feature", properties: { name }, geometry: { type, coordinates } };
}

/**
 * GeoJSON has the longitude first.
 */
function toPair({ longitude, latitude }: CoordinateDto): readonly [number, number] {
  return [longitude, latitude];
}

function toPosition(offset: readonly [number, number]): readonly [number, number] {
  return toPair(offsetFromBuilding(...offset));
}

/**
 * Needs at least one corner, since the first is added again at the end.
 */
function toRing(...corners: readonly (readonly [number, number])[]): readonly CoordinateDto[] {
  return [...corners, corners[0]].map((corner) => offsetFromBuilding(...corner));
}
