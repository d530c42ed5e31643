/*
 * Turns features read from a map server into attributes and graphics that can be shown in a model.
 * A shape is first split into parts with absolute positions, then lines and rings get extra
 * positions, and at last each position goes through Web Mercator metres, degrees and radians to
 * the point that toSpatial returns. Extra positions are added before the conversion, because a
 * straight line on the map needn't be straight in the model.
 */
import { Cartographic } from "#common/geo/Cartographic.ts";
import { WebMercator } from "#common/geo/WebMercator.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { GraphicPrimitive } from "#frontend/render/GraphicPrimitive.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { FeatureList, FeatureShape } from "./ArcGisFeatureReader.ts";

/** A feature of a map layer, as the map feature info tool shows it. */
export interface MapLayerFeature {
  readonly attributes: readonly PropertyRecord[];
  /** In the coordinates of the model. */
  readonly geometries?: readonly { readonly graphic: GraphicPrimitive }[];
}

export interface MapSubLayerFeatureInfo {
  readonly subLayerName: string;
  /** The attribute that says best what a feature is. */
  readonly displayFieldName?: string;
  readonly features: readonly MapLayerFeature[];
}

type Position = [x: number, y: number];

/** Longer lines are divided, in metres. */
const maxStep = 10;
/** How many positions that adds to a line at most. */
const maxAdded = 500;

/** Returns features with their geometry in the coordinates of a model. */
export function toMapLayerFeatures(
  { features, toWorld }: FeatureList,
  toSpatial: ((place: Cartographic) => Point3d) | undefined,
): MapLayerFeature[] {
  // One object serves all positions and is overwritten each time, so toSpatial must not keep a
  // reference to it.
  const place = new Cartographic();
  const toPoint = (x: number, y: number, convert: (place: Cartographic) => Point3d) => {
    const degrees = Angle.radiansPerDegree;
    place.longitude = WebMercator.getEPSG4326Lon(x * toWorld.scaleX + toWorld.x) * degrees;
    place.latitude = WebMercator.getEPSG4326Lat(y * toWorld.scaleY + toWorld.y) * degrees;
    // The clone keeps the points of a line apart even if convert hands out the same object again.
    return convert(place).clone();
  };
  return features.map(({ attributes, shape }) => {
    // Attributes are still shown when there is no shape or no way into the model; geometries is
    // then left out.
    if (!shape || !toSpatial) return { attributes };
    // Shapes are in the units of the response, so the limit in metres is converted to them: with a
    // scaleX of 0.5 it is 20 units.
    const longest = maxStep / Math.abs(toWorld.scaleX);
    const parts = splitParts(shape)
      .map((part) => (shape.kind === "point" ? part : divide(part, longest)))
      .map((part) => part.map(([x, y]) => toPoint(x, y, toSpatial)));
    return { attributes, geometries: parts.map((points) => ({ graphic: createGraphic(shape.kind, points) })) };
  });
}

/** Adds positions to a line, so that it can follow the ground. */
function divide(part: readonly Position[], longest: number): Position[] {
  let length = 0;
  for (let i = 1; i < part.length; i++) length += Math.hypot(part[i][0] - part[i - 1][0], part[i][1] - part[i - 1][1]);
  // The step grows with the length of the line to keep to maxAdded. With a limit of 10, a line of
  // length 10000 gets a step of 20, hence about 500 pieces instead of 1000.
  const step = Math.max(longest, length / maxAdded);
  return part.flatMap(([x, y], i) => {
    if (i === 0) return [[x, y]];
    const [fromX, fromY] = part[i - 1];
    // A segment of length 25 with a step of 10 gets 3 pieces. At least one piece is needed, or a
    // position that repeats the one before would vanish.
    const count = Math.max(1, Math.ceil(Math.hypot(x - fromX, y - fromY) / step));
    return Array.from({ length: count }, (_, k): Position => {
      // Starts above 0, because the segment before has already given the starting position, and
      // ends at 1, which keeps the original corner.
      const fraction = (k + 1) / count;
      return [fromX + (x - fromX) * fraction, fromY + (y - fromY) * fraction];
    });
  });
}

function createGraphic(kind: FeatureShape["kind"], points: Point3d[]): GraphicPrimitive {
  if (kind === "point") return { type: "pointstring", points };
  if (kind === "path") return { type: "linestring", points };
  return { type: "loop", loop: Loop.create(LineString3d.createPoints(points)) };
}

function splitParts({ kind, lengths, coordinates, stride, isRelative }: FeatureShape): Position[][] {
  // Points don't use lengths: all their coordinates form one part, so 6 numbers with a stride of 3
  // are 2 points.
  const counts = kind === "point" ? [Math.floor(coordinates.length / stride)] : lengths;
  let index = 0;
  return counts.map((count) => {
    // Differences add up from zero again in each part, so its first position is absolute. Relative
    // coordinates 10, 10, 5, 0 give the positions (10, 10) and (15, 10).
    let [x, y] = [0, 0];
    const part: Position[] = [];
    // The index runs on from part to part. The second condition ends a part early when its length
    // promises more than there are coordinates; later parts are then empty.
    for (let i = 0; i < count && index + 1 < coordinates.length; i++, index += stride) {
      x = isRelative ? x + coordinates[index] : coordinates[index];
      y = isRelative ? y + coordinates[index + 1] : coordinates[index + 1];
      part.push([x, y]);
    }
    return part;
  });
}
