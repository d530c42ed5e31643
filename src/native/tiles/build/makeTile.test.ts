/*
 * Builds tiles from small made-up elements and checks what a viewer would get from them:
 * triangles, lines, colours, edges, heads of tiles and results of analyses. Most tests follow one
 * path: createElement reads a JSON geometry stream into a placed element, makeContent passes
 * elements and a range to makeTile with defaults that a test can override, and decodeTile turns
 * the bytes back into plain coordinates by element id. Expected values are worked out by hand from
 * the geometry, so they don't depend on the code under test. Few things are shared: constant
 * shapes and bodies, and the Logger, which one test replaces and resets.
 */
import { describe, expect, test } from "vitest";
import type { GeometryStreamProps, ImageGraphicProps } from "#common/element/GeometryStreamProps.ts";
import { toBreadthCode } from "#common/render/table/EdgeParams.ts";
import { ElementGeometry } from "#common/stream/ElementGeometry.ts";
import { TextString } from "#common/stream/TextString.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { GeometryParams } from "#common/symbology/GeometryParams.ts";
import type { GradientSymbProps } from "#common/symbology/Gradient.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { LineStyleComponentType } from "#common/symbology/LineStyleDefinitionProps.ts";
import { computeChildTileRanges } from "#common/tile/childTiles.ts";
import type { VxtlPolylinePrimitiveProps, VxtlSurfacePrimitiveProps } from "#common/tile/VxtlDocumentProps.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Box } from "#geometry/solids/Box.ts";
import { ModelFonts } from "#native/fonts/ModelFonts.ts";
import { plainLook, type StreamContent } from "#native/tiles/bodies/Body.ts";
import { readEntries } from "#native/tiles/bodies/readEntries.ts";
import { readGeometry } from "#native/tiles/bodies/readGeometry.ts";
import { createSphereBody } from "#native/tiles/bodies/roundBodies.ts";
import { readLineStyle } from "#native/tiles/shapes/lineStyles.ts";
import { simplifyShape } from "#native/tiles/shapes/meshShapes.ts";
import { SectionCut } from "#native/tiles/shapes/SectionCut.ts";
import { identityMatrix, type Shape } from "#native/tiles/shapes/Shape.ts";
import { createGround } from "#native/tiles/testing/createGround.ts";
import { areaOf, coverOf, type DecodedElement, decodeTile, volumeOf } from "#native/tiles/testing/decodeTile.ts";
import { Appearances } from "./Appearances.ts";
import { makeTile } from "./makeTile.ts";
import { measureContent } from "./measureContent.ts";
import type { TileContents } from "./TileContents.ts";
import { createPlacementMatrix, type TileElement } from "./TileElement.ts";

/**
 * Ids are given as two halves of 32 bits. The lower half 16 is 0x10, the id that the test of
 * stored bytes gives to its GeometryParams.
 */
const category = { lower: 16, upper: 0 };

/**
 * The numbers after the stream are the place and then the angles in the order yaw, pitch, roll,
 * and what is left out is 0. So createElement(1, geom, 0, 0, 0, 90) turns by yaw alone, and a
 * fifth number is the pitch.
 */
function createElement(
  id: number,
  geom: GeometryStreamProps,
  ...[x = 0, y = 0, z = 0, yaw = 0, pitch = 0, roll = 0]: number[]
) {
  const placed = {
    matrix: createPlacementMatrix(x, y, z, yaw, pitch, roll),
    content: readGeometry(geom, new ModelFonts()),
  };
  // A mistake in the geometry of a test ends it here, instead of giving a tile that lacks a piece.
  // Tests that want unreadable geometry therefore put their element together by hand.
  expect(placed.content.unreadable).toEqual([]);
  // The range is measured without finding any part. An element that refers to a part has to get
  // its range from the test, which spreads the result and sets `range` after it.
  return { id: { lower: id, upper: 0 }, category, range: measureContent(placed, 1e-4, () => undefined), ...placed };
}

/**
 * The options come last in the object, so a test can replace any default, even the list of
 * elements. No tolerance is among the defaults: tests that give none rely on what makeTile takes
 * for the size of the range. A result of undefined fails the test here.
 */
function makeContent(elements: readonly TileElement[], range: Range3d, options: Partial<TileContents> = {}) {
  const content = makeTile({
    range,
    elements,
    appearances: new Appearances(),
    // Parts are not found unless a test says otherwise. Tests with a geomPart or a symbol pass
    // their own findPart.
    findPart: () => undefined,
    edges: { type: "compact", smooth: false },
    is2d: false,
    multiplier: 1,
    leftOutSize: 0,
    emptySubRangeMask: 0,
    ...options,
  });
  return expectDefined(content);
}

/**
 * For tests that need just the geometry. Those that look at the head, the materials or the
 * primitives call decodeTile themselves, as these are dropped here.
 */
const decode = (...args: Parameters<typeof makeContent>) => decodeTile(makeContent(...args)).elements;

/**
 * A closed loop in the plane y = 0, from low to high along x and z, with its first point repeated
 * at the end. Swept by 0.5 along y, square(0, 4) with the opening square(1, 2) gives (16 - 1) *
 * 0.5 = 7.5, the volume in the table below.
 */
const square = (low: number, high: number) => ({
  loop: [
    {
      lineString: [
        [low, 0, low],
        [high, 0, low],
        [high, 0, high],
        [low, 0, high],
        [low, 0, low],
      ],
    },
  ],
});
/**
 * The radius is 2, so the area is 4 * PI. The round plate, swept by 1, has the same number as its
 * volume.
 */
const circle = {
  loop: [{ arc: { center: [0, 0, 0], vectorX: [2, 0, 0], vectorY: [0, 2, 0], sweepStartEnd: [0, 360] } }],
};

/** Bodies with their volume. */
const bodies: Readonly<Record<string, readonly [geometry: GeometryStreamProps[number], volume: number]>> = {
  box: [{ box: { origin: [1, 1, 1], baseX: 2, baseY: 3, topOrigin: [1, 1, 5], capped: true } }, 24],
  "leaning box, downwards": [
    { box: { origin: [0, 0, 0], baseX: 2, baseY: 3, topOrigin: [1, 0, -4], capped: true } },
    24,
  ],
  cylinder: [{ cylinder: { start: [0, 0, 0], end: [3, 4, 0], radius: 2, capped: true } }, 20 * Math.PI],
  cone: [{ cone: { start: [0, 0, 0], end: [0, 0, 3], startRadius: 2, endRadius: 0, capped: true } }, 4 * Math.PI],
  sphere: [{ sphere: { center: [1, 2, 3], radius: 3 } }, 36 * Math.PI],
  "half a ring": [
    { torusPipe: { center: [0, 0, 0], majorRadius: 5, minorRadius: 1, sweepAngle: 180, capped: true } },
    5 * Math.PI ** 2,
  ],
  "ring the other way": [
    {
      torusPipe: {
        center: [0, 0, 0],
        majorRadius: 5,
        minorRadius: 1,
        sweepAngle: -360,
        xyVectors: [
          [0, 1, 0],
          [0, 0, 1],
        ],
      },
    },
    10 * Math.PI ** 2,
  ],
  "wall with an opening": [
    { linearSweep: { contour: { parityRegion: [square(0, 4), square(1, 2)] }, capped: true, vector: [0, 0.5, 0] } },
    7.5,
  ],
  "the same, backwards": [
    { linearSweep: { contour: { parityRegion: [square(0, 4), square(1, 2)] }, capped: true, vector: [0, -0.5, 0] } },
    7.5,
  ],
  "wall with an opening that sticks out by a millimetre": [
    { linearSweep: { contour: { parityRegion: [square(0, 4), square(-1e-3, 2)] }, capped: true, vector: [0, 0.5, 0] } },
    6,
  ],
  "wall whose opening and the post in it come first": [
    {
      linearSweep: {
        contour: { parityRegion: [square(1, 2), square(0.5, 3), square(0, 4)] },
        capped: true,
        vector: [0, 0.5, 0],
      },
    },
    5.375,
  ],
  "mesh of an L with an edge hidden": [
    {
      indexedMesh: {
        point: [0, 1].flatMap((z) => [
          [0, 0, z],
          [2, 0, z],
          [2, 1, z],
          [1, 1, z],
          [1, 2, z],
          [0, 2, z],
        ]),
        pointIndex: [
          ...[6, 5, 4, 3, 2, 1, 0],
          ...[7, 8, 9, 10, 11, 12, 0],
          ...[0, 1, 2, 3, 4, 5].flatMap((i) => [i + 1, ((i + 1) % 6) + 1, ((i + 1) % 6) + 7, -(i + 7), 0]),
        ],
      },
    },
    3,
  ],
  "square ring by the geometry library": [
    {
      rotationalSweep: {
        contour: square(2, 3),
        axis: [0, 0, 1],
        center: [0, 0, 0],
        sweepAngle: 360,
        capped: true,
      },
    },
    5 * Math.PI,
  ],
  "round plate": [{ linearSweep: { contour: circle, capped: true, vector: [0, 0, 1] } }, 4 * Math.PI],
};

