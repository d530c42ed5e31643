/*
 * Turns the syntax tree of a query into SQL for SQLite. `translate` gives each query a scope for
 * its `WITH` queries, and each part of a `UNION` a scope inside that one for its sources. Names
 * are resolved first, clause by clause, which settles what is read of each class; the `FROM` and
 * `WHERE` texts that depend on this are functions, run when the whole SQL is written. Queries in
 * `WITH` and `FROM` go through `translate` again. One value may take several SQL columns, so the
 * `c` names and the positions written to the SQL count those, not the columns of the query.
 */
import { EntoSqlError } from "#native/entosql/syntax/EntoSqlError.ts";
import type {
  ClassName,
  Expression,
  From,
  OrderTerm,
  ResultColumn,
  Select,
  SelectCore,
  With,
} from "#native/entosql/syntax/SyntaxTree.ts";
import type { ClassModel, FileSchemas } from "#native/schema/FileSchemas.ts";
import { unifyValues } from "./adaptValue.ts";
import { ClassSource } from "./ClassSource.ts";
import { checkCollation, ExpressionTranslator, type QueryTranslator, toScalar } from "./ExpressionTranslator.ts";
import { Scope } from "./Scope.ts";
import { type NamedValue, QuerySource } from "./Source.ts";
import { joinSql, type Sql } from "./Sql.ts";
import { mayGoOn, mayJoinOn } from "./searchLimit.ts";
import { limitBytes, type Value } from "./Value.ts";

export interface SelectedColumn extends NamedValue {
  /** Whether the query gives the column its name. */
  readonly isAliased: boolean;
}

/**
 * `sql` may hold functions that wait for the last read of a class. It must be written only when
 * the outermost query is translated, since an inner query can still read members of a class around
 * it.
 */
export interface TranslatedSelect {
  readonly sql: Sql;
  readonly columns: readonly SelectedColumn[];
}

/** The schemas of the main file, or of one attached under a name. */
export type SchemaFinder = (space: string) => FileSchemas | undefined;

interface SelectOptions {
  /** Each column is one value: an inner query gives no points or structs. */
  readonly isScalar?: boolean;
  /** Called with the columns of the first part, which the others of a recursive query read. */
  readonly onFirstPart?: (columns: readonly SelectedColumn[]) => void;
  /** See `limitBytes`. */
  readonly largestBytes?: number;
}

/**
 * A part whose names are resolved but whose text isn't built: the types of its columns are final
 * only when all parts are known.
 */
interface TranslatedCore {
  readonly columns: readonly SelectedColumn[];
  /** The conditions of its rows, until it is written. */
  readonly conditions: Sql[];
  /**
   * Where the query has a single part, its `ORDER BY` looks up here what isn't a column of the
   * result.
   */
  readonly scope: Scope;
  /** Writes the part, with the columns as they came out of all parts together. */
  readonly write: (columns: readonly SelectedColumn[]) => Sql;
}

interface TranslatedFrom {
  readonly keyword: string;
  readonly sql: Sql;
  readonly condition?: Sql | undefined;
}

/** Queries as SQL: classes become the tables that hold them, and the columns of inner queries get names of ours. */
export class SelectTranslator implements QueryTranslator {
  private readonly schemasOf: SchemaFinder;
  /**
   * This runs before the constructor's body, so `schemasOf` isn't set yet when the expressions
   * receive `this`.
   */
  private readonly expressions = new ExpressionTranslator(this);
  /**
   * Numbers both `s` and `w` names and is never reset, so no inner query can hide a source of an
   * outer one: a `WITH` query takes `w0`, the source inside it `s1`.
   */
  private sourceCount = 0;

  constructor(schemasOf: SchemaFinder) {
    this.schemasOf = schemasOf;
  }

