/*
 * Checks the way from a parsed tile to a graphic template. A tile with two boxes, one under a
 * stored id and one under a transient id, is parsed, and its primitives and feature table are put
 * into a description, which is turned into a template with a test render system. The batch's model
 * has the same transient id as the second box, so the test also shows that one id is replaced the
 * same way in both places.
 */
import { expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { TransientIds } from "#frontend/connection/TransientIds.ts";
import { TestRenderSystem } from "#frontend/tiles/testing/TestRenderSystem.ts";
import { makeTestTile } from "#testing/makeTestTile.ts";
import {
  createGraphicTemplateFromDescription,
  type GraphicDescription,
  GraphicDescriptionContext,
} from "./createGraphicTemplateFromDescription.ts";
import { parseVxtlDocument } from "./parseVxtlDocument.ts";

test("a description becomes a template with its place, and with ids of the connection in place of the maker's", async () => {
  const transient = (localId: number) => Id64.fromLocalAndBriefcaseIds(localId, 0xffffff);
  const placement = { origin: [0, 0, 0], angles: {}, bbox: { low: [0, 0, 0], high: [1, 1, 1] } };
  const geom = [{ box: { origin: [0, 0, 0], baseX: 1, capped: true } }];
  const elements = ["0x20", transient(1)].map((id) => ({ id, category: "0x10", placement, geom }));
  const { bytes } = makeTestTile(elements);
  const parsed = await parseVxtlDocument({ data: bytes, maxVertexTableSize: 2048, loadEdges: false });
  // The parser reports failure as a number; throwing here also narrows the type to a document.
  if (typeof parsed === "number") throw new Error(`status ${parsed}`);
  const [node] = parsed.nodes;
  const description = {
    type: "graphicDescription",
    primitives: "primitives" in node ? node.primitives : [],
    batch: { modelId: transient(1), range: [0, 0, 0, 1, 1, 1], featureTable: parsed.featureTable, noHilite: true },
    translation: { x: 5, y: 0, z: 0 },
  } as unknown as GraphicDescription;
  const system = new TestRenderSystem();
  // Starting at 7 makes 8 the next local id, which can't be confused with the maker's 1.
  const context = new GraphicDescriptionContext({ transientIds: new TransientIds(7) });
  const template = createGraphicTemplateFromDescription(description, context, system);

  const { featureTable, options } = expectDefined(template.batch);
  const ids = [0, 1].map((feature) => featureTable.findElementId(feature));
  // Both sides are sorted because the order of the features in the table doesn't matter here. The
  // stored id stays, while the element and the model share the single new id.
  expect([...ids, featureTable.batchModelId].sort()).toEqual(["0x20", transient(8), transient(8)].sort());
  expect(options).toEqual({ noHilite: true });
  expect(template.branch?.transform.origin.x).toBe(5);
  // The list must have exactly one entry, so both boxes have ended up in one mesh.
  expect(template.nodes[0].geometry).toMatchObject([{ noDispose: true }]);
  expect(() => createGraphicTemplateFromDescription({ primitives: [] }, context, system)).toThrow(
    "Invalid GraphicDescription",
  );
});
