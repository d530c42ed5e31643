import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { SQLiteDb } from "#backend/sqlite/SQLiteDb.ts";
import { ViewStoreError } from "#common/errors/ViewStoreError.ts";
import type { ModelTimelineProps, RenderScheduleScriptProps } from "#common/schedule/RenderScheduleProps.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";

/** The row of a table, by its number. */
export type RowId = number;
type ElementIds = CompressedId64Set | Iterable<Id64String>;

const guidRowPrefix = "^";
const radix = 36;

export const guidRowToString = (row: RowId): string => guidRowPrefix + row.toString(radix);
export const isGuidRowString = (value: unknown): value is string =>
  typeof value === "string" && value.startsWith(guidRowPrefix);

/** The number in the text of a row; `undefined` when the text has none. */
export function parseRow(text: string): RowId | undefined {
  const digits = text.slice(1);
  return /^[0-9a-z]{1,10}$/.test(digits) ? Number.parseInt(digits, radix) : undefined;
}

/**
 * Lets a store refer to elements of a model by their GUIDs: copies of the model may have other ids for them. Each GUID is
 * in the store once, and goes by its row.
 */
export class GuidRows {
  private readonly db: SQLiteDb;
  private readonly getVarnix: () => VarnixDb;

  constructor(db: SQLiteDb, getVarnix: () => VarnixDb) {
    this.db = db;
    this.getVarnix = getVarnix;
  }

  /** Returns the row of a GUID, which is added when it is new. */
  addGuid(guid: GuidString): RowId {
    const known = this.db.withPreparedSqliteStatement("SELECT Id FROM guids WHERE guid=?", (statement) => {
      statement.bindGuid(1, guid);
      return statement.nextRow() ? statement.getValueInteger(0) : undefined;
    });
    return (
      known ??
      this.db.withPreparedSqliteStatement("INSERT INTO guids(guid) VALUES(?)", (statement) => {
        statement.bindGuid(1, guid);
        statement.stepForWrite();
        return Number(this.db.nativeDb.connection.readRow("SELECT last_insert_rowid()")?.[0]);
      })
    );
  }

  iterateGuids(rows: Iterable<RowId>, callback: (guid: GuidString, row: RowId) => void): void {
    for (const row of rows) {
      const guid = this.db.withPreparedSqliteStatement("SELECT guid FROM guids WHERE Id=?", (statement) => {
        statement.bindInteger(1, row);
        return statement.nextRow() ? statement.getValueGuid(0) : undefined;
      });
      if (guid !== undefined) callback(guid, row);
    }
  }

  /** `undefined` for an element without a GUID. */
  toGuidRow(elementId: Id64String | undefined): RowId | undefined {
    if (elementId === undefined) return undefined;
    const guid = this.getVarnix().elements.tryGetElementProps(elementId)?.federationGuid;
    return guid === undefined ? undefined : this.addGuid(guid);
  }

  /** `undefined` when the model doesn't have the element. */
  fromGuidRow(row: RowId): Id64String | undefined {
    let id: Id64String | undefined;
    this.iterateGuids([row], (guid) => {
      id = this.getVarnix().elements.tryGetElementProps(guid)?.id;
    });
    return id;
  }

  /** Elements without a GUID are left out. */
  toCompressedGuidRows(ids: ElementIds): CompressedId64Set {
    const rows: Id64String[] = [];
    for (const id of typeof ids === "string" ? CompressedId64Set.iterable(ids) : ids) {
      const row = this.toGuidRow(id);
      if (row !== undefined) rows.push(Id64.fromLocalAndBriefcaseIds(row, 0));
    }
    return CompressedId64Set.sortAndCompress(rows);
  }

  iterateCompressedGuidRows(rows: unknown, callback: (id: Id64String) => void): void {
    if (typeof rows !== "string") return;
    for (const row of CompressedId64Set.iterable(rows)) {
      const id = this.fromGuidRow(Id64.getLocalId(row));
      if (id !== undefined) callback(id);
    }
  }

  fromCompressedGuidRows(rows: unknown): CompressedId64Set {
    const ids: Id64String[] = [];
    this.iterateCompressedGuidRows(rows, (id) => ids.push(id));
    return CompressedId64Set.sortAndCompress(ids);
  }

  /** Puts the row in place of an element id. */
  toGuidRowMember(base: object | undefined, memberName: string): void {
    const values = base as Record<string, unknown> | undefined;
    const value = values?.[memberName];
    if (!values || value === undefined) return;
    if (isGuidRowString(value)) {
      let isThere = false;
      this.iterateGuids([parseRow(value) ?? 0], () => {
        isThere = true;
      });
      if (!isThere) ViewStoreError.throwError("invalid-member", { message: `${memberName} id does not exist` });
      return;
    }
    const row = typeof value === "string" ? this.toGuidRow(value) : undefined;
    if (row === undefined) throw invalidMember(memberName, value);
    values[memberName] = guidRowToString(row);
  }

  /** Puts the element id back in its place. */
  fromGuidRowMember(base: object | undefined, memberName: string): void {
    const values = base as Record<string, unknown> | undefined;
    const value = values?.[memberName];
    if (!values || value === undefined) return;
    const id = isGuidRowString(value) ? this.fromGuidRow(parseRow(value) ?? 0) : undefined;
    if (id === undefined) throw invalidMember(memberName, value);
    values[memberName] = id;
  }

  /** Leaves out the timelines of models that have no GUID. */
  scriptToGuids(script: RenderScheduleScriptProps): RenderScheduleScriptProps {
    return mapScript(
      script,
      (modelId) => this.toGuidRowText(modelId),
      (ids) => this.toCompressedGuidRows(ids),
    );
  }

  private toGuidRowText(elementId: Id64String): string | undefined {
    const row = this.toGuidRow(elementId);
    return row === undefined ? undefined : guidRowToString(row);
  }

  /** Leaves out the timelines of models that aren't there. Element ids take long, and can be left out too. */
  scriptFromGuids(script: RenderScheduleScriptProps, omitElementIds: boolean): RenderScheduleScriptProps {
    return mapScript(
      script,
      (modelId) => this.fromGuidRow(parseRow(modelId) ?? 0),
      (rows) => (omitElementIds ? "" : this.fromCompressedGuidRows(rows)),
    );
  }
}

function invalidMember(memberName: string, value: unknown): Error {
  return ViewStoreError.create("invalid-member", { message: `invalid ${memberName}: ${value} ` });
}

function mapScript(
  script: RenderScheduleScriptProps,
  mapModel: (modelId: string) => string | undefined,
  mapElements: (ids: ElementIds) => CompressedId64Set,
): RenderScheduleScriptProps {
  const timelines: ModelTimelineProps[] = [];
  for (const timeline of script) {
    const modelId = mapModel(timeline.modelId);
    if (modelId === undefined) continue;
    const elementTimelines = timeline.elementTimelines.map((elements) =>
      elements.elementIds === undefined ? elements : { ...elements, elementIds: mapElements(elements.elementIds) },
    );
    timelines.push({ ...timeline, modelId, elementTimelines });
  }
  return timelines;
}
