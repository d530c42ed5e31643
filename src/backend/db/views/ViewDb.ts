import type { EntityQueryParams } from "#backend/db/instances/queryEntityIds.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { SQLiteDb } from "#backend/sqlite/SQLiteDb.ts";
import { derivesFrom } from "#backend/state/derivesFrom.ts";
import { RpcTrace } from "#backend/state/RpcTrace.ts";
import { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { resolveNavPropId } from "#common/element/resolveNavProp.ts";
import type { ThumbnailProps } from "#common/element/ThumbnailProps.ts";
import { Varnix } from "#common/element/Varnix.ts";
import type { CategorySelectorProps, ModelSelectorProps, ViewDefinitionProps } from "#common/element/ViewStateProps.ts";
import { ViewStoreError } from "#common/errors/ViewStoreError.ts";
import type {
  QueryBindings,
  RowArg,
  StoredSelectorProps,
  StoredViewInfo,
  StoreId,
  ViewGroupInfo,
  ViewStoreReads,
  ViewStoreWrites,
} from "#common/rpc/model/ViewStoreRpc.ts";
import { ViewStoreRpc } from "#common/rpc/model/ViewStoreRpc.ts";
import type { RenderScheduleScriptProps } from "#common/schedule/RenderScheduleProps.ts";
import type { OpenMode } from "#core/database/OpenMode.ts";
import type { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { JsonUtils } from "#core/json/JsonUtils.ts";
import type { NativeCloudContainer, SqliteStatement, SqlValue } from "#native/VarnixNative.ts";
import { GuidRows, isGuidRowString, parseRow, type RowId } from "./GuidRows.ts";

/**
 * The values are the names in SQL, and `createNewDb` makes the tables from them. The keys type the
 * table arguments, so a new entry here needs its columns in `tables`.
 */
export const tableName = {
  guids: "guids",
  views: "views",
  viewGroups: "viewGroups",
  thumbnails: "thumbnails",
  taggedViews: "taggedViews",
  tags: "tags",
  categorySelectors: "categorySelectors",
  modelSelectors: "modelSelectors",
  displayStyles: "displayStyles",
  timelines: "timelines",
} as const;
/**
 * The tables that share the columns of `named`. A table name can't be bound as a parameter, so it
 * goes into the SQL text; this type limits what can get there.
 */
type NamedTable = "tags" | "categorySelectors" | "modelSelectors" | "displayStyles" | "timelines";

/** Ids never come again: what belonged to a view that is gone can't turn up at another one. */
const id = "Id INTEGER PRIMARY KEY AUTOINCREMENT NOT NULL";
/**
 * A name is optional here. SQLite counts NULLs as different under UNIQUE, so rows without a name
 * don't clash with each other, while two rows with the same name do.
 */
const named = `${id},name TEXT UNIQUE,json TEXT NOT NULL,owner TEXT`;
/**
 * SQLite accepts a reference to a table that is made later, so `viewGroups` and `views` can refer
 * to each other. Deleting a group takes its subgroups and views along; deleting a view takes its
 * thumbnail and tag links, and clears it as the default of a group. The selector and style
 * references have no such action, so a row that a view still uses can't be deleted. A thumbnail
 * has the Id of its view, hence one for each view.
 */
const tables: Readonly<Record<keyof typeof tableName, string>> = {
  guids: `${id},guid BLOB NOT NULL UNIQUE`,
  categorySelectors: named,
  modelSelectors: named,
  displayStyles: named,
  timelines: named,
  tags: named,
  viewGroups: `${id},name TEXT NOT NULL,owner TEXT,parent INTEGER NOT NULL REFERENCES viewGroups(Id) ON DELETE CASCADE,
    json TEXT,defaultViewId INTEGER REFERENCES views(Id) ON DELETE SET NULL,UNIQUE(parent,name)`,
  views: `${id},className TEXT NOT NULL,name TEXT NOT NULL,json TEXT NOT NULL,owner TEXT,private BOOLEAN NOT NULL,
    groupId INTEGER NOT NULL REFERENCES viewGroups(Id) ON DELETE CASCADE,
    modelSel INTEGER REFERENCES modelSelectors(Id),categorySel INTEGER NOT NULL REFERENCES categorySelectors(Id),
    displayStyle INTEGER NOT NULL REFERENCES displayStyles(Id),UNIQUE(groupId,name)`,
  thumbnails:
    "Id INTEGER PRIMARY KEY NOT NULL REFERENCES views(Id) ON DELETE CASCADE,json TEXT,owner TEXT,data BLOB NOT NULL",
  taggedViews: `viewId INTEGER NOT NULL REFERENCES views(Id) ON DELETE CASCADE,
    tagId INTEGER NOT NULL REFERENCES tags(Id) ON DELETE CASCADE,PRIMARY KEY(viewId,tagId)`,
};

/** The root of all view groups. */
export const defaultViewGroupId: RowId = 1;

export const fromRowId = (row: RowId): StoreId => `@${row.toString(36)}`;

/** Takes a plain row too. Throws for a text that is no id. */
export function toRowId(storeId: StoreId | RowId): RowId {
  // A number is taken as it is, without a look at whether the row exists.
  if (typeof storeId === "number") return storeId;
  // `parseRow` drops the first character without looking at it, so the "@" must be tested here.
  // Otherwise "^10", a GUID row, would pass as row 36.
  const row = storeId.startsWith("@") ? parseRow(storeId) : undefined;
  if (row === undefined) throw new Error(`"${storeId}" is no id`);
  return row;
}

/**
 * A row of `views` as it is stored, with numbers for its references. `modelSel` is undefined for a
 * view without a model selector. `json` is the text from `toStoredView`, with GUID rows still in
 * it.
 */
interface ViewRow {
  readonly className: string;
  readonly name: string;
  readonly json: string;
  readonly owner: string | undefined;
  readonly isPrivate: boolean;
  readonly groupId: RowId;
  readonly modelSel: RowId | undefined;
  readonly categorySel: RowId;
  readonly displayStyle: RowId;
}

/** Shared views with their selectors, styles, groups, tags and thumbnails. */
export class ViewDb extends SQLiteDb implements ViewStoreReads, ViewStoreWrites {
  static readonly defaultDbName = "ViewDb";
  static readonly operations = [...ViewStoreRpc.reads, ...ViewStoreRpc.writes];
  /** The model whose elements the views show. */
  varnix: VarnixDb | undefined;
  /**
   * Gets a function instead of the model, because `varnix` is set after this field is made. The
   * model is looked up at each use, so a later change of `varnix` counts too.
   */
  private readonly guids = new GuidRows(this, () => this.requireVarnix());

  static createNewDb(path: string): void {
    const db = new ViewDb();
    db.createDb(path);
    for (const name of Object.values(tableName)) db.createTable({ tableName: name, columns: tables[name] });
    // The root is its own parent, which satisfies both NOT NULL and the reference. Queries for the
    // children of a group must therefore leave it out, or the root would turn up below itself.
    const sql = "INSERT INTO viewGroups(Id,name,parent) VALUES(?1,'Root',?1)";
    db.run(sql, defaultViewGroupId);
    db.closeDb(true);
  }

  override openDb(dbName: string, openMode: OpenMode, container?: NativeCloudContainer): void {
    super.openDb(dbName, openMode, container);
    // SQLite keeps this setting for each connection, and by default it is off. Without it,
    // deleting a view or group would leave its dependent rows behind, and references to missing
    // rows would be accepted.
    this.nativeDb.connection.execute("PRAGMA foreign_keys=ON");
  }

  private requireVarnix(): VarnixDb {
    // Reached when a GUID must be matched with an element, or a selector needs the model's classes
    // or a query. Calls that touch just groups, tags or view infos work without a model.
    if (!this.varnix) throw new Error("The view store has no model");
    return this.varnix;
  }

  // Rows

  private run(sql: string, ...values: SqlValue[]): void {
    this.withPreparedSqliteStatement(sql, (statement) => {
      statement.bindValues(values);
      statement.stepForWrite();
    });
  }

  private insert(sql: string, ...values: SqlValue[]): RowId {
    this.run(sql, ...values);
    // SQLite remembers the last insert of the connection, so this must come before any other
    // insert.
    return Number(this.nativeDb.connection.readRow("SELECT last_insert_rowid()")?.[0]);
  }

  private select<T>(sql: string, values: readonly SqlValue[], read: (statement: SqliteStatement) => T): T[] {
    // `read` runs while the statement stands on its row, so it must take the values out at once.
    // The list is complete before the caller goes on to other queries.
    return this.withPreparedSqliteStatement(sql, (statement) => {
      statement.bindValues(values);
      const rows: T[] = [];
      while (statement.nextRow()) rows.push(read(statement));
      return rows;
    });
  }

  private findRow(sql: string, ...values: SqlValue[]): RowId {
    // Returns 0 for no row. Ids start at 1, so 0 can't be a real one, and callers can test the
    // result with `||` or `!`.
    return this.select(sql, values, (row) => row.getValueInteger(0))[0] ?? 0;
  }

  addTableRow(table: NamedTable, { name, json, owner }: { name?: string; json: string; owner?: string }): RowId {
    // A missing name is allowed, a blank one isn't.
    if (name !== undefined) checkName(name, table);
    return this.insert(`INSERT INTO ${table}(name,json,owner) VALUES(?,?,?)`, name, json, ownerOf(owner));
  }

  getTableRow(table: NamedTable, row: RowId): { name?: string; json: string; owner?: string } | undefined {
    return this.select(`SELECT name,json,owner FROM ${table} WHERE Id=?`, [row], (found) => ({
      name: found.getValueStringMaybe(0),
      json: found.getValueString(1),
      owner: found.getValueStringMaybe(2),
    }))[0];
  }

  /** The row of an id in a table. Throws when the text is no id, or there is no such row. */
  verifyRowId(table: keyof typeof tableName, storeId: StoreId): RowId {
    try {
      const row = toRowId(storeId);
      // Thrown to be caught just below: a malformed id and an id without a row end in the same
      // "invalid-value" error, with the reason in its message.
      if (!this.findRow(`SELECT Id FROM ${table} WHERE Id=?`, row)) throw new Error(`missing: ${storeId} `);
      return row;
    } catch (error) {
      const reason = error instanceof Error ? error.message : error;
      return ViewStoreError.throwError("invalid-value", { message: `invalid Id for ${table}: ${reason} ` });
    }
  }

  /**
   * Returns 0 when no row has the id or name. An id that can't be parsed throws instead, from
   * `toRowId`.
   */
  private getRowId(table: NamedTable, arg: RowArg): RowId {
    return "id" in arg
      ? this.findRow(`SELECT Id FROM ${table} WHERE Id=?`, toRowId(arg.id))
      : this.findRow(`SELECT Id FROM ${table} WHERE name=?`, arg.name);
  }

  private requireRow(table: NamedTable, what: string, arg: RowArg) {
    const row = this.getRowId(table, arg);
    // Row 0 finds nothing here, so one test covers both an unknown name and an unknown id.
    const found = this.getTableRow(table, row);
    if (!found) return ViewStoreError.throwError("not-found", { message: `${what} not found` });
    return { ...found, id: fromRowId(row) };
  }

  // Selectors, styles and timelines

  addCategorySelector(arg: Parameters<ViewStoreWrites["addCategorySelector"]>[0]): StoreId {
    const json = this.makeSelectorJson(arg.selector, "FundoCore:Category");
    // `json` comes after the spread, and `addTableRow` picks the name and owner out of the rest;
    // the selector itself isn't stored a second time.
    return fromRowId(this.addTableRow("categorySelectors", { ...arg, json }));
  }

  addModelSelector(arg: Parameters<ViewStoreWrites["addModelSelector"]>[0]): StoreId {
    const json = this.makeSelectorJson(arg.selector, "FundoCore:Model");
    return fromRowId(this.addTableRow("modelSelectors", { ...arg, json }));
  }

  /** The text that is stored for a selector of entities of one class. */
  makeSelectorJson({ query, ...others }: StoredSelectorProps, entityClassName: string): string {
    const entityClass = this.requireVarnix().getJsClass(entityClassName);
    // What is undefined stays so, and `JSON.stringify` then leaves the member out. A query without
    // `adds` is stored without them.
    const compress = (ids: CompressedId64Set | readonly Id64String[] | undefined) =>
      ids === undefined ? undefined : this.guids.toCompressedGuidRows(ids);
    if (query) {
      // Class names are brought to one form, lower case with a colon: "Fundo.Category" becomes
      // "fundo:category" and then "fundocore:category". `querySelectorValues` puts the dot back
      // for the query.
      const from = query.from.toLowerCase().replace(".", ":").replace("fundo:", "fundocore:");
      // Keeps a category selector from selecting models, and the reverse: the class must be the
      // expected one or derive from it.
      if (!derivesFrom(this.requireVarnix().getJsClass(from), entityClass))
        ViewStoreError.throwError("invalid-value", { message: `query must select from ${entityClassName}` });
      // The query is stored, not what it finds, so each read runs it afresh. A list of ids given
      // beside a query isn't stored.
      return JSON.stringify({
        query: { ...query, from, adds: compress(query.adds), removes: compress(query.removes) },
      });
    }
    const ids = "ids" in others ? compress(others.ids) : undefined;
    if (!ids)
      ViewStoreError.throwError("invalid-value", {
        message: `Selector must specify at least one ${entityClass.className}`,
      });
    return JSON.stringify({ ids });
  }

  /** The ids that a stored selector selects now. */
  private querySelectorValues(json: string, bindings: QueryBindings["bindings"]): Id64String[] {
    // Holds either `ids` or `query`, as `makeSelectorJson` wrote it.
    const { ids: listed, query } = JSON.parse(json) as {
      ids?: string;
      query?: EntityQueryParams & { adds?: string; removes?: string };
    };
    // A set, because an element can be both found by the query and listed in `adds`.
    const ids = new Set<Id64String>();
    if (query) {
      const params = { ...query, from: query.from.replace(":", "."), bindings };
      for (const found of this.requireVarnix().queryEntityIds(params)) ids.add(found);
    }
    // A plain list and the additions to a query are handled alike. Without either, the call does
    // nothing. Rows whose element isn't in this model are skipped.
    this.guids.iterateCompressedGuidRows(listed ?? query?.adds, (added) => ids.add(added));
    // Must come last, so that a removal wins over the query and over `adds`. If the query finds A
    // and B, `adds` has C and `removes` has B, the result is A and C.
    this.guids.iterateCompressedGuidRows(query?.removes, (removed) => ids.delete(removed));
    return [...ids];
  }

  getCategorySelector({ bindings, ...arg }: RowArg & QueryBindings): CategorySelectorProps {
    const { id: rowId, name, json } = this.requireRow("categorySelectors", "CategorySelector", arg as RowArg);
    const props = blankElementProps("FundoCore:CategorySelector", rowId, name);
    return { ...props, categories: this.querySelectorValues(json, bindings) };
  }

  getModelSelector({ bindings, ...arg }: RowArg & QueryBindings): ModelSelectorProps {
    const { id: rowId, name, json } = this.requireRow("modelSelectors", "ModelSelector", arg as RowArg);
    const props = blankElementProps("FundoCore:ModelSelector", rowId, name);
    return { ...props, models: this.querySelectorValues(json, bindings) };
  }

  addDisplayStyle({ className, settings, ...arg }: Parameters<ViewStoreWrites["addDisplayStyle"]>[0]): StoreId {
    // `convertSettings` works in place, so it gets a copy and the caller's settings stay as they
    // are.
    const stored = structuredClone(settings) as Record<string, unknown>;
    this.convertSettings(stored, "to");
    // The table has no column for the class, so it is stored in the JSON next to the settings.
    return fromRowId(
      this.addTableRow("displayStyles", { ...arg, json: JSON.stringify({ className, settings: stored }) }),
    );
  }

  getDisplayStyle(arg: RowArg): ElementProps {
    const { id: rowId, name, json } = this.requireRow("displayStyles", "DisplayStyle", arg);
    const { className, settings } = JSON.parse(json);
    // The settings were just parsed and belong to nobody else, so no copy is needed.
    this.convertSettings(settings, "from");
    return { ...blankElementProps(className, rowId, name), jsonProperties: { styles: settings } };
  }

  /** Converts the element references in a style to GUID rows, or back. References to missing elements are dropped. */
  private convertSettings(settings: Record<string, unknown>, direction: "to" | "from"): void {
    // Changes `settings` in place. Both directions go through the same steps, so a member that is
    // added here is converted on writing and on reading alike.
    const { guids } = this;
    const { excludedElements, scheduleScript } = settings;
    if (excludedElements !== undefined)
      settings.excludedElements =
        direction === "to"
          ? guids.toCompressedGuidRows(excludedElements as CompressedId64Set | Id64String[])
          : guids.fromCompressedGuidRows(excludedElements);
    if (Array.isArray(scheduleScript))
      settings.scheduleScript =
        direction === "to" ? guids.scriptToGuids(scheduleScript) : guids.scriptFromGuids(scheduleScript, false);
    for (const [member, key] of [
      ["subCategoryOvr", "subCategory"],
      ["modelOvr", "modelId"],
      ["planarClipOvr", "modelId"],
    ]) {
      const overrides = settings[member];
      // The filter does two things: `convertMember` rewrites the reference inside the override,
      // and its result tells whether the override stays. With a model whose GUID has row 40,
      // `modelId` becomes "^14". An override that lacks the member stays.
      if (Array.isArray(overrides))
        settings[member] = overrides.filter((override: object) => this.convertMember(override, key, direction));
    }
    // Runs on the list that the filter above has left, so masks of missing models are gone
    // already. The sets inside a mask are converted just when they are compressed text.
    for (const mask of (settings.planarClipOvr ?? []) as Record<string, unknown>[])
      for (const key of ["modelIds", "subCategoryIds", "elementIds"])
        if (typeof mask[key] === "string")
          mask[key] =
            direction === "to" ? guids.toCompressedGuidRows(mask[key]) : guids.fromCompressedGuidRows(mask[key]);
    if (settings.planProjections)
      settings.planProjections = Object.fromEntries(
        Object.entries(settings.planProjections).flatMap(([modelId, projection]) => {
          // The model ids are keys here, not members. Each is put in a small object for
          // `convertMember` to rewrite, and the entry is rebuilt with the new key. An empty list
          // makes `flatMap` drop the entry.
          const key = { modelId };
          return this.convertMember(key, "modelId", direction) ? [[key.modelId, projection]] : [];
        }),
      );
    // Timelines of the store have ids of their own.
    const { renderTimeline } = settings;
    const isOfModel =
      direction === "from" ? isGuidRowString(renderTimeline) : Id64.isValid(renderTimeline as Id64String);
    // A timeline that can't be converted costs the style this one member; the rest of the style is
    // still usable.
    if (isOfModel && !this.convertMember(settings, "renderTimeline", direction)) delete settings.renderTimeline;
  }

  /** Returns whether the member refers to an element that there is. */
  private convertMember(base: object, key: string, direction: "to" | "from"): boolean {
    try {
      if (direction === "to") this.guids.toGuidRowMember(base, key);
      else this.guids.fromGuidRowMember(base, key);
      return true;
    } catch (error) {
      // Only "invalid-member" means a missing element. Other errors, such as a store without a
      // model, must go on; otherwise they would look like missing elements, and the references
      // would be dropped silently.
      if (!ViewStoreError.isError(error, "invalid-member")) throw error;
      return false;
    }
  }

  addTimeline({ timeline, ...arg }: Parameters<ViewStoreWrites["addTimeline"]>[0]): StoreId {
    // `scriptToGuids` builds new timelines, so the caller's script isn't changed.
    const json = JSON.stringify(this.guids.scriptToGuids(timeline));
    return fromRowId(this.addTableRow("timelines", { ...arg, json }));
  }

  getTimeline(arg: RowArg): ElementProps & { readonly script: string } {
    const { id: rowId, name, json } = this.requireRow("timelines", "Timeline", arg);
    // Models that aren't in the current model lose their timelines. `false` keeps the element ids
    // in those that remain.
    const script = this.guids.scriptFromGuids(JSON.parse(json) as RenderScheduleScriptProps, false);
    return { ...blankElementProps("FundoCore:RenderTimeline", rowId, name), script: JSON.stringify(script) };
  }

  // Views

  addView(arg: Parameters<ViewStoreWrites["addView"]>[0]): StoreId {
    const { viewDefinition, group, isPrivate = false, tags, thumbnail } = arg;
    const owner = ownerOf(arg.owner);
    // Tested after `ownerOf`: a signed-in user can add a private view without naming an owner.
    if (isPrivate && owner === undefined) throw noOwner();
    // Without a group, the view goes into the root.
    const groupId = this.requireGroup(group);
    const name = viewDefinition.code.value ?? "";
    checkName(name, "views");
    const { json, modelSel, categorySel, displayStyle } = this.toStoredView(viewDefinition);
    // The table has the same rule, UNIQUE(groupId,name). Asking first gives the caller a
    // "not-unique" error instead of a failed insert. The group is passed as an id, so the name
    // isn't split as a path.
    if (this.findViewIdByName({ name, groupId: fromRowId(groupId) }))
      ViewStoreError.throwError("not-unique", { message: `There is another view "${name}" in the group` });
    const row = this.insert(
      `INSERT INTO views(className,name,json,owner,private,groupId,modelSel,categorySel,displayStyle)
        VALUES(?,?,?,?,?,?,?,?,?)`,
      viewDefinition.classFullName,
      name,
      json,
      owner,
      isPrivate,
      groupId,
      modelSel,
      categorySel,
      displayStyle,
    );
    const viewId = fromRowId(row);
    // Tags and thumbnail refer to the row of the view, so they can be added only after the insert.
    if (tags) this.addTagsToView({ viewId, tags, owner });
    if (thumbnail) this.addOrReplaceThumbnail({ viewId, thumbnail, owner });
    return viewId;
  }

  private toStoredView(viewDefinition: ViewDefinitionProps) {
    // The members below are rewritten or deleted, so this works on a copy.
    const props = structuredClone(viewDefinition) as ViewDefinitionProps & Record<string, unknown>;
    const { modelSelector, categorySelector, displayStyle } = props;
    const modelSel = resolveNavPropId(modelSelector, props.modelSelectorId);
    // The model selector can be missing; the category selector and display style can't, and
    // `verifyRowId` throws for them. All three must be rows of this store.
    const rows = {
      modelSel: modelSel === undefined ? undefined : this.verifyRowId("modelSelectors", modelSel),
      categorySel: this.verifyRowId(
        "categorySelectors",
        resolveNavPropId(categorySelector, props.categorySelectorId) ?? "",
      ),
      displayStyle: this.verifyRowId("displayStyles", resolveNavPropId(displayStyle, props.displayStyleId) ?? ""),
    };
    // When `baseModel` is there, `baseModelId` is left alone, and reading sets it anew. Unlike in
    // a style, a reference that can't be converted isn't dropped here: the error goes to the
    // caller, and nothing of the view is stored.
    if (props.baseModel) this.guids.toGuidRowMember(props.baseModel, "id");
    else this.guids.toGuidRowMember(props, "baseModelId");
    this.guids.toGuidRowMember(viewDetailsOf(props), "acs");
    // Older members name the same rows.
    props.categorySelectorId = fromRowId(rows.categorySel);
    props.displayStyleId = fromRowId(rows.displayStyle);
    if (rows.modelSel !== undefined) props.modelSelectorId = fromRowId(rows.modelSel);
    // The table has them.
    for (const name of ["id", "classFullName", "code", "model", "federationGuid"]) delete props[name];
    // The references are stored twice: in the JSON, where `getViewDefinition` finds them, and as
    // row numbers in columns, for the foreign keys and for `deleteView`.
    return { ...rows, json: JSON.stringify(props) };
  }

  getViewDefinition({ viewId }: { readonly viewId: StoreId }): ViewDefinitionProps {
    const row = toRowId(viewId);
    const { className, name, json } = this.requireView(row);
    // The JSON has no id, class, code or model of its own, since `toStoredView` removed them, so
    // the spread doesn't overwrite those from the row.
    const props: ViewDefinitionProps = { ...blankElementProps(className, fromRowId(row), name), ...JSON.parse(json) };
    if (props.baseModel) {
      this.guids.fromGuidRowMember(props.baseModel, "id");
      // Was stored unconverted, so it is taken from the converted `baseModel`. If the model lacks
      // the element, the line before has thrown.
      props.baseModelId = props.baseModel.id;
    } else this.guids.fromGuidRowMember(props, "baseModelId");
    this.guids.fromGuidRowMember(viewDetailsOf(props), "acs");
    return props;
  }

  updateViewDefinition({ viewId, viewDefinition }: Parameters<ViewStoreWrites["updateViewDefinition"]>[0]): void {
    const row = toRowId(viewId);
    this.requireView(row);
    // Class, name, group and owner in the definition have no effect: `toStoredView` strips class
    // and code, and the statement below doesn't set those columns.
    const { json, modelSel, categorySel, displayStyle } = this.toStoredView(viewDefinition);
    const sql = "UPDATE views SET json=?,modelSel=?,categorySel=?,displayStyle=? WHERE Id=?";
    this.run(sql, json, modelSel, categorySel, displayStyle, row);
  }

  getViewRow(row: RowId): ViewRow | undefined {
    const sql = `SELECT className,name,json,owner,private,groupId,modelSel,categorySel,displayStyle
      FROM views WHERE Id=?`;
    // The indexes follow the order of the columns in the SELECT, so the two must be changed
    // together.
    return this.select(sql, [row], (found) => ({
      className: found.getValueString(0),
      name: found.getValueString(1),
      json: found.getValueString(2),
      owner: found.getValueStringMaybe(3),
      isPrivate: found.getValueBoolean(4),
      groupId: found.getValueInteger(5),
      modelSel: found.getValueIntegerMaybe(6),
      categorySel: found.getValueInteger(7),
      displayStyle: found.getValueInteger(8),
    }))[0];
  }

  private requireView(row: RowId): ViewRow {
    return this.getViewRow(row) ?? ViewStoreError.throwError("not-found", { message: "View not found" });
  }

  getViewInfo({ viewId }: { readonly viewId: StoreId | RowId }): StoredViewInfo | undefined {
    const row = toRowId(viewId);
    const view = this.getViewRow(row);
    if (!view) return undefined;
    const { owner, className, name, isPrivate, modelSel } = view;
    const tags = this.getTagsForView(row);
    // Optional members are left out when there is no value: spreading `false` adds nothing.
    return {
      id: fromRowId(row),
      className,
      name,
      isPrivate,
      groupId: fromRowId(view.groupId),
      categorySelectorId: fromRowId(view.categorySel),
      displayStyleId: fromRowId(view.displayStyle),
      ...(owner !== undefined && { owner }),
      ...(modelSel !== undefined && { modelSelectorId: fromRowId(modelSel) }),
      ...(tags && { tags }),
    };
  }

  /**
   * The query must have one parameter and give the Id of a view in its first column.
   */
  private getViewInfos(sql: string, value: SqlValue): StoredViewInfo[] {
    const rows = this.select(sql, [value], (found) => found.getValueInteger(0));
    return rows.map((viewId) => this.getViewInfo({ viewId })).filter((info) => info !== undefined);
  }

  findViewsByOwner({ owner }: { readonly owner: string }): StoredViewInfo[] {
    return this.getViewInfos("SELECT Id FROM views WHERE owner=? ORDER BY Id", owner);
  }

  /** Without a group, the name can begin with the path of one. Returns 0 when there is no such view. */
  findViewIdByName({ name, groupId }: { readonly name: string; readonly groupId?: string }): RowId {
    // "Plans/Roof/North" is split at the last slash, at 10: the group is "Plans/Roof", the name
    // "North". Without a slash, or with `groupId`, the value is -1, and the slice below keeps the
    // whole name.
    const slash = groupId === undefined ? name.lastIndexOf("/") : -1;
    const group = this.findViewGroup(groupId ?? name.slice(0, Math.max(slash, 0)));
    // A group that wasn't found is 0, which no view has, so the result is 0 too.
    return this.findRow("SELECT Id FROM views WHERE name=? AND groupId=?", name.slice(slash + 1), group);
  }

  getViewByName(arg: { readonly name: string; readonly groupId?: string }): StoredViewInfo | undefined {
    // For 0 there is no row, and the result is `undefined`.
    return this.getViewInfo({ viewId: this.findViewIdByName(arg) });
  }

  updateViewShared({ viewId, isShared, owner }: Parameters<ViewStoreWrites["updateViewShared"]>[0]): void {
    const row = toRowId(viewId);
    this.requireView(row);
    const newOwner = ownerOf(owner);
    if (!isShared && newOwner === undefined) throw noOwner();
    // The owner is written in both cases, so sharing a view can change its owner as well.
    this.run("UPDATE views SET private=?,owner=? WHERE Id=?", !isShared, newOwner, row);
  }

  /** What only this view used goes with it. */
  deleteView({ viewId }: { readonly viewId: StoreId }): void {
    const row = toRowId(viewId);
    // Read before the delete, because the references are gone with the row.
    const { categorySel, modelSel, displayStyle } = this.requireView(row);
    this.run("DELETE FROM views WHERE Id=?", row);
    // Comes after the delete, since the view's own references would otherwise still count as a
    // use. A selector or style goes when it has no name and no other view uses it; one with a name
    // can still be found by it, and stays. Tags aren't cleaned up.
    for (const [table, column, part] of [
      ["categorySelectors", "categorySel", categorySel],
      ["modelSelectors", "modelSel", modelSel],
      ["displayStyles", "displayStyle", displayStyle],
    ] as const)
      if (part !== undefined)
        this.run(
          `DELETE FROM ${table} WHERE Id=?1 AND coalesce(name,'')='' AND NOT EXISTS(SELECT 1 FROM views WHERE ${column}=?1)`,
          part,
        );
  }

  // Thumbnails and tags

  addOrReplaceThumbnail({ viewId, thumbnail, owner }: Parameters<ViewStoreWrites["addOrReplaceThumbnail"]>[0]): void {
    const row = toRowId(viewId);
    this.requireView(row);
    const { format, height, width, image } = thumbnail;
    // The Id is that of the view, so a second thumbnail replaces the first, along with its owner.
    const sql = "REPLACE INTO thumbnails(Id,json,owner,data) VALUES(?,?,?,?)";
    // Only the image goes into the blob; `getThumbnail` joins it with the JSON again.
    this.run(sql, row, JSON.stringify({ format, height, width }), ownerOf(owner), image);
  }

  getThumbnail({ viewId }: { readonly viewId: StoreId }): ThumbnailProps | undefined {
    return this.select("SELECT json,data FROM thumbnails WHERE Id=?", [toRowId(viewId)], (found) => ({
      ...JSON.parse(found.getValueString(0)),
      image: found.getValueBlob(1),
    }))[0];
  }

  /** `undefined` for a view without tags. */
  getTagsForView(row: RowId): string[] | undefined {
    const sql = "SELECT t.name FROM tags t JOIN taggedViews v ON v.tagId=t.Id WHERE v.viewId=? ORDER BY t.name";
    const names = this.select(sql, [row], (found) => found.getValueString(0));
    return names.length > 0 ? names : undefined;
  }

  addTagsToView({ viewId, tags, owner }: Parameters<ViewStoreWrites["addTagsToView"]>[0]): void {
    const row = toRowId(viewId);
    this.requireView(row);
    for (const name of tags) {
      // A tag is made at its first use. One that exists keeps its owner, whoever uses it next.
      const tag = this.getRowId("tags", { name }) || this.addTableRow("tags", { name, json: "{}", owner });
      // Adding a tag that the view has already changes nothing.
      this.run("INSERT INTO taggedViews(viewId,tagId) VALUES(?,?) ON CONFLICT DO NOTHING", row, tag);
    }
  }

  findViewsByTag({ tag }: { readonly tag: string }): StoredViewInfo[] {
    const sql = "SELECT v.viewId FROM taggedViews v JOIN tags t ON v.tagId=t.Id WHERE t.name=? ORDER BY v.viewId";
    return this.getViewInfos(sql, tag);
  }

  // Groups

  addViewGroup({ name, parentId, owner }: Parameters<ViewStoreWrites["addViewGroup"]>[0]): StoreId {
    checkName(name, "viewGroups");
    const sql = "INSERT INTO viewGroups(name,owner,parent,json) VALUES(?,?,?,'{}')";
    // `requireGroup` throws before anything is inserted. A second group of the same name under one
    // parent is refused by UNIQUE(parent,name).
    return fromRowId(this.insert(sql, name, ownerOf(owner), this.requireGroup(parentId)));
  }

  /** Finds a view group by path or id. Returns 0 when a part of the path is missing. */
  findViewGroup(pathOrId: string): RowId {
    // An id without a row throws here, while a path without a group gives 0.
    if (pathOrId.startsWith("@")) return this.verifyRowId("viewGroups", pathOrId);
    let group = defaultViewGroupId;
    for (const name of pathOrId.split("/")) {
      // Empty parts are skipped: "/Plans//Roof" is the same as "Plans/Roof", and a path with no
      // names in it is the root.
      if (name) group = this.getViewGroupByName(name, group);
      if (group === 0) return 0;
    }
    return group;
  }

  private requireGroup(pathOrId = ""): RowId {
    // Turns the 0 of a missing path into an error, for callers that can't go on without a group.
    return this.findViewGroup(pathOrId) || ViewStoreError.throwError("not-found", { message: "View group not found" });
  }

  getViewGroupByName(name: string, parent: RowId): RowId {
    // Leaves out the root, which is its own parent. Without this, the path "Root" would lead back
    // to the root.
    const sql = "SELECT Id FROM viewGroups WHERE name=? AND parent=? AND Id<>?";
    return this.findRow(sql, name, parent, defaultViewGroupId);
  }

  getViewGroups({ parent = "" }: { readonly parent?: string }): { readonly id: StoreId; readonly name: string }[] {
    const sql = "SELECT Id,name FROM viewGroups WHERE parent=? AND Id<>? ORDER BY name";
    // A parent path that doesn't exist gives 0 and so an empty list.
    return this.select(sql, [this.findViewGroup(parent), defaultViewGroupId], (found) => ({
      id: fromRowId(found.getValueInteger(0)),
      name: found.getValueString(1),
    }));
  }

  getViewGroupInfo({ groupId = "" }: { readonly groupId?: string }): ViewGroupInfo | undefined {
    const row = this.findViewGroup(groupId);
    return this.select("SELECT name,defaultViewId,parent FROM viewGroups WHERE Id=?", [row], (found) => {
      const defaultView = found.getValueIntegerMaybe(1);
      // For the root, `parent` equals `id`; code that walks upwards must stop there.
      return {
        id: fromRowId(row),
        name: found.getValueString(0),
        parent: fromRowId(found.getValueInteger(2)),
        ...(defaultView !== undefined && { defaultView: fromRowId(defaultView) }),
      };
    })[0];
  }

  changeDefaultViewId({ defaultView, group }: Parameters<ViewStoreWrites["changeDefaultViewId"]>[0]): void {
    const row = toRowId(defaultView);
    const { groupId } = this.requireView(row);
    const wanted = this.requireGroup(group);
    // Keeps the default of a group among its own views; a view in a subgroup doesn't count.
    // Without `group`, the view must be in the root itself.
    if (groupId !== wanted) ViewStoreError.throwError("not-found", { message: "View is not in the specified group" });
    this.run("UPDATE viewGroups SET defaultViewId=? WHERE Id=?", row, wanted);
  }
}

/** The signed-in user, if there is one; the `owner` that a page sends isn't trusted then. */
function ownerOf(owner: string | undefined): string | undefined {
  // Without an activity or a user in it, the given owner counts.
  return RpcTrace.currentActivity?.user || owner;
}

function noOwner(): Error {
  return ViewStoreError.create("no-owner", { message: "owner must be defined for private views" });
}

/** "/" stands between the names of a path, and "@" before an id. */
function checkName(name: string, table: string): void {
  if (name.trim() === "" || (/^@|\//.test(name) && (table === "views" || table === "viewGroups")))
    ViewStoreError.throwError("invalid-value", { message: `"${name}" can't be a name in ${table}` });
}

function blankElementProps(classFullName: string, rowId: StoreId, name = ""): ElementProps {
  // Stored objects have no code of their own, so the name becomes the value of an otherwise empty
  // one.
  const code = { ...Code.createEmpty().toJSON(), value: name };
  return { classFullName, id: rowId, model: Varnix.repositoryModelId, code };
}

function viewDetailsOf({ jsonProperties }: ViewDefinitionProps): object | undefined {
  const viewDetails = jsonProperties?.viewDetails;
  // Returns the object itself, not a copy: the callers convert `acs` in it, and that must change
  // the view they hold.
  return JsonUtils.isObject(viewDetails) ? viewDetails : undefined;
}
