import { Cartographic } from "#common/geo/Cartographic.ts";
import { WebMercator } from "#common/geo/WebMercator.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { GraphicPrimitive } from "#frontend/render/GraphicPrimitive.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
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

/** Returns features with their geometry in the coordinates of a model. */
export function toMapLayerFeatures(
  { features, toWorld }: FeatureList,
  toSpatial: ((place: Cartographic) => Point3d) | undefined,
): MapLayerFeature[] {
  const place = new Cartographic();
  const toPoint = (x: number, y: number, convert: (place: Cartographic) => Point3d) => {
    const degrees = Math.PI / 180;
    place.longitude = WebMercator.getEPSG4326Lon(x * toWorld.scaleX + toWorld.x) * degrees;
    place.latitude = WebMercator.getEPSG4326Lat(y * toWorld.scaleY + toWorld.y) * degrees;
    return convert(place).clone();
  };
  return features.map(({ attributes, shape }) => {
    if (!shape || !toSpatial) return { attributes };
    const parts = splitParts(shape).map((part) => part.map(([x, y]) => toPoint(x, y, toSpatial)));
    return { attributes, geometries: parts.map((points) => ({ graphic: createGraphic(shape.kind, points) })) };
  });
}

function createGraphic(kind: FeatureShape["kind"], points: Point3d[]): GraphicPrimitive {
  if (kind === "point") return { type: "pointstring", points };
  if (kind === "path") return { type: "linestring", points };
  return { type: "loop", loop: Loop.create(LineString3d.createPoints(points)) };
}

function splitParts({ kind, lengths, coordinates, stride, isRelative }: FeatureShape): [number, number][][] {
  const counts = kind === "point" ? [Math.floor(coordinates.length / stride)] : lengths;
  let index = 0;
  return counts.map((count) => {
    let [x, y] = [0, 0];
    const part: [number, number][] = [];
    for (let i = 0; i < count && index + 1 < coordinates.length; i++, index += stride) {
      x = isRelative ? x + coordinates[index] : coordinates[index];
      y = isRelative ? y + coordinates[index + 1] : coordinates[index + 1];
      part.push([x, y]);
    }
    return part;
  });
}
