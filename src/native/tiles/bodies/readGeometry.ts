/*
 * Reads a geometry stream in JSON form, entry by entry, into bodies and references to parts. Some
 * entries only change the current look or pattern, which then hold for the entries after them, so
 * the order of the stream matters. Looks are replaced and not changed in place, because earlier
 * bodies and the shared map `looks` still hold the old ones. An entry that fails is named, and
 * reading goes on with the next.
 */
import type { GeometryStreamEntryProps, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { GeometryStreamFlags } from "#common/stream/GeometryStreamFlags.ts";
import type { AreaPatternProps } from "#common/symbology/AreaPattern.ts";
import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import type { TextFonts } from "#native/fonts/ModelFonts.ts";
import { separatePoints } from "#native/geometry/separatePoints.ts";
import { toMatrix3x4 } from "#native/tiles/shapes/Shape.ts";
import { type Body, type Look, type PartReference, plainLook, type StreamContent } from "./Body.ts";
import { addBody } from "./hatchBodies.ts";
import type { LargeMesh } from "./LargeMesh.ts";
import { createPictureBodies } from "./pictureBodies.ts";
import { readBody } from "./readBody.ts";
import { createTextBody } from "./textBodies.ts";

/** Entries that change nothing that is seen. */
const silentKinds = new Set(["header", "subRange"]);

/**
 * Reads the JSON form of a geometry stream. What can't be read is left out and named.
 * @param fonts that texts are drawn with
 * @param largeMeshes those that entries `{ largeMesh: index }` represent
 */
export function readGeometry(
  stream: GeometryStreamProps,
  fonts: TextFonts,
  largeMeshes: readonly LargeMesh[] = [],
): StreamContent {
  const bodies: Body[] = [];
  const parts: PartReference[] = [];
  // A set, so that a kind that fails many times is named once.
  const unreadable = new Set<string>();
  let look = plainLook;
  let pattern: AreaPatternProps | undefined;
  const readEntry = (entry: GeometryStreamProps[number]) => {
    // The first key that matches decides, so an entry is handled as one thing only. A new
    // appearance also ends fill, style modifier and material, as `readAppearance` doesn't take
    // them over.
    if (entry.appearance) {
      look = readAppearance(entry.appearance, look);
      pattern = undefined;
    } else if (entry.pattern) pattern = entry.pattern;
    else if (entry.fill) look = { ...look, fill: entry.fill };
    else if (entry.styleMod) look = { ...look, styleMod: entry.styleMod };
    else if (entry.material) look = { ...look, material: entry.material.materialId };
    else if (entry.geomPart) parts.push(readPartReference(entry.geomPart, look));
    else if (entry.textString) {
      const body = createTextBody(entry.textString, look, fonts);
      if (body) bodies.push(body);
    } else if (entry.image) bodies.push(...createPictureBodies(entry.image, look));
    else {
      const [kind, value] = Object.entries(entry)[0] ?? ["nothing", undefined];
      if (silentKinds.has(kind)) return;
      // `in` accepts index 0 and refuses one past the end, which then goes on to `readBody` like
      // any other kind.
      if (kind === "largeMesh" && typeof value === "number" && value in largeMeshes) {
        bodies.push(largeMeshes[value].createBody(look));
        return;
      }
      const body = readBody(kind, value, look);
      // The pattern applies here alone, not to texts, pictures or large meshes.
      if (body) addBody(body, pattern, bodies, parts);
      else unreadable.add(kind);
    }
  };
  for (const entry of separatePoints(stream)) {
    try {
      readEntry(entry);
    } catch (error) {
      // The others are shown all the same.
      unreadable.add(`${Object.keys(entry ?? {})[0]}: ${error}`);
    }
  }
  // Only the header of the first entry counts; without one the flags are 0.
  const facesViewer = ((stream[0]?.header?.flags ?? 0) & GeometryStreamFlags.ViewIndependent) !== 0;
  return { bodies, parts, unreadable: [...unreadable], ...(facesViewer && { facesViewer }) };
}

function readAppearance(appearance: NonNullable<GeometryStreamEntryProps["appearance"]>, before: Look): Look {
  // Of what went before, only the sub-category lives on; the rest starts afresh.
  const { subCategory = before.subCategory, color, weight, style, transparency, displayPriority } = appearance;
  // Colors become unsigned, so -1 turns into 4294967295, and a transparency of 1.5 becomes 1. A
  // look stays open for its sub-category until an appearance names one.
  const look: Look = {
    subCategory: subCategory === "0" ? undefined : subCategory,
    geometryClass: appearance.geometryClass ?? GeometryClass.Primary,
    color: typeof color === "number" ? color >>> 0 : undefined,
    transparency: Math.min(Math.max(transparency ?? 0, 0), 1),
    weight,
    style,
    displayPriority,
    ...(before.open && appearance.subCategory === undefined && { open: "subCategory" }),
  };
  // The key has to contain every field set above, or different looks would be taken for the same.
  // Fill, style modifier and material are missing because `readEntry` adds them to copies that
  // don't enter the map.
  const key = `${look.open} ${look.subCategory} ${look.geometryClass} ${look.color} ${look.transparency} ${weight} ${style} ${displayPriority}`;
  const known = looks.get(key);
  if (known) return known;
  // Emptying the map limits memory. Bodies keep the looks they have; equal ones read later are
  // just new objects.
  if (looks.size === maxLooks) looks.clear();
  looks.set(key, look);
  return look;
}

/** Most pieces look like others. They share their looks, so that tiles find out only once what those mean. */
const looks = new Map<string, Look>();
const maxLooks = 10_000;

function readPartReference(
  { part, origin, rotation, scale = 1 }: NonNullable<GeometryStreamEntryProps["geomPart"]>,
  look: Look,
): PartReference {
  const matrix = YawPitchRollAngles.fromJSON(rotation).toMatrix3d();
  // The scale acts on the part before it is moved: with scale 2, no rotation and origin (5, 0, 0),
  // the part's point (1, 0, 0) lands on (7, 0, 0).
  matrix.scaleColumnsInPlace(scale, scale, scale);
  return { part, look, matrix: toMatrix3x4(Transform.createOriginAndMatrix(Point3d.fromJSON(origin), matrix)) };
}
