/*
 * Geometry, texts and part references go through the element geometry builder into entries of
 * bytes, and the reader's results are compared with what went in. The parameter sets at the top
 * are the looks for the round trip, which pairs them by position with what it appends. The later
 * tests use smaller inputs for telling curves and bodies apart, text blocks, box ranges, and the
 * angles derived from points.
 */
import { describe, expect, test } from "vitest";
import { AreaPatternParams } from "#common/symbology/AreaPattern.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { FillDisplay, GeometryParams } from "#common/symbology/GeometryParams.ts";
import { GradientMode, GradientSymb } from "#common/symbology/Gradient.ts";
import { LineStyleInfo, LineStyleModifier } from "#common/symbology/LineStyle.ts";
import { ThematicGradientSettings } from "#common/symbology/ThematicGradientSettings.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import { EGFBAccessors } from "./EGFBAccessors.ts";
import { ElementGeometry } from "./ElementGeometry.ts";
import { ElementGeometryOpcode } from "./ElementGeometryOpcode.ts";
import { iterateElementGeometry } from "./iterateElementGeometry.ts";
import { TextString } from "./TextString.ts";

const segment = LineSegment3d.createXYZXYZ(1, 2, 3, 4, 5, 6);
/**
 * The euro sign lies outside Latin-1, so a text kept at one byte per character wouldn't come back
 * equal.
 */
const text = { text: "Höhe 3,50 €", font: 7, height: 0.3, widthFactor: 0.8, italic: true, origin: [1, 2, 3] as const };

const plain = new GeometryParams("0x10");
const rich = new GeometryParams("0x10", "0x12");
// The material id needs more than 32 bits: both its upper and its lower half are 0x20, so losing
// the upper one would leave 0x20.
Object.assign(rich, {
  lineColor: ColorDef.from(1, 2, 3, 200),
  weight: 4,
  elmTransparency: 0.3,
  materialId: "0x2000000020",
});
// The fill's transparency of 0 differs from the element's 0.3, so the two must be carried
// separately. The priority is negative and needs a signed slot.
Object.assign(rich, {
  fillDisplay: FillDisplay.Blanking,
  fillColor: ColorDef.black,
  fillTransparency: 0,
  elmPriority: -5,
});
rich.styleInfo = new LineStyleInfo(
  "0x30",
  new LineStyleModifier({ scale: 2, fractPhase: 0, normal: [0, 1, 0], rotation: { pitch: 7 } }),
);
// Space, colour and `snappable` are set to 0 or false, which isn't the same as leaving them out.
// Each definition line omits values that the other has; in the first, a dash of 1 is followed by a
// gap of 0.5.
rich.pattern = AreaPatternParams.fromJSON({
  ...{
    origin: [1, 2, 3],
    rotation: { yaw: 33.3 },
    space1: 0,
    angle1: 45.1,
    color: 0,
    weight: 2,
    snappable: false,
    symbolId: "0x99",
  },
  defLines: [{ angle: 12.5, through: [1, 2], dashes: [1, -0.5] }, { offset: [0, 3] }],
});
rich.gradient = GradientSymb.createThematic(
  ThematicGradientSettings.fromJSON({
    colorScheme: 5,
    customKeys: [
      { value: 0, color: 0xff },
      { value: 1, color: 0xff00 },
    ],
  }),
);
const shaded = new GeometryParams("0x10");
shaded.fillDisplay = FillDisplay.Never;
// The key's colour is 4278190080, beyond the signed 32-bit range. A signed slot, such as `colors`
// in `AreaFill`, can hold its bits only as -16777216.
shaded.gradient = GradientSymb.fromJSON({
  mode: GradientMode.Curved,
  angle: 30,
  tint: 0.5,
  keys: [{ value: 0, color: 0xff000000 }],
});

