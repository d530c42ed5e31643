/*
 * Checks which parts of a model a schedule script leaves out at a given time, and where a part
 * ends up when its model moves as well. Both tests turn script JSON into a bare object with just a
 * display style, then look for branches under keys made of model id and batch id.
 */
import { expect, test } from "vitest";
import { RenderScheduleScript, RenderScheduleScriptReference } from "#common/schedule/RenderScheduleScript.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { getModelMovement } from "#frontend/tiles/model/modelAnimation.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { createAnimationBranches } from "./createAnimationBranches.ts";

const modelId = "0x1c";
/**
 * Each row ends with its translation. The first matrix takes (x, y) to (-y, x), the second adds 10
 * to x.
 */
const [quarterTurn, shift] = [
  [
    [0, -1, 0, 0],
    [1, 0, 0, 0],
    [0, 0, 1, 0],
  ],
  [
    [1, 0, 0, 10],
    [0, 1, 0, 0],
    [0, 0, 1, 0],
  ],
];

function createView(props: object, timePoint?: number) {
  const script = RenderScheduleScript.fromJSON([{ modelId, elementTimelines: [], ...props }]);
  if (!script) throw new Error("The script is empty");
  return {
    displayStyle: { scheduleScriptReference: new RenderScheduleScriptReference(script), settings: { timePoint } },
  };
}

test("an animation hides elements while they can't be seen, and before anything has cut them free", () => {
  const plane = { position: [0, 0, 5], direction: [0, 0, 1] };
  const elementTimelines = [
    {
      batchId: 1,
      elementIds: ["0x21"],
      visibilityTimeline: [
        { time: 10, interpolation: 1, value: 0 },
        { time: 20, interpolation: 1, value: 100 },
      ],
    },
    {
      batchId: 2,
      elementIds: ["0x22"],
      cuttingPlaneTimeline: [
        { time: 10, interpolation: 1, value: { ...plane, hidden: true } },
        { time: 20, interpolation: 1, value: { ...plane, visible: true } },
      ],
    },
  ];
  // Lists the keys of all branches, whatever they do. With nothing to do the result is undefined,
  // which counts as an empty list here.
  const findHidden = (time?: number) => [
    ...(createAnimationBranches(createView({ elementTimelines }, time), new NullRenderSystem())?.keys() ?? []),
  ];
  expect(findHidden()).toEqual(["0x1c_Node_1", "0x1c_Node_2"]);
  // At 20 the visibility is 100 and the plane is marked visible, so neither part needs a branch.
  expect(findHidden(20)).toEqual([]);
});

test("elements move within their model, which moves as a whole", () => {
  const view = createView({
    transformTimeline: [{ time: 0, value: { transform: quarterTurn } }],
    elementTimelines: [
      { batchId: 1, elementIds: ["0x21"], transformTimeline: [{ time: 0, value: { transform: shift } }] },
    ],
  });
  const branch = createAnimationBranches(view, new NullRenderSystem())?.get("0x1c_Node_1");
  // The model's turn alone takes (1, 0, 0) to (0, 1, 0), and the branch is applied after it. A
  // branch with the bare shift would give (10, 1, 0), so its transform has to allow for the turn.
  const inMovedModel = getModelMovement(view, modelId)?.multiplyPoint3d(Point3d.create(1, 0, 0));
  // Shifted to x = 11, then turned towards y.
  expect(inMovedModel && branch?.transform?.multiplyPoint3d(inMovedModel).toArray()).toEqual([0, 11, 0]);
});