  /**
   * Translates the `WITH` queries, then the parts, and then merges their columns before any part
   * is put together. The returned columns have the names of the first part and the types common to
   * all.
   */
  translate(select: Select, outer: Scope | undefined, options: SelectOptions = {}): TranslatedSelect {
    const scope = new Scope(outer);
    // In the order of the text: each query registers itself in `scope`, so the ones after it can
    // read it.
    const withs = select.withs.map((query) => this.translateWith(query, scope, select.isRecursive));
    const cores: TranslatedCore[] = [];
    for (const part of select.cores) {
      const core = this.translateCore(part, scope, options.isScalar === true);
      // Only a recursive query passes `onFirstPart`. Its later parts feed themselves, so each gets
      // the condition that can stop them. `write` reads this same array afterwards, so adding to
      // it here still counts.
      if (options.onFirstPart && cores.length > 0) core.conditions.push(mayGoOn);
      if (cores.length > 0 && core.columns.length !== cores[0].columns.length)
        throw EntoSqlError.at(part.at, "All parts of a UNION need the same number of columns");
      cores.push(core);
      // Must happen before the second part is translated, which finds the recursive query by its
      // name and needs its columns.
      if (cores.length === 1) options.onFirstPart?.(core.columns);
    }
    const merged = mergeColumns(cores, select.cores);
    const { largestBytes } = options;
    // Where equal rows become one, bytes of the same length must not be taken for equal.
    const keepsAllRows = select.cores.every(
      ({ isDistinct, compound }) => !isDistinct && /^(UNION ALL)?$/.test(compound),
    );
    // The limit goes only into the written text; the columns handed back keep their values as
    // merged.
    const parts = cores.map(({ write }, index) => {
      const compound = select.cores[index].compound;
      const columns =
        keepsAllRows && largestBytes !== undefined
          ? merged[index].map((column) => ({ ...column, value: limitBytes(column.value, largestBytes) }))
          : merged[index];
      return [compound && ` ${compound} `, write(columns)];
    });
    // `ORDER BY` may read further members of a class although the parts are already put together,
    // because their `FROM` is still a function. `LIMIT` and `OFFSET` get the scope around the
    // parts, so they can't name a source of this query.
    const sql = [
      withs.length > 0 ? ["WITH ", select.isRecursive ? "RECURSIVE " : "", joinSql(withs, ","), " "] : "",
      parts,
      this.translateOrder(select.orderBy, merged[0], cores.length === 1 ? cores[0].scope : undefined),
      this.translateLimit(" LIMIT ", select.limit, scope),
      this.translateLimit(" OFFSET ", select.offset, scope),
    ];
    return { sql, columns: merged[0] };
  }

  /**
   * The value keeps the type of the one column, so that what it is compared with can still be
   * adapted to it.
   */
  translateScalar(select: Select, scope: Scope): Value {
    const { sql, columns } = this.translate(select, scope, { isScalar: true });
    if (columns.length !== 1) throw EntoSqlError.at(select.at, "A query for single values has one column");
    return { type: columns[0].value.type, columns: [["(", sql, ")"]] };
  }

  /**
   * Gives only the query in parentheses, without a keyword, and takes any number of columns.
   */
  translateExists(select: Select, scope: Scope): Sql {
    return ["(", this.translate(select, scope).sql, ")"];
  }

  translateExpression(expression: Expression, scope: Scope): Value {
    return this.expressions.translate(expression, scope);
  }

  /**
   * Reads the names from the end: `a.S.C` is class `C` of schema `S` in the file attached as `a`,
   * and `S.C` looks in the main file. A class name alone, or more than three names, ends in the
   * error.
   */
  findClass({ names, at }: ClassName): { entoClass: ClassModel; space: string } {
    const [className, schemaName, space = ""] = names.toReversed();
    const schemas = names.length > 3 ? undefined : this.schemasOf(space.toLowerCase());
    const entoClass = schemaName === undefined ? undefined : schemas?.findClass(schemaName, className);
    if (!entoClass) throw EntoSqlError.at(at, `Unknown class "${names.join(".")}"`);
    return { entoClass, space };
  }

