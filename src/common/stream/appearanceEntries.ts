/*
 * Translates appearance between GeometryParams and the binary entries of an element, in both
 * directions. appendGeometryParams writes up to five entries, the symbology first, and
 * updateGeometryParams applies them one at a time to parameters that the caller keeps from entry
 * to entry. Each kind of entry has a writer and a reader that must stay in step: a value stored
 * with a use flag or a bit counts only if that is set. Colors travel as tbgr numbers and angles as
 * degrees.
 */
import type { ElementGeometryDataEntry } from "#common/element/GeometryStreamProps.ts";
import { AreaPatternParams, HatchDefLine } from "#common/symbology/AreaPattern.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import type { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { type BackgroundFill, FillDisplay, type GeometryParams } from "#common/symbology/GeometryParams.ts";
import { type GradientMode, GradientSymb } from "#common/symbology/Gradient.ts";
import { KeyColor } from "#common/symbology/KeyColor.ts";
import { LineStyleInfo, LineStyleModifier } from "#common/symbology/LineStyle.ts";
import {
  ThematicGradientSettings,
  type ThematicGradientSettingsProps,
} from "#common/symbology/ThematicGradientSettings.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { EGFBAccessors as tables } from "./EGFBAccessors.ts";
import { ElementGeometryOpcode as Opcode } from "./ElementGeometryOpcode.ts";
import type { FlatRecord } from "./FlatRecordType.ts";

/** Appends the entries that have the geometry after them look as `params` say. */
export function appendGeometryParams(params: GeometryParams, entries: ElementGeometryDataEntry[]): void {
  const { lineColor, weight, styleInfo, pattern, materialId } = params;
  const append = (opcode: Opcode, data: Uint8Array) => entries.push({ opcode, data });
  // The symbology is written even when nothing is set, and has to come first: reading it resets
  // the appearance, which would undo entries before it. The use flags tell a value that was set
  // from one that wasn't.
  append(
    Opcode.BasicSymbology,
    tables.BasicSymbology.write({
      subCategoryId: params.subCategoryId,
      ...(lineColor && { color: lineColor.tbgr, useColor: true }),
      ...(weight !== undefined && { weight, useWeight: true }),
      ...(styleInfo && { lineStyleId: styleInfo.styleId, useStyle: true }),
      transparency: params.elmTransparency,
      displayPriority: params.elmPriority,
      geomClass: params.geometryClass,
    }),
  );
  // Follows the symbology, since the reader attaches modifiers to the styleInfo which that entry
  // creates.
  if (styleInfo?.styleMod) append(Opcode.LineStyleModifiers, writeModifiers(styleInfo.styleMod));
  if (hasFill(params)) append(Opcode.Fill, writeFill(params));
  if (pattern) append(Opcode.Pattern, writePattern(pattern));
  if (materialId !== undefined) append(Opcode.Material, tables.Material.write({ materialId }));
}

/** Takes on what an entry says of the geometry after it. False for an entry that says nothing of its appearance. */
export function updateGeometryParams({ opcode, data }: ElementGeometryDataEntry, geomParams: GeometryParams): boolean {
  // Changes geomParams in place. A caller that keeps parameters for geometry already read has to
  // clone them before it passes in the next entry.
  switch (opcode) {
    case Opcode.BasicSymbology:
      readSymbology(tables.BasicSymbology.read(data), geomParams);
      return true;
    case Opcode.LineStyleModifiers:
      // Without a line style the modifiers have nothing to belong to and are dropped. The result
      // is still true, for the entry is one of appearance.
      if (geomParams.styleInfo) geomParams.styleInfo.styleMod = readModifiers(tables.LineStyleModifiers.read(data));
      return true;
    case Opcode.Fill:
      readFill(tables.AreaFill.read(data), geomParams);
      return true;
    case Opcode.Pattern:
      geomParams.pattern = readPattern(tables.AreaPattern.read(data));
      return true;
    case Opcode.Material:
      geomParams.materialId = tables.Material.read(data).materialId;
      return true;
    default:
      return false;
  }
}

/** The entry says it all again: what it leaves out is as the sub-category says. */
function readSymbology(symbology: FlatRecord<typeof tables.BasicSymbology>, params: GeometryParams): void {
  const { subCategoryId = Id64.invalid, color = 0, lineStyleId = Id64.invalid } = symbology;
  // Has to run before the assignments below, which fill in what this entry does say.
  params.resetAppearance();
  // The invalid id means the category's own.
  params.subCategoryId = Id64.isValid(subCategoryId) ? subCategoryId : defaultSubCategoryId(params.categoryId);
  if (symbology.useColor) params.lineColor = ColorDef.fromTbgr(color);
  // The flag decides and not the number: a flagged weight without a value is read as 0, while a
  // weight without its flag is ignored.
  if (symbology.useWeight) params.weight = symbology.weight ?? 0;
  if (symbology.useStyle) params.styleInfo = new LineStyleInfo(lineStyleId);
  params.elmTransparency = symbology.transparency;
  params.elmPriority = symbology.displayPriority;
  params.geometryClass = symbology.geomClass as GeometryClass | undefined;
}

