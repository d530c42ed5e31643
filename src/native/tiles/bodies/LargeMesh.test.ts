/*
 * Generated ground meshes go through a store that is a plain map, and the tests compare the bodies
 * that come out with what is known of the grid: its count of triangles, its border and its
 * heights. Two sources over one map act like two visits to the same store, and clearing the map
 * acts like a loss of all that was kept. Meshes are divided in one go by `readLargeStream`, or
 * step by step with drafts and spans, and both ways must lead to the same result. Each test first
 * waits for `areSurfacesReady`.
 */
import { expect, test } from "vitest";
import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { computeFacetNormals } from "#native/tiles/shapes/computeFacetNormals.ts";
import type { Shape } from "#native/tiles/shapes/Shape.ts";
import { areSurfacesReady } from "#native/tiles/shapes/Surface.ts";
import { createGround } from "#native/tiles/testing/createGround.ts";
import { plainLook } from "./Body.ts";
import {
  isPrepared,
  type LargeStream,
  openMeshes,
  prepareDrafts,
  prepareLargeStream,
  prepareSpan,
  readDrafts,
  readLargeStream,
} from "./LargeMesh.ts";
import type { StreamWork } from "./StreamWork.ts";

/**
 * Squares along each side, at two triangles each: the expected counts below are derived from it,
 * as 2 * 120 ** 2 = 28,800.
 */
const size = 120;

/**
 * Hills of 28,800 triangles unless another size is given, beside a text that looks like one.
 * @param diagonal -1 hides the edges across squares
 */
function createStream(side = size, diagonal = -1): unknown[] {
  // Points go row by row with x fastest, so that point (x, y) is at x + y * (side + 1). With 120
  // squares, x runs from -60.5 to 59.5 and y from 0 to 12.
  const point = Array.from({ length: (side + 1) ** 2 }, (_, i) => {
    const [x, y] = [i % (side + 1), Math.floor(i / (side + 1))];
    return [x - 60.5, y * 1e-1, 3 * Math.sin(x / 20) * Math.cos(y / 25)];
  });
  const pointIndex: number[] = [];
  for (let x = 0; x < side; x++)
    for (let y = 0; y < side; y++) {
      // Indices count from 1, as 0 ends a facet and a sign needs a number other than 0. The first
      // square of 120 gives 1, 2, -122, 0 and 2, 123, -122, 0.
      const first = x + y * (side + 1) + 1;
      const last = diagonal * (first + side + 1);
      pointIndex.push(first, first + 1, last, 0, first + 1, first + side + 2, last, 0);
    }
  return [{ textString: { text: '{"indexedMesh":{"point":[[1,2,3]' } }, { indexedMesh: { point, pointIndex } }];
}

function openStream(kept: Map<string, Uint8Array>, getStream = createStream): LargeStream {
  return {
    owner: "1",
    version: 1,
    // The stream is created at each call, so a `getStream` that throws shows whether the bytes
    // were asked for.
    readBytes: () => Buffer.from(`\u0001${JSON.stringify(getStream())}`),
    store: {
      // The key as a string is its parts joined by commas, such as "1,1,0,0". `writeMeshes` must
      // list them in the same order, or nothing would be found again.
      readMesh: (...key) => kept.get(String(key)),
      writeMeshes: (owner, version, part, levels) => {
        for (const [level, bytes] of levels) kept.set(String([owner, version, part, level]), bytes);
      },
    },
  };
}

const countTriangles = (shape: Shape | undefined) => (shape?.triangles.length ?? 0) / 3;

