/*
 * Checks points and vectors in two ways: exact values for small cases that can be worked out by
 * hand, and geometric identities for thousands of random vectors. The random vectors come from one
 * shared generator, so the numbers a test gets depend on what was drawn before it. Errors are
 * divided by the lengths involved, so that one tolerance fits short and long vectors.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Angle } from "./Angle.ts";
import { Point3d, Vector3d } from "./Point3d.ts";

const random = seededRandom(1);
const randomVector = () => Vector3d.create(random.signed(), random.signed(), random.signed());
/**
 * These three are shared by the tests below, so none of them may be passed as a result or changed
 * in place.
 */
const unitX = Vector3d.unitX();
const unitY = Vector3d.unitY();
const unitZ = Vector3d.unitZ();

describe("3D points and vectors", () => {
  test.each([
    ["nothing", undefined, [0, 0, 0]],
    ["a pair", [1, 2], [1, 2, 0]],
    ["a triple", [1, 2, 3], [1, 2, 3]],
    ["a record", { x: 1, y: 2, z: 3 }, [1, 2, 3]],
    ["a flat record", { x: 1, y: 2 }, [1, 2, 0]],
    ["a single number", [1], [0, 0, 0]],
    ["text", "1,2,3", [0, 0, 0]],
  ])("from JSON: %s", (_, json, expected) => {
    const point = Point3d.fromJSON(json as never);
    expect(point.toArray()).toEqual(expected);
    // JSON.stringify calls toJSON, so the round trip goes through the array form whatever the
    // input looked like.
    expect(Point3d.fromJSON(JSON.parse(JSON.stringify(point)))).toEqual(point);
  });

  test("copies whatever has coordinates, and fills the result it is given", () => {
    const result = Vector3d.create(7, 8, 9);
    // The pair has no z, so the old 9 must be overwritten with 0 and not left standing.
    expect(Vector3d.createFrom([1, 2], result)).toBe(result);
    expect(result.toArray()).toEqual([1, 2, 0]);
    expect(Point3d.createFrom(Float64Array.of(5)).toArray()).toEqual([5, 0, 0]);
    // The start has no z and counts as 0 there, which gives 4 − 0 = 4.
    expect(Vector3d.createStartEnd({ x: 1, y: 1 }, Point3d.create(2, 3, 4)).toArray()).toEqual([1, 2, 4]);
    result.setFrom({ x: 3, y: 4 });
    expect(result.toArray()).toEqual([3, 4, 0]);
    result.setFrom(Float64Array.of(4, 5, 6));
    expect(result.toArray()).toEqual([4, 5, 6]);
  });

  test("a cross product is perpendicular to both vectors and as long as their parallelogram is large", () => {
    expect(unitX.crossProduct(unitY).isExactEqual(unitZ)).toBe(true);
    for (let i = 0; i < 1000; i++) {
      const a = randomVector();
      const b = randomVector();
      const cross = a.crossProduct(b);
      const size = a.magnitude() * b.magnitude();
      expect(cross.dotProduct(a) / size / a.magnitude()).toBeCloseTo(0, 14);
      expect(cross.dotProduct(b) / size / b.magnitude()).toBeCloseTo(0, 14);
      // angleTo takes its angle from atan2 of the cross and dot products, so its sine must give
      // back |a × b| / (|a| |b|).
      expect(cross.magnitude() / size).toBeCloseTo(Math.sin(a.angleTo(b).radians), 12);
      // Swapping the factors in a cycle turns a · (b × cross) into cross · (a × b), which is the
      // squared length of cross.
      expect(a.tripleProduct(b, cross) / (size * size)).toBeCloseTo(cross.magnitudeSquared() / (size * size), 12);
    }
  });

  test("rotation about an axis keeps length and height, and adds up to a full turn", () => {
    for (let i = 0; i < 1000; i++) {
      const vector = randomVector();
      const axis = randomVector();
      const angle = Angle.createRadians(random.between(0.1, 3));
      const turned = Vector3d.createRotateVectorAroundVector(vector, axis, angle) ?? unitX;
      const length = vector.magnitude();
      expect(turned.magnitude() / length).toBeCloseTo(1, 13);
      // The part along the axis must stay as it was; only the part across it turns.
      expect((turned.dotProduct(axis) - vector.dotProduct(axis)) / length / axis.magnitude()).toBeCloseTo(0, 13);
      const back = Vector3d.createRotateVectorAroundVector(turned, axis, angle.cloneScaled(-1)) ?? unitX;
      expect(back.distance(vector) / length).toBeLessThan(1e-13);

      // Without an angle the cosine and sine are exactly 0 and 1. rotate90Around has its own
      // shorter formula, which must agree with this.
      const quarter = Vector3d.createRotateVectorAroundVector(vector, axis) ?? unitX;
      expect(vector.rotate90Around(axis)?.distance(quarter)).toBeLessThan(1e-13 * length);
    }
    expect(Vector3d.create(1, 0, 2).rotate90Around(unitZ)?.toArray()).toEqual([0, 1, 2]);
    expect(Vector3d.createRotateVectorAroundVector(unitX, Vector3d.createZero())).toBeUndefined();
  });

  test("angles are signed by the side from which one looks", () => {
    expect(unitX.signedRadiansTo(unitY, unitZ)).toBeCloseTo(Math.PI / 2, 15);
    expect(unitX.signedRadiansTo(unitY, unitZ.negate())).toBeCloseTo(-Math.PI / 2, 15);
    expect(unitX.signedRadiansTo(unitX.negate(), unitZ)).toBe(Math.PI);
    // Along the normal the parts are 5 and −3. Without them (1, 0, 0) and (0, 1, 0) remain, a
    // right angle.
    expect(Vector3d.create(1, 0, 5).planarRadiansTo({ x: 0, y: 1, z: -3 }, unitZ)).toBeCloseTo(Math.PI / 2, 15);
    expect(unitX.planarRadiansTo(unitY, Vector3d.createZero())).toBe(0);
    expect(unitX.angleToXY(Vector3d.create(0, -1, 8)).degrees).toBe(-90);
  });

  test("normalizing gives length 1 or says that it can't", () => {
    for (let i = 0; i < 1000; i++) expect(randomVector().normalize()?.magnitude()).toBeCloseTo(1, 14);
    const zero = Vector3d.createZero();
    expect(zero.normalizeWithLength()).toEqual({ v: undefined, mag: 0 });
    expect(zero.normalizeInPlace()).toBe(false);
    expect(zero.tryNormalizeInPlace(0)).toBe(false);
    // The length is 5, which isn't above the tolerance of 6.
    expect(Vector3d.create(3, 0, 4).tryNormalizeInPlace(6)).toBe(false);
    expect(zero.normalizeWithDefault(0, 0, 5).toArray()).toEqual([0, 0, 1]);
    expect(zero.normalizeWithDefault(0, 0, 0).toArray()).toEqual([1, 0, 0]);
    expect(unitX.unitCrossProduct(unitX.scale(-2))).toBeUndefined();
    // Here the default keeps its length of 5, unlike in normalizeWithDefault above, which shortens
    // it to 1.
    expect(unitX.unitCrossProductWithDefault(unitX, 0, 0, 5).toArray()).toEqual([0, 0, 5]);
    // Scaling by −3 turns the zeros in x and y into −0. isExactEqual takes them for 0, but toEqual
    // wouldn't.
    expect(unitX.sizedCrossProduct(unitY, -3)?.isExactEqual({ x: 0, y: 0, z: -3 })).toBe(true);
    expect(Point3d.create(1, 2, 3).unitVectorTo(Point3d.create(1, 2, 3))).toBeUndefined();
  });

  test("the result may be the receiver or the argument", () => {
    const angle = Angle.createDegrees(30);
    const operations: [string, (a: Vector3d, b: Vector3d, result?: Vector3d) => Vector3d | undefined][] = [
      ["crossProduct", (a, b, result) => a.crossProduct(b, result)],
      ["rotate90CCWXY", (a, _, result) => a.rotate90CCWXY(result)],
      ["rotateXY", (a, _, result) => a.rotateXY(angle, result)],
      ["unitPerpendicularXY", (a, _, result) => a.unitPerpendicularXY(result)],
      ["rotate90Around", (a, b, result) => a.rotate90Around(b, result)],
      ["interpolate", (a, b, result) => a.interpolate(0.7, b, result)],
      ["unitCrossProduct", (a, b, result) => a.unitCrossProduct(b, result)],
      ["normalizeWithDefault", (a, _, result) => a.normalizeWithDefault(1, 0, 0, result)],
    ];
    // The first call gets no result and so leaves a and b alone. The others write into clones and
    // must match it exactly, which holds only if an operation reads every coordinate before it
    // writes one.
    for (const [name, operation] of operations) {
      const a = randomVector();
      const b = randomVector();
      const expected = operation(a, b);
      const receiver = a.clone();
      expect(operation(receiver, b, receiver), name).toEqual(expected);
      const argument = b.clone();
      expect(operation(a, argument, argument), name).toEqual(expected);
    }
  });

  test("weighted points are divided by their weight, if they have one", () => {
    // Index 0 gives (2, 4, 6) / 2. Index 1 has the weight 0, and index 2 would need the numbers 8
    // to 11, of which only the first is there.
    const data = Float64Array.of(2, 4, 6, 2, 1, 1, 1, 0, 5);
    expect(Point3d.createFromPackedXYZW(data, 0)?.toArray()).toEqual([1, 2, 3]);
    for (const index of [-1, 1, 2]) expect(Point3d.createFromPackedXYZW(data, index)).toBeUndefined();
  });

  test("volumes and areas to other points are signed", () => {
    const origin = Point3d.createZero();
    expect(origin.tripleProductToPoints(unitX, unitY, unitZ)).toBe(1);
    expect(origin.tripleProductToPoints(unitY, unitX, unitZ)).toBe(-1);
    expect(origin.crossProductToPointsXY(unitX, unitY)).toBe(1);
    const sum = Vector3d.create(1, 1, 1);
    // The edges from (5, 5, 5) are (1, 0, 0) and (0, 2, 0). Their cross product (0, 0, 2) is added
    // to the sum, not put in its place.
    sum.addCrossProductToTargetsInPlace(5, 5, 5, 6, 5, 5, 5, 7, 5);
    expect(sum.toArray()).toEqual([1, 1, 3]);
    // Halfway is (2, 1, 3). The xy step to the other point is (2, 0), so half of it to the left
    // adds 1 to y.
    const beside = Point3d.create(1, 1, 1).interpolatePerpendicularXY(0.5, Point3d.create(3, 1, 5), 0.5);
    expect(beside.toArray()).toEqual([2, 2, 3]);
  });
});
