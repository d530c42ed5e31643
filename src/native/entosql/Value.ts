import type { Literal } from "#native/entosql/syntax/SyntaxTree.ts";
import type { PropertyModel, Storage } from "#native/schema/FileSchemas.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import type { ParameterUse, Sql } from "./Sql.ts";

/**
 * What a value is. `computed`: whatever SQLite says. A point has a column for each coordinate, a `navigation` value
 * one for the id and one for the relationship's class id, an `instance` its id and class id, a `struct` those of its
 * members; all others have one.
 */
export type Shape = "computed" | Storage | "point2d" | "point3d" | "navigation" | "struct" | "instance";

export interface ValueType {
  readonly shape: Shape;
  /** The property that the value was read from. */
  readonly property?: PropertyModel;
  /** The alias of the attached file that it was read from; empty for the main file. */
  readonly space: string;
}

/** A value of a query: its type, and the SQL of each of its columns. */
export interface Value {
  readonly type: ValueType;
  readonly columns: readonly Sql[];
  /** Set when the value is nothing but a parameter or a literal: what it is compared with decides what it means. */
  readonly parameter?: ParameterUse;
  readonly literal?: Literal;
}

export const computedType: ValueType = { shape: "computed", space: "" };

export function computed(...sql: Sql[]): Value {
  return { type: computedType, columns: [sql] };
}

export function typeOfProperty(property: PropertyModel, space: string): ValueType {
  return { shape: shapeOfProperty(property), property, space };
}

function shapeOfProperty({ kind, columns }: PropertyModel): Shape {
  if (kind === PropertyKind.Navigation) return "navigation";
  if (kind === PropertyKind.Struct) return "struct";
  if (columns.length > 1) return columns.length === 2 ? "point2d" : "point3d";
  return columns[0]?.storage ?? "computed";
}

/** The value for a result, in which the length means bytes that are larger. SQLite doesn't read them for that. */
export function limitBytes(value: Value, largest: number): Value {
  const { shape } = value.type;
  if (shape !== "binary" && shape !== "geometry") return value;
  const [bytes] = value.columns;
  const length: Sql = ["octet_length(", bytes, ")"];
  return { ...value, columns: [["iif(", length, `>${largest},`, length, ",", bytes, ")"]] };
}

/** The number of columns that a value takes in an SQL result. */
export function widthOf({ shape, property }: ValueType): number {
  switch (shape) {
    case "point3d":
      return 3;
    case "point2d":
    case "navigation":
    case "instance":
      return 2;
    case "struct":
      return (property?.members ?? []).reduce((sum, member) => sum + widthOf(typeOfProperty(member, "")), 0);
    default:
      return 1;
  }
}

/** A coordinate of a point, the id or relationship class of a navigation value, or a member of a struct. */
export function memberOf({ type, columns }: Value, name: string): Value | undefined {
  const { shape, property, space } = type;
  const lowerName = name.toLowerCase();
  const part = (index: number, partShape: Shape): Value => ({
    type: { shape: partShape, space, ...(property && { property }) },
    columns: [columns[index]],
  });
  if (shape === "point2d" || shape === "point3d") {
    const index = "xyz".indexOf(lowerName);
    return lowerName.length === 1 && index >= 0 && index < columns.length ? part(index, "double") : undefined;
  }
  if (shape === "navigation") {
    if (lowerName === "id") return part(0, "id");
    return lowerName === "relentoclassid" ? part(1, "classId") : undefined;
  }
  if (shape !== "struct") return undefined;
  let start = 0;
  for (const member of property?.members ?? []) {
    const memberType = typeOfProperty(member, space);
    const end = start + widthOf(memberType);
    if (member.name.toLowerCase() === lowerName) return { type: memberType, columns: columns.slice(start, end) };
    start = end;
  }
  return undefined;
}

/** Whether the values of both types are read in the same way. */
export function isSameType(a: ValueType, b: ValueType): boolean {
  return a.shape === b.shape && a.space === b.space && (a.shape !== "struct" || a.property === b.property);
}
