/*
 * Reads field values for given instances and returns them by id. Own properties are queried class
 * by class and related instances path by path, all as tables of rows with a description of their
 * columns. The navigation values of all tables are then resolved together, before writers turn
 * rows into raw and display values. Own rows create the records, and related rows are attached to
 * them afterwards as nested records.
 */
import { entoSql, joinTexts, type QueryText, writeName } from "#backend/presentation/queries/entoSql.ts";
import { followPath } from "#backend/presentation/queries/followPath.ts";
import { type InstanceSet, selectIds, writeFrom } from "#backend/presentation/queries/InstanceSet.ts";
import { type QueriedModel, writeClass } from "#backend/presentation/queries/QueriedModel.ts";
import type { DisplayValueProps, ValueProps } from "#common/presentation/ContentProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import type { SchemaViewProperty } from "#schema/view/SchemaViewProperty.ts";
import type { ContentFields, RelatedField } from "./ContentFields.ts";
import type { PropertyField } from "./createFields.ts";
import { NavigationTargets } from "./NavigationTargets.ts";
import type { ValueWriters } from "./ValueWriters.ts";

/** The instances that records are made of: some of one root class. */
export interface RecordInstances {
  readonly root: SchemaViewClass;
  /** The ids by the full names of the classes. */
  readonly idsByClass: ReadonlyMap<string, readonly Id64String[]>;
}

/** The values of a record by the names of fields. */
export interface RecordValues {
  /**
   * Both objects have the same keys: a field is written to both or left out of both.
   */
  readonly values: Record<string, ValueProps>;
  readonly displayValues: Record<string, DisplayValueProps>;
}

/** Reads what some instances have in some fields, by their ids. Instances that are gone have no entry. */
export async function readRecords(
  model: QueriedModel,
  writers: ValueWriters,
  { root, idsByClass }: RecordInstances,
  { properties, related }: Pick<ContentFields, "properties" | "related">,
): Promise<ReadonlyMap<Id64String, RecordValues>> {
  // One set of all ids, whatever their class, is the starting point for every related path.
  const set = selectIds(root, [...idsByClass.values()].flat());
  const [ownTables, relatedTables] = await Promise.all([
    Promise.all(Array.from(idsByClass, ([className, ids]) => readOwnRows(model, className, ids, properties))),
    Promise.all(related.map((field) => readRelatedRows(model, set, field))),
  ]);
  // Values from every table are collected before the single read, which has to finish before any
  // row is written, since the row writers are given these targets.
  const targets = new NavigationTargets();
  for (const { columns, rows } of [...ownTables, ...relatedTables])
    for (const { property, index } of columns)
      targets.add(
        property,
        rows.map((row) => row[index]),
      );
  await targets.read(model);
  const records = new Map<Id64String, RecordValues>();
  // Own tables go first, because the loop over the related ones only adds to records that exist.
  for (const table of ownTables) {
    const write = await createRowWriter(writers, table, targets);
    for (const row of table.rows) records.set(row[0], write(row));
  }
  for (const [index, table] of relatedTables.entries()) {
    const write = await createRowWriter(writers, table, targets);
    // `relatedTables` was made from `related` in the same order, so the index finds the field of
    // each table.
    const { props, related: target } = related[index];
    // Grouping keeps the order of the rows, so the nested records stay sorted by id as the query
    // returned them.
    for (const [origin, rows] of Map.groupBy(table.rows, ([id]) => id)) {
      const record = records.get(origin);
      // The tables come from separate queries, so an instance may have related rows and yet no row
      // of its own.
      if (!record) continue;
      // A record with no related instances gets no entry for this field, not an empty list.
      record.values[props.name] = rows.map((row) => {
        // The second place of a related row is the id of the related instance; the first is that
        // of the record it belongs to.
        const primaryKeys = [{ className: target.className, id: String(row[1]) }];
        return { primaryKeys, ...write(row), mergedFieldNames: [] };
      });
    }
  }
  return records;
}

