import { QueryBinder } from "#common/query/QueryBinder.ts";
import type { Id64Arg, Id64String } from "#core/ids/Id64.ts";
import { ViewCreator2d } from "#frontend/sheets/ViewCreator2d.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ViewState2d } from "#frontend/view/ViewState2d.ts";
import { loadSpace } from "./loadSpace.ts";

export type OtherPlace =
  | {
      readonly kind: "space" | "drawing";
      /** Loads a view that can go there. */
      readonly loadView: () => Promise<ViewState>;
    }
  | {
      readonly kind: "hidden";
      /** What the view could show. */
      readonly modelIds: readonly Id64String[];
    };

/**
 * Returns where elements or models lie that a view doesn't show: in models that are hidden, or where it can't go to. Drawings
 * have nothing of what is in space or in other drawings, and the other way round. `undefined` if the view shows the model of
 * one of them, or if they lie nowhere.
 */
export async function findOtherPlace(
  view: ViewState,
  elementIds: Id64Arg,
  modelIds: Id64Arg,
): Promise<OtherPlace | undefined> {
  const { varnix } = view;
  const ids = new QueryBinder().bindIdSet("elements", elementIds).bindIdSet("models", modelIds);
  const rows = (await varnix.createQueryReader(modelsQuery, ids).toArray()) as [id: Id64String, isFlat: boolean][];
  if (rows.length === 0) return undefined;
  if (view.is3d()) {
    const inSpace = rows.filter(([, isFlat]) => !isFlat).map(([id]) => id);
    if (inSpace.some((id) => view.viewsModel(id))) return undefined;
    if (inSpace.length > 0) return { kind: "hidden", modelIds: inSpace };
  } else if (rows.some(([id]) => id === (view as ViewState2d).baseModelId)) return undefined;
  const [[modelId, isFlat]] = rows;
  return isFlat
    ? { kind: "drawing", loadView: () => new ViewCreator2d(varnix).getViewForModel(modelId) }
    : { kind: "space", loadView: () => loadSpace(varnix) };
}

const modelsQuery = `SELECT EntoInstanceId, EntoClassId IS (FundoCore.GeometricModel2d) FROM FundoCore.GeometricModel
  WHERE InVirtualSet(:models, EntoInstanceId) OR EntoInstanceId IN
    (SELECT Model.Id FROM FundoCore.GeometricElement WHERE InVirtualSet(:elements, EntoInstanceId))`;