// The volumes in the table follow from the usual formulas. Loops of a parity region take turns
// whatever their order: with the opening and the post first, it is (16 - 6.25 + 1) * 0.5 = 5.375.
// A lean doesn't change a volume, so the leaning box has 2 * 3 * 4 = 24, and its downward sweep
// must not turn it inside out.
describe("bodies of tiles", () => {
  // The element is moved and turned about all three axes, so a mistake that cancels out along an
  // axis shows. The range reaches 20 to each side of its place (10, 20, 30), which is more than
  // any of the bodies needs, so nothing is cut.
  test.each(Object.entries(bodies))("%s: closed, with its volume, and facing outwards", (_, [geometry, volume]) => {
    const element = createElement(1, [geometry], 10, 20, 30, 30, 40, 50);
    const range = new Range3d(-10, 0, 10, 30, 40, 50);
    // Small enough a tolerance for round bodies to be nearly round.
    const shown = expectDefined(decode([element], range, { tolerance: 1e-3 }).get("0x1"));
    // The quotient makes the check relative, as the volumes differ widely: two digits allow 0.5
    // percent for each body. Triangles that face inwards would take away from the sum.
    expect(volumeOf(shown.triangles) / volume).toBeCloseTo(1, 2);
    expect(shown.turnedCount).toBe(0);
    expect(countOpenEdges(shown)).toBe(0);
  });

  // Cutting must neither lose surface nor show it twice. The second copy is moved by (-2, -1, -3),
  // so that the same body meets the sides between the children in other places.
  test.each(Object.entries(bodies))("%s: a tile's surface is that of its children", (_, [geometry]) => {
    // On the sides between the children, and beyond them.
    const elements = [createElement(1, [geometry]), createElement(2, [geometry], -2, -1, -3)];
    const range = new Range3d(-8, -8, -8, 8, 8, 8);
    // The whole and its parts need the same tolerance. With finer facets in the children, round
    // bodies would have another area even where nothing is wrong with the cut.
    const options = { tolerance: 0.05 };
    const whole = decode(elements, range, options);
    const parts = computeChildTileRanges({ range }, { is2d: false }).map((child) =>
      decode(elements, child.range, options),
    );
    for (const id of ["0x1", "0x2"]) {
      // A child that doesn't show the element adds 0. The sum may differ by 0.05 percent from the
      // area of the whole, so a missing strip or a piece shown by two children is noticed.
      const area = parts.reduce((sum, part) => sum + areaOf(part.get(id)?.triangles ?? []), 0);
      expect(area / areaOf(expectDefined(whole.get(id)).triangles)).toBeCloseTo(1, 3);
    }
  });

  test("an area without any breadth is seen as a line, beside pieces that can't be read", () => {
    // The points go to x = 4, back to 1 and on to 0, so the loop is closed but encloses nothing.
    // That the range reaches 4 shows that the farthest point is kept, not just the first and last
    // ones.
    const line = [0, 4, 1, 0].map((x) => [x, 0, 0]);
    // `corners` should be a list of points and is a number here. The cast lets the compiler accept
    // it, and reading must count it as one unreadable piece and still go on to the loop.
    const damaged = { image: { corners: 5 } } as unknown as GeometryStreamProps[number];
    const content = readGeometry([damaged, { loop: [{ lineString: line }] }], new ModelFonts());
    expect(content.unreadable).toHaveLength(1);
    const range = new Range3d(-8, -8, -8, 8, 8, 8);
    // Made by hand, because createElement insists that everything can be read.
    const element = { id: { lower: 1, upper: 0 }, category, range, matrix: identityMatrix, content };
    expect(decode([element], range).get("0x1")?.range.high.x).toBeCloseTo(4, 2);
  });

  test("a line without any length is seen as a point", () => {
    const place = [1, 2, 3];
    const element = createElement(1, [{ lineSegment: [place, place] }]);
    const { document, elements } = decodeTile(makeContent([element], new Range3d(-8, -8, -8, 8, 8, 8)));
    expect(Object.values(document.meshes)).toMatchObject([{ primitives: [{ type: "pointString" }] }]);
    expect(elements.get("0x1")?.range.center.distance(Point3d.create(1, 2, 3))).toBeLessThan(1e-3);
  });

  // The area must add no surface: the types are exactly one pointString and one polyline. The
  // square ends at x = 4, so a range up to 7 can come from the point alone.
  test("a mixed collection shows its points beside its curves, and areas as outlines", () => {
    const place = [7, 2, 3];
    const element = createElement(1, [{ bagOfCurves: [square(0, 4), { pointString: [place] }] }]);
    const { document, elements } = decodeTile(makeContent([element], new Range3d(-8, -8, -8, 8, 8, 8)));
    const primitives = Object.values(document.meshes).flatMap((mesh) => mesh.primitives);
    expect(primitives.map(({ type }) => type).sort()).toEqual(["pointString", "polyline"]);
    expect(elements.get("0x1")?.range.high.x).toBeCloseTo(7, 2);
  });

  test("a door that reaches down to the edge of its wall has no sill", () => {
    // Along x the door goes 1, 2, 2, 1, 1, and the third and fourth points are 3 up. It is 1 wide
    // and 3 high, and its lower side lies on that of the wall.
    const door = [1, 2, 2, 1, 1].map((x, i) => [x, 0, i === 2 || i === 3 ? 3 : 0]);
    const contour = { parityRegion: [square(0, 4), { loop: [{ lineString: door }] }] };
    const wall = createElement(1, [{ linearSweep: { contour, capped: true, vector: [0, 0.5, 0] } }]);
    const shown = expectDefined(decode([wall], new Range3d(-8, -8, -8, 8, 8, 8), { tolerance: 1e-3 }).get("0x1"));
    // Each face has 16 - 3 = 13. The outline of the wall is 16 - 1 = 15 long without the piece
    // below the door, and the door adds 3 + 1 + 3 = 7, all 0.5 deep: 26 + 11 = 37. A sill, with
    // one strip from the wall and one from the door, would make it 38.
    expect(areaOf(shown.triangles)).toBeCloseTo(2 * 13 + 0.5 * (15 + 7), 2);
  });

  // The bodies are 0.1 broad. Pixels of 0.08 are smaller than that and pixels of 0.2 are larger,
  // so both tolerances have to give about the same cover, and no jump is seen between them.
  test.each([
    ["x", 0.08],
    ["y", 0.08],
    ["z", 0.08],
    ["x", 0.2],
    ["y", 0.2],
    ["z", 0.2],
  ])(
    "thin bodies along %s cover about as much from all sides as they are broad, with pixels of %d m",
    (axis, tolerance) => {
      // Puts the length on the tested axis and the breadth on the other two. For y, along(6) is
      // [0.1, 6, 0.1], along(6, 0) is the end of the pipe, and along(1, 0) is the direction of the
      // axis.
      const along = (length: number, breadth = 0.1) =>
        ["x", "y", "z"].map((name) => (name === axis ? length : breadth));
      const [baseX, baseY, height] = along(6);
      const bar = { box: { origin: [0, 0, 0], baseX, baseY, topOrigin: [0, 0, height], capped: true } };
      const pipe = { cylinder: { start: [0, 0, 0], end: along(6, 0), radius: 0.05, capped: true } };
      const shown = decode([createElement(1, [bar]), createElement(2, [pipe])], new Range3d(-8, -8, -8, 8, 8, 8), {
        tolerance,
      });
      expect(shown.size).toBe(2);
      // Two directions at right angles to the axis, in the order in which the first crossed with
      // the second gives the axis. Turning from one to the other looks at the body from all around
      // it.
      const [u, v] =
        axis === "x"
          ? [
              [0, 1, 0],
              [0, 0, 1],
            ]
          : axis === "y"
            ? [
                [0, 0, 1],
                [1, 0, 0],
              ]
            : [
                [1, 0, 0],
                [0, 1, 0],
              ];
      for (const { triangles } of shown.values()) {
        // Half a turn is enough, as the other half sees the same outlines from behind.
        for (let angle = 0; angle < Math.PI; angle += Math.PI / 12) {
          const across = u.map((value, i) => Math.cos(angle) * value + Math.sin(angle) * v[i]);
          // The area covered, divided by the length of 6, is the mean breadth. A square bar of 0.1
          // looks 0.14 broad across its corners, which is why the upper limit is 0.15 and not
          // closer.
          const breadth = coverOf(triangles, across, along(1, 0)) / 6;
          expect(breadth, `${angle}`).toBeGreaterThan(0.05);
          expect(breadth, `${angle}`).toBeLessThan(0.15);
        }
        // Plans show posts.
        if (axis === "z") expect(coverOf(triangles, u, v)).toBeGreaterThan(0.005);
      }
    },
  );

  test.each([
    ["beam", [6, 0.3, 0.3], 0.4],
    ["marking on a road", [6, 0.3, 0.02], 0.03],
  ])("a %s of facets is two triangles from afar, and hardly thicker than it was", (_, [x, y, z], maxHeight) => {
    // Corners 1 to 4 are the bottom and 5 to 8 the top. Indices count from one, and a 0 ends each
    // of the six sides.
    const mesh = {
      point: [0, z].flatMap((height) => [
        [0, 0, height],
        [x, 0, height],
        [x, y, height],
        [0, y, height],
      ]),
      pointIndex: [4, 3, 2, 1, 0, 5, 6, 7, 8, 0, 1, 2, 6, 5, 0, 2, 3, 7, 6, 0, 3, 4, 8, 7, 0, 4, 1, 5, 8, 0],
    };
    const shown = decode([createElement(1, [{ indexedMesh: mesh }])], new Range3d(-8, -8, -8, 8, 8, 8), {
      // Not much finer than the bar is long.
      tolerance: 1,
    });
    const { triangles, range } = expectDefined(shown.get("0x1"));
    // A triangle takes nine numbers, three corners with three coordinates. Two triangles are 18,
    // where the six sides in full would need twelve triangles.
    expect(triangles.length).toBe(9 * 2);
    expect(range.xLength()).toBeCloseTo(x, 1);
    // Seen along y, the cover divided by the length is the mean height. The beam of 0.3 may look
    // up to 0.4 high, and the marking of 0.02 no more than 0.03.
    expect(coverOf(triangles, [1, 0, 0], [0, 0, 1]) / x).toBeLessThan(maxHeight);
  });

  test("drawings show outlines, with fills below them, and what has priority on top", () => {
    const plan = {
      loop: [
        {
          lineString: [
            [0, 0],
            [4, 0],
            [4, 4],
            [0, 4],
            [0, 0],
          ],
        },
      ],
    };
    // The lowest byte of a colour is its red: 0x0000ff is red, and 0xff0000 is blue in the tests
    // further down.
    const [red, green] = [0x0000ff, 0x00ff00];
    const elements = [
      createElement(1, [plan]),
      createElement(2, [
        { appearance: { color: red, displayPriority: 100 } },
        { fill: { display: 2, color: green } },
        plan,
      ]),
      createElement(3, [
        {
          lineSegment: [
            [-2, 1],
            [6, 1],
          ],
        },
      ]),
    ];
    const shown = decode(elements, new Range3d(-1, -1, -1, 5, 5, 1), { is2d: true });
    const [outline, filled, line] = ["0x1", "0x2", "0x3"].map((id) => expectDefined(shown.get(id)));
    // The square without a fill has no triangles and a single line of five points, since the first
    // point comes again at the end.
    expect([outline.triangles.length, outline.lines.map((points) => points.length / 3)]).toEqual([0, [5]]);
    expect([areaOf(filled.triangles), filled.colors]).toEqual([expect.closeTo(16, 2), new Set([green, red])]);
    // Index 2 is the z of the first point. Height stands for order in a drawing: the element with
    // priority 100 lies above the one without, and its fill isn't above its own outline.
    expect(outline.lines[0][2]).toBeLessThan(filled.triangles[2]);
    expect(filled.triangles[2]).toBeLessThanOrEqual(filled.lines[0][2]);
    // Cut at the sides of the tile.
    expect([line.range.low.x, line.range.high.x]).toEqual([expect.closeTo(-1, 3), expect.closeTo(5, 3)]);
  });

  test("areas of a drawing come in their order, also where a tile cuts one", () => {
    // A triangle with its right angle at the origin. The tile ends at 5, so the one of size 9 is
    // cut while those of size 2 fit, and the cut one must not move behind or before its
    // neighbours. The keys are compared without sorting for this reason.
    const createArea = (id: number, size: number) => {
      const point = [0, 1, 2].map((corner) => [corner === 1 ? size : 0, corner === 2 ? size : 0, 0]);
      return createElement(id, [{ indexedMesh: { point, pointIndex: [1, 2, 3, 0] } }]);
    };
    const elements = [createArea(1, 2), createArea(2, 9), createArea(3, 2)];
    const shown = decode(elements, new Range3d(-1, -1, -1, 5, 5, 1), { is2d: true, allowInstancing: true });
    expect([...shown.keys()]).toEqual(["0x1", "0x2", "0x3"]);
  });

  test("a small circle in a drawing looks round", () => {
    // Eight pixels wide.
    const range = new Range3d(-181, -181, -1, 181, 181, 1);
    // The tile is 362 wide and the circle 4, so a pixel is about 0.5. A circle of this size could
    // easily be left with too few corners.
    const shown = decode([createElement(1, [{ fill: { display: 2 } }, circle])], range, { is2d: true });
    const { triangles, lines } = expectDefined(shown.get("0x1"));
    expect(lines[0].length / 3).toBeGreaterThan(8);
    // An octagon with its corners on the circle covers 8 * sin(45°) / (2 * PI), about 0.900 of it,
    // and its closed outline has nine points. Both limits lie just below that, so anything coarser
    // fails.
    expect(areaOf(triangles) / (4 * Math.PI)).toBeGreaterThan(0.9);
  });

  test("texts show their letters, also those whose strokes overlap, and stand where they should", () => {
    const place = { font: 1, height: 1, origin: [2, 3, 0], rotation: { yaw: 90 } } as const;
    // The last text is the first one again at twice the width. The ids are 1 to 5 in the order of
    // the texts, which is also how the results are taken apart below.
    const texts = ["l", "o", "Ж", "loЖ ", "l"].map((text, i) =>
      createElement(i + 1, [{ textString: { text, ...place, widthFactor: i === 4 ? 2 : 1 } }]),
    );
    const shown = decode(texts, new Range3d(-8, -8, -8, 8, 8, 8), { tolerance: 1e-3 });
    const [bar, ring, cyrillic, all, wide] = texts.map(({ id }) => expectDefined(shown.get(`0x${id.lower}`)));
    const [barArea, ringArea, cyrillicArea] = [bar, ring, cyrillic].map(({ triangles }) => areaOf(triangles));
    // The bar is as high as a lower-case l, and stands on the base line, which goes up.
    expect(barArea).toBeCloseTo(bar.range.xLength() * bar.range.yLength(), 3);
    // With a yaw of 90 the base line runs along y and the letters point towards lower x. So the
    // foot of the bar is at the origin's x = 2, and its top at about 0.94.
    expect([bar.range.high.x, bar.range.low.x]).toEqual([expect.closeTo(2, 3), expect.closeTo(0.94, 1)]);
    expect(bar.range.low.y).toBeGreaterThan(3);
    // A filled oval takes up PI / 4, about 0.79, of the box around it. Less than 0.6 means that
    // the hole of the letter is open.
    expect(ringArea).toBeLessThan(0.6 * ring.range.xLength() * ring.range.yLength());
    expect(cyrillicArea).toBeGreaterThan(2 * barArea);
    // The space at the end adds no area, and each letter has the same area in the word as alone.
    expect(areaOf(all.triangles)).toBeCloseTo(barArea + ringArea + cyrillicArea, 2);
    expect(areaOf(wide.triangles)).toBeCloseTo(2 * barArea, 3);
    expect(all.turnedCount).toBe(0);
  });

  test("bold letters have thicker strokes, and italic ones lean", () => {
    const place = { text: "l", font: 1, height: 1 } as const;
    const texts = [{}, { bold: true }, { italic: true }].map((style, i) =>
      createElement(i + 1, [{ textString: { ...place, ...style } }]),
    );
    const shown = decode(texts, new Range3d(-8, -8, -8, 8, 8, 8), { tolerance: 1e-3 });
    const letters = texts.map(({ id }) => expectDefined(shown.get(`0x${id.lower}`)));
    // A lean moves the top sideways and leaves the area nearly as it was, while bold strokes add
    // to it. Area therefore tells bold from plain, and breadth tells italic from plain.
    const [plain, bold, italic] = letters.map(({ triangles }) => areaOf(triangles));
    expect(bold).toBeGreaterThan(1.2 * plain);
    expect(italic).toBeLessThan(1.2 * plain);
    expect(letters[2].range.xLength()).toBeGreaterThan(1.2 * letters[0].range.xLength());
  });

  test("a picture keeps its place when its surface is cut at the side of a tile", () => {
    // The corners go along x first: (0, 0), (4, 0), (0, 1), (4, 1). The tile ends at x = 1, so it
    // has a quarter of the picture, and u must end at 0.25 instead of being stretched to 1.
    const corners = [0, 1].flatMap((y) => [0, 4].map((x) => [x, y, 0])) as unknown as ImageGraphicProps["corners"];
    const sign = createElement(1, [{ image: { textureId: "0x40", corners, hasBorder: true } }]);
    const content = makeContent([sign], new Range3d(-1, -1, -1, 1, 3, 3));
    const { document, elements } = decodeTile(content);
    const shown = Object.values(document.meshes).flatMap(({ primitives }) => primitives as VxtlSurfacePrimitiveProps[]);
    // Surfaces without a uvRange don't show the picture. One with it is expected, so that the
    // sheet isn't split over several primitives.
    const [picture, ...others] = shown.filter(({ vertices }) => vertices.uvRange);
    expect(others, "its halves are drawn together").toEqual([]);
    expect(picture.vertices.uvRange).toEqual([0, 0, 0.25, 1].map((value) => expect.closeTo(value, 3)));
    expect(document.materials?.[picture.material].pictures).toEqual([{ name: "0x40" }]);
    const sheet = expectDefined(elements.get("0x1"));
    // What is left is 1 by 1. The border leaves the tile at x = 1 on one long side and comes back
    // on the other, which leaves two lines of it.
    expect([areaOf(sheet.triangles), sheet.lines.length]).toEqual([expect.closeTo(1, 3), 2]);
  });

  test("line styles draw dashes, lines beside each other and symbols, round corners too, and plain lines from afar", () => {
    const { Compound, PointSymbol, StrokePattern, StrokePoint } = LineStyleComponentType;
    // The parts of line styles by their type and then their id, as readLineStyle asks for them
    // through its callback. Style 4 puts together the dashes of 1, a plain line at 0.5 beside the
    // path and the symbols of 3, which again refer to 1 for their places. Style 5 is used alone
    // further down, for strokes with a breadth.
    const records: Readonly<Record<number, Readonly<Record<number, object>>>> = {
      [StrokePattern]: {
        1: { strokes: [{ length: 2, strokeMode: 1 }, { length: 1 }] },
        5: { strokes: [{ length: 1, strokeMode: 1, orgWidth: 0.2, endWidth: 0.4 }, { length: 3 }] },
      },
      [PointSymbol]: { 2: { geomPartId: "0x50" } },
      [StrokePoint]: { 3: { lcId: 1, symbols: [{ symId: 2, strokeNum: 1 }] } },
      [Compound]: {
        4: {
          comps: [
            { id: 1, type: StrokePattern },
            { id: 0, type: LineStyleComponentType.Internal, offset: 0.5 },
            { id: 3, type: StrokePoint },
          ],
        },
      },
    };
    const appearances = new Appearances();
    const style = { compId: 4, compType: Compound };
    appearances.addDrawnLineStyle(
      "0x40",
      readLineStyle(style, (type, id) => records[type]?.[id]),
    );
    // From (0, 0) to (4, 0) and up to (4, 4): 8 long with one corner. The pattern of a dash of 2
    // and a gap of 1 repeats after 3.
    const path = [0, 4, 4].map((x, i) => [x, i === 2 ? 4 : 0, 0]);
    const line = createElement(1, [
      { appearance: { style: "0x40" } },
      { styleMod: { distPhase: 1 } },
      { lineString: path },
    ]);
    const post = { box: { origin: [-0.1, -0.1, 0], baseX: 0.2, baseY: 0.2, topOrigin: [-0.1, -0.1, 2], capped: true } };
    const part = readGeometry([post], new ModelFonts());
    const draw = (tolerance: number) =>
      expectDefined(
        decode([line], new Range3d(-8, -8, -8, 8, 8, 8), { appearances, tolerance, findPart: () => part }).get("0x1"),
      );
    const near = draw(0.01);
    // The first dash is half over when the line begins.
    const ends = near.lines.map((points) =>
      [...points.slice(0, 2), ...points.slice(-3, -1)].map((x) => Math.round(2 * x) / 2),
    );
    // Each row has x and y of the first and the last point, rounded to halves. Moved on by 1, the
    // pattern has dashes from 0 to 1, 2 to 4 and 5 to 7 along the path, and the last of these lies
    // beyond the corner, from (4, 1) to (4, 3). The fourth line runs 0.5 to the left of the path,
    // so it ends at x = 3.5.
    expect(ends).toEqual([
      [0, 0, 1, 0],
      [2, 0, 4, 0],
      [4, 1, 4, 3],
      [0, 0.5, 3.5, 4],
    ]);
    // A post has a volume of 0.2 * 0.2 * 2 = 0.08, and three of them are expected along the path.
    expect(volumeOf(near.triangles) / (0.2 * 0.2 * 2)).toBeCloseTo(3, 1);
    const bars = new Appearances();
    const bar = { compId: 5, compType: StrokePattern };
    bars.addDrawnLineStyle(
      "0x40",
      readLineStyle(bar, (type, id) => records[type]?.[id]),
    );
    const drawBars = (tolerance: number, points = [path[0], [8, 0, 0]]) => {
      const range = new Range3d(-1, -1, -1, 9, 1, 1);
      const options = { appearances: bars, tolerance };
      const bent = createElement(1, [{ appearance: { style: "0x40" } }, { lineString: points }]);
      return expectDefined(decode([bent], range, options).get("0x1"));
    };
    // A stroke grows from 0.2 to 0.4 over a length of 1, so it covers 0.3. With the gap of 3 it
    // comes twice on a line of 8, which makes 0.6.
    expect(areaOf(drawBars(0.01).triangles)).toBeCloseTo(0.6, 2);
    // The path is 1.4 long, so it has one stroke, half of it before the corner and half after. The
    // cover seen from above must still be 0.3, without a notch or a bulge at the bend.
    const around = drawBars(0.01, [path[0], [0.5, 0, 0], [0.5, 0.9, 0]]).triangles;
    expect(coverOf(around, [1, 0, 0], [0, 1, 0]), "whole at a corner").toBeCloseTo(0.3, 2);
    // Two equal points give a piece without length, which has no direction of its own. The breadth
    // there must come out as if the point were there once.
    const doubled = drawBars(0.01, [path[0], [0.5, 0, 0], [0.5, 0, 0], [8, 0, 0]]).triangles;
    expect(areaOf(doubled), "as broad at a point that is there twice").toBeCloseTo(0.6, 2);
    const far = drawBars(0.3);
    expect([far.triangles.length, far.lines.length > 0], "narrower than a pixel").toEqual([0, true]);
    // Two lines with the three points of the path: from afar the dashes are joined and the posts
    // add no lines, but the line beside the path stays.
    expect(draw(1).lines.map((points) => points.length / 3)).toEqual([3, 3]);
  });

  test("a gradient fills an area from side to side, also where a tile shows only a part", () => {
    const gradient = {
      mode: 1,
      keys: [
        { value: 0, color: 0xff },
        { value: 1, color: 0xff0000 },
      ],
    } as GradientSymbProps;
    // The yaw of 90 turns the square from x to y, where the tile shows 0 to 1 of its 4. The
    // colours must go by the whole area, so u ends at 0.25. A gradient that started anew in each
    // tile would show seams.
    const area = createElement(1, [{ fill: { display: 2, gradient } }, square(0, 4)], 0, 0, 0, 90);
    const { document } = decodeTile(makeContent([area], new Range3d(-1, 0, -1, 1, 1, 5)));
    const [{ primitives }] = Object.values(document.meshes);
    const [{ vertices, material }] = primitives as VxtlSurfacePrimitiveProps[];
    expect(vertices.uvRange).toEqual([0, 0, 0.25, 1].map((value) => expect.closeTo(value, 3)));
    expect(document.materials?.[material].pictures?.[0].gradient).toEqual(gradient);
  });

  test("geometry that is stored as bytes is shown as in a JSON stream", () => {
    const builder = new ElementGeometry.Builder();
    const params = new GeometryParams("0x10");
    params.lineColor = ColorDef.from(255, 0, 0);
    builder.appendGeometryParamsChange(params);
    // createRange may give no box, and the fallback then fails the test at once.
    builder.appendGeometryQuery(Box.createRange(new Range3d(1, 1, 1, 3, 4, 5), true) ?? expect.fail());
    builder.appendTextString(new TextString({ text: "l", font: 1, height: 2 }));
    const content = readEntries(builder.entries, new ModelFonts());
    const range = new Range3d(-8, -8, -8, 8, 8, 8);
    // The element comes from an empty stream, and its range and content are replaced by what was
    // read from the bytes. The letter at the origin stays below the box's corner (3, 4, 5), so the
    // range belongs to the box, and one colour is found for both.
    const shown = decode([{ ...createElement(1, []), range, content }], range).get("0x1");
    expect([shown?.range.high.toArray(), [...(shown?.colors ?? [])]]).toEqual([
      [3, 4, 5].map((value) => expect.closeTo(value, 2)),
      [0x0000ff],
    ]);
  });

  // The reference says red and sub-category 0x99, whose own colour is 0xff0000. A fill in the part
  // leaves the reference's red as it is. An appearance in the part that names no colour gives that
  // of the sub-category, so 0xff0000. With the sub-category "0" there is none to ask, and the
  // colour is 0.
  test.each([
    { what: "how areas are filled", said: { fill: { display: 1, color: 0x00ff00 } }, color: 0x0000ff },
    { what: "how broad lines are", said: { appearance: { weight: 3 } }, color: 0xff0000 },
    { what: "that it has no sub-category", said: { appearance: { subCategory: "0" } }, color: 0 },
  ])("a part that only says $what looks as the reference to it for the rest", ({ said, color }) => {
    const box = { box: { origin: [1, 1, 1], baseX: 2, baseY: 2, topOrigin: [1, 1, 3], capped: true } };
    const appearances = new Appearances();
    appearances.add({ lower: 0x99, upper: 0 }, { color: 0xff0000 });
    const reference = [{ appearance: { subCategory: "0x99", color: 0x0000ff } }, { geomPart: { part: "0x77" } }];
    const range = new Range3d(-8, -8, -8, 8, 8, 8);
    const part = readGeometry([said, box], new ModelFonts());
    const shown = decode([{ ...createElement(1, reference), range }], range, { appearances, findPart: () => part });
    expect(shown.get("0x1")?.colors).toEqual(new Set([color]));
  });

  test("classifying bodies reach beyond themselves, and are whole in one tile", () => {
    const box = createElement(1, [
      { box: { origin: [1, 1, 1], baseX: 2, baseY: 2, topOrigin: [1, 1, 3], capped: true } },
    ]);
    const range = new Range3d(-8, -8, -8, 8, 8, 8);
    const options = { expansion: 1.5, hasWholeBodies: true, edges: false } as const;
    // The results of all children are put into one list, so a body that two of them show would
    // appear twice. Grown by 1.5, the box reaches from -0.5 to 4.5 and crosses the sides between
    // the children at 0, but one child has it whole.
    const shown = computeChildTileRanges({ range }, { is2d: false }).flatMap((child) => [
      ...decode([box], child.range, options).values(),
    ]);
    // An edge of 2 grows by 1.5 at both ends to 5, and 5 cubed is 125.
    expect(shown.map(({ triangles }) => volumeOf(triangles))).toEqual([expect.closeTo(125, 0)]);
    expect([shown[0].turnedCount, countOpenEdges(shown[0])]).toEqual([0, 0]);
  });

  test("only surfaces of closed bodies say that their backs are never seen, however small the bodies are", () => {
    const range = new Range3d(-64, -64, -64, 64, 64, 64);
    // Gives one answer for each primitive, so the expected lists of one also say that a box isn't
    // split. A surface that says nothing about being closed counts as false.
    const findClosed = (width: number, height: number, capped: boolean) => {
      const top = [0, 0, height];
      const box = { box: { origin: [0, 0, 0], baseX: width, baseY: width, topOrigin: top, capped } };
      const { document } = decodeTile(makeContent([createElement(1, [box])], range));
      const primitives = Object.values(document.meshes).flatMap((mesh) => mesh.primitives);
      return (primitives as VxtlSurfacePrimitiveProps[]).map(({ surface }) => surface.isClosed === true);
    };
    // A sheet represents what is flatter than a pixel.
    const cases = [
      findClosed(9, 9, true),
      findClosed(0.6, 60, true),
      findClosed(9, 9, false),
      findClosed(9, 0.01, true),
    ];
    expect(cases).toEqual([[true], [true], [false], [false]]);
  });

  test.each([false, true])(
    "a section cut opens the model, and closes what it cuts; with marked faces: %s",
    (marksFaces) => {
      const box = (x: number) => [
        { box: { origin: [x, 0, 0], baseX: 2, baseY: 2, topOrigin: [x, 0, 3], capped: true } },
      ];
      const line = [
        {
          lineSegment: [
            [0, 0, 0],
            [6, 0, 0],
          ],
        },
      ];
      const elements = [
        createElement(1, box(0)),
        createElement(2, box(2)),
        createElement(3, box(5)),
        createElement(4, line),
      ];
      // What lies below x = 3.
      const clip = [{ planes: { clips: [[{ normal: [-1, 0, 0], dist: -3 }]] } }];
      // The plane keeps what has -x >= -3, so x up to 3. The first box is left whole, the second
      // keeps 1 * 2 * 3 = 6 of its volume, the third is gone, and the line ends at 3. The cut can
      // be given as the bare clip or as an object with the clip and marksFaces in it, and both
      // forms must give the same bodies.
      const shown = decode(elements, new Range3d(-1, -1, -1, 9, 9, 9), {
        sectionCut: new SectionCut(JSON.stringify(marksFaces ? { clip, marksFaces } : clip)),
      });
      expect([...shown.keys()].sort()).toEqual(["0x1", "0x2", "0x4"]);
      expect(shown.get("0x4")?.range.high.x).toBeCloseTo(3, 3);
      const cut = expectDefined(shown.get("0x2"));
      expect([volumeOf(cut.triangles), cut.range.high.x, cut.turnedCount, countOpenEdges(cut)]).toEqual([
        expect.closeTo(6, 2),
        expect.closeTo(3, 3),
        0,
        0,
      ]);
    },
  );

  test("a mesh gets coarser, but stays where it is", () => {
    // A whole ball of radius 1, from pole to pole. Its volume is about 4.19, so the limits of 0.8
    // for the points and 3.5 for the volume let it lose some roundness but not sink in.
    const shape = createSphereBody(identityMatrix, -Math.PI / 2, Math.PI / 2, true, plainLook).getShape(1e-3) as Shape;
    const { points, triangles } = simplifyShape(shape, 0.2);
    expect(triangles.length).toBeLessThan(shape.triangles.length / 10);
    for (let i = 0; i < points.length; i += 3)
      expect(Math.hypot(points[i], points[i + 1], points[i + 2])).toBeGreaterThan(0.8);
    // volumeOf takes the corners of triangles one after another, so the indices are replaced by
    // the coordinates they point to.
    expect(volumeOf(Array.from(triangles).flatMap((i) => [...points.subarray(3 * i, 3 * i + 3)]))).toBeGreaterThan(3.5);
  });

  test("from afar, the walls of a house have a share of the colour of its windows, and its roof has its own", () => {
    /** Boxes around the same axis: half of their breadth, and how high they begin and end. */
    const createBoxes = (...boxes: readonly (readonly [half: number, low: number, high: number])[]) => ({
      indexedMesh: {
        point: boxes.flatMap(([half, low, high]) =>
          [low, high].flatMap((z) => [
            [-half, -half, z],
            [half, -half, z],
            [half, half, z],
            [-half, half, z],
          ]),
        ),
        pointIndex: boxes.flatMap((_, i) =>
          ["4321", "5678", "1265", "2376", "3487", "4158"].flatMap((side) => [
            ...Array.from(side, (corner) => Number(corner) + 8 * i),
            0,
          ]),
        ),
      },
    });
    const [red, blue, grey] = [0x0000c8, 0xc80000, 0x646464];
    // The walls are 8 high. The windows are two bands of 2 m each that stand 1 mm before the
    // walls, so they cover half of them. The roof is broader than the walls and has a colour of
    // its own.
    const house = createElement(1, [
      { appearance: { color: red } },
      createBoxes([5, 0, 8]),
      { appearance: { color: blue } },
      createBoxes([5.001, 1, 3], [5.001, 5, 7]),
      { appearance: { color: grey } },
      createBoxes([5.2, 8, 8.3]),
    ]);
    const decodeAt = (tolerance: number) =>
      expectDefined(decode([house], new Range3d(-20, -20, -20, 20, 20, 20), { tolerance }).get("0x1"));
    // Half of each wall are windows.
    expect([...decodeAt(1.5).colors]).toEqual([0x640064, grey]);
    expect([...decodeAt(0.1).colors]).toEqual([red, blue, grey]);
    // Between, they keep their corners: others would sink into the walls.
    const { triangles, colors } = decodeAt(1.1);
    const corners = new Set(
      triangles.flatMap((_, i) =>
        i % 3 === 0
          ? triangles
              .slice(i, i + 3)
              .map(Math.round)
              .join()
          : [],
      ),
    );
    expect([...colors]).toEqual([red, blue, grey]);
    // A corner is written as its three rounded coordinates, and the pattern looks at the last one,
    // z. The windows begin and end at 1, 3, 5 and 7, with four corners at each height, which makes
    // 16. Walls and roof have 0 and 8 there.
    expect([...corners].filter((corner) => /,[1357]$/.test(corner))).toHaveLength(16);
    // The edges of windows fade as if these were 8 m broad: then nothing changes where they are left out.
    const { document, viewBytes } = decodeTile(makeContent([house], new Range3d(-20, -20, -20, 20, 20, 20)));
    const { edges } = document.meshes.mesh0.primitives[0] as VxtlSurfacePrimitiveProps;
    const breadths = new Uint32Array(viewBytes(expectDefined(edges?.compact?.breadths)).buffer);
    // The code of the breadth is in the upper eight bits of each word. The shift with three signs
    // keeps it from becoming negative.
    expect(Array.from(breadths, (word) => word >>> 24)).toEqual([10, 8, 10].map(toBreadthCode));
  });

  test("a mesh brings the results of its analysis along, turned with the element", () => {
    // Two triangles, 1-2-3 and 2-4-3, over a plate of 4 by 1. "bend" has three numbers for each
    // vertex, and the second vertex moves by 2 along z at input 1. "load" has one number for each.
    const indexedMesh = {
      point: [0, 1].flatMap((y) => [0, 4].map((x) => [x, y, 0])),
      pointIndex: [1, 2, 3, 0, 2, 4, 3, 0],
      auxData: {
        indices: [1, 2, 3, 0, 2, 4, 3, 0],
        channels: [
          {
            ...{ name: "bend", dataType: 2 },
            data: [0, 1].map((input) => ({ input, values: [0, 0, 0, 0, 0, 2 * input, 0, 0, 0, 0, 0, 0] })),
          },
          { name: "load", dataType: 0, data: [{ input: 0, values: [1, 2, 3, 4] }] },
        ],
      },
    };
    // Its z axis points along x.
    const plate = createElement(1, [{ indexedMesh }], 0, 0, 0, 0, -90);
    const tables = computeChildTileRanges({ range: new Range3d(-2, -2, -4, 2, 2, 4) }, { is2d: false }).flatMap(
      ({ range }) => {
        const { document, elements } = decodeTile(makeContent([plate], range));
        const [primitive] = Object.values(document.meshes).flatMap(({ primitives }) => primitives);
        return primitive ? [{ ...(primitive as VxtlSurfacePrimitiveProps).auxChannels, elements }] : [];
      },
    );
    // The middles of the triangles lie 4/3 and 8/3 along the plate, in two different tiles. Each
    // tile has one triangle whole, with its three vertices and nine coordinates, as pickTriangles
    // goes by the middle and doesn't cut.
    expect(tables.map(({ count, elements }) => [count, elements.get("0x1")?.triangles.length])).toEqual([
      [3, 9],
      [3, 9],
    ]);
    const [{ displacements, params }] = tables;
    // With three vertices, the values for input 0 begin at 0 and those for input 1 at 3. The loads
    // come after both, at 6. Their lowest value here is 2, so the first tile has the triangle
    // 2-4-3 with the loads 2, 4 and 3.
    expect(displacements?.[0]).toMatchObject({ name: "bend", inputs: [0, 1], indices: [0, 3] });
    const { qOrigin = [], qScale = [] } = displacements?.[0] ?? {};
    // Turns each scale back into a breadth. The turn of the plate can leave tiny remains on the
    // other axes, whose scales are huge, and these count as 0. The movement along z has become one
    // along x, from 0 to 2.
    expect(
      qOrigin.map((low, axis) => (qScale[axis] < 1e9 && qScale[axis] > 0 ? [low, 65535 / qScale[axis]] : 0)),
    ).toEqual([[expect.closeTo(0, 9), expect.closeTo(2, 9)], 0, 0]);
    expect(params?.[0]).toMatchObject({ name: "load", indices: [6], qOrigin: [2] });
  });

  const band = createSphereBody(identityMatrix, -1, 1, false, plainLook).getShape(1e-2) as Shape;
  // Writes a band of a ball as a mesh stream. Indices in a stream count from one, so each is
  // raised by 1, and a 0 follows each third one to end the triangle.
  const indexedMesh = {
    point: Array.from({ length: band.points.length / 3 }, (_, i) => [...band.points.subarray(3 * i, 3 * i + 3)]),
    pointIndex: Array.from(band.triangles).flatMap((index, i) => (i % 3 === 2 ? [index + 1, 0] : [index + 1])),
  };
  test.each([
    ["thickness", { box: { origin: [0, 0, 0], baseX: 6, baseY: 4, topOrigin: [0, 0, 0.1], capped: true } }],
    ["edges", { box: { origin: [0, 0, 0], baseX: 1, baseY: 1, topOrigin: [0, 0, 1], capped: true } }],
    ["facets", { indexedMesh }],
  ])("a tile without the %s of a body is followed by finer ones", (_, geometry) => {
    const isLeaf = (tolerance: number) => {
      const content = makeContent([createElement(1, [geometry])], new Range3d(-8, -8, -8, 8, 8, 8), { tolerance });
      return decodeTile(content).header.isLeaf;
    };
    // At 0.3 each body lacks something, and the tile must not be the last one, although the
    // element itself is shown. At 0.005 nothing is missing and no finer tiles are needed.
    expect([0.3, 0.005].map(isLeaf)).toEqual([false, true]);
  });

  test("a tile is only good for views where nobody misses what it leaves out", () => {
    const range = new Range3d(-8, -8, -8, 8, 8, 8);
    const leftOutSize = 1;
    const { isLeaf, maximumSize } = decodeTile(makeContent([], range, { leftOutSize })).header;
    // Views measure half the diagonal of a tile.
    const pixels = (leftOutSize * maximumSize) / (range.diagonal().magnitude() / 2);
    expect([isLeaf, Math.round(pixels)]).toEqual([false, 3]);
  });

  test("a tile that has no room for a large element is no good for views that show it", () => {
    const round = createElement(1, Array(14).fill({ sphere: { center: [4, 4, 4], radius: 0.5 } }));
    const tower = createElement(4, [{ box: { origin: [1, 1, 0], baseX: 1, baseY: 1, topOrigin: [1, 1, 12] } }]);
    const crowd = { spacing: 1, clarity: 0.5 };
    // The fine tolerance makes the 14 balls costly, so that no room is left for the tower. By the
    // three pixels of the test above, leftOutSize alone would allow a size of about 416. The limit
    // of 10 shows that the tower's 12 m count instead.
    const options = { crowd, leftOutSize: 0.1, tolerance: 1e-5 };
    const content = makeContent([round, tower], new Range3d(0, 0, 0, 16, 16, 16), options);
    const { header, elements } = decodeTile(content);
    expect(elements.has("0x4")).toBe(false);
    expect(header.maximumSize).toBeLessThan(10);
  });

  test("an element on the border of two tiles is whole, however much finer one of them is", () => {
    const element = createElement(1, [{ box: { origin: [-0.6, 1, 1], baseX: 1, baseY: 1, topOrigin: [-0.6, 1, 2] } }]);
    // The box goes from -0.6 to 0.4 and the tiles meet at x = 0, one 64 m broad and the other 4 m.
    // An empty range is extended by what both show, and together they have to reach both ends.
    const [coarse, fine] = [new Range3d(0, 0, 0, 64, 64, 64), new Range3d(-4, 0, 0, 0, 4, 4)];
    const shown = new Range3d();
    for (const range of [coarse, fine]) shown.extendRange(expectDefined(decode([element], range).get("0x1")).range);
    expect([shown.low.x, shown.high.x]).toEqual([expect.closeTo(-0.6, 2), expect.closeTo(0.4, 2)]);
  });

  test.each([
    ["an element, however its corners are rounded", 12, 16 / 65535],
    ["a large floor, at however flat an angle it is seen", 120, 0.1],
  ])("neighbours leave no gap in %s", (_, length, least) => {
    const origin = [-length / 2, -4, 0];
    const slab = createElement(1, [{ box: { origin, baseX: length, baseY: 8, topOrigin: [-length / 2, -4, 1] } }]);
    const [left, right] = [new Range3d(-8, -8, -8, 0, 8, 8), new Range3d(0, -8, -8, 8, 8, 8)].map(
      (range) => expectDefined(decode([slab], range).get("0x1")).range,
    );
    // How far the two halves overlap. The first limit is one step of a coordinate when 16 m are
    // divided into 65535, so rounding can't open a gap. The large floor needs far more, since a
    // narrow overlap doesn't hide the gap at a flat angle.
    expect(left.high.x - right.low.x).toBeGreaterThan(least);
  });

  // Simplifying each half alone moves its border a little. Opaque ground may overlap by up to 1 m
  // to hide that, but through glass an overlap would be seen as a darker strip, so there the
  // halves have to meet within 1 cm.
  test.each([
    ["simplified ground hides the gap to its other half", 0, 0.1, 1],
    ["of simplified glass, nowhere two layers are seen", 0.5, -0.01, 0.01],
  ])("%s", (_, transparency, least, most) => {
    const point = Array.from({ length: 441 }, (_, i) => [(i % 21) - 10, Math.floor(i / 21) - 10, 0.05 * (i % 2)]);
    // A grid of 21 by 21 points gives 20 by 20 squares. The last row and column start none, and
    // the corner above point i is i + 21, which is i + 22 when counted from one. The ripples of
    // 0.05 are far below the tolerance of 0.3, so the mesh is simplified.
    const pointIndex = point.flatMap(([x, y], i) => (x < 10 && y < 10 ? [i + 1, i + 2, i + 23, i + 22, 0] : []));
    const sheet = createElement(1, [{ appearance: { transparency } }, { indexedMesh: { point, pointIndex } }]);
    const [left, right] = [new Range3d(-16, -16, -16, 0, 16, 16), new Range3d(0, -16, -16, 16, 16, 16)].map(
      (range) => expectDefined(decode([sheet], range, { tolerance: 0.3 }).get("0x1")).range,
    );
    const overlap = left.high.x - right.low.x;
    expect(overlap).toBeGreaterThan(least);
    expect(overlap).toBeLessThan(most);
  });

  test("a marking keeps its height above wide ground, as it may be looked at closely", () => {
    const slab = (half: number, low: number, high: number) => [
      { box: { origin: [-half, -half, low], baseX: 2 * half, baseY: 2 * half, topOrigin: [-half, -half, high] } },
    ];
    const elements = [createElement(1, slab(500, -1, 0.3)), createElement(2, slab(50, 0.3, 0.302))];
    const shown = decode(elements, new Range3d(-512, -512, -512, 512, 512, 512));
    const [ground, marking] = ["0x1", "0x2"].map((id) => expectDefined(shown.get(id)).range.high.z);
    // The marking rises 2 mm above the ground. Over the 1024 m of the tile, one of 65535 steps
    // would be about 16 mm, so coordinates rounded that way couldn't keep the two apart.
    expect(marking - ground).toBeCloseTo(0.002, 4);
  });

  test("a tile that shows elements larger than they are has finer ones below it", () => {
    const sheet = createElement(1, [
      {
        indexedMesh: {
          point: [
            [0, 0, 0],
            [4, 0, 0],
            [4, 4, 0],
          ],
          pointIndex: [1, 2, 3, 0],
        },
      },
    ]);
    const range = new Range3d(-8, -8, -8, 8, 8, 8);
    // Without edges nothing else is missing from the triangle, and the difference between the
    // answers comes from isStandIn alone.
    const isLeaf = (element: TileElement) => decodeTile(makeContent([element], range, { edges: false })).header.isLeaf;
    expect([sheet, { ...sheet, isStandIn: true }].map(isLeaf)).toEqual([true, false]);
  });

  test("a tile of few elements is divided before finer curves would leave no room for all of them", () => {
    const balls = Array.from({ length: 8 }, (_, i) =>
      createElement(i + 1, [{ sphere: { center: [3 * (i % 4) - 5, i < 4 ? -3 : 3, 0], radius: 1 } }]),
    );
    const isMagnified = (multiplier: number) => {
      const content = makeContent(balls, new Range3d(-8, -8, -8, 8, 8, 8), { multiplier });
      const { header, elements } = decodeTile(content);
      expect([header.isLeaf, elements.size]).toEqual([false, 8]);
      return header.sizeMultiplier !== undefined;
    };
    // A tile with a sizeMultiplier is followed by the same tile in finer form, and one without it
    // by its children. In both cases all eight balls are still there and the tile isn't a leaf.
    expect([1, 32].map(isMagnified)).toEqual([true, false]);
  });

  test("what is thinner than a pixel keeps its outline", () => {
    const plate = { box: { origin: [0, 0, 0], baseX: 6, baseY: 4, topOrigin: [0, 0, 0.1], capped: true } };
    const pole = { cylinder: { start: [0, 0, 0], end: [0, 0, 6], radius: 0.05, capped: true } };
    const shown = decode([createElement(1, [plate]), createElement(2, [pole])], new Range3d(-8, -8, -8, 8, 8, 8), {
      tolerance: 0.3,
    });
    const [sheet, strips] = [expectDefined(shown.get("0x1")), expectDefined(shown.get("0x2"))];
    // 18 numbers are two triangles, and 6 * 4 = 24 is one side of the plate. So the sheet has its
    // full outline but no back of its own. The pole is likewise two triangles over its whole
    // length.
    expect([sheet.triangles.length, areaOf(sheet.triangles)]).toEqual([18, expect.closeTo(24, 1)]);
    expect([strips.triangles.length, strips.range.zLength()]).toEqual([18, expect.closeTo(6, 2)]);
  });

  test.each([
    ["a block has edges", 2, 2, [undefined]],
    ["a long thin pole has one edge for views without colours", 0.05, 6, [1]],
    ["so has a short one", 0.05, 1, [1]],
  ])("%s", (_, radius, length, expected) => {
    const pole = createElement(1, [{ cylinder: { start: [0, 0, 0], end: [0, 0, length], radius, capped: true } }]);
    const { document } = decodeTile(makeContent([pole], new Range3d(-8, -8, -8, 8, 8, 8), { tolerance: 0.3 }));
    const edges = Object.values(document.meshes).map(
      ({ primitives }) => (primitives[0] as VxtlSurfacePrimitiveProps).edges,
    );
    // Primitives without edges are left out first. Undefined then means edges that aren't marked
    // as those of thin bodies, and a number means marked ones, with how many are visible.
    expect(edges.filter(Boolean).map((found) => (found?.bodies ? found.compact?.numVisible : undefined))).toEqual(
      expected,
    );
  });

  test("bars of reinforcement count as thin also where they are some pixels broad", () => {
    const classify = (radius: number) => {
      const bar = createElement(1, [{ cylinder: { start: [0, 0, 0], end: [0, 0, 2], radius, capped: true } }]);
      const { document } = decodeTile(makeContent([bar], new Range3d(-8, -8, -8, 8, 8, 8), { tolerance: 0.01 }));
      const [{ primitives }] = Object.values(document.meshes);
      return (primitives[0] as VxtlSurfacePrimitiveProps).edges?.bodies;
    };
    // The diameters are 32 and 56 mm, so about 3 and 6 pixels of 10 mm. Both are broader than a
    // pixel, and yet the first still counts as thin.
    expect([0.016, 0.028].map(classify)).toEqual(["thin", "little"]);
  });
});

