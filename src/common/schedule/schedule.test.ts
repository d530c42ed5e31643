/*
 * Checks that schedule scripts survive the way from builders to props, to parsed objects and back,
 * and that timelines give the right values at, between and beyond their entries. The script tests
 * draw on one set of props, built anew on each call so that a test may change its own copy. The
 * timeline tests bypass scripts and hand small props straight to a timeline. Expected numbers are
 * worked out from the entries, so changing a shared time, value or id means working them out
 * again.
 */
import { describe, expect, test } from "vitest";
import { Feature } from "#common/render/Feature.ts";
import { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { RgbColor } from "#common/symbology/RgbColor.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { RenderSchedule } from "./RenderSchedule.ts";
import type { RenderScheduleScriptProps, TimelineProps } from "./RenderScheduleProps.ts";

const { Script, ScriptBuilder, Timeline, Interpolation, TransformComponents } = RenderSchedule;
const { Linear } = Interpolation;
/**
 * The lower 32 bits of this id are 1 and the upper ones 0x120, the pair that the feature lookup
 * below passes.
 */
const model = "0x12000000001";
const red = new RgbColor(255, 0, 0);
/**
 * The direction has length 2, so distances to a plane made from it are right only once it is
 * scaled to unit length.
 */
const up = { position: [0, 0, 5], direction: [0, 0, 2] };

/** Two models: the first has a fading, a moving and a cut group of elements, the second turns red. */
function createProps(): RenderScheduleScriptProps {
  // Batch ids are counted across both models in the order of the `addElementTimeline` calls: 1 for
  // the fading group, 2 in the second model, then 3 and 4. Moving a call renumbers them and breaks
  // the ids expected below.
  const builder = new ScriptBuilder();
  const first = builder.addModelTimeline(model);
  const second = builder.addModelTimeline("0x2");
  const fading = first.addElementTimeline(["0x12", "0x11"]);
  fading.addVisibility(10, 40, Linear);
  fading.addVisibility(20, 0);
  second.addElementTimeline(["0x20"]).addColor(0, undefined);
  const moving = first.addElementTimeline(["0x13"]);
  moving.addTransform(0, Transform.createIdentity(), undefined, Linear);
  moving.addTransform(10, Transform.createTranslationXYZ(10, 0, 0));
  first.addElementTimeline(["0x14"]).addCuttingPlane(0, { ...up, hidden: true });
  second.addColor(5, red);
  return builder.finish();
}

describe("Script", () => {
  test("gives back the JSON that the builders made, with batch ids in order", () => {
    const props = createProps();
    expect(Script.fromJSON(props)?.toJSON()).toEqual(props);
    expect(props.map(({ elementTimelines }) => elementTimelines.map((timeline) => timeline.batchId))).toEqual([
      [1, 3, 4],
      [2],
    ]);
    expect(Script.fromJSON([])).toBeUndefined();
    expect(() => Script.fromJSON([{ modelId: "0x1" } as never])).toThrow("0x1 has no list of element timelines");
  });

  test("knows what it needs of tiles, and finds the batch ids of features", () => {
    const script = Script.fromJSON(createProps());
    // The cut belongs to a group of elements and not to the model as a whole, so it doesn't count
    // as model clipping.
    expect(script).toMatchObject({ containsTransform: true, requiresBatching: true, containsModelClipping: false });
    // Batch 1 only fades, so it can be drawn along with the rest; 3 moves and 4 is cut.
    expect([...(script?.discreteBatchIds ?? [])]).toEqual([3, 4]);
    const getBatchId = (element: number, lower = 1): number | undefined =>
      script?.getBatchIdForFeature({ modelId: { lower, upper: 0x120 }, elementId: { lower: element, upper: 0 } });
    // The last lookup switches to a model that the script doesn't have, so it also shows that the
    // model remembered from the lookups before isn't used for it.
    expect([getBatchId(0x11), getBatchId(0x13), getBatchId(0x99), getBatchId(0x11, 7)]).toEqual([1, 3, 0, 0]);
  });

  test("changes how features look, and hides them", () => {
    const script = Script.fromJSON(createProps());
    // Element 0x99 is in no timeline, so overrides reach it only through the model or through
    // `node`, which takes the batch id. `undefined` means that the feature isn't drawn, while an
    // empty object means that it is drawn unchanged.
    const look = (time: number, modelId: string, node: number): unknown => {
      const overrides = new FeatureOverrides();
      script?.addSymbologyOverrides(overrides, time);
      return overrides.getFeatureAppearance(new Feature("0x99"), modelId, 0, node)?.toJSON();
    };
    // Halfway from 40 to 0 the visibility is 20 of 100, which leaves a transparency of 0.8. At 20
    // it is 0, and the feature is hidden instead of being fully transparent.
    expect(look(15, model, 1)).toEqual({ transparency: 0.8 });
    expect(look(20, model, 1)).toBeUndefined();
    expect(look(15, model, 4)).toBeUndefined();
    expect(look(15, model, 0)).toEqual({});
    expect(look(15, "0x2", 0)).toEqual({ rgb: red.toJSON() });
  });

  test("elements move with their own timeline and with their model", () => {
    const transformTimeline = [{ time: 0, value: { transform: Transform.createTranslationXYZ(0, 5, 0).toRows() } }];
    const [first] = createProps();
    // The spread leaves `first` as it was, since the last check needs it without a transform of
    // the model.
    const script = Script.fromJSON([{ ...first, transformTimeline }]);
    const getOrigin = (batchId: number): number[] | undefined =>
      script?.getTransform(model, batchId, 5)?.getOrigin().toArray();
    // Batch 3 is halfway to x = 10 and gets y = 5 from the model on top. Batch 1 has no transforms
    // of its own and 0 stands for no batch, so both move with the model alone.
    expect([getOrigin(3), getOrigin(1), getOrigin(0)]).toEqual([
      [5, 5, 0],
      [0, 5, 0],
      [0, 5, 0],
    ]);
    expect(Script.fromJSON([first])?.getTransform(model, 0, 5)).toBeUndefined();
  });

  test("differs from another when one entry does", () => {
    const script = Script.fromJSON(createProps());
    const other = createProps();
    // Works in place, which is why `other` is a set of props of its own and `b` is parsed only
    // afterwards.
    Script.removeScheduleScriptElementIds(other);
    expect(other[0].elementTimelines[0].elementIds).toBe("");
    const [a, b] = [Script.fromJSON(createProps()), Script.fromJSON(other)];
    if (!script || !a || !b) throw new Error("No script");
    expect(script.equals(a)).toBe(true);
    // Swapping the sides must turn the sign round, or sorting scripts would depend on which one is
    // asked.
    expect(script.compareTo(b)).toBe(-b.compareTo(script));
    expect(script.equals(b)).toBe(false);
    expect(b.modelTimelines[0].omitsElementIds).toBe(true);
  });
});

describe("Timeline", () => {
  test.each<[string, TimelineProps, TimelineProps]>([
    [
      "a visibility out of range",
      { visibilityTimeline: [{ time: 1, value: 150 }] },
      { visibilityTimeline: [{ time: 1 }] },
    ],
    [
      "an unknown interpolation",
      { colorTimeline: [{ time: 1, interpolation: 9 as never }] },
      { colorTimeline: [{ time: 1 }] },
    ],
    [
      "incomplete components",
      { transformTimeline: [{ time: 1, value: { pivot: [1, 2, 3], position: [1, 2, 3] } }] },
      {
        transformTimeline: [
          {
            time: 1,
            value: {
              transform: [
                [1, 0, 0, 0],
                [0, 1, 0, 0],
                [0, 0, 1, 0],
              ],
            },
          },
        ],
      },
    ],
    [
      "flags of a plane that aren't true",
      { cuttingPlaneTimeline: [{ time: 1, value: { ...up, hidden: false, visible: 1 as never } }] },
      { cuttingPlaneTimeline: [{ time: 1, value: up }] },
    ],
  ])("reads %s", (_, props, expected) => {
    // Each row gives what is read and what is written back. Values that fall back to a default
    // vanish from the output, except for the matrix, which is written even when it is the
    // identity.
    expect(new Timeline(props).toJSON()).toEqual(expected);
  });

  test.each([
    [-5, 40],
    [10, 40],
    [15, 60],
    [20, 80],
    [25, 80],
    [30, 100],
    [99, 100],
  ])("visibility at %i", (time, expected) => {
    // Only the first entry is linear: 15 gives 40 + 0.5 * 40 = 60, but 25 stays at 80 until the
    // entry at 30, which has no value and so means 100.
    const visibilityTimeline = [{ time: 10, value: 40, interpolation: Linear }, { time: 20, value: 80 }, { time: 30 }];
    expect(new Timeline({ visibilityTimeline }).getVisibility(time)).toBe(expected);
  });

  test("colours blend only between two of them", () => {
    const blue = { red: 0, green: 0, blue: 200 };
    const colorTimeline = [
      { time: 0, interpolation: Linear },
      { time: 10, interpolation: Linear, value: { red: 100, green: 0, blue: 0 } },
      { time: 20, value: blue },
    ];
    const timeline = new Timeline({ colorTimeline });
    // At 5 one neighbour has no colour, so there is nothing to mix and the lower entry holds. At
    // 15 both have one, and each channel is halfway.
    expect([5, 10, 15].map((time) => timeline.getColor(time)?.toJSON())).toEqual([
      undefined,
      { r: 100, g: 0, b: 0 },
      { r: 50, g: 0, b: 100 },
    ]);
  });

  test("cutting planes point to what is left, and can be off or hide all", () => {
    const flat = { position: [0, 0, 1], direction: [0, 0, 1] };
    const timeline = new Timeline({
      cuttingPlaneTimeline: [
        { time: 0, value: { ...flat, hidden: true } },
        { time: 10, value: flat, interpolation: Linear },
        { time: 20, value: up },
        { time: 30, value: { ...up, direction: [0, 0, 0] } },
      ],
    });
    expect(timeline.getCuttingPlane(5)).toBeUndefined();
    expect([timeline.isHiddenByCuttingPlane(5), timeline.isHiddenByCuttingPlane(15)]).toEqual([true, false]);
    const plane = timeline.getCuttingPlane(15);
    expect(plane?.getOriginRef().toArray()).toEqual([0, 0, 3]);
    // The positions at z = 1 and z = 5 meet at 3. The altitude of the origin is positive because
    // the plane's normal is opposite to the direction in the props.
    expect(plane?.altitude(Point3d.create(0, 0, 0))).toBeCloseTo(3);
    const clip = timeline.getClipVector(15);
    expect([2, 4].map((z) => clip?.isPointOnOrInside(Point3d.create(0, 0, z)))).toEqual([true, false]);
    expect(timeline.getClipVector(5)).toBeUndefined();
    // A direction of length 0 can't define a plane, so nothing is cut.
    expect(timeline.getCuttingPlane(30)).toBeUndefined();
  });

  test("turns about a pivot at an even speed", () => {
    const orientations = [0, 90].map((degrees) => {
      const half = (degrees / 360) * Math.PI;
      // A quaternion holds half the angle. With this sign of z the turn goes from the x axis
      // towards the y axis.
      return Point4d.create(0, 0, -Math.sin(half), Math.cos(half));
    });
    const transformTimeline = orientations.map((orientation, i) => ({
      time: i * 10,
      interpolation: Linear,
      value: new TransformComponents(Vector3d.create(1, 0, 0), Vector3d.create(-1, 0, 0), orientation).toJSON(),
    }));
    // A third of the time must give a third of the turn, 30 degrees. Halfway would prove less:
    // blending the quaternions in a straight line also gives 45 degrees there.
    const transform = new Timeline({ transformTimeline }).transform?.getTransform(10 / 3);
    const moved = transform?.multiplyXYZ(2, 0, 0);
    // The pivot is the point (1, 0, 0), which must stay in place throughout, while (2, 0, 0)
    // circles it at distance 1.
    expect(transform?.multiplyXYZ(1, 0, 0).isAlmostEqual({ x: 1, y: 0, z: 0 })).toBe(true);
    expect(moved?.isAlmostEqual({ x: 1 + Math.cos(Math.PI / 6), y: 0.5, z: 0 })).toBe(true);
  });
});
