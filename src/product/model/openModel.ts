/*
 * Opens a model file and gathers what the screens need of it. The selection is followed from the
 * start and released when the connection closes; the only content read here is whether there is
 * any geometry.
 */
import { holdSelectionHandler } from "#features/presentation/selection/unifiedSelection.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import type { ModelContents } from "./ModelContents.ts";
import { followSelectedElements } from "./SelectedElements.ts";

/** A new file has nothing but definitions. */
const geometryQuery = "SELECT 1 FROM FundoCore.GeometricModel WHERE IsPrivate IS NOT TRUE LIMIT 1";

/** Opens a model. What is in it is read when it is shown. */
export async function openModel(fileName: string): Promise<ModelContents> {
  const connection = await BriefcaseConnection.openFile({ fileName });
  const { [Symbol.dispose]: stop } = holdSelectionHandler(connection);
  connection.onClose.addOnce(stop);
  const selected = followSelectedElements(connection, LumaroIpcApp.ipcCall.updateElements);
  // The root subject is spread first, so the fields named after it win. One row is enough to tell
  // that the model isn't empty.
  return {
    ...connection.rootSubject,
    connection,
    isEmpty: !(await connection.createQueryReader(geometryQuery).step()),
    selected,
    // Returns true only after the save; if that fails, the error goes to the caller.
    changeProperty: async ({ propertyRecord, newValue }) => {
      await selected.properties.save(propertyRecord, newValue);
      return true;
    },
  };
}
