/*
 * Turns parsed EntoSql expressions into pieces of SQLite SQL, each carried in a `Value` that pairs
 * its columns with a type. `translate` picks a method by the kind of node, and these recurse
 * through `translateScalar` where a single column is needed. Paths are resolved by the `Scope`,
 * while nested queries and class names go to the `QueryTranslator` given to the constructor. Types
 * travel up with the values, so that `adaptValue` and `unifyValues` can bring operands to a common
 * form before they are joined. No state is kept between calls, but a parameter's object is shared
 * between its `Value` and the SQL, and may still be changed after it is made.
 */
import { EntoSqlError } from "#native/entosql/syntax/EntoSqlError.ts";
import type {
  Between,
  Binary,
  Call,
  Case,
  ClassName,
  ClassTest,
  Expression,
  In,
  Like,
  Literal,
  Select,
} from "#native/entosql/syntax/SyntaxTree.ts";
import type { ClassModel } from "#native/schema/FileSchemas.ts";
import { adaptValue, unifyValues } from "./adaptValue.ts";
import { functionKinds } from "./addFunctions.ts";
import type { Scope } from "./Scope.ts";
import { joinSql, type ParameterUse, quoteText, type Sql } from "./Sql.ts";
import { computed, computedType, type Value, type ValueType } from "./Value.ts";

/** What expressions need of the queries that they hold. */
export interface QueryTranslator {
  /** A query in parentheses that gives one value a row. */
  translateScalar(select: Select, scope: Scope): Value;
  translateExists(select: Select, scope: Scope): Sql;
  findClass(name: ClassName): { entoClass: ClassModel; space: string };
}

const idType: ValueType = { shape: "id", space: "" };
const stringType: ValueType = { shape: "string", space: "" };
/**
 * Keys are in upper case because the lookup converts the name first. Only the table's value
 * reaches the SQL: `CAST(x AS string)` is written with `AS TEXT`.
 */
const castTypes: Readonly<Record<string, "TEXT" | "INTEGER" | "REAL" | "NUMERIC" | "BLOB">> = {
  TEXT: "TEXT",
  STRING: "TEXT",
  INTEGER: "INTEGER",
  INT: "INTEGER",
  LONG: "INTEGER",
  BIGINT: "INTEGER",
  REAL: "REAL",
  DOUBLE: "REAL",
  NUMERIC: "NUMERIC",
  BLOB: "BLOB",
  BINARY: "BLOB",
};
const collations = new Set(["NOCASE", "BINARY", "RTRIM"]);

/** Expressions as SQL. All that comes from the text is looked up, a number, or quoted. */
export class ExpressionTranslator {
  private readonly queries: QueryTranslator;

  constructor(queries: QueryTranslator) {
    this.queries = queries;
  }

  /**
   * The result can have several columns, as for a point or a navigation property. Code that needs
   * one column goes through `translateScalar` or `toScalar`, which reduce the value or throw.
   */
  translate(expression: Expression, scope: Scope): Value {
    switch (expression.kind) {
      case "literal":
        return translateLiteral(expression);
      case "parameter": {
        // The same object stands in `columns` and in `parameter`. Setting `expects` through the
        // latter, as the "set" functions do, therefore changes what is already placed in the SQL;
        // a copy would break that.
        const parameter: ParameterUse = { key: expression.key, expects: undefined };
        return { type: computedType, columns: [parameter], parameter };
      }
      case "path":
        return scope.resolve(expression).value;
      case "call":
        return this.translateCall(expression, scope);
      case "unary":
        return computed("(", expression.operator, " ", this.translateSql(expression.operand, scope), ")");
      case "binary":
        return this.translateBinary(expression, scope);
      case "like":
        return this.translateLike(expression, scope);
      case "between":
        return this.translateBetween(expression, scope);
      case "in":
        return this.translateIn(expression, scope);
      case "classTest":
        return this.translateClassTest(expression, scope);
      case "case":
        return this.translateCase(expression, scope);
      case "cast": {
        const type = castTypes[expression.type.toUpperCase()];
        if (!type) throw EntoSqlError.at(expression.at, `Unknown type "${expression.type}"`);
        const columns = [["CAST(", this.translateSql(expression.operand, scope), ` AS ${type})`]];
        return { type: type === "TEXT" ? stringType : computedType, columns };
      }
      case "collate": {
        const operand = this.translateScalar(expression.operand, scope);
        const collation = checkCollation(expression.collation, expression.at);
        // The operand's type is kept, so later comparisons still adapt to it, but its `literal`
        // and `parameter` marks are dropped: the result counts as an ordinary expression.
        return { type: operand.type, columns: [["(", operand.columns, ` COLLATE ${collation})`]] };
      }
      case "scalar":
        return this.queries.translateScalar(expression.select, scope);
      case "exists":
        return computed("EXISTS ", this.queries.translateExists(expression.select, scope));
    }
  }