test.each([
  ["cylinder", { cylinder: { start: [0, 0, 0], end: [0, 0, 4], radius: 0.1, capped: true } }],
  ["box", { box: { origin: [-0.1, -0.1, 0], baseX: 0.2, baseY: 0.2, height: 4, capped: true } }],
])("a post is seen from exactly above at each distance, and stands and lies straight: %s", (_, post) => {
  const range = new Range3d(-8, -8, -8, 8, 8, 8);
  for (const tolerance of [0.01, 0.03, 0.06, 0.3]) {
    const elements = decode([createElement(1, [post]), createElement(2, [post], 0, 0, 0, 0, 90)], range, { tolerance });
    const [standing, lying] = ["0x1", "0x2"].map((id) => expectDefined(elements.get(id)));
    let covered = 0;
    for (let i = 0; i < standing.triangles.length; i += 9) {
      const [ax, ay, , bx, by, , cx, cy] = standing.triangles.slice(i, i + 9);
      // The area of a triangle as seen from above, leaving z out. Those that face down come out
      // negative and count as 0, or the underside would cancel the top.
      covered += Math.max(((bx - ax) * (cy - ay) - (by - ay) * (cx - ax)) / 2, 0);
    }
    // Measured against the square of 0.2 around the post. A full circle covers PI / 4, about 0.79
    // of it, so half leaves room for coarse facets.
    expect(covered / 0.2 ** 2, `${tolerance} m`).toBeGreaterThan(0.5);
    expect(Math.max(standing.range.xLength(), standing.range.yLength()), `${tolerance} m`).toBeLessThan(0.3);
    expect(Math.max(lying.range.yLength(), lying.range.zLength()), `${tolerance} m`).toBeLessThan(0.3);
  }
});

