/*
 * Converts between the binary entries of an element's geometry and the objects they stand for:
 * geometry, part references, ranges, texts and pictures. The to functions look at the opcode first
 * and return undefined for a foreign entry, so a caller can try them in turn on the same one. The
 * from functions pair an opcode with the bytes. Placements are stored either as origin, angles and
 * scale or as twelve numbers by rows, and both are read back into a Transform.
 */
import type {
  ElementGeometryDataEntry,
  ImageGraphicProps,
  TextStringProps,
} from "#common/element/GeometryStreamProps.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { GeometryCategory, GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { LowAndHighXYZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { CorvaneGeometryFlatBuffer } from "#geometry/serialization/CorvaneGeometryFlatBuffer.ts";
import { EGFBAccessors as tables } from "./EGFBAccessors.ts";
import { ElementGeometryOpcode as Opcode } from "./ElementGeometryOpcode.ts";
import { TextString } from "./TextString.ts";

/**
 * Curves and point collections share an opcode, so the opcode alone doesn't tell which of the two
 * an entry holds.
 */
const opcodes: Readonly<Record<GeometryCategory, Opcode>> = {
  bsurf: Opcode.BsplineSurface,
  curveCollection: Opcode.CurveCollection,
  curvePrimitive: Opcode.CurvePrimitive,
  pointCollection: Opcode.CurvePrimitive,
  polyface: Opcode.Polyface,
  solid: Opcode.SolidPrimitive,
};
const geometryOpcodes: ReadonlySet<number> = new Set(Object.values(opcodes));

/** `undefined` for geometry that can't be written, or can't take the transform. */
export function fromGeometryQuery(
  geometry: GeometryQuery,
  worldToLocal?: Transform,
): ElementGeometryDataEntry | undefined {
  const opcode: Opcode | undefined = opcodes[geometry.geometryCategory];
  const local = worldToLocal ? geometry.cloneTransformed(worldToLocal) : geometry;
  // Each step hands on undefined: an unknown category, a failed transform or geometry that gives
  // no bytes all end without an entry.
  const data = opcode && local && CorvaneGeometryFlatBuffer.geometryToBytes(local, true);
  return data && { opcode, data };
}

/** The piece of geometry of an entry; `undefined` for entries of another kind. */
export function toGeometryQuery({ opcode, data }: ElementGeometryDataEntry): GeometryQuery | undefined {
  if (!geometryOpcodes.has(opcode)) return undefined;
  const geometry = CorvaneGeometryFlatBuffer.bytesToGeometry(data, true);
  // An entry stands for one piece of geometry, so bytes that hold a list count as unreadable here.
  return Array.isArray(geometry) ? undefined : geometry;
}

/** `undefined` when the transform does anything but turn, move and scale evenly. */
export function fromGeometryPart(partId: Id64String, partToElement: Transform): ElementGeometryDataEntry | undefined {
  // Splits the matrix into a pure rotation and one signed scale, the only parts the table has room
  // for. Unlike the transform of a text, a negative scale is accepted and stored with its sign.
  const factors = partToElement.matrix.factorRigidWithSignedScale();
  const angles = factors && YawPitchRollAngles.createFromMatrix3d(factors.rigidAxes);
  if (!angles) return undefined;
  // A scale within 1e-14 of 1 is rounding left by the split and is written as exactly 1, which
  // lets toGeometryPart skip the scaling.
  const data = tables.GeometryPart.write({
    geomPartId: partId,
    origin: partToElement.getOrigin().toArray(),
    yaw: angles.yaw.degrees,
    pitch: angles.pitch.degrees,
    roll: angles.roll.degrees,
    scale: Math.abs(factors.scale - 1) < 1e-14 ? 1 : factors.scale,
  });
  return { opcode: Opcode.PartReference, data };
}

/** The id of the part; `undefined` for entries of another kind. @param partToElement is overwritten */
export function toGeometryPart(
  { opcode, data }: ElementGeometryDataEntry,
  partToElement?: Transform,
): Id64String | undefined {
  if (opcode !== Opcode.PartReference) return undefined;
  const { geomPartId = "0", origin, yaw = 0, pitch = 0, roll = 0, scale = 1 } = tables.GeometryPart.read(data);
  // Filled only for a part reference. For other entries the function has returned by now, and the
  // caller's transform keeps its old value.
  if (partToElement) {
    const matrix = YawPitchRollAngles.createDegrees(yaw, pitch, roll).toMatrix3d();
    if (scale !== 1) matrix.scaleColumnsInPlace(scale, scale, scale);
    // The third argument receives the result, so the caller's object is reused and the return
    // value isn't needed.
    Transform.createOriginAndMatrix(toPoint(origin), matrix, partToElement);
  }
  return geomPartId;
}

/** Says which box the geometry of the next entry has. */
export function fromSubGraphicRange({ low, high }: LowAndHighXYZ): ElementGeometryDataEntry {
  const coords = [low.x, low.y, low.z, high.x, high.y, high.z];
  return { opcode: Opcode.SubGraphicRange, data: tables.PointPrimitive.write({ coords }) };
}

export function toSubGraphicRange({ opcode, data }: ElementGeometryDataEntry): Range3d | undefined {
  if (opcode !== Opcode.SubGraphicRange) return undefined;
  const { coords = [] } = tables.PointPrimitive.read(data);
  // Two corners take exactly six numbers, low before high. With any other count no box is made up.
  if (coords.length !== 6) return undefined;
  return Range3d.create(toPoint(coords), Point3d.create(coords[3], coords[4], coords[5]));
}