  translateScalar(expression: Expression, scope: Scope): Value {
    return toScalar(this.translate(expression, scope), expression);
  }

  translateSql(expression: Expression, scope: Scope): Sql {
    return this.translateScalar(expression, scope).columns[0];
  }

  private translateBinary({ operator, left, right }: Binary, scope: Scope): Value {
    if (operator === "AND" || operator === "OR") {
      return computed("(", this.translateSql(left, scope), ` ${operator} `, this.translateSql(right, scope), ")");
    }
    // Both sides stay unreduced until `comparePoints` has seen them, because `toScalar` throws for
    // a point.
    const leftValue = this.translate(left, scope);
    const rightValue = this.translate(right, scope);
    const points = comparePoints(operator, leftValue, rightValue);
    if (points) return points;
    let a = toScalar(leftValue, left);
    let b = toScalar(rightValue, right);
    switch (operator) {
      case "||":
        a = adaptValue(a, stringType);
        b = adaptValue(b, stringType);
        return { type: stringType, columns: [["(", a.columns, "||", b.columns, ")"]] };
      case "&":
      case "|":
      case "<<":
      case ">>":
        // Both sides are adapted to ids for the bit operators, yet the result is typed as
        // computed, not as an id.
        a = adaptValue(a, idType);
        b = adaptValue(b, idType);
        break;
      case "+":
      case "-":
      case "*":
      case "/":
      case "%":
        break;
      default:
        // Each side is adapted to the type that the other had before. Both calls run before either
        // variable is assigned; as two separate statements, the second would see a type that the
        // first may have changed.
        [a, b] = [adaptValue(a, b.type), adaptValue(b, a.type)];
    }
    return computed("(", a.columns, ` ${operator} `, b.columns, ")");
  }

  private translateLike({ operand, operator, isNot, pattern, escapeSign }: Like, scope: Scope): Value {
    const sign = escapeSign && [" ESCAPE ", this.translateSql(escapeSign, scope)];
    const text = adaptValue(this.translateScalar(pattern, scope), stringType);
    const keyword = isNot ? ` NOT ${operator} ` : ` ${operator} `;
    return computed("(", this.translateSql(operand, scope), keyword, text.columns, sign ?? "", ")");
  }

  private translateBetween({ operand, isNot, low, high }: Between, scope: Scope): Value {
    // The lower bound gives the type for the operand, and the operand as adapted then gives the
    // type for both bounds. The order matters where one of them is a bare parameter or literal.
    const lowValue = this.translateScalar(low, scope);
    const value = adaptValue(this.translateScalar(operand, scope), lowValue.type);
    const from = adaptValue(lowValue, value.type).columns;
    const to = adaptValue(this.translateScalar(high, scope), value.type).columns;
    return computed("(", value.columns, isNot ? " NOT BETWEEN " : " BETWEEN ", from, " AND ", to, ")");
  }

  private translateIn({ operand, isNot, among }: In, scope: Scope): Value {
    const value = this.translateScalar(operand, scope);
    const keyword = isNot ? " NOT IN " : " IN ";
    // A list is an array and has no `kind`, so this picks out the subquery. There the operand is
    // adapted to the query's type, and the query's own columns stay as they are. They bring their
    // own parentheses, hence none are added around them.
    if ("kind" in among) {
      const query = this.queries.translateScalar(among, scope);
      return computed("(", adaptValue(value, query.type).columns, keyword, query.columns, ")");
    }
    const items = among.map((item) => this.translateScalar(item, scope));
    // The operand takes its type from the first item that is neither literal nor parameter, so a
    // parameter before IN can follow a column in the list. With literals and parameters alone, the
    // operand stays as it is and only the items are adapted, to the operand's type.
    const first = items.find(({ literal, parameter }) => !literal && !parameter);
    const adapted = first ? adaptValue(value, first.type) : value;
    const list = joinSql(
      items.map((item) => adaptValue(item, value.type).columns),
      ",",
    );
    return computed("(", adapted.columns, keyword, "(", list, "))");
  }

