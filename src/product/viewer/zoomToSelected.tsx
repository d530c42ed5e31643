/*
 * Brings the active view to the selected elements, or to one given element. Both ways end in
 * `zoomTo`, which runs the zoom tool at once unless `findOtherPlace` finds another place for them.
 * In that case it shows a message, and only a click on its link changes the view and then zooms.
 * `selectElements` replaces the unified selection first and leaves the rest to `zoomToSelected`.
 * The toolbar button runs the same function, and hides when there is nothing it could lead to.
 */
import { ZoomIn } from "lucide-react";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { getUnifiedSelectionStorage, holdSelectionHandler } from "#features/presentation/selection/unifiedSelection.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { ZoomToSelectedTool } from "#frontend/tools/navigate/immediateViewTools.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { MessageManager } from "#ui/bars/messages/MessageManager.ts";
import { type ItemDef, ToolItemDef } from "#ui/bars/tools/ItemDef.ts";
import { constructToolbarItemArray } from "#ui/bars/tools/toToolbarItems.ts";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";
import { ConditionalBooleanValue } from "#ui/stage/items/ConditionalValue.ts";
import { ToolbarOrientation, ToolbarUsage } from "#ui/stage/items/ToolbarItem.ts";
import type { UiItemsProvider } from "#ui/stage/items/UiItemsProvider.ts";
import { getActiveViewport, isNoSelectionActive } from "#ui/stage/state/activeViewport.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import { SyncUiEventId } from "#ui/stage/sync/SyncUiEventId.ts";
import { findOtherPlace } from "./findOtherPlace.ts";

const SvgZoomToSelected = createLineIcon(ZoomIn);

/** Shows in the active view what people have selected anywhere. */
export async function zoomToSelected(): Promise<void> {
  const viewport = getActiveViewport();
  if (!viewport) return;
  // `using` releases the handler when the function ends, also when `settle` or the zoom throws. A
  // later click on the message's link runs after that release.
  using held = holdSelectionHandler(viewport.varnix);
  // `zoomTo` reads the connection's selection set, so the handler has to settle first.
  // `selectElements` changes the storage immediately before it calls this.
  await held.handler.settle();
  await zoomTo(viewport);
}

/** Goes to what is selected, unless an element is given, or offers a view that can. */
async function zoomTo(viewport: ScreenViewport, elementId?: Id64String): Promise<void> {
  const { view, varnix } = viewport;
  const { selectionSet, hilited } = varnix;
  const elementIds = elementId ?? selectionSet.elements;
  // Highlighted models count only when there are no elements. With one element and two such
  // models, the search gets the element and an empty list.
  const place = await findOtherPlace(view, elementIds, Id64.sizeOf(elementIds) > 0 ? [] : hilited.models.toId64Array());
  if (!place) {
    await VarnixApp.tools.run(ZoomToSelectedTool.toolId, viewport, elementId);
    return;
  }
  const goThere = async () => {
    toast?.close();
    // A function rather than a value, because the answer can change while a view loads. The place
    // was found for `view`, so it no longer applies once the viewport shows another one.
    const isOver = () => viewport.isDisposed || viewport.view !== view;
    if (place.kind === "hidden") {
      if (!isOver()) await viewport.addViewedModels([...place.modelIds]);
    } else {
      const other = await place.loadView();
      // Asked after loading, so that a view that people opened in the meantime isn't replaced.
      if (isOver()) return;
      viewport.changeView(other, { animateFrustumChange: false });
    }
    await VarnixApp.tools.run(ZoomToSelectedTool.toolId, viewport, elementId);
  };
  const toast = MessageManager.displayMessage(
    new NotifyMessageDetails(
      OutputMessagePriority.Info,
      text(place.kind === "hidden" ? "elsewhere.isHidden" : "elsewhere.message"),
    ),
    { link: { title: text(`elsewhere.${place.kind}`), onClick: () => void goThere().catch(reportFailure) } },
  );
}

/** Selects elements in the whole page, and shows them in the active view. */
export async function selectElements(varnix: VarnixConnection, selectables: readonly InstanceKey[]): Promise<void> {
  const varnixKey = createVarnixKey(varnix);
  getUnifiedSelectionStorage().replaceSelection({ varnixKey, source: "Changes", selectables });
  await zoomToSelected();
}

export async function zoomToElement(id: Id64String): Promise<void> {
  // Leaves the selection alone, so there is no handler to wait for.
  const viewport = getActiveViewport();
  if (viewport) await zoomTo(viewport, id);
}

/** Whether nothing is selected but what only views have, such as houses of tilesets. */
function isPlaceUnknown(): boolean {
  const set = getActiveViewport()?.varnix.selectionSet;
  // An empty set is left to `isNoSelectionActive`. The set's size also counts what aren't
  // elements: with two transient elements and one model, 3 > 2 gives false and the button stays.
  if (!set || set.elements.size === 0 || set.size > set.elements.size) return false;
  return set.elements.values().every((id) => Id64.isTransient(id));
}

/** Returns the command that leads to what is selected. */
export function createZoomToSelected(): ItemDef {
  // Whether the button is hidden depends on the active viewport and on its selection, so changes
  // of either are among the events listed.
  return ToolItemDef.createForTool(ZoomToSelectedTool, {
    icon: <SvgZoomToSelected />,
    execute: zoomToSelected,
    isHidden: new ConditionalBooleanValue(
      () => isNoSelectionActive() || isPlaceUnknown(),
      [
        SyncUiEventId.SelectionSetChanged,
        SyncUiEventId.ActiveViewportChanged,
        SessionStateActionId.SetNumItemsSelected,
      ],
    ),
  });
}

/** Adds the button that leads to what is selected, beside those that hide and isolate it. */
export const selectionTools: UiItemsProvider = {
  id: "lumaro:selectionTools",
  getToolbarItems: () =>
    constructToolbarItemArray([createZoomToSelected()], true, 5, {
      groupPriority: 15,
      layouts: {
        standard: { usage: ToolbarUsage.ContentManipulation, orientation: ToolbarOrientation.Horizontal },
      },
    }),
};
