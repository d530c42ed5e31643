/*
 * Checks the 2D point and vector classes in two ways: tables of inputs with known answers, and
 * geometric identities that must hold for a thousand random inputs each. The random tests draw
 * from one generator shared by the whole file, so a draw added to one test changes the inputs of
 * those that run after it.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Angle } from "./Angle.ts";
import { Point2d, Vector2d } from "./Point2d.ts";

const random = seededRandom(1);
const randomVector = () => Vector2d.create(random.signed(), random.signed());

describe("2D points and vectors", () => {
  test.each([
    ["nothing", undefined, [0, 0]],
    ["a pair", [3, 4], [3, 4]],
    ["a record", { x: 3, y: 4 }, [3, 4]],
    ["a single number", [3], [0, 0]],
    ["text", "3,4", [0, 0]],
    ["no numbers", ["a", null], [0, 0]],
  ])("from JSON: %s", (_, json, expected) => {
    // The cast lets malformed rows past the type check. Both classes are held to the same answers,
    // since they share the reading code of their base class.
    expect(Point2d.fromJSON(json as never).toJSON()).toEqual(expected);
    expect(Vector2d.fromJSON(json as never).toJSON()).toEqual(expected);
  });

  test("a projection onto a line leaves a perpendicular rest", () => {
    for (let i = 0; i < 1000; i++) {
      const size = Math.abs(random.signed());
      const [start, end, point] = [0, 1, 2].map(() =>
        Point2d.create(size * random.between(-1, 1), size * random.between(-1, 1)),
      );
      const line = start.vectorTo(end);
      // Below its tolerance, fractionOfProjectionToLine answers with the default instead of a
      // projection, so very short lines would not test the identity.
      if (line.magnitude() < 1e-6) continue;
      const foot = start.interpolate(point.fractionOfProjectionToLine(start, end), end);
      // Dividing by the size and the line's length makes the rest relative, so one precision suits
      // small and large figures.
      expect(foot.vectorTo(point).dotProduct(line) / size / line.magnitude()).toBeCloseTo(0, 12);
    }
    const point = Point2d.create(1, 2);
    expect(point.fractionOfProjectionToLine(point, point, 0.25)).toBe(0.25);
  });

  test("rotating by an angle adds it to the direction and keeps the length", () => {
    for (let i = 0; i < 1000; i++) {
      const vector = randomVector();
      const angle = random.between(-3, 3);
      const turned = vector.rotateXY(Angle.createRadians(angle));
      // Angles between -3 and 3 stay within half a turn, so angleTo returns the same number
      // without wrapping around.
      expect(vector.angleTo(turned).radians).toBeCloseTo(angle, 12);
      expect(turned.magnitude() / vector.magnitude()).toBeCloseTo(1, 14);
      expect(vector.angleTo(vector.rotate90CCWXY()).degrees).toBeCloseTo(90, 12);
      expect(vector.angleTo(vector.rotate90CWXY()).degrees).toBeCloseTo(-90, 12);
      expect(vector.unitPerpendicularXY().crossProduct(vector) / vector.magnitude()).toBeCloseTo(-1, 14);
    }
  });

  test("an offset bisector is at the offset from both edges", () => {
    for (let i = 0; i < 1000; i++) {
      const perpA = randomVector().normalize() as Vector2d;
      // The range stops short of half a turn, where the two perpendiculars would cancel and leave
      // no bisector.
      const perpB = perpA.rotateXY(Angle.createRadians(random.between(-3, 3)));
      const offset = random.signed();
      const bisector = Vector2d.createOffsetBisector(perpA, perpB, offset);
      // A missing bisector counts as 0 here, which fails against the expected 1.
      expect((bisector?.dotProduct(perpA) ?? 0) / offset).toBeCloseTo(1, 10);
      expect((bisector?.dotProduct(perpB) ?? 0) / offset).toBeCloseTo(1, 10);
    }
    expect(Vector2d.createOffsetBisector({ x: 0, y: 1 }, { x: 0, y: -1 }, 1)).toBeUndefined();
  });

  test.each([
    ["same direction", [1, 0], [2, 0], true, true, false],
    ["opposite", [1, 0], [-1, 0], false, true, false],
    ["perpendicular", [1, 0], [0, 2], false, false, true],
    ["in between", [1, 0], [1, 1], false, false, false],
    ["large and off by rounding", [1e8, 1e8 / 3], [3e-3, 1e-3], true, true, false],
  ])("parallel and perpendicular: %s", (_, a, b, isParallel, isParallelOrOpposite, isPerpendicular) => {
    const vector = Vector2d.fromJSON(a);
    const other = Vector2d.fromJSON(b);
    // In the last row both terms of the cross product are near 1e5, so rounding may leave a rest.
    // It passes because the limit grows with both lengths.
    expect(vector.isParallelTo(other)).toBe(isParallel);
    expect(vector.isParallelTo(other, true)).toBe(isParallelOrOpposite);
    expect(vector.isPerpendicularTo(other)).toBe(isPerpendicular);
  });

  test("a zero vector has no direction, and the caller's answer to questions about it", () => {
    const zero = Vector2d.createZero();
    const unit = Vector2d.create(1, 0);
    expect(zero.normalize()).toBeUndefined();
    expect(zero.scaleToLength(2)).toBeUndefined();
    // Turning the zero vector gives x = -0, which isZero accepts because it compares with ===.
    expect(zero.unitPerpendicularXY().isZero).toBe(true);
    expect(unit.fractionOfProjectionToVector(zero, 9)).toBe(9);
    // Trying both answers shows that the result comes from the argument and not from the
    // arithmetic.
    for (const answer of [true, false]) {
      expect(unit.isParallelTo(zero, false, answer)).toBe(answer);
      expect(unit.isPerpendicularTo(zero, answer)).toBe(answer);
    }
  });
});