test.each([
  ["plain from afar", 0.3, 0, [2, 30], false],
  ["plain from close by", 1e-4, 0, [1000, 1000], true],
  ["with a pattern, which goes by the length", 0.3, LinePixels.Code2, [1000, 1000], true],
])("a line has the points that are seen: %s", (_, tolerance, pattern, [least, most], isLeaf) => {
  const appearances = new Appearances();
  appearances.addLineStyle("0x77", pattern);
  const wave = (x: number) => 2 * Math.sin(x);
  // A sine curve of 1000 points with a zigzag of 1 cm on it. From afar, at 0.3, this needs at most
  // 30 points. From close by the zigzag is seen, and with a pattern each point counts, since
  // leaving some out would shorten the line and move its dashes.
  const path = Array.from({ length: 1000 }, (_, i) => [i / 100 - 5, wave(i / 100 - 5) + (i % 2) / 100, 0]);
  // A closed square of 2 cm, far smaller than the larger tolerance. It must keep its five points
  // instead of shrinking to a dot.
  const loop = [0, 1, 1, 0].map((x, i) => [x / 50, i < 2 ? 5 : 5.02, 0]);
  const line = createElement(1, [
    { appearance: { style: "0x77" } },
    { lineString: path },
    { lineString: [...loop, loop[0]] },
  ]);
  const range = new Range3d(-8, -8, -8, 8, 8, 8);
  const { header, elements } = decodeTile(makeContent([line], range, { appearances, tolerance }));
  const [shown, ring] = expectDefined(elements.get("0x1")).lines;
  expect(shown.length / 3).toBeGreaterThanOrEqual(least);
  expect(shown.length / 3).toBeLessThanOrEqual(most);
  expect([header.isLeaf, ring.length / 3]).toEqual([isLeaf, 5]);
  for (let i = 3; i < shown.length; i += 3) {
    const [x0, y0, , x1, y1] = shown.slice(i - 3, i + 3);
    // Compares the middle of each piece with the curve at the same x. Dividing by the length of a
    // step of 1 in x turns the upward distance into one across the line.
    const gap = Math.abs((y0 + y1) / 2 - wave((x0 + x1) / 2));
    // Across the line, not upwards: it is steep in places.
    expect(gap / Math.hypot(1, (y1 - y0) / (x1 - x0))).toBeLessThan(0.1);
  }
});

