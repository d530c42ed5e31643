import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
import { SyncUiEventDispatcher } from "#ui/stage/sync/SyncUiEventDispatcher.ts";
import { SessionStateActionId } from "./frameworkReducer.ts";
import { getFrameworkState, updateFrameworkState, useFrameworkState } from "./frameworkStore.ts";

let activeVarnixId = "";

/** The model that people work on. */
export const activeModel = {
  /** Raised with the new connection, or without one when the model was closed. */
  onVarnixConnectionChanged: new QoUiEvent<VarnixConnection | undefined>(),

  getVarnixConnection(): VarnixConnection | undefined {
    return getFrameworkState().sessionState.varnixConnection;
  },

  /** Makes a connection the active one. The screens of the model before are built again when it comes back. */
  setVarnixConnection(connection: VarnixConnection | undefined, immediateSync = false): void {
    const before = activeModel.getVarnixConnection();
    if (connection === before) return;
    InternalFrontstageManager.clearFrontstageDefsForVarnixId(before?.varnixId);
    if (connection) SyncUiEventDispatcher.initializeConnectionEvents(connection);
    else SyncUiEventDispatcher.clearConnectionEvents();
    updateFrameworkState(SessionStateActionId.SetVarnixConnection, connection, immediateSync);
    const count = connection?.selectionSet.elements.size ?? 0;
    updateFrameworkState(SessionStateActionId.SetNumItemsSelected, count);
    activeModel.setActiveVarnixId(connection?.varnixId ?? "");
    activeModel.onVarnixConnectionChanged.emit(connection);
  },

  /** Empty when no model is open. */
  getActiveVarnixId(): string {
    return activeVarnixId;
  },

  setActiveVarnixId(varnixId: string): void {
    activeVarnixId = varnixId;
  },
};

/** Returns the connection to the model that people work on. */
export function useActiveVarnixConnection(): VarnixConnection | undefined {
  return useFrameworkState(({ sessionState }) => sessionState.varnixConnection);
}
