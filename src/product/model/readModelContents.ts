/*
 * Prepares a connection that is already open for the screens: it shows the progress of changes,
 * follows the selection and guards values that aren't saved yet. Only the check for geometry reads
 * from the model.
 */
import { holdSelectionHandler } from "#features/presentation/selection/unifiedSelection.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import type { ModelContents } from "./ModelContents.ts";
import { followSelectedElements } from "./SelectedElements.ts";
import { showChangeProgress } from "./showChangeProgress.ts";
import { UnfinishedValues } from "./UnfinishedValues.ts";

/** A new file has nothing but definitions. */
const geometryQuery = "SELECT 1 FROM FundoCore.GeometricModel WHERE IsPrivate IS NOT TRUE LIMIT 1";

/** Reads what people see of an open model at once. All else is read when it is shown. */
export async function readModelContents(connection: BriefcaseConnection): Promise<ModelContents> {
  const { [Symbol.dispose]: stop } = holdSelectionHandler(connection);
  connection.onClose.addOnce(stop);
  showChangeProgress(connection, LumaroIpcApp.ipcCall.cancelChange);
  const selected = followSelectedElements(connection, LumaroIpcApp.ipcCall.updateElements);
  // Registers its handlers for closing as it is created, so it has to exist before anyone can
  // edit.
  const unfinished = new UnfinishedValues(connection);
  return {
    ...connection.rootSubject,
    connection,
    isEmpty: !(await connection.createQueryReader(geometryQuery).step()),
    selected,
    // The save is followed, so closing the window or the model waits for it. A failure still
    // reaches the caller, and true is returned only after success.
    changeProperty: async ({ propertyRecord, newValue }) => {
      await unfinished.follow(selected.properties.save(propertyRecord, newValue));
      return true;
    },
  };
}