test("a symbol that is placed a hundred times larger than it is drawn keeps the bends of its lines", () => {
  // As drawn, the wave is 0.1 long and 0.02 high, less than the tolerance of 0.3. Placed at scale
  // 100 it is 2 high, so points may be left out only by the size at which it is shown.
  const wave = Array.from({ length: 100 }, (_, i) => [i / 1000, Math.sin(i / 10) / 100, 0]);
  const part = readGeometry([{ lineString: wave }], new ModelFonts());
  const range = new Range3d(0, -1, 0, 10, 1, 0);
  const symbol = { ...createElement(1, [{ geomPart: { part: "0x77", scale: 100 } }]), range };
  const shown = decode([symbol], new Range3d(-16, -16, -16, 16, 16, 16), { tolerance: 0.3, findPart: () => part });
  expect(expectDefined(shown.get("0x1")).range.yLength()).toBeCloseTo(2, 1);
});

test.each([
  [
    "a circle",
    (radius: number) => ({
      arc: { center: [0, 0, 0], vectorX: [radius, 0, 0], vectorY: [0, radius, 0], sweepStartEnd: [0, 360] },
    }),
  ],
  ["a ball", (radius: number) => ({ sphere: { center: [0, 0, 0], radius } })],
])("%s is as round in a part that is drawn in another size", (_, create) => {
  const range = new Range3d(-16, -16, -16, 16, 16, 16);
  const countCoordinates = (scale: number) => {
    // Drawn at 10 / scale and placed at scale, the radius is 10 in each case. The number of
    // coordinates may differ by less than half, so the tolerance has to be taken into the part's
    // own size.
    const part = readGeometry([create(10 / scale)] as GeometryStreamProps, new ModelFonts());
    const element = { ...createElement(1, [{ geomPart: { part: "0x77", scale } }]), range };
    const shown = decode([element], range, { tolerance: 0.1, findPart: () => part });
    const { triangles, lines } = expectDefined(shown.get("0x1"));
    return lines.reduce((count, { length }) => count + length, triangles.length);
  };
  const expected = countCoordinates(1);
  for (const scale of [0.01, 100]) expect(countCoordinates(scale) / expected, `${scale}`).toBeCloseTo(1, 0);
});

