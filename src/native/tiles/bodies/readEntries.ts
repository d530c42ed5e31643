/*
 * Walks through an element's stored entries once and gathers bodies, references to parts and notes
 * on what can't be read. The iterator hands out each primitive with the parameters in force, which
 * `toLook` converts into a look. A map keyed by the parameter object makes primitives with the
 * same object share one look. What the iterator reports as damaged goes to the same list as the
 * unreadable kinds.
 */
import type { ElementGeometryDataEntry } from "#common/element/GeometryStreamProps.ts";
import { ElementGeometryOpcode } from "#common/stream/ElementGeometryOpcode.ts";
import { iterateElementGeometry } from "#common/stream/iterateElementGeometry.ts";
import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { GeometryParams } from "#common/symbology/GeometryParams.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { TextFonts } from "#native/fonts/ModelFonts.ts";
import { toMatrix3x4 } from "#native/tiles/shapes/Shape.ts";
import { type Body, type Look, type PartReference, plainLook, type StreamContent } from "./Body.ts";
import { addBody } from "./hatchBodies.ts";
import { createPictureBodies } from "./pictureBodies.ts";
import { createBody } from "./readBody.ts";
import { createTextBody } from "./textBodies.ts";

/** Reads geometry that is stored as entries. What can't be read is left out and named. */
export function readEntries(entries: readonly ElementGeometryDataEntry[], fonts: TextFonts): StreamContent {
  const bodies: Body[] = [];
  const parts: PartReference[] = [];
  // However many such entries there are, they are named once.
  const unreadable = entries.some(({ opcode }) => opcode === ElementGeometryOpcode.BRep) ? ["brep"] : [];
  const onDamaged = (error: unknown) => unreadable.push(String(error));
  const initial = new GeometryParams(Id64.invalid, noSubCategory);
  // Primitives that still carry the initial object get the plain look instead of a converted one.
  const looks = new Map([[initial, plainLook]]);
  for (const { geomParams, primitive } of iterateElementGeometry(entries, initial, undefined, onDamaged)) {
    // The map compares objects, not contents: equal parameters in two objects give two looks.
    const look = looks.get(geomParams) ?? toLook(geomParams);
    looks.set(geomParams, look);
    if (primitive.type === "partReference") {
      const { id, toLocal = Transform.createIdentity() } = primitive.part;
      parts.push({ part: id, look, matrix: toMatrix3x4(toLocal) });
      continue;
    }
    if (primitive.type === "image") {
      bodies.push(...createPictureBodies(primitive.image, look));
      continue;
    }
    // Other types of primitives give `false` here and add no body.
    const body =
      primitive.type === "textString"
        ? createTextBody(primitive.textString, look, fonts)
        : primitive.type === "geometryQuery" && createBody(primitive.geometry, look);
    // The pattern belongs to this primitive's parameters. Pictures and parts were dealt with above
    // and get none.
    if (body) addBody(body, geomParams.pattern?.toJSON(), bodies, parts);
  }
  return { bodies, parts, unreadable };
}

/** Stands until an entry says again how all looks: the first thing that it says is the sub-category. */
const noSubCategory = "";

/**
 * The look is open for "all" only while the sub-category is still the initial marker; an invalid
 * id just leaves the sub-category undefined. `fill` is absent, not empty, when no fill display was
 * set.
 */
function toLook(params: GeometryParams): Look {
  const { subCategoryId, fillDisplay, fillColor, fillTransparency, backgroundFill, gradient } = params;
  return {
    subCategory: Id64.isValid(subCategoryId) ? subCategoryId : undefined,
    ...(subCategoryId === noSubCategory && { open: "all" }),
    geometryClass: params.geometryClass ?? GeometryClass.Primary,
    color: params.lineColor?.tbgr,
    transparency: params.elmTransparency ?? 0,
    weight: params.weight,
    style: params.styleInfo?.styleId,
    styleMod: params.styleInfo?.styleMod?.toJSON(),
    displayPriority: params.elmPriority,
    material: params.materialId,
    ...(fillDisplay !== undefined && {
      fill: {
        display: fillDisplay,
        color: fillColor?.tbgr,
        transparency: fillTransparency,
        backgroundFill,
        gradient: gradient?.toJSON(),
      },
    }),
  };
}
