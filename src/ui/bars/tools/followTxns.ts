import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { activeModel } from "#ui/stage/state/activeModel.ts";
import { uiEventDispatcher } from "#ui/stage/sync/UiEventDispatcher.ts";

/** The id of the sync UI event that tells of changes of the active model, and of their undo. */
export const txnsSyncEventId = "uifw:txns-changed";

/** Tells by sync UI events of changes of the active model. Returns a function that ends it. */
export function followTxns(): () => void {
  const tell = () => uiEventDispatcher.dispatch(txnsSyncEventId);
  let stopListening = listen(activeModel.getVarnixConnection(), tell);
  const stopFollowing = activeModel.onVarnixConnectionChanged.addListener((connection) => {
    stopListening();
    stopListening = listen(connection, tell);
  });
  return () => {
    stopListening();
    stopFollowing();
  };
}

function listen(connection: VarnixConnection | undefined, listener: () => void): () => void {
  if (!connection?.isBriefcaseConnection()) return () => {};
  const { onCommitted, onAfterUndoRedo, onChangesApplied, onChangesPushed } = connection.txns;
  const removals = [onCommitted, onAfterUndoRedo, onChangesApplied, onChangesPushed].map((event) =>
    event.addListener(listener),
  );
  return () => {
    for (const remove of removals) remove();
  };
}
