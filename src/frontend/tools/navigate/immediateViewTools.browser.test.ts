/*
 * Checks that ZoomToSelectedTool moves a spatial view to the highlighted models but leaves a
 * drawing of another model alone. The extents query is replaced by fixed answers, and one tool
 * call is made in each kind of view, the drawing first.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { DrawingViewState } from "#frontend/sheets/DrawingViewState.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { ZoomToSelectedTool } from "./immediateViewTools.ts";

let shown: Awaited<ReturnType<typeof showBoxes>>;
beforeAll(async () => {
  shown = await showBoxes({ "0x21": [0, 0, 0] });
});
afterAll(() => shown.close());

test("views in space go to a selected model, drawings of something else stay where they are", async () => {
  const { viewport, model } = shown;
  const space = viewport.view;
  const props = { classFullName: "", model: "0x1", code: { spec: "0x1", scope: "0x1" } };
  const extents = { origin: [0, 0], delta: [40, 20], angle: 0 };
  const viewDefinitionProps = {
    ...props,
    ...extents,
    categorySelectorId: "0x2",
    displayStyleId: "0x3",
    baseModelId: "0x50",
  };
  const drawing = DrawingViewState.createFromProps(
    { viewDefinitionProps, categorySelectorProps: props, displayStyleProps: props },
    model,
  );
  // Neither of these has a place: one is answered with an error status and no extents, the other
  // with a null range. If they counted, the expected center would be wrong.
  const [definitions, empty] = ["0x10", "0x11"];
  const query = vi.spyOn(model.models, "queryExtents").mockImplementation(async (ids) =>
    Array.from(Id64.iterable(ids), (id) =>
      id === definitions
        ? { id, status: VarnixStatus.WrongModel }
        : {
            id,
            status: VarnixStatus.Success,
            extents: id === empty ? Range3d.createNull().toJSON() : { low: [100, 100, 0], high: [120, 110, 5] },
          },
    ),
  );
  model.hilited.models.addIds(["0x1c", definitions, empty]);
  // Rounded, so that small differences from the calculation don't matter.
  const getCenter = () => viewport.view.getCenter().toArray().slice(0, 2).map(Math.round);
  const goThere = () => new ZoomToSelectedTool(viewport).run();
  viewport.changeView(drawing);
  await goThere();
  // The tool doesn't wait for its zoom. Once the query has settled, one more timer turn lets the
  // code behind it finish, or the check below could pass too early.
  await vi.waitUntil(() => query.mock.settledResults[0]?.type === "fulfilled");
  await new Promise((resolve) => setTimeout(resolve));
  // A move would have left something to undo.
  expect(viewport.isUndoPossible).toBe(false);
  viewport.changeView(space);
  await goThere();
  // The middle of the box from 100 to 120 and from 100 to 110. It is polled because the zoom comes
  // after the query.
  await expect.poll(getCenter).toEqual([110, 105]);
});