  private translateClassTest({ operand, isNot, classes, at }: ClassTest, scope: Scope): Value {
    const value = this.translateScalar(operand, scope);
    if (value.type.shape !== "classId" && value.type.shape !== "id")
      throw EntoSqlError.at(at, "IS with classes needs the id of a class before it");
    // A set, since the named classes can overlap: ids 81 and 82 from one and 82 and 90 from
    // another give `IN (81,82,90)`. The ids come from the schema as numbers and are written
    // without quoting.
    const ids = new Set<number>();
    for (const name of classes) {
      const { entoClass } = this.queries.findClass(name);
      for (const id of name.isOnly ? [entoClass.id] : entoClass.descendants) ids.add(id);
    }
    return computed("(", value.columns, isNot ? " NOT IN (" : " IN (", [...ids].join(), "))");
  }

  private translateCase({ operand, branches, otherwise }: Case, scope: Scope): Value {
    // Undefined for a CASE without an operand. Then the conditions are used as they stand;
    // otherwise each is adapted to the operand's type, as it is compared with it.
    const compared = operand && this.translateScalar(operand, scope);
    const conditions = branches.map(({ when }) => {
      const value = this.translateScalar(when, scope);
      return compared ? adaptValue(value, compared.type).columns : value.columns;
    });
    const results = branches.map(({ result }) => this.translateScalar(result, scope));
    // The ELSE value goes last, so that it is unified with the others and found at
    // `values[branches.length]`: with two branches, 0 and 1 are the THEN values and 2 is the ELSE
    // value.
    if (otherwise) results.push(this.translateScalar(otherwise, scope));
    const { values, type } = unifyValues(results);
    const sql = conditions.map((condition, index) => [" WHEN ", condition, " THEN ", values[index].columns]);
    const last = otherwise ? [" ELSE ", values[branches.length].columns] : "";
    return { type, columns: [["(CASE ", compared?.columns ?? "", sql, last, " END)"]] };
  }

  private translateCall(call: Call, scope: Scope): Value {
    // The lower-case name is written to the SQL only after it was found in `functionKinds`, so it
    // needs no quoting.
    const name = call.name.toLowerCase();
    const kind = functionKinds.get(name);
    if (!kind) throw EntoSqlError.at(call.at, `Unknown function "${call.name}"`);
    if (call.args === "*") {
      if (name !== "count") throw EntoSqlError.at(call.at, `"*" is for count alone, not for "${call.name}"`);
      return computed("count(*)");
    }
    const args = call.args.map((argument) => this.translateScalar(argument, scope));
    const write = (values: readonly Value[], ...more: Sql[]): Sql => [
      `${name}(${call.isDistinct ? "DISTINCT " : ""}`,
      joinSql([...values.map(({ columns }) => columns), ...more], ","),
      ")",
    ];
    switch (kind) {
      case "set": {
        const [set, value] = args;
        // The first argument has to be a bare parameter, because it is bound as a JSON list that
        // `json_each` spreads into rows. `toScalar` hands a parameter's value through unchanged,
        // so the mark below reaches the object in `set.columns`.
        if (!set?.parameter || args.length !== 2)
          throw EntoSqlError.at(call.at, `"${call.name}" takes a parameter for the set, and a value`);
        set.parameter.expects = "set";
        return computed("(", value.columns, " IN (SELECT value FROM json_each(", set.columns, ")))");
      }
      case "ofId": {
        const ids = args.map((value, index) => (index === 0 ? adaptValue(value, idType) : value));
        if (name !== "ento_classname") return { type: stringType, columns: [write(ids)] };
        // `ento_classname` gets a default format when only the id is given, and the id's space as
        // its last argument. For an id from a file attached as "other", `ento_classname(id)`
        // becomes `ento_classname(id,'s:c','other')`. The space is read from `args`, since
        // adapting to `idType` may not keep it.
        const format = ids.length < 2 ? ["'s:c'"] : [];
        return { type: stringType, columns: [write(ids, ...format, quoteText(args.at(0)?.type.space ?? ""))] };
      }
      case "toId":
        return { type: idType, columns: [write(args)] };
      case "json":
        return {
          type: stringType,
          columns: [write(args.map((value) => (value.literal ? adaptValue(value, stringType) : value)))],
        };
      case "choice": {
        // The first argument of "iif" is the condition.
        const start = name === "iif" ? 1 : 0;
        // Only the possible results are brought to one type. For `iif(c, a, b)` these are `a` and
        // `b`, and `c` is put back in front unchanged.
        const { values, type } = unifyValues(args.slice(start));
        return { type, columns: [write([...args.slice(0, start), ...values])] };
      }
      case "text":
        return { type: stringType, columns: [write(args)] };
      case "plain":
        return computed(write(args));
    }
  }
}