/**
 * The position of a name is its bit in the stored mask, from 1 for scale to 64 for fractPhase.
 * Reordering the names or adding one in between would change the meaning of stored entries, and
 * adding one at the end would move the two bits below.
 */
const modifierNames = ["scale", "dashScale", "gapScale", "startWidth", "endWidth", "distPhase", "fractPhase"] as const;
/**
 * With seven names this is 1 << 7, or 128, and the rotation bit after it is 256.
 */
const normalBit = 1 << modifierNames.length;
const rotationBit = normalBit << 1;

function writeModifiers(modifier: LineStyleModifier): Uint8Array {
  const { normal, rotation } = modifier;
  let modifiers = (normal ? normalBit : 0) | (rotation ? rotationBit : 0);
  // Tests for undefined, so that a modifier of 0 gets its bit as well. Example: scale and endWidth
  // give 1 + 16 = 17, and a rotation on top makes 273.
  for (const [i, name] of modifierNames.entries()) if (modifier[name] !== undefined) modifiers |= 1 << i;
  return tables.LineStyleModifiers.write({
    ...Object.fromEntries(modifierNames.map((name) => [name, modifier[name]])),
    modifiers,
    normal: normal?.toArray(),
    yaw: rotation?.yaw.degrees,
    pitch: rotation?.pitch.degrees,
    roll: rotation?.roll.degrees,
  });
}

function readModifiers(values: FlatRecord<typeof tables.LineStyleModifiers>): LineStyleModifier {
  const { modifiers = 0, normal, yaw, pitch, roll } = values;
  const modifier = new LineStyleModifier();
  // Only names whose bit is set are taken over; the others stay as the new modifier has them. A
  // mask of 273 yields scale, endWidth and the rotation.
  for (const [i, name] of modifierNames.entries()) if (modifiers & (1 << i)) modifier[name] = values[name] ?? 0;
  if (modifiers & normalBit && normal) modifier.normal = Vector3d.create(normal[0], normal[1], normal[2]);
  // The bit alone is enough for a rotation, with missing angles read as 0. A normal needs its
  // numbers too, as there is no default direction.
  if (modifiers & rotationBit) modifier.rotation = YawPitchRollAngles.createDegrees(yaw ?? 0, pitch ?? 0, roll ?? 0);
  return modifier;
}

/** Whether the parameters say anything about how areas are filled. */
export function hasFill({
  fillDisplay,
  fillColor,
  fillTransparency,
  backgroundFill,
  gradient,
}: GeometryParams): boolean {
  // A value of 0 counts as said, since the test is for undefined and not for truth. One such
  // member is enough for a fill entry to be written.
  return [fillDisplay, fillColor, fillTransparency, backgroundFill, gradient].some((value) => value !== undefined);
}

function writeFill({ fillDisplay, fillColor, backgroundFill, fillTransparency, gradient }: GeometryParams) {
  // The fill member is written even if fillDisplay is undefined, as None. Parameters with only a
  // fill color therefore come back with fillDisplay Never.
  return tables.AreaFill.write({
    // The members have the same numbers, and `Never` is `None`.
    fill: memberOr(tables.FillDisplay, fillDisplay, tables.FillDisplay.None),
    ...(fillColor && { color: fillColor.tbgr, useColor: true }),
    backgroundFill,
    transparency: fillTransparency,
    ...(gradient && {
      mode: memberOr(tables.GradientMode, gradient.mode, tables.GradientMode.None),
      flags: gradient.flags,
      angle: gradient.angle?.degrees,
      tint: gradient.tint,
      shift: gradient.shift,
      colors: gradient.keys.map((key) => key.color.tbgr),
      values: gradient.keys.map((key) => key.value),
      thematicSettings: gradient.thematicSettings && toThematicRecord(gradient.thematicSettings),
    }),
  });
}

function readFill(values: FlatRecord<typeof tables.AreaFill>, params: GeometryParams): void {
  // All five fill members are assigned, so nothing of an earlier fill is left over. A number that
  // is no member of FillDisplay becomes Never.
  params.fillDisplay = memberOr(FillDisplay, values.fill, FillDisplay.Never);
  params.fillColor = values.useColor ? ColorDef.fromTbgr(values.color ?? 0) : undefined;
  params.backgroundFill = values.backgroundFill as BackgroundFill | undefined;
  params.fillTransparency = values.transparency;
  params.gradient = readGradient(values);
}

