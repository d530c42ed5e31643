/*
 * Listens to a connection's tiles and warns of what they can't show completely. Elements are
 * gathered and told of in batches, with growing pauses between them, while reality models are told
 * of at once. One set of known ids serves both, so repeated reports of the same thing stay silent.
 * The messages about elements carry a link that selects and zooms to them, and the returned
 * function takes those messages back.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import { mapLayersTexts } from "#features/maps/mapLayersTexts.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { MessageManager } from "#ui/bars/messages/MessageManager.ts";
import { zoomToSelected } from "./zoomToSelected.tsx";

/** How long more elements are waited for before people are told of them, in milliseconds. */
const firstWait = 2000;
/** Each message waits this many times longer than the last, however many elements there are. */
const waitGrowth = 4;

/**
 * Tells people which elements and reality models of an open model they can't see, or not completely: of each once, when
 * they come near it. Returns what ends that.
 */
export function tellOfIncompleteElements(varnix: VarnixConnection): () => void {
  const known = new Set<Id64String>();
  const messages: NotifyMessageDetails[] = [];
  let found: Id64String[] = [];
  let wait = firstWait;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tell = async () => {
    // The batch is taken and the timer cleared before anything is awaited, so that elements found
    // while the label is looked up start a batch of their own.
    const ids = found;
    found = [];
    timer = undefined;
    // Pauses become 2, 8, 32 and 128 seconds, and so on.
    wait *= waitGrowth;
    const message = await createMessage(varnix, ids);
    // The model may have been closed during the lookup.
    if (varnix.isClosed) return;
    messages.push(message);
    VarnixApp.notifications.outputMessage(message);
  };
  const stop = varnix.tiles.onIncompleteElements.addListener((ids) => {
    for (const id of ids) {
      if (known.has(id)) continue;
      known.add(id);
      found.push(id);
    }
    // A timer that is already running is kept, so further elements join its batch without delaying
    // it.
    if (found.length > 0) timer ??= setTimeout(() => tell().catch(reportFailure), wait);
  });
  // These messages have no link and are not kept for removal at the end.
  const stopRealityModels = varnix.tiles.onIncompleteRealityModel.addListener((modelId) => {
    if (known.has(modelId)) return;
    known.add(modelId);
    const brief = text("incomplete.one", { name: findRealityModelName(varnix, modelId) });
    const message = new NotifyMessageDetails(OutputMessagePriority.Warning, brief, text("incomplete.reason"));
    VarnixApp.notifications.outputMessage(message);
  });
  return () => {
    stop();
    stopRealityModels();
    clearTimeout(timer);
    // Their links would lead nowhere.
    for (const message of messages) MessageManager.messageCenter.remove(message);
  };
}

function findRealityModelName(varnix: VarnixConnection, modelId: Id64String): string {
  for (const { view } of VarnixApp.viewManager) {
    // Viewports may show other connections, whose models are not meant here.
    if (view.varnix !== varnix) continue;
    for (const { treeRef, name } of view.getRealityModelTreeRefs())
      if (name && treeRef.treeOwner.tileTree?.modelId === modelId) return name;
  }
  return mapLayersTexts.translate("MapPanel.unnamed");
}

async function createMessage(varnix: VarnixConnection, ids: readonly Id64String[]): Promise<NotifyMessageDetails> {
  // Needs at least one id. The first element gives its name and the others are counted: three ids
  // make a name and a count of 2.
  const key = { className: "FundoCore:Element", id: ids[0] };
  const label = await Presentation.presentation.getDisplayLabelDefinition({ varnix, key });
  const name = label?.displayValue || ids[0];
  const count = ids.length - 1;
  const brief = count === 0 ? text("incomplete.one", { name }) : text("incomplete.several", { name, count });
  const message = new NotifyMessageDetails(OutputMessagePriority.Warning, brief, text("incomplete.reason"));
  const show = async () => {
    // The selection has to be replaced first, since the zoom goes by it.
    varnix.selectionSet.replace(ids);
    await zoomToSelected();
  };
  message.link = { title: text("incomplete.show"), onClick: () => void show().catch(reportFailure) };
  return message;
}
