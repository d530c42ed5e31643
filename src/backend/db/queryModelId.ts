import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixDb } from "./VarnixDb.ts";

/** The model that holds an element now; `undefined` when there is no such element. */
export function queryModelId(varnix: VarnixDb, elementId: Id64String): Id64String | undefined {
  return varnix.withPreparedSqliteStatement("SELECT ModelId FROM fundo_Element WHERE Id=?", (statement) => {
    statement.bindId(1, elementId);
    return statement.nextRow() ? statement.getValueId(0) : undefined;
  });
}
