/*
 * Compares the catalog as it was with the catalog as it will be, and throws an `EntoSchemaError`
 * at the first difference that stored data would not survive. `check` takes the known items of one
 * schema, finds the successor of each by full name and hands classes, enumerations and units to
 * their own checks. A class or property may disappear only when the read version rises, and
 * queries on the file's tables then look for rows or values that still need it. `checkInherited`
 * is a pass of its own over all schemas of the old catalog, because a new base or mixin can affect
 * classes elsewhere. The code only reads from the file.
 */
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type {
  EntityClassProps,
  EnumerationProps,
  KindOfQuantityProps,
  NavigationPropertyProps,
  PropertyProps,
  SchemaProps,
} from "#schema/json/SchemaProps.ts";
import { typeTextOf } from "./checkSchema.ts";
import type { ClassModel, ColumnModel, FileSchemas } from "./FileSchemas.ts";
import { columnsOf } from "./propertyColumns.ts";
import { type CatalogClass, type CatalogItem, isClass, type SchemaCatalog } from "./SchemaCatalog.ts";

/** Their values are read as a whole, so it makes no difference which class defines a property. */
const wholeTypes: ReadonlySet<SchemaItemType> = new Set([
  SchemaItemType.StructClass,
  SchemaItemType.CustomAttributeClass,
]);

/**
 * Decides whether a schema of a file can become a newer version of itself. What instances have must keep its
 * meaning: so schemas grow, and lose something only with a new read version and when nothing uses it.
 */
export class UpgradeCheck {
  private readonly connection: SqliteConnection;
  /** As the file has them. */
  private readonly schemas: FileSchemas;
  /**
   * Old definitions have to be resolved here and new ones in `after`: the same full name can stand
   * for different bases, structs or columns in the two.
   */
  private readonly before: SchemaCatalog;
  private readonly after: SchemaCatalog;

  constructor(connection: SqliteConnection, schemas: FileSchemas, before: SchemaCatalog, after: SchemaCatalog) {
    this.connection = connection;
    this.schemas = schemas;
    this.before = before;
    this.after = after;
  }

  /** Throws with the first change that would harm what is in the file. */
  check(known: SchemaProps, next: SchemaProps): void {
    // The read version has to grow: going from read version 1 to 2 permits removals, while a
    // change in any other part of the version leaves this false.
    const canRemove = EntoVersion.fromString(next.version).read > EntoVersion.fromString(known.version).read;
    for (const item of this.before.itemsOf(known.name)) {
      // The full name is what ties an item to its successor, so a renamed item counts as removed.
      const successor = this.after.find(item.fullName);
      if (!successor) {
        // Without a class model there are no instances to look for, and the new read version alone
        // decides.
        const model = this.schemas.findClassByFullName(item.fullName);
        if (!canRemove || (model && this.hasInstances(model))) refuse(`${item.fullName} can't be removed`);
        continue;
      }
      // From here on both sides have the same type, which the casts of the props in the functions
      // below depend on.
      if (successor.type !== item.type) refuse(`${item.fullName} can't become a ${successor.type}`);
      if (isClass(item) && isClass(successor)) this.checkClass(item, successor, canRemove);
      else if (item.type === SchemaItemType.Enumeration) checkEnumeration(item, successor, canRemove);
      else if (item.type === SchemaItemType.KindOfQuantity) checkUnit(item, successor);
    }
  }

  private checkClass(item: CatalogClass, next: CatalogClass, canRemove: boolean): void {
    if (item.type === SchemaItemType.CustomAttributeClass) return;
    const base = this.before.baseOf(item);
    const newBase = this.after.baseOf(next);
    // Classes may be put in between: if B derived from A, it may now derive from C as long as A is
    // still in the line of C. A class that had no base can't get one.
    const isKept = base ? newBase && this.lineNames(newBase).has(base.fullName.toLowerCase()) : !newBase;
    if (!isKept) refuse(`${item.fullName} can't derive from ${newBase?.fullName ?? "nothing"} from now on`);
    // Only a loss is refused; mixins that are new in `next` pass here.
    const mixins = new Set((next.props as EntityClassProps).mixins?.map((name) => name.toLowerCase()));
    for (const mixin of (item.props as EntityClassProps).mixins ?? [])
      if (!mixins.has(mixin.toLowerCase())) refuse(`${item.fullName} can't lose the mixin ${mixin}`);

    const model = this.schemas.findClassByFullName(item.fullName);
    const properties = new Map(next.props.properties?.map((property) => [property.name.toLowerCase(), property]));
    for (const property of item.props.properties ?? []) {
      const name = `${item.fullName}.${property.name}`;
      const successor = properties.get(property.name.toLowerCase());
      // What is left in the map after this loop are the properties that the newer version adds,
      // and the loop below relies on that.
      properties.delete(property.name.toLowerCase());
      if (successor) this.checkProperty(name, property, successor);
      else if (!canRemove || !model || !this.isUnused(model, property.name)) refuse(`${name} can't be removed`);
    }
    // Instances of derived classes have their values in columns of their own.
    for (const property of properties.values())
      for (const id of model?.descendants ?? []) {
        const derived = this.schemas.classById(id)?.properties.get(property.name.toLowerCase());
        // If B derives from A and has its own Color, A can't get a Color now, since the values of
        // B would stay in B's columns. A name that A had already, say from its own base, is only
        // defined again and passes.
        if (derived && derived.definedBy !== model && !model?.properties.has(property.name.toLowerCase()))
          refuse(`${item.fullName} can't have ${property.name}: ${derived.definedBy.name} has such a property already`);
      }
  }