/** Rows of instances of one class. They begin with the id of the record, then have what `columns` says. */
interface RowTable {
  readonly rows: readonly (readonly [Id64String, ...unknown[]])[];
  readonly columns: readonly TableColumn[];
}

interface TableColumn {
  readonly fieldName: string;
  readonly property: SchemaViewProperty;
  /** The place of its values in the rows. */
  readonly index: number;
}

async function readOwnRows(
  model: QueriedModel,
  className: string,
  ids: readonly Id64String[],
  fields: readonly PropertyField[],
): Promise<RowTable> {
  // Place 0 is taken by the id of the record, so the columns start at 1.
  const columns = findColumns(fields, className, 1);
  const entoClass = model.schemas.findClass(className);
  // Without columns the select list would end in a comma, so the rows are made from the ids alone.
  if (columns.length === 0 || !entoClass) return { columns, rows: ids.map((id) => [id]) };
  const set = selectIds(entoClass, ids);
  // The query is limited to exactly this class, because its columns were chosen for it; instances
  // of subclasses are read under their own class names.
  const query = entoSql`SELECT this.EntoInstanceId, ${writeColumns(columns)} ${writeFrom(set, { onlyClass: entoClass })}`;
  return { columns, rows: await model.query(query) };
}

/** The rows begin with the id of the record and that of the related instance. */
async function readRelatedRows(
  model: QueriedModel,
  set: InstanceSet,
  { related: { specification, className }, fields }: RelatedField,
): Promise<RowTable> {
  // Two ids come before the columns, so they start at 2.
  const columns = findColumns(fields, className, 2);
  const end = followPath(model, set, specification.path);
  const entoClass = model.schemas.findClass(className);
  if (!end || !entoClass) return { columns, rows: [] };
  // An instance that can be reached from the same origin in several ways would appear more than
  // once without the inner `DISTINCT`.
  const query = entoSql`SELECT pair.origin, this.EntoInstanceId, ${writeColumns(columns)}
    FROM (SELECT DISTINCT origin, id FROM (${end.pairs})) pair JOIN ONLY ${writeClass(entoClass)} this ON this.EntoInstanceId=pair.id ORDER BY pair.id`;
  return { columns, rows: await model.query(query) };
}

/** `start` is the place of the first one in the rows. */
function findColumns(fields: readonly PropertyField[], className: string, start: number): TableColumn[] {
  // Fields that the class lacks are dropped before the places are given. If it has the first and
  // third of three fields and `start` is 1, they get places 1 and 2, without a gap.
  return fields
    .flatMap(({ props, properties }) => {
      const property = properties.get(className);
      return property ? [{ fieldName: props.name, property }] : [];
    })
    .map((column, index) => ({ ...column, index: start + index }));
}

/**
 * The names must be written in the order of `columns`, as `index` counts on it when the rows are
 * read.
 */
function writeColumns(columns: readonly TableColumn[]): QueryText {
  return joinTexts(
    columns.map(({ property }) => entoSql`this.${writeName(property.name)}`),
    ", ",
  );
}

async function createRowWriter(
  writers: ValueWriters,
  { columns }: RowTable,
  targets: NavigationTargets,
): Promise<(row: readonly unknown[]) => RecordValues> {
  // The writers are prepared once for each column and then serve every row of the table.
  const writeValues = await Promise.all(columns.map(({ property }) => writers.createWriter(property, targets)));
  return (row) => {
    const values: RecordValues["values"] = {};
    const displayValues: RecordValues["displayValues"] = {};
    for (let i = 0; i < columns.length; i++) {
      // `i` counts the columns, while `index` also counts the ids in front of them.
      const { fieldName, index } = columns[i];
      const written = writeValues[i](row[index]);
      // A value for which nothing is written leaves no key, so the field is absent from the record
      // instead of null.
      if (!written) continue;
      values[fieldName] = written.value;
      displayValues[fieldName] = written.displayValue;
    }
    return { values, displayValues };
  };
}
