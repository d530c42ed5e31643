/*
 * Checks the JSON reader and writer against each other and against fixed records. Sample geometry
 * goes out as text and back, a few written forms are pinned down, and defaults are judged by the
 * volume or the radii that come out. The rest feeds the reader damaged or extreme records, which
 * have to give `undefined` or some geometry, but no exception. The samples are made once while the
 * tests are collected and are shared by the first test and the damage test, so no test may change
 * them.
 */
import { describe, expect, test } from "vitest";
import { BezierCurve3d } from "#geometry/bspline/BezierCurve3d.ts";
import { BezierCurve3dH } from "#geometry/bspline/BezierCurve3dH.ts";
import { BSplineCurve3dBase } from "#geometry/bspline/BSplineCurve3dBase.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { PolyfaceQuery } from "#geometry/mesh/PolyfaceQuery.ts";
import { Box } from "#geometry/solids/Box.ts";
import type { Cone } from "#geometry/solids/Cone.ts";
import { createSampleGeometry } from "#geometry/testing/sampleGeometry.ts";
import { VarnixJson } from "./VarnixJson.ts";

const { Reader, Writer } = VarnixJson;
const samples = createSampleGeometry();

test.each(samples)("%s comes back as it was, through text", (_, geometry) => {
  const text = JSON.stringify(Writer.toVarnixJson(geometry));
  // Going through text shows the reader what a stored file would hold: members that are
  // `undefined` are gone, and packed arrays would no longer be arrays.
  const back = Reader.parse(JSON.parse(text));
  expect(back?.constructor).toBe(geometry.constructor);
  expect(back && geometry.isAlmostEqual(back)).toBe(true);
  // A `bcurve` record holds no wrap mode. The writer only marks the curve as closed and leaves out
  // the repeated poles, and the reader works the mode out from the number of knots, so it is
  // compared on its own.
  if (geometry instanceof BSplineCurve3dBase) {
    expect((back as BSplineCurve3dBase).getWrappable()).toBe(geometry.getWrappable());
  }
  // Writing it again makes no difference but rounding.
  const again = Writer.toVarnixJson(back as GeometryQuery);
  // Compares the outer member names, that is the kind of geometry, and not the numbers below them.
  expect(again && Object.keys(again)).toEqual(Object.keys(JSON.parse(text)));
});

// A round trip can't notice a change made to reader and writer alike. These literal records can,
// because they don't come from the writer.
test.each(["arc", "box", "torusPipe"])("the written form of %s stays the same", (kind) => {
  const json = {
    arc: { arc: { center: [0, 0, 0], vectorX: [1, 0, 0], vectorY: [0, 1, 0], sweepStartEnd: [-90, 90] } },
    box: { box: { origin: [0, 0, 0], baseOrigin: [0, 0, 0], baseX: 2, baseY: 2, capped: false, topOrigin: [0, 0, 2] } },
    torusPipe: {
      torusPipe: {
        center: [0, 0, 0],
        majorRadius: 3,
        minorRadius: 1,
        xyVectors: [
          [1, 0, 0],
          [0, 1, 0],
        ],
        sweepAngle: -90,
        capped: true,
      },
    },
  }[kind];
  const written = Writer.toVarnixJson(Reader.parse(json) as GeometryQuery);
  expect(JSON.parse(JSON.stringify(written).replaceAll("-0,", "0,"))).toEqual(json);
});

test("a Bezier curve comes back as a B-spline curve with the same points", () => {
  // The poles are (0, 0, 0), (1, 1, -1), (2, 4, -2) and (3, 9, -3), which makes a curve of order
  // 4.
  const poles = [0, 1, 2, 3].map((x) => Point3d.create(x, x * x, -x));
  for (const curve of [BezierCurve3d.create(poles), BezierCurve3dH.create(poles)]) {
    const json = Writer.toVarnixJson(curve as BezierCurve3d);
    // Order 4 gives four zeros and four ones. These 8 knots equal poles plus order, the stored
    // form with an extra knot at each end, and the reader drops those two.
    expect(json?.bcurve?.knots).toEqual([0, 0, 0, 0, 1, 1, 1, 1]);
    const back = Reader.parse(json) as BSplineCurve3dBase;
    // The class has changed, so a point is compared instead. Without weights it is (0.9, 1.44,
    // -0.9) at 0.3.
    expect(back.fractionToPoint(0.3).isAlmostEqual(curve?.fractionToPoint(0.3) as Point3d, 1e-14)).toBe(true);
  }
});

