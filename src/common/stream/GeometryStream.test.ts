/*
 * Sends geometry through GeometryStreamBuilder and back through GeometryStreamIterator, and
 * compares what comes out with what went in. Two tests pass the stream through JSON in between, so
 * whatever doesn't survive as plain data shows up as a difference. The first covers placement, the
 * next two how appearance carries from entry to entry, and the last the header and a geometry part
 * without geometry.
 */
import { describe, expect, test } from "vitest";
import { AreaPatternParams } from "#common/symbology/AreaPattern.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { FillDisplay, GeometryParams } from "#common/symbology/GeometryParams.ts";
import { LineStyleInfo, LineStyleModifier } from "#common/symbology/LineStyle.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { GeometryStreamBuilder } from "./GeometryStreamBuilder.ts";
import { GeometryStreamFlags } from "./GeometryStreamFlags.ts";
import { GeometryStreamIterator } from "./GeometryStreamIterator.ts";
import { TextString } from "./TextString.ts";

const origin = Point3d.create(10, 20, 30);
const angles = YawPitchRollAngles.createDegrees(30, 0, 90);
/**
 * Holds the same origin and angles that the builder is given below, so the iterator's transform
 * undoes what the builder applied.
 */
const placement = { origin: origin.toJSON(), angles: angles.toJSON(), bbox: { low: [0, 0, 0], high: [1, 1, 1] } };
const segment = LineSegment3d.createXYZXYZ(1, 2, 3, 4, 5, 6);
const text = { text: "A–A", font: 1, height: 0.3, bold: true, origin: [1, 2, 3] as const };

/** As files keep it. */
const store = <T>(value: T): T => JSON.parse(JSON.stringify(value));

test("what was appended in the world stands there again", () => {
  const builder = new GeometryStreamBuilder();
  // Has to come before the appends: each moves its piece by the transform in force at that moment,
  // and pieces already in the stream are not moved later.
  builder.setLocalToWorld3d(origin, angles);
  expect(builder.appendGeometry(segment)).toBe(true);
  expect(builder.appendTextString(new TextString(text))).toBe(true);
  expect(
    builder.appendGeometryPart3d("0x5", Point3d.create(7, 8, 9), YawPitchRollAngles.createDegrees(45, 0, 0), 2),
  ).toBe(true);
  // The body's transform equals the builder's local-to-world, so the product with world-to-local
  // is the identity and the builder leaves the member out.
  expect(
    builder.appendBRepData({
      data: "x",
      transform: Transform.createOriginAndMatrix(origin, angles.toMatrix3d()).toJSON(),
    }),
  ).toBe(true);

  const element = { classFullName: "", model: "0x1", code: { spec: "0x1", scope: "0x1" }, category: "0x10" };
  const iterator = GeometryStreamIterator.fromGeometricElement3d({
    ...element,
    placement,
    geom: store(builder.geometryStream),
  } as never);
  // The place of a part is asked of the iterator and not of the entry, so it is read in the
  // callback, which runs before the next entry is fetched.
  const pieces = Array.from(iterator, (entry) => ({
    ...entry.primitive,
    toWorld: entry.localToWorld,
    place: iterator.partToWorld(),
  }));
  const [line, label, part, body] = pieces;
  const { toWorld } = line;
  // Besides failing early, this narrows the types, so that geometry and textString can be read
  // below.
  if (!toWorld || line.type !== "geometryQuery" || label.type !== "textString")
    throw new Error("Another kind came back");
  expect(line.geometry.cloneTransformed(toWorld)?.isAlmostEqual(segment)).toBe(true);
  // Changes the text string itself, so the checks of origin and height below see world
  // coordinates.
  expect(label.textString.transformInPlace(toWorld)).toBe(true);
  expect(label.textString.origin.isAlmostEqual(Point3d.create(1, 2, 3))).toBe(true);
  expect(label.textString).toMatchObject({ text: "A–A", bold: true, height: expect.closeTo(0.3, 12) });
  // Scale 2 and a yaw of 45° take (1, 0, 0) to (√2, √2, 0); the part's origin (7, 8, 9) is then
  // added.
  expect(part.place?.multiplyXYZ(1, 0, 0).isAlmostEqual(Point3d.create(7 + Math.SQRT2, 8 + Math.SQRT2, 9))).toBe(true);
  expect(body).toMatchObject({ type: "brep", brep: { data: "x" } });
  expect(body).not.toHaveProperty("brep.transform");
});

