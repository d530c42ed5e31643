/*
 * Turns parsed JSON values into geometry objects. The key of an object names its kind:
 * `parseSingle` finds the first known key in `kindReaders` and hands the value under it to the
 * reader of that kind. Collections call `parseSingle` again for their members, and sweeps are
 * given it for their contours, so one counter, shared by the whole module, limits the depth. The
 * exported object has to exist before the table, since some table entries take its members while
 * the module loads; parsing can start once both are set up.
 */
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CoordinateXYZ } from "#geometry/curves/CoordinateXYZ.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { BagOfCurves } from "#geometry/curves/chains/BagOfCurves.ts";
import { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { AngleSweepProps } from "#geometry/foundation/XYZProps.ts";
import { parseAkimaCurve, parseBcurve, parseBsurf, parseInterpolationCurve } from "./bsplineReaders.ts";
import * as properties from "./jsonProperties.ts";
import { isJsonObject, parsePoint3dProperty, parseVector3dProperty, readPoint } from "./jsonProperties.ts";
import { parseIndexedMesh, parsePolyfaceAuxData, parseTaggedNumericProps } from "./meshReaders.ts";
import * as solids from "./solidReaders.ts";
import { parseSpiral } from "./spiralData.ts";

/** What holds other geometry holds it no deeper than this. */
const deepestNesting = 50;
/**
 * How many calls of `parseSingle` are open at the moment. Reading is synchronous and each call
 * takes back what it added, so the count is 0 again between outermost calls.
 */
let nesting = 0;

/**
 * Reads geometry from JSON. Nothing throws: what can't be read gives `undefined`, and is left out of arrays and
 * collections.
 */
export const JsonGeometryReader = {
  /** The geometry under the first name that is known. */
  parse: parseSingle,

  parseArray(json: unknown): GeometryQuery[] | undefined {
    if (!Array.isArray(json)) return undefined;
    // An array with nothing readable gives an empty array, not `undefined`. Entries are dropped
    // without leaving a gap, so positions in the result needn't match those in the input.
    const geometry: GeometryQuery[] = [];
    for (const entry of json) {
      const member = parseSingle(entry);
      if (member) geometry.push(member);
    }
    return geometry;
  },

  parsePoint3dProperty,
  parseVector3dProperty,
  parseSegment1dProperty: properties.parseSegment1dProperty,
  parseNumberProperty: properties.parseNumberProperty,
  parseNumberArrayProperty: properties.parseNumberArrayProperty,
  parseBooleanProperty: properties.parseBooleanProperty,
  parseAngleProperty: properties.parseAngleProperty,
  parseAngleSweepProps: properties.parseAngleSweepProps,
  parseOrientation: properties.parseOrientation,
  parseAxesFromVectors: properties.parseAxesFromVectors,
  parseYawPitchRollAnglesToMatrix3d: properties.parseYawPitchRollAnglesToMatrix3d,

  parseArcByVectorProps(json: unknown): Arc3d | undefined {
    // Without `sweepStartEnd` this isn't the vector form, and the `arc` entry of the table goes on
    // to try three points.
    if (!isJsonObject(json) || json.sweepStartEnd === undefined) return undefined;
    const center = parsePoint3dProperty(json, "center");
    const vectorX = parseVector3dProperty(json, "vectorX");
    const vectorY = parseVector3dProperty(json, "vectorY");
    if (!center || !vectorX || !vectorY) return undefined;
    return Arc3d.create(center, vectorX, vectorY, AngleSweep.fromJSON(json.sweepStartEnd as AngleSweepProps));
  },

  /** The circular arc through three points; a line string for points on a line. */
  parseArcBy3Points(json: unknown): Arc3d | LineString3d | undefined {
    if (!Array.isArray(json) || json.length < 3) return undefined;
    const [start, middle, end] = [readPoint(json[0]), readPoint(json[1]), readPoint(json[2])];
    return start && middle && end && Arc3d.createCircularStartMiddleEnd(start, middle, end);
  },

  parseBcurve,

  parseConeProps: solids.parseConeProps,
  parseCylinderProps: solids.parseCylinderProps,
  parseSphere: solids.parseSphere,
  parseTorusPipe: solids.parseTorusPipe,
  parseBox: solids.parseBox,
  // The sweeps get `parseSingle` as their reader of contours, so what they read through it counts
  // towards the same nesting limit as members of collections.
  parseLinearSweep: (json: unknown) => solids.parseLinearSweep(json, parseSingle),
  parseRotationalSweep: (json: unknown) => solids.parseRotationalSweep(json, parseSingle),
  parseRuledSweep: (json: unknown) => solids.parseRuledSweep(json, parseSingle),
  loadContourArray: (json: object, name: string) => solids.loadContourArray(json, name, parseSingle),

  /** Adds what an array holds to a collection, as far as the collection takes it. */
  parseCurveCollectionMembers<Collection extends CurveCollection>(
    result: Collection,
    json: unknown,
    isInner: boolean = false,
  ): Collection | undefined {
    if (!Array.isArray(json)) return undefined;
    for (const entry of json) {
      const member = parseSingle(entry);
      // Readable geometry that is neither a curve nor a collection, such as a solid, is dropped
      // here without spoiling the rest.
      if (member instanceof CurvePrimitive || member instanceof CurveCollection) result.tryAddChild(member);
    }
    if (isInner && result instanceof Loop) result.isInner = true;
    return result;
  },

  parseIndexedMesh,
  parsePolyfaceAuxData,
  parseTaggedNumericProps,

  /** The points among the entries of an array. */
  parsePointArray(json: unknown): Point3d[] {
    // A value that is no array gives an empty list here, not `undefined`. That is why the
    // `pointString` entry of the table checks for an array itself before it calls this.
    const points: Point3d[] = [];
    if (!Array.isArray(json)) return points;
    for (const entry of json) {
      // No work point is passed, unlike in `parseLineString`: the list keeps the objects
      // themselves, and a shared one would make all its entries the same point.
      const point = readPoint(entry);
      if (point) points.push(point);
    }
    return points;
  },
};

function parseSingle(json: unknown): GeometryQuery | undefined {
  // The check comes before the count goes up, so 50 levels are read and an object on the 51st
  // gives `undefined`. The collection around it then just lacks that member.
  if (!isJsonObject(json) || nesting >= deepestNesting) return undefined;
  nesting++;
  try {
    for (const kind in json) {
      const read = kindReaders.get(kind);
      // The first known name decides, even when its reader fails: with an unreadable `lineSegment`
      // followed by a good `point`, the result is `undefined`, and the point isn't tried.
      if (read) return read(json[kind]);
    }
    return undefined;
  } finally {
    // Runs on every way out, also when a reader throws. Otherwise the count would stay raised, and
    // after enough such failures nothing could be read any more.
    nesting--;
  }
}

const { parseCurveCollectionMembers } = JsonGeometryReader;

/**
 * The arrows create a new collection for each read, because the members are added to it in place.
 * The three sweep entries are looked up on `JsonGeometryReader` right here, so this statement
 * can't move above it.
 */
const kindReaders = new Map<string, (json: unknown) => GeometryQuery | undefined>([
  ["lineSegment", parseLineSegment],
  ["lineString", parseLineString],
  [
    "pointString",
    (json) => (Array.isArray(json) ? PointString3d.create(JsonGeometryReader.parsePointArray(json)) : undefined),
  ],
  ["point", parseCoordinate],
  ["arc", (json) => JsonGeometryReader.parseArcByVectorProps(json) ?? JsonGeometryReader.parseArcBy3Points(json)],
  ["bcurve", parseBcurve],
  ["bsurf", parseBsurf],
  ["interpolationCurve", parseInterpolationCurve],
  ["akimaCurve", parseAkimaCurve],
  ["transitionSpiral", parseSpiral],
  ["path", (json) => parseCurveCollectionMembers(new Path(), json)],
  ["loop", (json) => parseCurveCollectionMembers(new Loop(), json)],
  ["innerLoop", (json) => parseCurveCollectionMembers(new Loop(), json, true)],
  ["parityRegion", (json) => parseCurveCollectionMembers(new ParityRegion(), json)],
  ["unionRegion", (json) => parseCurveCollectionMembers(new UnionRegion(), json)],
  ["bagOfCurves", (json) => parseCurveCollectionMembers(new BagOfCurves(), json)],
  ["chainWithDistanceIndex", parseChainWithDistanceIndex],
  ["indexedMesh", parseIndexedMesh],
  ["box", solids.parseBox],
  ["cone", solids.parseConeProps],
  ["cylinder", solids.parseCylinderProps],
  ["sphere", solids.parseSphere],
  ["torusPipe", solids.parseTorusPipe],
  ["linearSweep", JsonGeometryReader.parseLinearSweep],
  ["rotationalSweep", JsonGeometryReader.parseRotationalSweep],
  ["ruledSweep", JsonGeometryReader.parseRuledSweep],
]);

function parseLineSegment(json: unknown): LineSegment3d | undefined {
  if (!Array.isArray(json)) return undefined;
  const start = readPoint(json[0]);
  const end = readPoint(json[1]);
  return start && end && LineSegment3d.createCapture(start, end);
}

function parseLineString(json: unknown): LineString3d | undefined {
  if (!Array.isArray(json)) return undefined;
  const points = new GrowableXYZArray(json.length);
  // One point serves for all entries, which works because the array keeps coordinates as packed
  // numbers and not the point objects.
  const work = new Point3d();
  for (const entry of json) {
    const point = readPoint(entry, work);
    if (point) points.push(point);
  }
  return LineString3d.createCapture(points);
}

function parseCoordinate(json: unknown): CoordinateXYZ | undefined {
  const point = readPoint(json);
  return point && CoordinateXYZ.create(point);
}

function parseChainWithDistanceIndex(json: unknown): CurveChainWithDistanceIndex | undefined {
  const path = parseCurveCollectionMembers(new Path(), json);
  // The members are gathered in a plain path first, and the chain is built from that. A list that
  // is empty, or in which nothing was usable, gives `undefined` instead of a chain without curves.
  return path && path.children.length > 0 ? CurveChainWithDistanceIndex.createCapture(path) : undefined;
}
