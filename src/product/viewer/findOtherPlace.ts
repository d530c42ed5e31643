import { QueryBinder } from "#common/query/QueryBinder.ts";
import type { Id64Arg, Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createDefaultView } from "#frontend/sheets/createDefaultView.ts";
import { ViewCreator2d } from "#frontend/sheets/ViewCreator2d.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ViewState2d } from "#frontend/view/ViewState2d.ts";
import { isDrawing, loadSavedView } from "./savedViews.ts";

export interface OtherPlace {
  readonly kind: "space" | "drawing";
  /** Loads a view that can go there. */
  readonly loadView: () => Promise<ViewState>;
}

/**
 * Returns where elements or models lie that a view can't go to: drawings have nothing of what is in space or in other drawings,
 * and the other way round. `undefined` if the view can go to one of them, or if they lie nowhere.
 */
export async function findOtherPlace(
  view: ViewState,
  elementIds: Id64Arg,
  modelIds: Id64Arg,
): Promise<OtherPlace | undefined> {
  const { varnix } = view;
  const ids = new QueryBinder().bindIdSet("elements", elementIds).bindIdSet("models", modelIds);
  const rows = (await varnix.createQueryReader(modelsQuery, ids).toArray()) as [id: Id64String, isFlat: boolean][];
  const shown = view.is3d() ? undefined : (view as ViewState2d).baseModelId;
  if (rows.length === 0 || rows.some(([id, isFlat]) => (shown === undefined ? !isFlat : id === shown)))
    return undefined;
  const [[modelId, isFlat]] = rows;
  return isFlat
    ? { kind: "drawing", loadView: () => new ViewCreator2d(varnix).getViewForModel(modelId) }
    : { kind: "space", loadView: () => loadSpace(varnix) };
}

async function loadSpace(varnix: VarnixConnection): Promise<ViewState> {
  return (await loadSavedView(varnix, (spec) => !isDrawing(spec))) ?? createDefaultView(varnix);
}

const modelsQuery = `SELECT EntoInstanceId, EntoClassId IS (FundoCore.GeometricModel2d) FROM FundoCore.GeometricModel
  WHERE InVirtualSet(:models, EntoInstanceId) OR EntoInstanceId IN
    (SELECT Model.Id FROM FundoCore.GeometricElement WHERE InVirtualSet(:elements, EntoInstanceId))`;
