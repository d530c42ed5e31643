import type { QueryOptions } from "#common/query/DbRequest.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { registerTxnListeners } from "#features/presentation/access/registerTxnListeners.ts";
import { holdSelectionHandler } from "#features/presentation/selection/unifiedSelection.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { ElementSelection } from "./ElementSelection.ts";
import type { ElementSummary, ModelContents, ModelSummary } from "./ModelContents.ts";
import { createSelectedProperties } from "./selectedProperties.ts";

const elementColumns = "e.EntoInstanceId, e.EntoClassId, e.UserLabel, e.CodeValue";
type ElementRow = [id: Id64String, className: string, userLabel: string | null, codeValue: string | null];

const modelsQuery = `SELECT ${elementColumns}, m.EntoClassId,
    (SELECT count(*) FROM FundoCore.Element c WHERE c.Model.Id=m.EntoInstanceId)
  FROM FundoCore.Model m JOIN FundoCore.Element e ON e.EntoInstanceId=m.ModeledElement.Id
  WHERE m.IsPrivate IS NOT TRUE ORDER BY m.EntoInstanceId`;
type ModelRow = [...ElementRow, modelClass: string, elementCount: number];

const elementsQuery = `SELECT ${elementColumns} FROM FundoCore.Element e WHERE e.Model.Id=? ORDER BY e.EntoInstanceId`;
const placeQuery = `SELECT ${elementColumns}, e.Model.Id,
    (SELECT count(*) FROM FundoCore.Element b WHERE b.Model.Id=e.Model.Id AND b.EntoInstanceId<e.EntoInstanceId)
  FROM FundoCore.Element e WHERE e.EntoInstanceId=?`;
type PlaceRow = [...ElementRow, model: Id64String, index: number];

/** Opens a model, and reads how it is divided. All else is read when it is shown. */
export async function openModel(fileName: string): Promise<ModelContents> {
  const connection = await BriefcaseConnection.openFile({ fileName });
  const { [Symbol.dispose]: stop } = holdSelectionHandler(connection);
  connection.onClose.addOnce(stop);
  const properties = createSelectedProperties(connection, LumaroIpcApp.ipcCall.updateElements);
  const onChanged = new QoEvent();
  registerTxnListeners(connection.txns, () => onChanged.raiseEvent());
  const query = async <Row>(text: string, binder?: QueryBinder, options?: QueryOptions): Promise<Row[]> => {
    const reader = connection.createQueryReader(text, binder, { convertClassIdsToClassNames: true, ...options });
    return (await reader.toArray()) as Row[];
  };

  const [schemas, modelRows] = await Promise.all([connection.getSchemaView(), query<ModelRow>(modelsQuery)]);
  /** Of all elements that were read. */
  const classNames = new Map<Id64String, string>();
  const summarize = ([id, classFullName, userLabel, codeValue]: ElementRow | ModelRow | PlaceRow): ElementSummary => {
    classNames.set(id, classFullName);
    const className = schemas.findClass(classFullName)?.label ?? classFullName;
    return { id, name: userLabel || codeValue || `${className} ${id}`, className };
  };
  const getKind = (modelClass: string): ModelSummary["kind"] => {
    const found = schemas.findClass(modelClass);
    if (!found?.is("FundoCore:GeometricModel")) return undefined;
    return found.is("FundoCore:GeometricModel2d") ? "drawing" : "spatial";
  };
  return {
    ...connection.rootSubject,
    connection,
    selection: new ElementSelection(connection, (id) => classNames.get(id) ?? "FundoCore.Element"),
    properties,
    changeProperty: async ({ propertyRecord, newValue }) => {
      await properties.save(propertyRecord, newValue);
      return true;
    },
    onChanged,
    models: modelRows.map((row) => ({
      id: row[0],
      name: summarize(row).name,
      elementCount: row[5],
      kind: getKind(row[4]),
    })),

    async readElements(model, offset, count) {
      const binder = new QueryBinder().bindId(1, model);
      return (await query<ElementRow>(elementsQuery, binder, { limit: { offset, count } })).map(summarize);
    },

    async locate(element) {
      const [row] = await query<PlaceRow>(placeQuery, new QueryBinder().bindId(1, element));
      return row && { element: summarize(row), model: row[4], index: row[5] };
    },
  };
}