export function fromTextString(textString: TextString): ElementGeometryDataEntry {
  const { text, font, height, widthFactor, bold, italic, underline, origin, rotation } = textString;
  const { coffs: m } = rotation.toMatrix3d();
  // Three rows of four numbers, each with one coordinate of the origin at its end. An unturned
  // text at (5, 6, 7) gives 1, 0, 0, 5, 0, 1, 0, 6, 0, 0, 1, 7. toTransform reads the same layout.
  const data = tables.TextString.write({
    majorVersion: 1,
    minorVersion: 0,
    text,
    style: { fontId: font, height, widthFactor, isBold: bold, isItalic: italic, isUnderlined: underline },
    transform: [m[0], m[1], m[2], origin.x, m[3], m[4], m[5], origin.y, m[6], m[7], m[8], origin.z],
  });
  return { opcode: Opcode.TextString, data };
}

/** A text in the entry's own coordinates, or where the transform takes it. */
export function toTextString(
  { opcode, data }: ElementGeometryDataEntry,
  localToWorld?: Transform,
): TextStringProps | undefined {
  if (opcode !== Opcode.TextString) return undefined;
  const { text = "", style, transform } = tables.TextString.read(data);
  if (!style) return undefined;
  // Place and rotation may each be missing: without twelve numbers there is neither, and a matrix
  // that gives no angles still leaves the origin.
  const place = transform && toTransform(transform);
  const rotation = place && YawPitchRollAngles.createFromMatrix3d(place.matrix);
  const props: TextStringProps = {
    text,
    font: style.fontId ?? 0,
    height: style.height ?? 0,
    widthFactor: style.widthFactor ?? 1,
    bold: style.isBold ?? false,
    italic: style.isItalic ?? false,
    underline: style.isUnderlined ?? false,
    ...(place && { origin: place.getOrigin().toJSON() }),
    ...(rotation && { rotation: rotation.toJSON() }),
  };
  // Without a transform the defaults are spelled out in the result. With one it passes through
  // TextString.toJSON, which leaves them out.
  if (!localToWorld) return props;
  const textString = new TextString(props);
  // A text can't show shear or mirroring, so such a transform yields undefined and not a text in
  // the wrong shape.
  return textString.transformInPlace(localToWorld) ? textString.toJSON() : undefined;
}

/** The picture of an entry; `undefined` for entries of another kind, and when it isn't that of a texture element. */
export function toImage({ opcode, data }: ElementGeometryDataEntry): ImageGraphicProps | undefined {
  if (opcode !== Opcode.Image) return undefined;
  const { textureId, drawBorder, tileCorner0, tileCorner1, tileCorner2, tileCorner3 } = tables.Image.read(data);
  if (textureId === undefined || !Id64.isValid(textureId)) return undefined;
  const toJson = (corner?: ArrayLike<number>) => toPoint(corner).toJSON();
  // The numbering of the corners is kept, and a corner that wasn't stored is read as (0, 0, 0).
  const corners = [toJson(tileCorner0), toJson(tileCorner1), toJson(tileCorner2), toJson(tileCorner3)] as const;
  return { textureId, corners, ...(drawBorder && { hasBorder: true }) };
}

/** Which glyphs of its font a text has, and where. */
export interface TextStringGlyphData {
  readonly glyphIds: number[];
  /** From the start of the text. */
  readonly glyphOrigins: Point2d[];
  readonly range: Range2d;
}

/** `undefined` for a text that was stored without its glyphs. */
export function toTextStringGlyphData({ opcode, data }: ElementGeometryDataEntry): TextStringGlyphData | undefined {
  if (opcode !== Opcode.TextString) return undefined;
  const { range: sides, glyphIds = [], glyphOrigins: xy = [] } = tables.TextString.read(data);
  const range = sides && new Range2d(sides[0], sides[1], sides[2], sides[3]);
  // Glyphs are of use only with their places and a box that isn't null, so one missing piece drops
  // the whole.
  if (!range || range.isNull || glyphIds.length === 0 || xy.length === 0) return undefined;
  // The coordinates lie flat as x, y, x, y: six numbers give three origins, the second from
  // indices 2 and 3.
  const glyphOrigins = Array.from({ length: xy.length / 2 }, (_, i) => Point2d.create(xy[2 * i], xy[2 * i + 1]));
  return { glyphIds: Array.from(glyphIds), glyphOrigins, range };
}

/** Reads the rows of a 3 by 4 matrix; `undefined` unless there are twelve numbers. */
export function toTransform(m: ArrayLike<number>): Transform | undefined {
  if (m.length !== 12) return undefined;
  // Indices 3, 7 and 11 are left out here, as they hold the origin.
  const matrix = Matrix3d.createRowValues(m[0], m[1], m[2], m[4], m[5], m[6], m[8], m[9], m[10]);
  return Transform.createOriginAndMatrix(Point3d.create(m[3], m[7], m[11]), matrix);
}

/**
 * Reads the first three numbers and ignores the rest, which is how toSubGraphicRange gets the low
 * corner out of six. A missing list gives the origin.
 */
function toPoint(xyz: ArrayLike<number> = [0, 0, 0]): Point3d {
  return Point3d.create(xyz[0], xyz[1], xyz[2]);
}