/**
 * Returns the upper-case name from the fixed set, which callers can write into SQL as it is.
 */
export function checkCollation(name: string, at: number): string {
  const collation = name.toUpperCase();
  if (!collations.has(collation)) throw EntoSqlError.at(at, `Unknown collation "${name}"`);
  return collation;
}

/**
 * Keeps the literal beside its SQL, so that later steps can recognise it and treat it differently
 * from a column. Text is quoted here; booleans and numbers are written as they stand, which relies
 * on the parser passing only such words. `0x1c` is typed as an id, `28` as computed.
 */
function translateLiteral(literal: Literal): Value {
  const { type, text } = literal;
  if (type === "text") return { type: stringType, columns: [quoteText(text)], literal };
  if (type === "null") return { type: computedType, columns: ["NULL"], literal };
  if (type === "boolean") return { type: { shape: "boolean", space: "" }, columns: [text], literal };
  // A number in hexadecimal is an id, and comes out as one.
  return { type: /^0x/i.test(text) ? idType : computedType, columns: [text], literal };
}

/** The value as a single one; that of a navigation property is its id. */
export function toScalar(value: Value, { at }: Expression): Value {
  const { type, columns } = value;
  // The first column is the id and the class id after it is dropped. The space is kept, so the id
  // still belongs to the same file.
  if (type.shape === "navigation") return { type: { ...type, shape: "id" }, columns: [columns[0]] };
  if (columns.length !== 1) throw EntoSqlError.at(at, "A single value should stand here, not a point or struct");
  return value;
}

/** Points are equal when all coordinates are; a point is missing when its first coordinate is. */
function comparePoints(operator: string, left: Value, right: Value): Value | undefined {
  const point = [left, right].find(({ type }) => type.shape === "point2d" || type.shape === "point3d");
  // Undefined means that this is no comparison of points. `translateBinary` then goes on to
  // `toScalar`, which reports a point under operators such as `<` or `+`.
  if (!point || !/^(=|<>|IS|IS NOT)$/.test(operator)) return undefined;
  // Spreads one operand over the point's columns. A parameter becomes one use per coordinate under
  // the same key, expecting "x", "y" and, in 3D, "z"; a literal NULL is repeated for each.
  const coordinates = ({ parameter, literal, columns }: Value): readonly Sql[] | undefined => {
    if (parameter)
      return point.columns.map((_, index) => ({ key: parameter.key, expects: (["x", "y", "z"] as const)[index] }));
    return literal?.type === "null" ? point.columns.map(() => "NULL") : columns;
  };
  const a = coordinates(left);
  const b = coordinates(right);
  // A 2D point against a 3D one, or against a single value, ends here and is refused later by
  // `toScalar`.
  if (!a || !b || a.length !== b.length) return undefined;
  // Equality needs all pairs to match, while one differing pair is enough for inequality: `p <> q`
  // in 2D becomes `(p.x <> q.x OR p.y <> q.y)`.
  const isEqual = operator === "=" || operator === "IS";
  const pairs = a.map((sql, index) => [sql, ` ${operator} `, b[index]]);
  return computed("(", joinSql(pairs, isEqual ? " AND " : " OR "), ")");
}