function readGradient(values: FlatRecord<typeof tables.AreaFill>): GradientSymb | undefined {
  // The mode is the sign that there is a gradient: writeFill puts it in with each gradient, as
  // None when it isn't a known one.
  if (values.mode === undefined) return undefined;
  const gradient = new GradientSymb();
  gradient.mode = memberOr(tables.GradientMode, values.mode, tables.GradientMode.None) as GradientMode;
  gradient.flags = values.flags ?? 0;
  if (values.angle !== undefined) gradient.angle = Angle.createDegrees(values.angle);
  gradient.tint = values.tint ?? 0;
  gradient.shift = values.shift ?? 0;
  gradient.keys = toKeys(values.colors, values.values);
  const { thematicSettings: settings } = values;
  if (settings) {
    // The record keeps the custom keys as two lists side by side, while the settings want one list
    // of keys in JSON form. The other members go over under their own names.
    const { customColors, customValues, ...props } = settings;
    const customKeys = toKeys(customColors, customValues).map((key) => key.toJSON());
    gradient.thematicSettings = ThematicGradientSettings.fromJSON({
      ...props,
      customKeys,
    } as ThematicGradientSettingsProps);
  }
  return gradient;
}

function toThematicRecord(settings: ThematicGradientSettings) {
  // Takes the custom keys apart into colors and values at equal positions, which readGradient
  // joins again by index.
  return {
    mode: settings.mode,
    stepCount: settings.stepCount,
    marginColor: settings.marginColor.tbgr,
    colorScheme: settings.colorScheme,
    colorMix: settings.colorMix,
    transparencyMode: settings.transparencyMode,
    customColors: settings.customKeys.map((key) => key.color.tbgr),
    customValues: settings.customKeys.map((key) => key.value),
  };
}

function toKeys(colors: ArrayLike<number> = [], values: ArrayLike<number> = []): KeyColor[] {
  // A key needs both halves, so the shorter list sets the count: three colors and two values give
  // two keys, and a missing list gives none.
  const count = Math.min(colors.length, values.length);
  // The shift by 0 makes the color an unsigned 32-bit number: -1 becomes 4294967295, and numbers
  // that are already unsigned stay the same.
  return Array.from({ length: count }, (_, i) => new KeyColor({ color: colors[i] >>> 0, value: values[i] }));
}

function writePattern(pattern: AreaPatternParams): Uint8Array {
  const { origin, rotation, color, weight } = pattern;
  // Members that aren't set go in as undefined. Color and weight have flags besides, and
  // readPattern goes by those.
  return tables.AreaPattern.write({
    origin: origin?.toArray(),
    rotation: rotation && [rotation.yaw.degrees, rotation.pitch.degrees, rotation.roll.degrees],
    space1: pattern.space1,
    space2: pattern.space2,
    angle1: pattern.angle1?.degrees,
    angle2: pattern.angle2?.degrees,
    scale: pattern.scale,
    ...(color && { color: color.tbgr, useColor: true }),
    ...(weight !== undefined && { weight, useWeight: true }),
    invisibleBoundary: pattern.invisibleBoundary,
    snappable: pattern.snappable,
    symbolId: pattern.symbolId,
    defLine: pattern.defLines?.map(({ angle, through, offset, dashes }) => ({
      angle: angle?.degrees,
      through: through && [through.x, through.y],
      offset: offset && [offset.x, offset.y],
      dashes,
    })),
  });
}

function readPattern(values: FlatRecord<typeof tables.AreaPattern>): AreaPatternParams {
  const { origin, rotation, angle1, angle2 } = values;
  const pattern = new AreaPatternParams();
  if (origin) pattern.origin = Point3d.create(origin[0], origin[1], origin[2]);
  // The order is yaw, pitch, roll, the same in which writePattern lists them.
  if (rotation) pattern.rotation = YawPitchRollAngles.createDegrees(rotation[0], rotation[1], rotation[2]);
  pattern.space1 = values.space1;
  pattern.space2 = values.space2;
  if (angle1 !== undefined) pattern.angle1 = Angle.createDegrees(angle1);
  if (angle2 !== undefined) pattern.angle2 = Angle.createDegrees(angle2);
  pattern.scale = values.scale;
  if (values.useColor) pattern.color = ColorDef.fromTbgr(values.color ?? 0);
  if (values.useWeight) pattern.weight = values.weight ?? 0;
  pattern.invisibleBoundary = values.invisibleBoundary;
  pattern.snappable = values.snappable;
  pattern.symbolId = values.symbolId;
  // No list of lines stays undefined, which differs from an empty list. Within a line, members
  // that weren't stored keep what a new HatchDefLine has.
  pattern.defLines = values.defLine?.map(({ angle, through, offset, dashes }) => {
    const line = new HatchDefLine();
    if (angle !== undefined) line.angle = Angle.createDegrees(angle);
    if (through) line.through = Point2d.create(through[0], through[1]);
    if (offset) line.offset = Point2d.create(offset[0], offset[1]);
    if (dashes) line.dashes = Array.from(dashes);
    return line;
  });
  return pattern;
}

function memberOr<T extends number>(members: Readonly<Record<string, T>>, value: unknown, fallback: T): T {
  // Compares strictly, so undefined as well as a number from outside the set ends in the fallback.
  // The result is one of the given members or that fallback.
  return Object.values(members).find((member) => member === value) ?? fallback;
}
