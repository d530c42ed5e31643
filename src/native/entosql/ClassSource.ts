import type { ClassModel, ColumnModel, PropertyModel } from "#native/schema/FileSchemas.ts";
import { quote } from "#native/sqlite/quote.ts";
import { readableTable } from "./documentTables.ts";
import type { NamedValue, Source } from "./Source.ts";
import { joinSql, type Sql } from "./Sql.ts";
import { memberOf, type Shape, typeOfProperty, type Value } from "./Value.ts";

/** More classes than this are looked up in the file instead of being listed in the text. */
const maxListedClasses = 200;

/** The model of an element, which the tables of geometric elements repeat: it saves them a join. */
const elementModel = { table: "fundo_Element", name: "ModelId" };
const tablesWithModel = ["fundo_GeometricElement3d", "fundo_GeometricElement2d"];

interface Layout {
  /** The tables in which each instance has a row, with what the SQL calls them. */
  readonly tables: readonly string[];
  /** The tables in which an instance may have none. */
  readonly optionalTables: readonly string[];
  /** The condition that leaves out the instances of other classes. */
  readonly filter: Sql | undefined;
}

/**
 * The instances of a class and of those that derive from it, or of it alone. The SQL reads the fewest tables that
 * hold the columns used, which is known once the whole query is resolved.
 */
export class ClassSource implements Source {
  readonly alias: string | undefined;
  readonly entoClass: ClassModel;
  readonly space: string;
  private readonly sqlAlias: string;
  private readonly isOnly: boolean;
  private readonly used = new Set<ColumnModel>();
  /** The columns that the condition of an outer join reads; none for other joins. */
  private usedByJoin: readonly ColumnModel[] | undefined;
  private readonly aliases = new Map<string, string>();
  private knownLayout: Layout | undefined;

  constructor(
    entoClass: ClassModel,
    options: { alias: string | undefined; sqlAlias: string; space: string; isOnly: boolean },
  ) {
    this.entoClass = entoClass;
    this.alias = options.alias;
    this.sqlAlias = options.sqlAlias;
    this.space = options.space;
    this.isOnly = options.isOnly;
  }

  // What the class has

  find([name, ...members]: readonly string[]): Value | undefined {
    const property = this.entoClass.properties.get(name.toLowerCase());
    let value = this.systemValue(name.toLowerCase());
    if (!value && property) {
      // Only what is read of a struct counts as used.
      let inner: PropertyModel | undefined = property;
      while (inner?.members && members.length > 0) {
        const member = members.shift()?.toLowerCase();
        inner = inner.members.find((next) => next.name.toLowerCase() === member);
      }
      value = inner && this.valueOf(inner);
    }
    for (const member of members) value = value && memberOf(value, member);
    return value;
  }

  all(): readonly NamedValue[] {
    return [
      { name: "EntoInstanceId", value: this.idValue() },
      { name: "EntoClassId", value: this.classIdValue() },
      ...this.properties(),
    ];
  }

  properties(): NamedValue[] {
    return [...this.entoClass.properties.values()].flatMap((property) => {
      const value = this.valueOf(property);
      return value ? [{ name: property.name, value }] : [];
    });
  }

  /** The id and the class, from which the whole instance is read. */
  instance(): Value {
    return { type: this.type("instance"), columns: [...this.idValue().columns, ...this.classIdValue().columns] };
  }

  private systemValue(name: string): Value | undefined {
    if (name === "entoinstanceid") return this.idValue();
    if (name === "entoclassid") return this.classIdValue();
    if (this.entoClass.kind !== "Relationship") return undefined;
    if (name === "sourceentoinstanceid") return this.endValue("SourceId");
    return name === "targetentoinstanceid" ? this.endValue("TargetId") : undefined;
  }

  private idValue(): Value {
    return { type: this.type("id"), columns: [() => this.idSql()] };
  }

  private classIdValue(): Value {
    const { classIdColumn, id } = this.entoClass;
    const sql = () => (classIdColumn ? `${this.mainAlias()}.${quote(classIdColumn)}` : this.constant(id, this.idSql()));
    return { type: this.type("classId"), columns: [sql] };
  }

  private endValue(name: string): Value {
    const column: ColumnModel = { table: this.entoClass.tables[0], name, storage: "id", part: "" };
    return { type: this.type("id"), columns: [this.column(column)] };
  }

  private type(shape: Shape): Value["type"] {
    return { shape, space: this.space };
  }

  private valueOf(property: PropertyModel): Value | undefined {
    const type = typeOfProperty(property, this.space);
    const columns = property.columns.map((column) => this.column(column));
    if (columns.length === 0) return undefined;
    // A relationship that can't vary has no column.
    if (type.shape === "navigation" && columns.length === 1) {
      columns.push(property.relationship ? this.constant(property.relationship.id, columns[0]) : "NULL");
    }
    return { type, columns };
  }

  private column(column: ColumnModel): Sql {
    this.used.add(column);
    return () => `${this.aliasOf(this.tableOf(column))}.${quote(column.name)}`;
  }

