import { quote } from "#native/sqlite/quote.ts";
import { PropertyKind } from "#schema/PropertyKind.ts";
import type { FileSchemas } from "./FileSchemas.ts";
import { findNavigationTarget, type NavigationTarget } from "./navigationTargets.ts";

/** A column in which a navigation property keeps the id of an instance. */
export interface ReferenceColumn {
  readonly table: string;
  readonly column: string;
  /** The property's name: "Category". */
  readonly name: string;
  readonly target: NavigationTarget;
  /** The ids of the classes whose instances have this property. */
  readonly classIds: ReadonlySet<number>;
  /** Whether other classes keep another reference in the same column. */
  readonly isShared: boolean;
}

/** The columns of all navigation properties of stored entity classes, those from mixins included. */
export function findReferenceColumns(schemas: FileSchemas): ReferenceColumn[] {
  const found = new Map<string, ReferenceColumn & { readonly classIds: Set<number> }>();
  const targets = new Map<number, NavigationTarget | undefined>();
  for (const schema of schemas.schemas)
    for (const entoClass of schema.classes.values()) {
      if (entoClass.kind !== "Entity" || entoClass.tables.length === 0) continue;
      for (const property of entoClass.properties.values()) {
        const column = property.columns.at(0);
        if (property.kind !== PropertyKind.Navigation || !column) continue;
        if (!targets.has(property.id)) targets.set(property.id, findNavigationTarget(schemas, property));
        const target = targets.get(property.id);
        if (!target) continue;
        const key = `${column.table} ${column.name} ${target.table} ${target.classNames}`;
        const known = found.get(key);
        if (known) known.classIds.add(entoClass.id);
        else
          found.set(key, {
            table: column.table,
            column: column.name,
            name: property.name,
            target,
            classIds: new Set([entoClass.id]),
            isShared: false,
          });
      }
    }
  const columns = [...found.values()];
  return columns.map((one) => ({
    ...one,
    isShared: columns.some((other) => other !== one && other.table === one.table && other.column === one.column),
  }));
}

/**
 * The SQL condition that a row of `alias` keeps this reference in the column. An element without a code value has no
 * code, so the scope that is stored with it counts for nothing.
 */
export function holdsReference({ table, column, classIds, isShared }: ReferenceColumn, alias: string): string {
  const conditions = [`${alias}.${quote(column)} IS NOT NULL`];
  if (isShared) conditions.push(`${alias}.EntoClassId IN (${[...classIds].join()})`);
  if (table === "fundo_Element" && column === "CodeScopeId") conditions.push(`${alias}.CodeValue IS NOT NULL`);
  return conditions.join(" AND ");
}