  /**
   * Throws when a class would inherit a property that it has already, from a mixin or class that is new above it. Its values
   * are in columns of its own, where queries of the class above don't look.
   */
  checkInherited(): void {
    for (const { name: schemaName } of this.before.allSchemas())
      for (const item of this.before.itemsOf(schemaName)) {
        const next = this.after.findClass(item.fullName);
        if (!isClass(item) || !next || wholeTypes.has(item.type)) continue;
        // A name counts only if it is inherited afterwards and was not before. A class that
        // redefined an inherited property all along has the name in both sets and passes.
        const [known, inherited] = [inheritedNames(item, this.before), inheritedNames(next, this.after)];
        for (const name of propertyNames(item, this.before))
          if (inherited.has(name) && !known.has(name))
            refuse(`${item.fullName} can't inherit ${name} from now on: it has such a property already`);
      }
  }

  /**
   * The names of the class itself and of all classes above it in the new catalog, in lower case.
   */
  private lineNames(item: CatalogClass): Set<string> {
    return new Set(Array.from(this.after.lineOf(item), ({ fullName }) => fullName.toLowerCase()));
  }

  private checkProperty(name: string, property: PropertyProps, next: PropertyProps): void {
    const storages = new Map(columnsOf(next, this.after).map(({ path, storage }) => [path.toLowerCase(), storage]));
    // Three things must hold. The type text says nothing about the relationship of a navigation
    // property, so that is compared separately. Each old column must come back under the same path
    // with the same storage, while further columns are welcome: a struct that gains a member
    // passes, one that loses a member doesn't.
    const isSame =
      typeTextOf(property, this.before) === typeTextOf(next, this.after) &&
      relationshipOf(property) === relationshipOf(next) &&
      columnsOf(property, this.before).every(({ path, storage }) => storages.get(path.toLowerCase()) === storage);
    if (!isSame) refuse(`${name} can't change its type`);
  }

  private hasInstances(model: ClassModel): boolean {
    // A model without tables counts as having no instances.
    const [table] = model.tables;
    return table !== undefined && this.hasRow(table, model, "1");
  }

  private isUnused(model: ClassModel, propertyName: string): boolean {
    // It isn't known where the values of structs and mixins are.
    if (model.tables.length === 0) return model.kind === "Relationship";
    // A property without known columns counts as unused, because `every` is true for an empty
    // list.
    const columns: readonly ColumnModel[] = model.properties.get(propertyName.toLowerCase())?.columns ?? [];
    return columns.every(({ table, name }) => !this.hasRow(table, model, `${quote(name)} IS NOT NULL`));
  }

  private hasRow(table: string, model: ClassModel, condition: string): boolean {
    // The ids travel as one JSON array, so the statement has one parameter however many
    // descendants there are. The condition becomes part of the SQL text: callers have to quote
    // names in it, and one with OR would need parentheses, as AND binds more tightly.
    const sql = `SELECT 1 FROM ${quote(table)} WHERE ${condition} AND EntoClassId IN (SELECT value FROM json_each(?)) LIMIT 1`;
    return this.connection.readRow(sql, JSON.stringify([...model.descendants])) !== undefined;
  }
}

/** The names of what a class and its mixins define, in lower case. */
function* propertyNames(item: CatalogClass, catalog: SchemaCatalog): Iterable<string> {
  for (const source of [item, ...catalog.mixinsOf(item)])
    for (const { name } of source.props.properties ?? []) yield name.toLowerCase();
}

function inheritedNames(item: CatalogClass, catalog: SchemaCatalog): Set<string> {
  // The line starts with the class itself, which is dropped here. What remains are the classes
  // above, each with its mixins.
  const [, ...above] = catalog.lineOf(item);
  return new Set(above.flatMap((base) => [...propertyNames(base, catalog)]));
}

function checkEnumeration(item: CatalogItem, next: CatalogItem, canRemove: boolean): void {
  const [known, successor] = [item.props as EnumerationProps, next.props as EnumerationProps];
  if (known.type !== successor.type) refuse(`${item.fullName} can't change its type`);
  // Enumerators are matched by value, not by name: 3 may get another name, but it can't vanish
  // without a new read version.
  const values = new Set(successor.enumerators.map(({ value }) => value));
  for (const { name, value } of known.enumerators)
    if (!canRemove && !values.has(value)) refuse(`${item.fullName} can't lose the value ${value} (${name})`);
}

function checkUnit(item: CatalogItem, next: CatalogItem): void {
  // Only the unit in which numbers are stored matters, compared without regard to case; other
  // changes to the item pass.
  const [unit, newUnit] = [item, next].map(({ props }) => (props as KindOfQuantityProps).persistenceUnit.toLowerCase());
  if (unit !== newUnit) refuse(`${item.fullName} can't change its unit: the numbers in the file are in ${unit}`);
}

function relationshipOf(property: PropertyProps): string | undefined {
  // Both "Plant:PipeHasValve" and "plant.pipehasvalve" give the same text. Properties of other
  // kinds have no relationship and give undefined on both sides, which counts as equal.
  return (property as NavigationPropertyProps).relationshipName?.replace(":", ".").toLowerCase();
}

/**
 * The return type `never` tells the compiler that nothing after a refusal runs.
 */
function refuse(message: string): never {
  throw new EntoSchemaError(EntoSchemaStatus.InvalidType, message);
}