describe("what is left out has a default", () => {
  // Tetrahedra add up to a volume only if the mesh is closed, which is why the boxes below ask for
  // caps.
  const volumeOf = (json: unknown) => {
    const builder = PolyfaceBuilder.create();
    const solid = Reader.parse(json);
    if (solid) builder.addGeometryQuery(solid);
    return PolyfaceQuery.sumTetrahedralVolumes(builder.claimPolyface());
  };
  // The first box has only `baseX`, and the other edges follow it: 2 * 2 * 2 = 8. In the second,
  // `xyzVectors` wins over `xyVectors` although it stands later, and its lengths scale the unit
  // cube to 2 * 3 * 4 = 24. In the third, a missing `z` counts as 0, so the top lies 5 above a
  // base of 1 by 1.
  test.each<[string, object, number]>([
    ["a cube by its edge", { box: { baseOrigin: [1, 1], baseX: 2, capped: true } }, 8],
    [
      "the first orientation that is there counts",
      {
        box: {
          origin: [0, 0, 0],
          baseX: 1,
          capped: true,
          xyVectors: [
            [1, 0, 0],
            [0, 1, 0],
          ],
          xyzVectors: [
            [2, 0, 0],
            [0, 3, 0],
            [0, 0, 4],
          ],
        },
      },
      24,
    ],
    [
      "a record as a point",
      { box: { origin: { x: 1, y: 2 }, baseX: 1, topOrigin: { x: 1, y: 2, z: 5 }, capped: true } },
      5,
    ],
  ])("%s", (_, json, volume) => expect(volumeOf(json)).toBeCloseTo(volume));

  test("cones and cylinders", () => {
    // Text is no boolean, so `capped` falls back to false instead of spoiling the cylinder.
    const cylinder = Reader.parse({ cylinder: { start: [0, 0, 0], end: [0, 0, 5], radius: 1, capped: "yes" } }) as Cone;
    expect([cylinder.getRadiusA(), cylinder.getRadiusB(), cylinder.capped]).toEqual([1, 1, false]);
    const cone = Reader.parse({ cone: { start: [0, 0, 0], end: [0, 0, 1], startRadius: 2 } }) as Cone;
    // The end radius is taken from `startRadius`, and `vectorX` keeps its length of 1 apart from
    // the radius.
    expect([cone.getVectorX().x, cone.getRadiusB()]).toEqual([1, 2]);
  });
});

