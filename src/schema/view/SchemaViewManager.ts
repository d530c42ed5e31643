import { createFragmentPragma } from "./SchemaSelection.ts";
import type { SchemaView } from "./SchemaView.ts";
import type { SchemaViewBlob } from "./SchemaViewBlob.ts";

/** Where the view of a model's schemas comes from. */
export interface SchemaViewDataProvider {
  /** Asks the model "PRAGMA schema_view", or for a fragment as `createFragmentPragma` writes it. */
  fetchSchemaBlob(pragma: string): Promise<SchemaViewBlob>;
  /** The token of the schemas as they are now. */
  fetchSchemaToken(): Promise<string>;
}

/**
 * Keeps the view of one model's schemas. It loads what is asked for, adds to that later, and gives the view up when the
 * schemas changed. Its operations run one after the other, so a view that is being checked isn't returned.
 */
export class SchemaViewManager {
  private readonly _dataProvider: SchemaViewDataProvider;
  /** The last operation: it ends in the view as it leaves it, or in nothing. */
  private _viewPromise: Promise<SchemaView | undefined> | undefined;
  /** Views that hold all schemas of the model. */
  private readonly wholeViews = new WeakSet<SchemaView>();

  constructor(dataProvider: SchemaViewDataProvider) {
    this._dataProvider = dataProvider;
  }

  /**
   * The view with all schemas of the model, or at least with those that are named and what they refer to. It stays the
   * same object as long as the model's schemas do, unless `forceReload` asks for a new one.
   */
  getSchemaView(schemas?: readonly string[], forceReload = false): Promise<SchemaView> {
    const view = this._loadSchemaView(this._viewPromise, schemas ?? "all", forceReload);
    this._viewPromise = view;
    return view;
  }

  /** Gives the view up if the model has other schemas by now, or if that can't be found out. Never fails. */
  async invalidateIfChanged(): Promise<void> {
    if (this._viewPromise === undefined) return;
    this._viewPromise = this._invalidateIfChanged(this._viewPromise);
    await this._viewPromise;
  }

  /** Gives the view up, also one that is still being loaded. */
  reset(): void {
    this._viewPromise?.then(
      (view) => view?.markOutdated(),
      () => {},
    );
    this._viewPromise = undefined;
  }

  private async _loadSchemaView(
    previous: Promise<SchemaView | undefined> | undefined,
    schemas: readonly string[] | "all",
    forceReload: boolean,
  ): Promise<SchemaView> {
    let view = await previous?.catch(() => undefined);
    if (forceReload) {
      view?.markOutdated();
      view = undefined;
    }
    try {
      return await this._ensureSchemasLoaded(view, schemas);
    } catch (error) {
      // Some of what was to be added may be there already.
      view?.markOutdated();
      throw error;
    }
  }

  private async _ensureSchemasLoaded(
    view: SchemaView | undefined,
    schemas: readonly string[] | "all",
  ): Promise<SchemaView> {
    if (view !== undefined && this.hasSchemas(view, schemas)) return view;
    const known = view?.schemas.map(({ name }) => name) ?? [];
    const isWhole = schemas === "all" && known.length === 0;
    const { data, schemaToken } = await this._dataProvider.fetchSchemaBlob(
      isWhole ? "PRAGMA schema_view" : createFragmentPragma({ wanted: schemas, known }),
    );
    if (view !== undefined && view.schemaToken !== schemaToken) {
      // The schemas changed in the meantime, and the fragment may rely on some that the view doesn't have.
      view.markOutdated();
      return this._ensureSchemasLoaded(undefined, schemas);
    }
    const { SchemaView } = await import("./SchemaView.ts");
    const extended = view ?? SchemaView.createMergeable(schemaToken);
    extended.mergeFragment(data);
    if (schemas === "all") this.wholeViews.add(extended);
    return extended;
  }

  private hasSchemas(view: SchemaView, schemas: readonly string[] | "all"): boolean {
    if (this.wholeViews.has(view)) return true;
    return schemas !== "all" && schemas.every((name) => view.data.schemaByName.has(name.toLowerCase()));
  }

  private async _invalidateIfChanged(previous: Promise<SchemaView | undefined>): Promise<SchemaView | undefined> {
    const view = await previous.catch(() => undefined);
    const token = view && (await this._dataProvider.fetchSchemaToken().catch(() => undefined));
    if (view === undefined || view.schemaToken === token) return view;
    view.markOutdated();
    return undefined;
  }
}
