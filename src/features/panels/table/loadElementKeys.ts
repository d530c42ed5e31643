import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import type { EntoSqlBinding } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { formIdBindings } from "#features/presentation/access/formIdBindings.ts";
import { genericExecuteQuery } from "#features/presentation/access/genericExecuteQuery.ts";
import type { KeySet } from "#features/presentation/keys/KeySet.ts";
import { loadKeys } from "#features/presentation/properties/followSelection.ts";
import type { Selectables } from "#features/presentation/selection/Selectables.ts";
import { TRANSIENT_ELEMENT_CLASSNAME } from "#features/presentation/selection/transientElements.ts";

/** What holds elements, and the property by which these name it. */
const containers = [
  ["FundoCore.Category", "Category.Id"],
  ["FundoCore.Model", "Model.Id"],
] as const;

/**
 * Returns the keys of what is selected in the model. Categories and models represent the elements in them, as they do in
 * views. Elements that exist in views alone, such as the handles of a cut, are left out.
 */
export async function loadElementKeys(access: VarnixAccess, { instanceKeys, custom }: Selectables): Promise<KeySet> {
  const keys = await loadKeys({ instanceKeys: new Map(), custom });
  for (const [className, ids] of instanceKeys) {
    if (className === TRANSIENT_ELEMENT_CLASSNAME) continue;
    const isContainer = await Promise.all(containers.map(([base]) => access.classDerivesFrom(className, base)));
    const [, property] = containers[isContainer.indexOf(true)] ?? [];
    if (property) keys.addIds("FundoCore.Element", await queryElements(access, property, ids));
    else keys.addIds(className, ids);
  }
  return keys;
}

async function queryElements(
  access: VarnixAccess,
  property: string,
  ids: ReadonlySet<Id64String>,
): Promise<Id64String[]> {
  const bindings: EntoSqlBinding[] = [];
  const select = (space: "2d" | "3d") =>
    `SELECT EntoInstanceId FROM FundoCore.GeometricElement${space} WHERE ${formIdBindings(property, ids, bindings)}`;
  const found: Id64String[] = [];
  const rows = genericExecuteQuery({
    queryExecutor: access,
    query: { entosql: `${select("3d")} UNION ALL ${select("2d")}`, bindings },
    config: { rowFormat: "Indexes", limit: "unbounded" },
    parseQueryRow: (row) => String(row[0]),
  });
  for await (const id of rows) found.push(id);
  return found;
}
