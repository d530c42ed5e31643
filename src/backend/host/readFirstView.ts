import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { CategorySelectorProps, ModelSelectorProps } from "#common/element/ViewStateProps.ts";
import type { FirstViewProps, LoadedTextureProps } from "#common/ipc/IpcAppFunctions.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { idToInteger } from "#native/VarnixNative.ts";

/** With more models or categories than this, reading them all would hold up the opening: the page asks for them. */
const maxCount = 200;
/** The page gets the textures with the view if there are at most this many. */
const maxTextures = 100;
/** Together, in bytes. */
const maxTextureSize = 2 ** 18;

/** Reads a model's default view for the page that opens it, and begins with the tiles that it will ask for. */
export async function readFirstView(db: VarnixDb): Promise<FirstViewProps | undefined> {
  const { nativeDb, views } = db;
  try {
    const id = views.getDefaultViewId();
    // Threads read the models while this one reads the view.
    nativeDb.tiles.prepareModels(readModelIds(db, id));
    const viewState = Id64.isValid(id) ? views.getSpatialViewStateProps(id) : undefined;
    if (!viewState) return undefined;
    const { models: modelIds = [] } = viewState.modelSelectorProps as Partial<ModelSelectorProps>;
    const { categories: categoryIds = [] } = viewState.categorySelectorProps as Partial<CategorySelectorProps>;
    // The page doesn't hear when changes that aren't saved are given up.
    if (nativeDb.hasUnsavedChanges() || Math.max(modelIds.length, categoryIds.length) > maxCount) return undefined;
    const models = modelIds
      .map((modelId) => db.models.tryGetModelProps(modelId))
      .filter((props) => props !== undefined);
    const subCategories = await db.querySubCategories(categoryIds);
    return { id, viewState, models, categoryIds, subCategories, textures: readTextures(db) };
  } catch {
    // The error is reported when the view is loaded.
    return undefined;
  }
}

/** Returns the models of a view straight from the file, which takes a fraction of the time that its record takes. */
function readModelIds({ nativeDb }: VarnixDb, viewId: Id64String): readonly Id64String[] {
  const sql = `SELECT s.Models FROM fundo_DefinitionElement v JOIN fundo_DefinitionElement s ON s.Id=v.ModelSelectorId
    WHERE v.Id=?`;
  const [models] = nativeDb.connection.readRow(sql, idToInteger(viewId)) ?? [];
  return typeof models === "string" ? JSON.parse(models) : [];
}

/** Returns none when there are too many, or too large ones. */
function readTextures(db: VarnixDb): LoadedTextureProps[] {
  const readRows = (selected: string) =>
    db.withQueryReader(`SELECT ${selected} FROM FundoCore.Texture`, (reader) => Array.from(reader));
  const [[count, size]] = readRows("COUNT(*), SUM(LENGTH(Data))");
  if (Number(count) > maxTextures || Number(size) > maxTextureSize) return [];
  const rows = readRows("EntoInstanceId, Format, Data") as [id: Id64String, format: number, data: Uint8Array][];
  return rows.map(([id, format, data]) => ({ id, format, data }));
}