  /** A number that stands beside a value which may be missing. */
  private constant(value: number, beside: Sql): Sql {
    return ["iif(", beside, ` IS NULL,NULL,${value})`];
  }

  // What the SQL reads

  /** Makes this an outer join, whose condition reads the columns that were used so far. */
  joinOuter(): void {
    this.usedByJoin = [...this.used];
  }

  /** The condition that leaves out other classes: for the `WHERE` clause, but that of an outer join has it itself. */
  filter(): Sql | undefined {
    return this.layout().filter;
  }

  /** The tables as they stand behind `FROM` or `JOIN`. */
  from(): Sql {
    const { tables, optionalTables } = this.layout();
    const [main, ...others] = tables;
    return [this.table(main), others.map((table) => this.join("JOIN", table)), this.optionalJoins(optionalTables)];
  }

  /** What stands behind `LEFT JOIN`. */
  fromOuter(on: Sql | undefined): Sql {
    const { tables, optionalTables, filter } = this.layout();
    const [main, ...others] = tables;
    const conditions = joinSql([...(on ? [["(", on, ")"]] : []), ...(filter ? [filter] : [])], " AND ");
    const condition = on || filter ? conditions : "1";
    if (this.usedByJoin?.some((column) => this.tableOf(column) !== main)) return ["(", this.from(), ") ON ", condition];
    // Rows of one instance come and go together, so its other tables can simply follow the first.
    const followers = others.map((table) => this.join("LEFT JOIN", table));
    return [this.table(main), " ON ", condition, followers, this.optionalJoins(optionalTables)];
  }

  private optionalJoins(tables: readonly string[]): Sql {
    return tables.map((table) => this.join("LEFT JOIN", table));
  }

  private join(keyword: "JOIN" | "LEFT JOIN", table: string): Sql {
    return ` ${keyword} ${this.table(table)} ON ${this.aliasOf(table)}.${quote(this.entoClass.idColumn)}=${this.idSql()}`;
  }

  private table(name: string): string {
    const columns = Array.from(this.used, (column) => column.name);
    return `${readableTable(name, columns, this.space)} ${this.aliasOf(name)}`;
  }

  private idSql(): string {
    return `${this.mainAlias()}.${quote(this.entoClass.idColumn)}`;
  }

  private mainAlias(): string {
    return this.aliasOf(this.layout().tables[0]);
  }

  private aliasOf(table: string): string {
    let alias = this.aliases.get(table);
    if (!alias) {
      alias = this.aliases.size === 0 ? this.sqlAlias : `${this.sqlAlias}_${this.aliases.size}`;
      this.aliases.set(table, alias);
    }
    return alias;
  }

  private tableOf(column: ColumnModel): string {
    return this.findModelTable(column) ?? column.table;
  }

  /** The table of geometric elements that spares one with the elements' own, for the model's column alone. */
  private findModelTable({ table, name }: ColumnModel): string | undefined {
    if (table !== elementModel.table || name !== elementModel.name) return undefined;
    const needsElements = [...this.used].some((other) => other.table === table && other.name !== name);
    return needsElements ? undefined : tablesWithModel.find((other) => this.entoClass.tables.includes(other));
  }

  private layout(): Layout {
    this.knownLayout ??= this.createLayout();
    return this.knownLayout;
  }

  private createLayout(): Layout {
    const { tables, ownTables } = this.entoClass;
    // What the join's condition reads goes first: it decides whether the other tables can follow.
    const wanted = new Set([...(this.usedByJoin ?? []), ...this.used].map((column) => this.tableOf(column)));
    const needed = [...wanted].filter((table) => tables.includes(table));
    const optionalTables = [...wanted].filter((table) => !tables.includes(table));
    if (needed.length === 0) needed.push(tables.findLast((table) => ownTables.has(table)) ?? tables[0]);
    // Behind an outer join, the other tables only follow the first: they leave no row out.
    const hasOwnTable = (this.usedByJoin ? needed.slice(0, 1) : needed).some((table) => ownTables.has(table));
    const { classIdColumn, descendants } = this.entoClass;
    const isWhole = hasOwnTable && (!this.isOnly || descendants.size === 1);
    // The table of all elements has an index by class, but the condition of an outer join can't look ahead to it.
    const filtered = needed.includes(tables[0]) && !this.usedByJoin ? tables[0] : needed[0];
    const classId = classIdColumn && `${this.aliasOf(filtered)}.${quote(classIdColumn)}`;
    return { tables: needed, optionalTables, filter: isWhole || !classId ? undefined : this.classFilter(classId) };
  }

  private classFilter(classId: string): Sql {
    const { id, descendants } = this.entoClass;
    if (this.isOnly || descendants.size === 1) return `${classId}=${id}`;
    if (descendants.size <= maxListedClasses) return `${classId} IN (${[...descendants].join()})`;
    const hierarchy = `${this.space ? `${quote(this.space)}.` : ""}ento_cache_ClassHierarchy`;
    return `${classId} IN (SELECT ClassId FROM ${hierarchy} WHERE BaseClassId=${id})`;
  }
}
