import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { ClassModel, FileSchemas, PropertyModel } from "#native/schema/FileSchemas.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import { toColumnValue, toId, toJsonText, unfit, writePoint } from "./columnValues.ts";
import { toListText } from "./listValues.ts";
import {
  boxColumns,
  isGeometryPart,
  partTable,
  placement2dColumns,
  placement3dColumns,
  writeBox3d,
  writePlacement2d,
  writePlacement3d,
} from "./placementColumns.ts";

/** A member of an instance's row, and the columns of one table that keep it. */
export interface Field {
  readonly key: string;
  readonly table: string;
  readonly columns: readonly string[];
  readonly property?: PropertyModel;
  /** Puts a value that isn't null into `values` from `at` on, a column each. Throws when it doesn't fit. */
  readonly write: (value: unknown, values: unknown[], at: number) => void;
}

const geometric3d = "fundo_GeometricElement3d";
const geometric2d = "fundo_GeometricElement2d";
const writeModel: Field["write"] = (value, values, at) => {
  const id = referredId(value);
  if (id !== undefined) values[at] = toId("model", id);
};

/** Fields that represent several columns, or repeat one, by the table that has them. */
const composedFields: readonly Field[] = [
  { key: "placement", table: geometric3d, columns: placement3dColumns, write: writePlacement3d.bind(0, "placement") },
  { key: "placement", table: geometric2d, columns: placement2dColumns, write: writePlacement2d.bind(0, "placement") },
  { key: "bbox", table: partTable, columns: boxColumns, write: writeBox3d.bind(0, "bbox") },
  { key: "model", table: geometric3d, columns: ["ModelId"], write: writeModel },
  { key: "model", table: geometric2d, columns: ["ModelId"], write: writeModel },
];

/** All that can be written of an instance but its geometry, which has a table to itself. */
export function createFields(entoClass: ClassModel, schemas: FileSchemas): Field[] {
  const composed = composedFields.filter(
    ({ key, table }) => entoClass.tables.includes(table) && (key !== "bbox" || isGeometryPart(entoClass)),
  );
  const isComposed = (table: string, column: string) =>
    composed.some((field) => field.table === table && field.columns.includes(column));
  const own: Field[] = [];
  for (const property of entoClass.properties.values()) {
    const [first] = property.columns;
    if (!first || !entoClass.tables.includes(first.table) || isComposed(first.table, first.name)) continue;
    // When a row was written last is up to the file.
    if (property.name === "LastMod" && property.definedBy.schema.name === "FundoCore") continue;
    const key = EntoJsNames.toJsName(property.name);
    const columns = property.columns.map(({ name }) => name);
    own.push({ key, table: first.table, columns, property, write: createWriter(key, property, schemas) });
  }
  return [...own, ...composed];
}

function createWriter(key: string, property: PropertyModel, schemas: FileSchemas): Field["write"] {
  const { kind, columns } = property;
  if (kind === PropertyKind.Navigation) return createNavigationWriter(key, property, schemas);
  if (kind === PropertyKind.Struct) return createStructWriter(key, property, schemas);
  if (columns.length > 1) {
    const size = columns.length === 2 ? 2 : 3;
    return (value, values, at) => writePoint(key, value, size, values, at);
  }
  const [{ storage }] = columns;
  if (storage === "json")
    return (value, values, at) => {
      values[at] = toListText(key, property, value);
    };
  if (property.extendedTypeName?.toLowerCase() === "json")
    return (value, values, at) => {
      values[at] = toJsonText(key, value);
    };
  return (value, values, at) => {
    values[at] = toColumnValue(key, storage, value);
  };
}

/** Takes a bare id too. Without a class name, the relationship is the one that the property was made for. */
function createNavigationWriter(key: string, property: PropertyModel, schemas: FileSchemas): Field["write"] {
  const { relationship, columns } = property;
  const classIds = new Map<string, number>();
  const findRelationship = (name: string): number => {
    let id = classIds.get(name);
    if (id === undefined) {
      id = schemas.findClassByFullName(name)?.id;
      if (id === undefined || !relationship?.descendants.has(id))
        throw new CorvaneError(VarnixStatus.BadArg, `"${key}" doesn't follow a relationship "${name}"`);
      classIds.set(name, id);
    }
    return id;
  };
  return (value, values, at) => {
    const text = referredId(value);
    if (text === undefined) return;
    const id = toId(key, text);
    values[at] = id;
    if (columns.length === 1) return;
    const relClassName = typeof value === "object" && value !== null && "relClassName" in value && value.relClassName;
    if (id === null) values[at + 1] = null;
    else values[at + 1] = relClassName ? findRelationship(String(relClassName)) : (relationship?.id ?? null);
  };
}

/** What a navigation value or a bare id points at. `undefined` for a value without an id. */
function referredId(value: unknown): unknown {
  return typeof value === "object" && value !== null && "id" in value ? value.id : value;
}

/** Members go by their names in records; those that are left out have no value. */
function createStructWriter(key: string, { members = [] }: PropertyModel, schemas: FileSchemas): Field["write"] {
  let width = 0;
  const writers = members.map((member) => {
    const memberKey = EntoJsNames.toJsName(member.name);
    const start = width;
    width += member.columns.length;
    return { key: memberKey, start, write: createWriter(`${key}.${memberKey}`, member, schemas) };
  });
  return (value, values, at) => {
    if (typeof value !== "object" || value === null) throw unfit(key, value, "a record");
    const struct = value as Record<string, unknown>;
    values.fill(null, at, at + width);
    for (const { key: memberKey, start, write } of writers) {
      const member = struct[memberKey];
      if (member !== undefined && member !== null) write(member, values, at + start);
    }
  };
}