test("geometry in the world comes back from bytes with its place and its looks", () => {
  const origin = Point3d.create(10, 20, 30);
  const angles = YawPitchRollAngles.createDegrees(30, 0, 90);
  const toWorld = Transform.createOriginAndMatrix(origin, angles.toMatrix3d());
  const builder = new ElementGeometry.Builder();
  // Must come before the appends: what they get is in world coordinates, and the entries hold it
  // relative to this placement.
  builder.setLocalToWorld3d(origin, angles);
  // `plain` comes again at the end, so a colour, pattern or gradient left over from the two looks
  // before it would show.
  const looks = [plain, rich, shaded, plain];
  const partPlace = Transform.createOriginAndMatrix(
    Point3d.create(7, 8, 9),
    YawPitchRollAngles.createDegrees(45, 0, 0).toMatrix3d(),
  );
  // Functions rather than results, because each append has to run after its own change of
  // parameters.
  const appends = [
    () => builder.appendGeometryQuery(segment),
    () => builder.appendGeometryQuery(Sphere.createCenterRadius(origin, 2)),
    () => builder.appendTextString(new TextString(text)),
    () =>
      builder.appendGeometryPart3d(
        "0x1000000000f",
        Point3d.create(7, 8, 9),
        YawPitchRollAngles.createDegrees(45, 0, 0),
        2,
      ),
  ];
  for (const [i, append] of appends.entries()) {
    builder.appendGeometryParamsChange(looks[i]);
    expect(append()).toBe(true);
  }

  // Changes of parameters yield no items of their own, so four appends give four items and `more`
  // stays empty. The primitives are still in local coordinates, although `toWorld` is passed; the
  // checks below apply it themselves.
  const [line, sphere, label, part, ...more] = iterateElementGeometry(builder.entries, "0x10", toWorld);
  expect(more).toEqual([]);
  for (const [i, { geomParams }] of [line, sphere, label, part].entries())
    expect(geomParams.isEquivalent(looks[i]), `look ${i}`).toBe(true);
  expect(line.primitive).toMatchObject({ type: "geometryQuery" });
  if (line.primitive.type !== "geometryQuery" || label.primitive.type !== "textString") return;
  expect(line.primitive.geometry.cloneTransformed(toWorld)?.range().isAlmostEqual(segment.range())).toBe(true);
  const { textString } = label.primitive;
  // Moves the text in place, so this has to run before its height and origin are compared with the
  // world values.
  expect(textString.transformInPlace(toWorld)).toBe(true);
  expect(textString).toMatchObject({ text: text.text, font: 7, italic: true, height: expect.closeTo(0.3, 12) });
  expect(textString.origin.isAlmostEqual(Point3d.create(1, 2, 3))).toBe(true);
  if (part.primitive.type !== "partReference") throw new Error("The part is missing");
  expect(part.primitive.part.id).toBe("0x1000000000f");
  // The part was appended with a scale of 2, which `partPlace` lacks until here. Scaling the
  // columns enlarges the part before it is turned and leaves its origin at (7, 8, 9).
  partPlace.matrix.scaleColumnsInPlace(2, 2, 2);
  // Read from right to left: from the part to the element, then to the world. Without `toLocal`
  // the result is undefined and the check fails.
  const place = part.primitive.part.toLocal && toWorld.multiplyTransformTransform(part.primitive.part.toLocal);
  expect(place?.isAlmostEqual(partPlace)).toBe(true);
});

test("curves are told from areas, and bodies from surfaces", () => {
  const square = [Point3d.create(0, 0), Point3d.create(1, 0), Point3d.create(1, 1)];
  // Gives the pair of answers, curve first and solid second. An area or an open surface is
  // neither.
  const entryOf = (geometry: Parameters<typeof ElementGeometry.fromGeometryQuery>[0]) => {
    const entry = ElementGeometry.fromGeometryQuery(geometry);
    if (!entry) throw new Error("Nothing was written");
    return [ElementGeometry.isCurve(entry), ElementGeometry.isSolid(entry)];
  };
  expect(entryOf(Arc3d.createXY(Point3d.create(), 1))).toEqual([true, false]);
  expect(entryOf(Path.create(segment))).toEqual([true, false]);
  expect(entryOf(Loop.createPolygon(square))).toEqual([false, false]);
  expect(entryOf(Sphere.createCenterRadius(Point3d.create(), 1))).toEqual([false, true]);
  const mesh = IndexedPolyface.create();
  for (const [index, corner] of square.entries()) {
    mesh.addPoint(corner);
    mesh.addPointIndex(index);
  }
  mesh.terminateFacet();
  // The index is the closure, so only 2 counts as a body. The mesh remains the same single
  // triangle throughout: the declared closure decides, not the shape.
  for (const [closure, isClosed] of [false, false, true].entries()) {
    mesh.expectedClosure = closure;
    expect(entryOf(mesh), `closure ${closure}`).toEqual([false, isClosed]);
  }
});