describe("what can't be read gives nothing, and is left out of lists", () => {
  // A closed triangle that can be read. As a contour it makes sure that a sweep fails for its
  // other members, and in a list it is the entry that has to survive.
  const loop = {
    loop: [
      {
        lineString: [
          [0, 0, 0],
          [1, 0, 0],
          [0, 1, 0],
          [0, 0, 0],
        ],
      },
    ],
  };
  // Mesh indices count from 1, so with three points 3 is the last one allowed and 4 leads nowhere.
  // A sweep needs a real boolean for `capped`, unlike the cylinder above, where other values mean
  // false.
  test.each<[string, unknown]>([
    ["nothing", undefined],
    ["null", null],
    ["text", "arc"],
    ["an unknown kind", { cloud: [] }],
    ["an arc without a sweep", { arc: { center: [0, 0], vectorX: [1, 0], vectorY: [0, 1] } }],
    [
      "an arc with text for a coordinate",
      { arc: { center: [0, "1"], vectorX: [1, 0], vectorY: [0, 1], sweepStartEnd: [0, 1] } },
    ],
    ["a sphere of radius 0", { sphere: { center: [0, 0], radius: 0 } }],
    ["a cylinder of radius 0", { cylinder: { start: [0, 0], end: [1, 0], radius: 0 } }],
    ["a box without height", { box: { origin: [0, 0], baseX: 1, height: 0 } }],
    [
      "a sweep of a curve without a collection",
      {
        linearSweep: {
          contour: {
            lineString: [
              [0, 0],
              [1, 0],
              [1, 1],
            ],
          },
          capped: true,
          vector: [0, 0, 1],
        },
      },
    ],
    ["a sweep that may be capped or not", { linearSweep: { contour: loop, capped: "true", vector: [0, 0, 1] } }],
    [
      "a rotation about nothing",
      { rotationalSweep: { contour: loop, capped: true, axis: [0, 0, 0], center: [2, 0], sweepAngle: 9 } },
    ],
    [
      "a mesh whose index leads nowhere",
      {
        indexedMesh: {
          point: [
            [0, 0],
            [1, 0],
            [1, 1],
          ],
          pointIndex: [1, 2, 4, 0],
        },
      },
    ],
    [
      "a mesh with a fraction as an index",
      {
        indexedMesh: {
          point: [
            [0, 0],
            [1, 0],
            [1, 1],
          ],
          pointIndex: [1, 2, 2.5, 0],
        },
      },
    ],
  ])("%s", (_, json) => {
    expect(Reader.parse(json)).toBeUndefined();
    // The unreadable entry leaves no gap and doesn't take its neighbour with it.
    expect(Reader.parseArray([json, loop])).toHaveLength(1);
  });

  test("a mesh with too few normals has its facets without them", () => {
    const point = [
      [0, 0],
      [1, 0],
      [1, 1],
    ];
    // One normal and two normal indices can't serve a facet of three points. Only the normals are
    // given up, so the result has to equal the mesh read without them.
    const indexedMesh = { point, pointIndex: [1, 2, 3], normal: [[0, 0, 1]], normalIndex: [1, 1] };
    expect(Writer.toVarnixJson(Reader.parse({ indexedMesh }))).toEqual(
      Writer.toVarnixJson(Reader.parse({ indexedMesh: { point, pointIndex: [1, 2, 3] } })),
    );
  });

  test("numbers out of all proportion end soon", () => {
    const spiral = { type: "bloss", origin: [0, 0], length: 160, endRadius: 400, activeFractionInterval: [1e9, 0.2] };
    expect(Reader.parse({ transitionSpiral: spiral })).toBeUndefined();
    // Next to 1e300 a radius of 1 is lost in rounding, so all points of this circle have the same
    // x.
    const circle = { arc: { center: [1e300, 2], vectorX: [1, 0], vectorY: [0, 1], sweepStartEnd: [0, 360] } };
    const region = Reader.parse({ unionRegion: [{ parityRegion: [loop, { loop: [circle] }] }, loop] });
    if (!region) throw new Error("no region");
    // Nothing is expected of the facets; what counts is that the call returns.
    PolyfaceBuilder.create().addGeometryQuery(region);
  });

  test("endless nesting ends", () => {
    let json: unknown = loop;
    // At 100,000 levels, a reader that followed each one by recursion would run out of stack. How
    // much of the nesting is kept is left open.
    for (let i = 0; i < 1e5; i++) json = { bagOfCurves: [json] };
    expect(Reader.parse(json)).toBeDefined();
  });

  test("every sample with one value damaged gives something or nothing, but never throws", () => {
    for (const [, geometry] of samples) {
      const text = JSON.stringify(Writer.toVarnixJson(geometry));
      const values = [...text.matchAll(/-?\d[\d.e-]*|true|false/g)];
      // Takes at most 40 places from each sample, spread over the whole text: 100 values give a
      // step of 3 and 34 places.
      for (let i = 0; i < values.length; i += Math.ceil(values.length / 40)) {
        for (const damage of ["null", "1e300", "-5", '"x"', "[]", "{}"]) {
          const { index, 0: value } = values[i];
          // Cutting by position damages this one value and leaves equal ones elsewhere alone.
          const back = Reader.parse(JSON.parse(text.slice(0, index) + damage + text.slice(index + value.length)));
          // Makes the geometry work with the value, in case the reader let it through.
          back?.range();
        }
      }
    }
  });
});

// Both poles have three entries and the knots fit, so only the later check of the packed numbers
// can refuse the curve. The two spiral types are names that plain objects inherit, which a
// careless lookup in a table would find.
test.each([
  {
    bcurve: {
      points: [
        [[1, 2], null, 0],
        [1, 2, 3],
      ],
      knots: [0, 0, 1, 1],
      order: 2,
    },
  },
  ...["__proto__", "toString"].map((type) => ({
    transitionSpiral: {
      type,
      origin: [0, 0, 0],
      length: 100,
      endRadius: 300,
      xyVectors: [
        [1, 0, 0],
        [0, 1, 0],
      ],
    },
  })),
])("%j is no geometry", (json) => {
  expect(Reader.parse(json)).toBeUndefined();
});

test("writes records of numbers bare, and nothing for what is no geometry", () => {
  // `tagB` is missing here and is written as 0, while the empty `intData` is left out.
  const tags = Reader.parseTaggedNumericProps({ tagA: 5, intData: [], doubleData: [1] });
  expect(Writer.toVarnixJson(tags as unknown)).toEqual({ tagA: 5, tagB: 0, doubleData: [1] });
  expect(Writer.toVarnixJson({} as unknown)).toBeUndefined();
  // A missing height has a default, whereas the height of 0 further up is refused.
  expect(Reader.parse({ box: { origin: [0, 0], baseX: 1 } })).toBeInstanceOf(Box);
});