test("a large mesh is read once, close views get its pieces, and what the store has lost is made anew", async () => {
  await areSurfacesReady;
  const kept = new Map<string, Uint8Array>();
  // The text stays an entry although it contains the start of a mesh; only the real mesh is
  // replaced by its index.
  expect(readLargeStream(openStream(kept))?.stream).toEqual([createStream()[0], { largeMesh: 0 }]);

  // The same map with a stream that can't be read: whatever this body shows has to come from the
  // store.
  const again = readLargeStream(
    openStream(kept, () => {
      throw new Error("Read twice");
    }),
  );
  const body = again?.largeMeshes[0].createBody(plainLook);
  const boxes = body?.pieceBoxes ?? [];
  expect(boxes.length).toBeGreaterThan(4);
  let count = 0;
  for (const box of boxes)
    for (const { points, triangles } of body?.getNearShapes?.(1e-3, (other) => other === box) ?? []) {
      count += triangles.length / 3;
      for (let i = 0; i < points.length; i++) {
        // A box has low and high in turn for each axis, so y is at 2 and 3. The comparisons are
        // strict, and points that define a side of the box would fail without the margin.
        expect(points[i]).toBeGreaterThan(box[2 * (i % 3)] - 1e-4);
        expect(points[i]).toBeLessThan(box[2 * (i % 3) + 1] + 1e-4);
      }
    }
  // A triangle that is lost between pieces, or is in two of them, changes this sum.
  expect(count).toBe(2 * size ** 2);

  const coarse = body?.getShape(1) as Shape;
  expect(countTriangles(coarse)).toBeLessThan(size ** 2 / 4);
  expect(countTriangles(coarse)).toBeGreaterThan(20);

  // Cleared before the body is created, the store makes the stream be divided again. Cleared once
  // more afterwards, it leaves a body that knows its pieces but can't read them, so that
  // `readPiece` has to make them anew.
  kept.clear();
  const anew = readLargeStream(openStream(kept))?.largeMeshes[0].createBody(plainLook);
  kept.clear();
  expect(countTriangles(anew?.getFullShape?.())).toBe(2 * size ** 2);
});

test("the pieces of a ground show its border, and no edges where they meet", async () => {
  await areSurfacesReady;
  // All edges are shown, as by programs that know only triangles.
  const source = openStream(new Map(), () => createStream(size, 1));
  const body = readLargeStream(source)?.largeMeshes[0].createBody(plainLook);
  const ends = [
    [-60.5, 59.5],
    [0, 12],
  ];
  const counts = { border: 0, inside: 0 };
  for (const box of body?.pieceBoxes ?? [])
    for (const { points, triangles, edges } of body?.getNearShapes?.(1e-3, (other) => other === box) ?? [])
      edges.forEach((edge, i) => {
        if (edge !== VxtlEdgeVisibility.Visible) return;
        // An edge goes from its corner to the next one of the same triangle: corner 4 leads to 5,
        // and corner 5 back to 3.
        const [a, b] = [3 * triangles[i], 3 * triangles[i % 3 === 2 ? i - 2 : i + 1]];
        const isOnBorder = ends.some(
          (values, axis) => points[a + axis] === points[b + axis] && values.includes(points[a + axis]),
        );
        counts[isOnBorder ? "border" : "inside"]++;
      });
  expect(counts.inside).toBe(0);
  // The border has 4 * 120 = 480 edges, of which more than 472 must be shown. Without this, a mesh
  // that shows no edges at all would pass.
  expect(counts.border).toBeGreaterThan(4 * size - 8);
});

test("a draft has the border of a large mesh and hardly any of its triangles, until the mesh is prepared", async () => {
  await areSurfacesReady;
  const kept = new Map<string, Uint8Array>();
  const source = openStream(kept);
  // Without a callback the work stops once the drafts are stored, so the store has no finished
  // mesh yet.
  const drafted = prepareDrafts(source, 2);
  expect(drafted?.isDrafted).toBe(true);
  const open = (stream = readDrafts(source)) => stream?.largeMeshes[0].createBody(plainLook);
  const { points, triangles } = expectDefined(open()?.getShape(2)) as Shape;
  expect(triangles.length / 3).toBeLessThan(size ** 2 / 10);
  // Coordinates become text, as a set would compare arrays by identity. The loop then wants all
  // 121 points of the border at y = 0, none of them moved.
  const corners = new Set(Array.from({ length: points.length / 3 }, (_, i) => `${points[3 * i]} ${points[3 * i + 1]}`));
  for (let x = 0; x <= size; x++) expect(corners).toContain(`${x - 60.5} 0`);

  // The work goes on where it was left, also where a draft isn't fine enough.
  const readBytes = () => {
    throw new Error("Read twice");
  };
  let isDrafted = false;
  // The callback runs after the drafts are stored and before the rest is begun, so reading them
  // inside it checks that order.
  const goOn = prepareDrafts(source, 2, () => {
    isDrafted = readDrafts(source) !== undefined;
  });
  expect(isDrafted).toBe(true);
  // The three results are made before the loop first clears the store. They differ in how far the
  // work has come: the first is only read, the others are begun.
  for (const left of [drafted, goOn, prepareDrafts(source, 1e-3)]) {
    kept.clear();
    // This one call must finish the mesh. If it returned spans instead, the rest wouldn't be
    // stored and `isPrepared` would be false.
    prepareLargeStream({ ...source, readBytes }, left?.work);
    expect(isPrepared(source)).toBe(true);
    expect(open(readLargeStream(source))?.pieceBoxes?.length).toBeGreaterThan(4);
  }
});