  private translateWith({ name, columns: names, select, at }: With, scope: Scope, isRecursive: boolean): Sql {
    const sqlName = `w${this.sourceCount++}`;
    // Runs twice for a recursive query: first with the types of its first part, then with those
    // common to all parts, which replace the first entry under the same name.
    const register = (columns: readonly SelectedColumn[]) => {
      if (names && names.length !== columns.length)
        throw EntoSqlError.at(at, `"${name}" names ${names.length} columns, but its query has ${columns.length}`);
      scope.addWithQuery(name, {
        sqlName,
        columns: names ? columns.map((column, index) => ({ ...column, name: names[index] })) : columns,
      });
    };
    const { sql, columns } = this.translate(select, scope, isRecursive ? { onFirstPart: register } : {});
    register(columns);
    return [sqlName, "(", sqlNames(columns), ") AS (", sql, ")"];
  }

  /**
   * The order of the clauses decides what their names mean. Sources come first; the results are
   * set only after all columns are translated, so a column can't use the alias of its neighbour,
   * but `WHERE`, `GROUP BY` and `HAVING` can.
   */
  private translateCore(core: SelectCore, outer: Scope, isScalar: boolean): TranslatedCore {
    const scope = new Scope(outer);
    const conditions: Sql[] = [];
    const classes: ClassSource[] = [];
    const from = core.from.map((item) => {
      const { keyword, sql, condition } = this.translateFrom(item, scope, classes);
      if (condition) conditions.push(condition);
      return [keyword, sql];
    });
    const columns = core.columns.flatMap((column) => this.translateColumn(column, scope, isScalar));
    scope.results = columns;
    if (core.where) conditions.push(this.expressions.translateSql(core.where, scope));
    const groups = core.groupBy.map((term) => this.translateGroup(term, scope, columns));
    const having = core.having && this.expressions.translateSql(core.having, scope);
    // Numbers the SQL columns just as `QuerySource` and `sqlNames` do, and the three must agree: a
    // 2D point followed by a text gives `c0`, `c1` and `c2`.
    const write = (merged: readonly SelectedColumn[]): Sql => {
      let index = 0;
      const list = merged.flatMap(({ value }) => value.columns.map((sql) => [sql, ` AS c${index++}`]));
      return [
        core.isDistinct ? "SELECT DISTINCT " : "SELECT ",
        joinSql(list, ","),
        from.length > 0 ? [" FROM ", from] : "",
        () => {
          // `classes` leaves out those behind a `LEFT JOIN`: a filter on them in `WHERE` would
          // also drop the rows that found no partner.
          const filters = classes.map((source) => source.filter()).filter((filter) => filter !== undefined);
          // First of all: conditions behind one that fails aren't looked at.
          const all = [...limitSearch(scope), ...filters, ...conditions];
          return all.length > 0 ? [" WHERE ", joinSql(all, " AND ")] : "";
        },
        groups.length > 0 ? [" GROUP BY ", joinSql(groups.flat(), ",")] : "",
        having ? [" HAVING ", having] : "",
      ];
    };
    return { columns, conditions, scope, write };
  }

  /** `condition` is what an inner join adds to the `WHERE` clause; an outer join keeps its own. */
  private translateFrom({ join, source: from, alias, on }: From, scope: Scope, classes: ClassSource[]): TranslatedFrom {
    // Taken before an inner query is translated, so the outer source has the lower number.
    const sqlAlias = `s${this.sourceCount++}`;
    const keyword = join === "first" ? "" : join === "left" ? " LEFT JOIN " : " JOIN ";
    // A single name means a `WITH` query if there is one; a name with dots is looked up as a
    // class.
    const withQuery = "kind" in from || from.names.length > 1 ? undefined : scope.findWithQuery(from.names[0]);
    if (!("kind" in from) && !withQuery) {
      const source = this.createClassSource(from, alias, sqlAlias);
      // Added before `ON` is translated, which may name this source and the ones before it, but
      // none that follow.
      scope.sources.push(source);
      const condition = on && this.expressions.translateSql(on, scope);
      if (join === "left") {
        source.joinOuter();
        return { keyword, sql: () => source.fromOuter(condition) };
      }
      classes.push(source);
      return { keyword, sql: () => source.from(), condition };
    }
    // For a query in parentheses this is only a placeholder, replaced below.
    let sql: Sql = `${withQuery?.sqlName} ${sqlAlias}`;
    if ("kind" in from) {
      // An inner query behind FROM doesn't see its neighbours, only what is around the whole query.
      const query = this.translate(from, scope.parent);
      sql = ["(", query.sql, ") ", sqlAlias];
      scope.sources.push(new QuerySource(alias, sqlAlias, query.columns));
    } else if (withQuery) scope.sources.push(new QuerySource(alias ?? from.names[0], sqlAlias, withQuery.columns));
    const condition = on && this.expressions.translateSql(on, scope);
    // A left join without a condition pairs with every row. An inner join may hand its condition
    // to `WHERE`, as the rows that remain are the same.
    return join === "left" ? { keyword, sql: [sql, " ON ", condition ?? "1"] } : { keyword, sql, condition };
  }

