/*
 * Follows each undo or redo of an editable model from its start to its end, gathers the elements
 * that change in between, and then names the first one and counts the others. Nothing is said if
 * nothing changed or if the whole lot is selected.
 */
import { Presentation } from "#features/presentation/Presentation.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";

/** Tells people which elements they have changed by an undo or redo, unless they have them selected. Returns what ends that. */
export function tellOfUndo(varnix: VarnixConnection): () => void {
  if (!(varnix instanceof BriefcaseConnection)) return () => {};
  const { txns } = varnix;
  /** What has changed since the undo began: names by ids, as far as they are known. */
  let changed: Map<string, string | undefined> | undefined;
  const tell = async (isUndo: boolean) => {
    // An empty or absent map leaves the id undefined, which ends the work below.
    const [[id, label] = []] = changed ?? [];
    const count = (changed?.size ?? 0) - 1;
    const isSeen = changed?.keys().every((changedId) => varnix.selectionSet.has(changedId)) ?? true;
    // Cleared before the first await, so that ordinary edits afterwards aren't recorded and a
    // following undo starts afresh.
    changed = undefined;
    if (id === undefined || isSeen) return;
    const name = label ?? (await findLabel(varnix, id));
    const action = isUndo ? "undone" : "redone";
    const brief = count === 0 ? text(`${action}.one`, { name }) : text(`${action}.several`, { name, count });
    // The model may have been closed while the label was looked up.
    if (varnix.isOpen)
      VarnixApp.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Info, brief));
  };
  const removals = [
    txns.onBeforeUndoRedo.addListener(() => {
      changed = new Map();
    }),
    txns.onElementsChanged.addListener((changes) => {
      // Outside an undo or redo there is no map, and the changes are ignored.
      for (const { id, label } of changes) changed?.set(id, label);
    }),
    txns.onAfterUndoRedo.addListener((isUndo) => void tell(isUndo).catch(reportFailure)),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}

async function findLabel(varnix: VarnixConnection, id: string): Promise<string> {
  const key = { className: "FundoCore:Element", id };
  const label = await Presentation.presentation.getDisplayLabelDefinition({ varnix, key });
  // An empty label also falls back to the id.
  return label?.displayValue || id;
}