test("the draft of a ground shows nothing but its border, although clusters of its points change sides", async () => {
  await areSurfacesReady;
  const side = 300;
  const random = seededRandom(1);
  const indexedMesh = createGround(side, (...place) => {
    // Only inner points are moved, so that those of the border keep exactly 0 or 300 and can be
    // recognised by equality.
    const isInside = place.every((value) => value > 0 && value < side);
    return [...place.map((value) => value + (isInside ? random.between(-0.4, 0.4) : 0)), 0];
  });
  const source = openStream(new Map(), () => [{ indexedMesh }]);
  prepareDrafts(source, 2);
  const shape = readDrafts(source)?.largeMeshes[0].createBody(plainLook).getShape(2) as Shape;
  const isOnBorder = (corner: number) =>
    [0, 1].some((axis) => [0, side].includes(shape.points[3 * shape.triangles[corner] + axis]));
  const inside = [...shape.edges.keys()].filter((corner) => shape.edges[corner] !== 0 && !isOnBorder(corner));
  expect(inside).toEqual([]);
  // There are four numbers for each facet, the third of which is z. A negative one would be a
  // triangle that was turned over.
  const upwards = computeFacetNormals(shape.points, shape.triangles).filter((_, i) => i % 4 === 2);
  expect(Math.min(...upwards)).toBeGreaterThanOrEqual(0);
});

test("a ground of steep steps has a draft, which shows them", async () => {
  await areSurfacesReady;
  const side = 400;
  const indexedMesh = createGround(side, (x, y) => {
    // Each step is 40 wide: level for 32, then rising by 10 within 8. At a distance of 20 the
    // height is 0, at 36 it is 10 * (0 + 4.5 - 4) = 5, and at 40 it is 10.
    const step = Math.hypot(x, y) / 40;
    return [x, y, 10 * (Math.floor(step) + Math.max(0, 5 * (step % 1) - 4))];
  });
  const source = openStream(new Map(), () => [{ indexedMesh }]);
  expect(prepareDrafts(source, 1)?.isDrafted).toBe(true);
  const body = readDrafts(source)?.largeMeshes[0].createBody(plainLook);
  const { points, triangles } = expectDefined(body?.getShape(1)) as Shape;
  expect(triangles.length / 3).toBeLessThan(side ** 2 / 2);
  const heights = points.filter((_, i) => i % 3 === 2);
  const isLevel = (height: number) => height % 10 === 0;
  expect(heights.filter(isLevel).length).toBeGreaterThan(heights.length / 3);
});

test.each([
  ["all points are one", () => 5, 0],
  // A long profile: half of its points are at either end.
  ["there is nothing between two ends", (x: number, axis: number) => (axis === 0 ? 1000 * (x % 2) : x / 50), 8],
])("a large mesh is divided and simplified where %s", async (_, getCoordinate, leastPieces) => {
  await areSurfacesReady;
  const count = 52_000;
  const point = Array.from({ length: count }, (_, i) => [0, 1, 2].map((axis) => getCoordinate(i + axis, axis)));
  // Each facet takes three successive points, and the last ones wrap around: the first is 1, 2, 3,
  // 0 and the last 52000, 1, 2, 0.
  const pointIndex = Array.from({ length: 4 * count }, (_, i) =>
    i % 4 === 3 ? 0 : ((Math.floor(i / 4) + (i % 4)) % count) + 1,
  );
  const kept = new Map<string, Uint8Array>();
  const open = () => readLargeStream(openStream(kept, () => [{ indexedMesh: { point, pointIndex } }]));
  // The first call stores the mesh and the second reads it back from JSON, where an infinite
  // number becomes null and fails the check for finite ones.
  open();
  const boxes = open()?.largeMeshes[0].createBody(plainLook).pieceBoxes ?? [];
  expect(boxes.length).toBeGreaterThan(leastPieces);
  expect(boxes.flat().every(Number.isFinite)).toBe(true);
});