  private createClassSource(name: ClassName, alias: string | undefined, sqlAlias: string): ClassSource {
    const { entoClass, space } = this.findClass(name);
    if (entoClass.tables.length === 0)
      throw EntoSqlError.at(name.at, `"${name.names.join(".")}" has no instances of its own to query`);
    // Without an alias, the class answers to its own name: `FROM S.Pipe` allows `Pipe.Length`.
    return new ClassSource(entoClass, { alias: alias ?? entoClass.name, sqlAlias, space, isOnly: name.isOnly });
  }

  /**
   * Gives one column for an expression or `$`, and as many as the sources have for a star.
   */
  private translateColumn(column: ResultColumn, scope: Scope, isScalar: boolean): SelectedColumn[] {
    if (column.kind === "expression") {
      const { expression, alias, text } = column;
      // A path goes to the scope directly because its result also needs a name: `p.Parent.Id`
      // becomes "Parent.Id". Other expressions are called by their text.
      const { name, value } =
        expression.kind === "path"
          ? scope.resolve(expression)
          : { name: text, value: this.expressions.translate(expression, scope) };
      const single = isScalar ? toScalar(value, expression) : value;
      return [{ name: alias ?? name, value: single, isAliased: alias !== undefined }];
    }
    // A named source may also belong to an outer query. Without a name, all sources of this part
    // count, which for `$` must be exactly one.
    const sources = column.source === undefined ? scope.sources : [scope.findSource(column.source)];
    const found = sources.filter((source) => source !== undefined);
    if (found.length === 0) throw EntoSqlError.at(column.at, `There is no source "${column.source ?? ""}"`);
    if (column.kind === "all") {
      return found.flatMap((source) => source.all().map((item) => ({ ...item, isAliased: false })));
    }
    const [source] = found;
    if (!(source instanceof ClassSource) || found.length > 1)
      throw EntoSqlError.at(column.at, `"$" needs one class to take instances from`);
    return [{ name: column.alias ?? "$", value: source.instance(), isAliased: column.alias !== undefined }];
  }

  /**
   * A number stands for a column of the query, whose SQL is repeated here. A parameter in it is
   * then listed once for each place. A point groups by all its coordinates.
   */
  private translateGroup(term: Expression, scope: Scope, columns: readonly SelectedColumn[]): readonly Sql[] {
    const column = term.kind === "literal" ? findByNumber(columns, term) : undefined;
    return (column?.value ?? this.expressions.translate(term, scope)).columns;
  }

  /** `scope` is that of the only part; the result of several parts is ordered by its columns alone. */
  private translateOrder(
    terms: readonly OrderTerm[],
    columns: readonly SelectedColumn[],
    scope: Scope | undefined,
  ): Sql {
    if (terms.length === 0) return "";
    const list = terms.flatMap(({ expression, isDescending, nulls }) => {
      // The collation is taken off first, so that the term behind it can still be the name or
      // number of a column. It returns with the direction on each SQL column of the term.
      const isCollated = expression.kind === "collate";
      const operand = isCollated ? expression.operand : expression;
      const collation = isCollated ? ` COLLATE ${checkCollation(expression.collation, expression.at)}` : "";
      const direction = `${collation}${isDescending ? " DESC" : ""}${nulls && ` NULLS ${nulls}`}`;
      return this.translateOrderTerm(operand, columns, scope).map((sql) => [sql, direction]);
    });
    return [" ORDER BY ", joinSql(list, ",")];
  }

