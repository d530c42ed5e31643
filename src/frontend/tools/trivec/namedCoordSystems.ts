import { Code } from "#common/element/Code.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { AuxCoordSystemState } from "#frontend/view/AuxCoordSystemState.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";

export interface NamedACS {
  readonly validForView: boolean;
  /** `undefined` when the model has none of that name. */
  readonly acs?: AuxCoordSystemState;
}

/** Returns the code that a coordinate system of a name has in the model of a view. */
export async function getACSCode(view: ViewState, name: string): Promise<Code> {
  let specName: string = FundoCodeSpec.auxCoordSystem2d;
  if (view.isSpatialView()) specName = FundoCodeSpec.auxCoordSystemSpatial;
  else if (view.is3d()) specName = FundoCodeSpec.auxCoordSystem3d;
  const { id } = await view.varnix.codeSpecs.getByName(specName);
  return new Code({ spec: id, scope: view.model, value: name });
}

/** Finds a coordinate system that suits a view; those of the view's own model come first. */
export async function getNamedACS(view: ViewState, name: string): Promise<NamedACS> {
  const code = await getACSCode(view, name);
  const query =
    "SELECT EntoInstanceId, CodeScope.Id scopeId FROM FundoCore.AuxCoordSystem WHERE CodeSpec.Id=? AND CodeValue=?";
  const binder = new QueryBinder().bindId(1, code.spec).bindString(2, name);
  const reader = view.varnix.createQueryReader(query, binder, { rowFormat: QueryRowFormat.UseEntoSqlPropertyNames });
  const ids: Id64String[] = [];
  for (const row of (await reader.toArray()) as { EntoInstanceId: Id64String; scopeId: Id64String }[])
    if (row.scopeId === view.model) ids.unshift(row.EntoInstanceId);
    else ids.push(row.EntoInstanceId);
  let first: AuxCoordSystemState | undefined;
  for (const id of ids) {
    const props = await view.varnix.elements.loadProps(id);
    if (!props) continue;
    const acs = AuxCoordSystemState.fromProps(props, view.varnix);
    if (acs.isValidForView(view)) return { validForView: true, acs };
    first ??= acs;
  }
  return { validForView: false, acs: first };
}

/** Makes a coordinate system for a view. It isn't written to the model. */
export async function createNewACS(view: ViewState, name: string): Promise<AuxCoordSystemState> {
  const code = await getACSCode(view, name);
  let classFullName = "FundoCore:AuxCoordSystem2d";
  if (view.isSpatialView()) classFullName = "FundoCore:AuxCoordSystemSpatial";
  else if (view.is3d()) classFullName = "FundoCore:AuxCoordSystem3d";
  const props = { model: code.scope, code, classFullName, type: 0 };
  return AuxCoordSystemState.fromProps(props, view.varnix);
}