describe("how geometry looks", () => {
  test("holds for all that follows, and comes back as it was", () => {
    const params = new GeometryParams("0x10", "0x12");
    Object.assign(params, { lineColor: ColorDef.from(1, 2, 3), weight: 4, elmTransparency: 0.5, materialId: "0x20" });
    Object.assign(params, { fillDisplay: FillDisplay.Always, fillColor: ColorDef.from(4, 5, 6) });
    params.styleInfo = new LineStyleInfo("0x30", new LineStyleModifier({ scale: 2 }));
    params.pattern = AreaPatternParams.fromJSON({ space1: 0.5 });
    const builder = new GeometryStreamBuilder();
    builder.appendGeometry(segment);
    builder.appendGeometryParamsChange(params);
    builder.appendGeometry(Arc3d.createXY(origin, 1));
    // Four entries, but only the separator and the text are geometry: they give looks 2 and 3.
    // "subcategory" drops all overrides set before it, while 255 sets just the colour.
    builder.appendTextBlock({
      entries: [{ color: "subcategory" }, { separator: segment.toJSON() }, { color: 255 }, { text }],
    });
    // A copy, because params is still compared with the second look after the stream has been
    // read.
    const unfilled = params.clone();
    unfilled.fillDisplay = FillDisplay.Never;
    builder.appendGeometryParamsChange(unfilled);
    builder.appendImage({
      textureId: "0x40",
      corners: [
        [0, 0, 0],
        [1, 0, 0],
        [0, 1, 0],
        [1, 1, 0],
      ],
    });
    const looks = Array.from(
      new GeometryStreamIterator(store(builder.geometryStream), "0x10"),
      ({ geomParams }) => geomParams,
    );
    expect(looks[0].isEquivalent(new GeometryParams("0x10"))).toBe(true);
    expect(looks[1].isEquivalent(params)).toBe(true);
    expect(looks[2].isEquivalent(new GeometryParams("0x10"))).toBe(true);
    expect(looks[3].lineColor?.toJSON()).toBe(255);
    expect(looks[4].isEquivalent(unfilled)).toBe(true);
  });
});

test("a change of looks leaves what came before it alone", () => {
  const stream = [{ appearance: { color: 5 } }, { textString: text }, { fill: { display: 2 } }, { textString: text }];
  // Both entries are taken before either is checked, so one appearance object changed in place
  // would show the fill on both.
  const [before, after] = new GeometryStreamIterator(stream, "0x10");
  expect([before.geomParams.fillDisplay, after.geomParams.fillDisplay]).toEqual([undefined, FillDisplay.Always]);
});

test("a header comes first, once, and only when it says something", () => {
  const builder = new GeometryStreamBuilder();
  builder.isViewIndependent = false;
  // The flag was already off, so setting it to false returns before a header is made.
  expect(builder.geometryStream).toEqual([]);
  builder.appendGeometryPart2d("0x5", { x: 1, y: 2 }, Angle.createDegrees(90));
  // The part is already in the stream, so the header has to be put in front of it; the repeated
  // assignment changes nothing.
  builder.isViewIndependent = true;
  builder.isViewIndependent = true;
  expect(builder.geometryStream).toHaveLength(2);
  const iterator = new GeometryStreamIterator(builder.geometryStream);
  expect(iterator.flags).toBe(GeometryStreamFlags.ViewIndependent);
  expect([...iterator]).toHaveLength(1);
  // Still answers for the last entry after the iteration has ended: 90° turns (1, 0) to (0, 1),
  // and the origin (1, 2) makes it (1, 3).
  expect(iterator.partToWorld()?.multiplyXYZ(1, 0, 0).isAlmostEqual(Point3d.create(1, 3))).toBe(true);
  expect(() => GeometryStreamIterator.fromGeometryPart({})).toThrow("GeometryPart has no geometry");
});