  /**
   * Columns of the result go before properties of the sources, and are ordered by position.
   */
  private translateOrderTerm(
    term: Expression,
    columns: readonly SelectedColumn[],
    scope: Scope | undefined,
  ): readonly Sql[] {
    const name = term.kind === "path" ? term.names.join(".").toLowerCase() : undefined;
    const column =
      term.kind === "literal" ? findByNumber(columns, term) : columns.find((item) => item.name.toLowerCase() === name);
    if (column) {
      // SQL counts positions from 1. After a text and a 2D point, the third column starts at 1 + 1
      // + 2 = 4, and the point itself gives "2" and "3".
      const start = columns.slice(0, columns.indexOf(column)).reduce((sum, { value }) => sum + value.columns.length, 1);
      return column.value.columns.map((_, index) => String(start + index));
    }
    if (!scope) throw EntoSqlError.at(term.at, "A UNION is ordered by the names or numbers of its columns");
    return this.expressions.translate(term, scope).columns;
  }

  private translateLimit(keyword: string, expression: Expression | undefined, scope: Scope): Sql {
    if (!expression) return "";
    const value = this.expressions.translateScalar(expression, scope);
    if (value.parameter) value.parameter.expects = "integer";
    return [keyword, value.columns];
  }
}

/** The condition that ends a search without end, where a query goes through combinations of rows. */
function limitSearch({ sources, isCorrelated }: Scope): Sql[] {
  // One source read once needs no limit. In a correlated query one is enough, since it is searched
  // again for each outer row.
  if (sources.length < (isCorrelated ? 1 : 2)) return [];
  return [
    mayJoinOn(
      sources.map((source) =>
        source instanceof ClassSource
          ? (source.find(["EntoInstanceId"])?.columns ?? "1")
          : ["(", source.all()[0].value.columns[0], " IS NULL)"],
      ),
    ),
  ];
}

/**
 * Counts from 1 in columns of the query. Literals that aren't numbers give undefined and are
 * translated as expressions; 0, a fraction or a number past the end is an error.
 */
function findByNumber(columns: readonly SelectedColumn[], literal: Expression): SelectedColumn | undefined {
  if (literal.kind !== "literal" || literal.type !== "number") return undefined;
  const column = columns[Number(literal.text) - 1];
  if (!column) throw EntoSqlError.at(literal.at, `There is no column ${literal.text}`);
  return column;
}

function sqlNames(columns: readonly SelectedColumn[]): string {
  const width = columns.reduce((sum, { value }) => sum + value.columns.length, 0);
  return Array.from({ length: width }, (_, index) => `c${index}`).join();
}

/** The columns of all parts, each with the type that all parts have in common and as many SQL columns. */
function mergeColumns(cores: readonly TranslatedCore[], parts: readonly SelectCore[]): SelectedColumn[][] {
  // A single part keeps its values as they are, with their literals and parameters.
  if (cores.length === 1) return [[...cores[0].columns]];
  const merged: SelectedColumn[][] = cores.map(() => []);
  for (const [index, column] of cores[0].columns.entries()) {
    const values = cores.map(({ columns }) => columns[index].value);
    const { values: alike, type } = unifyValues(values);
    // A bare `NULL` has one SQL column, but may stand beside a wider value. Next to a 2D point the
    // width is 2, and it is written as `NULL` twice; any other value of a different width is an
    // error.
    const width = Math.max(...alike.map(({ columns }) => columns.length));
    for (const [part, value] of alike.entries()) {
      if (value.columns.length !== width && value.literal?.type !== "null")
        throw EntoSqlError.at(parts[part].at, `"${column.name}" is not the same kind of value in all parts`);
      const columns = value.columns.length === width ? value.columns : Array.from({ length: width }, () => "NULL");
      // Each part takes name and alias from the first. The new value leaves out `literal` and
      // `parameter`, so it isn't adapted to another type later.
      merged[part].push({ ...column, value: { type, columns } });
    }
  }
  return merged;
}
