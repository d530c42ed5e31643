import { afterEach, expect, test, vi } from "vitest";
import { EntityChanges } from "#common/element/EntityChanges.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { NoRenderApp } from "#frontend/app/NoRenderApp.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { DrawingViewState } from "#frontend/sheets/DrawingViewState.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { leaveDeletedDrawings } from "./leaveDeletedDrawings.ts";

afterEach(() => VarnixApp.shutdown());

test("nobody stays in a drawing that others have deleted, nor comes back to it", async () => {
  await NoRenderApp.startup();
  const model = BlankConnection.create({ name: "test" });
  const onModelsChanged = new QoEvent<(changes: EntityChanges) => void>();
  // A shared model, as far as it is needed here.
  Object.assign(model, { txns: { onModelsChanged }, isBriefcaseConnection: () => true });
  const createDrawing = (baseModelId: string) => {
    const props = { classFullName: "", model: "0x1", code: { spec: "0x1", scope: "0x1" } };
    const viewDefinitionProps = { ...props, baseModelId };
    const parts = { viewDefinitionProps, categorySelectorProps: props, displayStyleProps: props };
    return DrawingViewState.createFromProps(parts, model);
  };
  const [deleted, other] = [createDrawing("0x20"), createDrawing("0x21")];
  vi.spyOn(model.views, "getViewList").mockResolvedValue([
    { id: "0x31", name: "Other", className: "DrawingViewDefinition" },
  ]);
  vi.spyOn(model.views, "queryDefaultViewId").mockResolvedValue("0x31");
  vi.spyOn(model.views, "load").mockResolvedValue(other);
  const element = document.createElement("div");
  Object.assign(element.style, { width: "40px", height: "20px" });
  document.body.append(element);
  const viewport = ScreenViewport.create(element, deleted);
  leaveDeletedDrawings(viewport);
  onModelsChanged.raiseEvent(
    new EntityChanges({
      deleted: CompressedId64Set.compressArray(["0x20"]),
      deletedMeta: [0],
      meta: [{ name: "FundoCore:DrawingModel", bases: [] }],
    }),
  );
  const expectOther = () => expect((viewport.view as DrawingViewState).baseModelId).toBe("0x21");
  await vi.waitFor(expectOther);
  viewport.changeView(deleted);
  await vi.waitFor(expectOther);
  viewport.dispose();
  element.remove();
});