test("hatch lines are continuous, also in a part whose reference has dashed lines", () => {
  const appearances = new Appearances();
  appearances.addLineStyle("0x77", LinePixels.Code2);
  const part = readGeometry([{ pattern: { space1: 1 } }, square(0, 8)] as GeometryStreamProps, new ModelFonts());
  const element = createElement(1, [{ appearance: { style: "0x77" } }, { geomPart: { part: "0x78" } }]);
  const range = new Range3d(-8, -8, -8, 8, 8, 8);
  const contents = makeContent([{ ...element, range }], range, { appearances, findPart: () => part });
  const { materials } = decodeTile(contents).document;
  const styles = Object.values(materials ?? {}).map(({ linePixels = 0 }) => linePixels);
  // The outline takes the dashes of the reference, and the hatch lines have a material without
  // them. A material that names no pattern counts as 0.
  expect(new Set(styles)).toEqual(new Set([LinePixels.Code2, 0]));
});

test("symbols fill an area of a part as one of the element itself", () => {
  const read = (geom: unknown) => readGeometry(geom as GeometryStreamProps, new ModelFonts());
  const area = [{ pattern: { space1: 1, symbolId: "0x79", scale: 2 } }, square(0, 4)];
  const parts: Readonly<Record<string, StreamContent>> = {
    "0x78": read(area),
    "0x79": read([{ lineString: [0, 0.1].map((x) => [x, 0, 0]) }]),
  };
  const range = new Range3d(-9, -9, -9, 9, 9, 9);
  // The same area once in the element and once in part 0x78. In the second case the symbol is two
  // references away, and its place in the part has to be combined with that of the part. Equal
  // lines mean that both ways lead to the same places.
  const [own, shared] = [area, [{ geomPart: { part: "0x78" } }]].map((geom) => {
    const element = { ...createElement(1, geom as GeometryStreamProps), range };
    return decode([element], range, { findPart: (part) => parts[part] }).get("0x1")?.lines;
  });
  expect(own?.length).toBeGreaterThan(9);
  expect(shared).toEqual(own);
});