test("tiles that are an eighth as large as smooth ground show less than half of its triangles", async () => {
  await areSurfacesReady;
  const side = 400;
  const body = readLargeStream(openStream(new Map(), () => createStream(side)))?.largeMeshes[0].createBody(plainLook);
  // Such a tile is about a thousand pixels wide.
  const shapes = [...expectDefined(body?.getNearShapes)(side / 8 / 1000, () => true)];
  const count = shapes.reduce((sum, shape) => sum + countTriangles(shape), 0);
  expect(count).toBeLessThan(side ** 2);
  expect(count).toBeGreaterThan(1000);
});

test("threads that share the work on a very large mesh make the same of it as one alone", async () => {
  await areSurfacesReady;
  const [own, shared] = [new Map<string, Uint8Array>(), new Map<string, Uint8Array>()];
  const create = () => createStream(280);
  readLargeStream(openStream(own, create));
  const source = openStream(shared, create);
  let sharedCount = 0;
  // Each round hands out the spans of one step and passes all of their shares back, until nothing
  // is left. The count shows that there was something to share.
  for (let left = prepareLargeStream(source); left; sharedCount++) {
    const { work, spans } = left;
    const shares = spans.map((span) => prepareSpan(source, work, span));
    left = prepareLargeStream(source, work, shares);
  }
  expect(sharedCount).toBeGreaterThan(0);
  expect([...shared.keys()].toSorted()).toEqual([...own.keys()].toSorted());
  // A missing entry is replaced by bytes that are one shorter, so that the comparison fails under
  // its key instead of throwing.
  for (const [key, bytes] of own) expect(Buffer.compare(bytes, shared.get(key) ?? bytes.subarray(1)), key).toBe(0);
});

test("what is shown of a mesh before all of its levels of detail are there is the same as afterwards", async () => {
  await areSurfacesReady;
  const source = openStream(new Map(), () => createStream(280));
  const random = seededRandom(3);
  // Tolerances are spread evenly over powers of two, from about 0.002 to 2, so that fine and
  // coarse levels are both wanted.
  const views = Array.from({ length: 12 }, () => ({
    tolerance: 2 ** random.between(-9, 1),
    range: Float64Array.of(random.between(-60, 200), random.between(0, 25), -9, 220, 28, 9),
  }));
  /** The shapes of each view; `undefined` for one that lacks a level. */
  const draw = (work?: StreamWork) => {
    let isMissing = false;
    const onMissing = () => {
      isMissing = true;
    };
    const { largeMeshes } = expectDefined(work ? openMeshes({ ...source, onMissing }, work) : readLargeStream(source));
    const { getNearShapes } = largeMeshes[0].createBody(plainLook);
    return views.map(({ tolerance, range }) => {
      isMissing = false;
      // The two orders differ: a box has low and high in turn, the range has three lows and then
      // three highs. Height is left out.
      const isNear = ([lowX, highX, lowY, highY]: readonly number[]) =>
        lowX <= range[3] && highX >= range[0] && lowY <= range[4] && highY >= range[1];
      // Shapes are made while they are iterated, and `onMissing` may be called only then. They
      // must all be taken before `isMissing` is looked at.
      const shapes = [...expectDefined(getNearShapes)(tolerance, isNear, range)];
      return isMissing ? undefined : shapes;
    });
  };
  const early: ReturnType<typeof draw>[] = [];
  for (let left = prepareLargeStream(source); left; ) {
    const { work, spans } = left;
    // Drawn before the spans are worked on, when only the levels of earlier steps can be shown.
    early.push(draw(work));
    const shares = spans.map((span) => prepareSpan(source, work, span));
    left = prepareLargeStream(source, work, shares);
  }
  const counts = early.map((drawn) => drawn.filter((shapes) => shapes !== undefined).length);
  // At first some views can be drawn and others not, so both cases occur; by the last step none
  // lacks a level.
  expect(counts[0]).toBeGreaterThan(0);
  expect(counts[0]).toBeLessThan(views.length);
  expect(counts.at(-1)).toBe(views.length);
  const final = draw();
  for (const drawn of early)
    for (const [i, shapes] of drawn.entries()) if (shapes) expect(shapes, `view ${i}`).toEqual(final[i]);
});