test("a text in colours of its own stays in the element's sub-category", () => {
  const builder = new ElementGeometry.Builder();
  builder.appendTextBlock({ entries: [{ color: 255 }, { text }, { color: "subcategory" }, { text }] });
  // The looks are collected before any is checked, so the first must keep its red while the reader
  // goes on to the second.
  const looks = Array.from(iterateElementGeometry(builder.entries, "0x10"), ({ geomParams }) => geomParams);
  expect(looks).toMatchObject([{ subCategoryId: "0x11", lineColor: ColorDef.red }, { subCategoryId: "0x11" }]);
  // Needs its own check, since `toMatchObject` ignores properties that the expected object doesn't
  // mention.
  expect(looks[1].lineColor).toBeUndefined();
});

test("a box has two corners, no more and no less", () => {
  const range = new Range3d(1, 2, 3, 4, 5, 6);
  expect(ElementGeometry.toSubGraphicRange(ElementGeometry.fromSubGraphicRange(range))).toEqual(range);
  // A sound table with one point instead of two gives `undefined`, whereas the truncated one below
  // throws.
  const data = EGFBAccessors.PointPrimitive.write({ coords: [1, 2, 3] });
  expect(ElementGeometry.toSubGraphicRange({ opcode: ElementGeometryOpcode.SubGraphicRange, data })).toBeUndefined();
  const broken = { opcode: ElementGeometryOpcode.SubGraphicRange, data: data.subarray(0, data.length - 8) };
  expect(() => ElementGeometry.toSubGraphicRange(broken)).toThrow("Damaged geometry: at byte");
});

describe("an element is turned along its points", () => {
  // Going round these corners gives a right-handed normal of (0, -1, 0), but the expected z axis
  // is (0, 1, 0). The extra point of the last case has y = 1, off their plane y = 0, and the
  // upright z axis is expected again.
  const upright = [Point3d.create(0, 0, 0), Point3d.create(2, 0, 0), Point3d.create(2, 0, 1), Point3d.create(0, 0, 1)];
  const angled = Angle.createDegrees(90);
  // Each row has a name, the points, and the expected directions of the local x and z axes.
  test.each([
    ["one point", [Point3d.create(1, 2, 3)], [1, 0, 0], [0, 0, 1]],
    ["straight up", [Point3d.create(), Point3d.create(0, 0, 5)], [1, 0, 0], [0, 0, 1]],
    ["along y", [Point3d.create(), Point3d.create(0, 5, 0)], [0, 1, 0], [0, 0, 1]],
    ["an upright square", upright, [1, 0, 0], [0, 1, 0]],
    ["no plane", [...upright, Point3d.create(1, 1, 1)], [1, 0, 0], [0, 0, 1]],
  ])("%s", (_, points, x, z) => {
    // The angles passed in start with a yaw of 90 degrees. If that survived, the x axis for a
    // single point would be (0, 1, 0) and not (1, 0, 0).
    const angles = ElementGeometry.Builder.placementAnglesFromPoints(points, undefined, new YawPitchRollAngles(angled));
    const matrix = angles.toMatrix3d();
    expect(matrix.columnX().toArray()).toEqual(x.map((value) => expect.closeTo(value, 9)));
    expect(matrix.columnZ().toArray()).toEqual(z.map((value) => expect.closeTo(value, 9)));
  });
});