test("a line with a pattern knows how far it has come before it enters a tile", () => {
  const appearances = new Appearances();
  appearances.addLineStyle("0x77", LinePixels.Code2);
  const path = [0, 4, 4, 20].map((x, i) => [x, i < 2 ? 0 : 3, 0]);
  const line = createElement(1, [{ appearance: { style: "0x77" } }, { lineString: path }]);
  const { document, viewBytes } = decodeTile(makeContent([line], new Range3d(10, -2, -6, 22, 10, 6), { appearances }));
  const { starts } = document.meshes.mesh0.primitives[0] as VxtlPolylinePrimitiveProps;
  const { buffer } = viewBytes(expectDefined(starts));
  // The line enters at x = 10, after 4 along x, 3 up and 6 more: 13. The entry is two words of
  // four bytes, a whole number and then a float, so the same bytes are read in two ways.
  expect([new Uint32Array(buffer)[0], new Float32Array(buffer)[1]]).toEqual([0, 13]);
});

test("triangles that all show their edges have none across the flat sides of a body", () => {
  const point = [0, 1].flatMap((z) => [0, 1].flatMap((y) => [0, 1].map((x) => [x, y, z])));
  const sides = [
    [1, 3, 4, 2],
    [5, 6, 8, 7],
    [1, 2, 6, 5],
    [3, 7, 8, 4],
    [1, 5, 7, 3],
    [2, 4, 8, 6],
  ];
  // Each side becomes two triangles, and no index is negative, so the diagonals are marked as
  // visible too. A block has 12 edges, and the six diagonals have to be dropped because their
  // triangles lie in one plane.
  const pointIndex = sides.flatMap(([a, b, c, d]) => [a, b, c, 0, a, c, d, 0]);
  const block = createElement(1, [{ indexedMesh: { point, pointIndex } }]);
  const { document } = decodeTile(makeContent([block], new Range3d(-2, -2, -2, 2, 2, 2)));
  const { edges } = document.meshes.mesh0.primitives[0] as VxtlSurfacePrimitiveProps;
  expect(edges?.compact?.numVisible).toBe(12);
});

test.each([
  ["a hill shows all edges within it", (x: number, y: number) => [x, y, 0.1 * Math.cos(x) * Math.cos(y)], 96],
  ["a hill that is cut shows what is left", (x: number, y: number) => [x, y, 0.1 * Math.cos(x) * Math.cos(y)], 79, 2],
  ["a floor shows none", (x: number, y: number) => [x, y, x / 2], 0],
  ["a tube shows none", (x: number, y: number) => [Math.cos(x), y, Math.sin(x)], 0],
])("of the net of a mesh, %s", (_, toPoint, expected, end = 9) => {
  const side = 6;
  // The columns are spread over 2 * PI, so the first and the last of the tube fall in one place
  // and close it. For the other shapes they run from -3 to about 3.28.
  const { point, pointIndex } = createGround(side, (x, y) => toPoint((x * 2 * Math.PI) / side - 3, y - 3));
  // Keeps x up to `end`. The default of 9 lies beyond the mesh and cuts nothing, while 2 takes
  // away part of the hill and some of its edges.
  const clip = [{ planes: { clips: [[{ normal: [-1, 0, 0], dist: -end }]] } }];
  const sectionCut = new SectionCut(JSON.stringify(clip));
  const countNet = (ownNormals: object) => {
    const mesh = createElement(1, [{ indexedMesh: { point, pointIndex, ...ownNormals } }]);
    const { document, viewBytes } = decodeTile(makeContent([mesh], new Range3d(-4, -4, -4, 4, 4, 4), { sectionCut }));
    const { edges } = document.meshes.mesh0.primitives[0] as VxtlSurfacePrimitiveProps;
    const bits = edges?.net === undefined ? [] : [...viewBytes(edges.net)];
    // The net has a bit for each edge, and the ones are counted by writing each byte in binary
    // without its zeros. For 6 by 6 squares with a diagonal each, there are 60 edges between
    // squares and 36 diagonals, the 96 of the first case. The outer border isn't among them.
    return bits.reduce((sum, byte) => sum + byte.toString(2).replaceAll("0", "").length, 0);
  };
  expect(countNet({})).toBe(expected);
  expect(countNet({ normal: point.map(() => [0, 0, 1]), normalIndex: pointIndex }), "with normals").toBe(expected);
});

/** Edges that don't have a triangle on each side, after points in one place are taken for one. */
function countOpenEdges({ triangles }: DecodedElement): number {
  // Counts each edge up in one direction and down in the other. In a closed body with triangles
  // that face the same way out, neighbours run along their common edge in opposite directions, so
  // each sum is 0. A hole or a turned triangle leaves a remainder.
  const balance = new Map<string, number>();
  const keyOf = (at: number) =>
    triangles
      .slice(at, at + 3)
      .map((value) => Math.round(value * 200))
      .join();
  for (let i = 0; i < triangles.length; i += 9)
    for (const [from, to] of [
      [0, 3],
      [3, 6],
      [6, 0],
    ]) {
      const [a, b] = [keyOf(i + from), keyOf(i + to)];
      // The smaller key comes first, so both directions find the same entry.
      const key = a < b ? `${a} ${b}` : `${b} ${a}`;
      // An edge whose ends fall into one place has no direction and is passed over, or very narrow
      // triangles would count as openings.
      if (a !== b) balance.set(key, (balance.get(key) ?? 0) + (a < b ? 1 : -1));
    }
  return [...balance.values()].filter((value) => value !== 0).length;
}

test("a body that can't be drawn doesn't hide the rest of the tile, which names the element", () => {
  const box = createElement(1, [{ box: { origin: [0, 0, 0], baseX: 1, baseY: 1, height: 1 } }]);
  // Stands in for a body that fails while it is drawn, long after it was read without trouble.
  // Element 2 comes first in the list, so its error would stop the others if it weren't caught for
  // each element.
  const getShape = () => {
    throw new RangeError("Invalid typed array length: -1");
  };
  const content = { ...box.content, bodies: [{ ...box.content.bodies[0], getShape }] };
  const range = new Range3d(0, 0, 0, 2, 2, 2);
  const warnings: unknown[][] = [];
  Logger.initialize(undefined, (...warning) => warnings.push(warning));
  // This element has a piece that couldn't be read beside a box that can be drawn. It is shown and
  // still named as incomplete, but it gives no warning here: the one expected is for element 2.
  const damaged = { ...box, id: { lower: 3, upper: 0 }, content: { ...box.content, unreadable: ["brep"] } };
  const tile = decodeTile(makeContent([{ ...box, id: { lower: 2, upper: 0 }, content }, box, damaged], range));
  // Resets the Logger before the checks, so that a failed one doesn't leave this test's list in
  // place for others.
  Logger.initialize();
  expect([...tile.elements.keys()]).toEqual(["0x1", "0x3"]);
  expect(tile.document.incompleteElements).toEqual(["0x2", "0x3"]);
  expect(warnings).toEqual([[expect.anything(), "Some geometry of 0x2 isn't shown", expect.anything()]]);
});
