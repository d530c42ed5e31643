/*
 * Turns the text of an `INSERT` into one SQL statement for each table of the class. Names are
 * resolved to columns and paired with translated values, and these assignments are then sorted by
 * table. Parameters form one flat list in the order of the tables; each run binds that list, cuts
 * it up again by table and writes the rows together. The first table gives the new id, which the
 * others take over, so the order of the tables matters.
 */
import type { SerializedQueryArgs } from "#common/query/QueryBinder.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { EntoSqlError } from "#native/entosql/syntax/EntoSqlError.ts";
import { parseEntoSql } from "#native/entosql/syntax/parseEntoSql.ts";
import type { Expression, Insert, Path } from "#native/entosql/syntax/SyntaxTree.ts";
import type { ClassModel, ColumnModel, PropertyModel } from "#native/schema/FileSchemas.ts";
import { quote } from "#native/sqlite/quote.ts";
import { adaptValue } from "./adaptValue.ts";
import { addFunctions } from "./addFunctions.ts";
import { bindParameters } from "./bindParameters.ts";
import { type QueriedFile, schemaFinderOf } from "./QueriedFile.ts";
import { Scope } from "./Scope.ts";
import { SelectTranslator } from "./SelectTranslator.ts";
import { joinSql, type ParameterUse, type Sql, writeSql } from "./Sql.ts";
import { computedType, type Value } from "./Value.ts";

/** Inserts one instance with each run, and returns its id. */
export interface PreparedInsert {
  /** Where parameters stand, and what is expected there. */
  readonly parameters: readonly ParameterUse[];
  /** Throws when the parameters don't fit. */
  check(args: SerializedQueryArgs): void;
  run(args?: SerializedQueryArgs): bigint;
}

/** A column with what is written into it. */
interface Assignment {
  readonly column: ColumnModel;
  readonly sql: Sql;
}

/** Prepares an `INSERT` of an instance. Elements, models and their like are written by operations of their own. */
export function prepareInsert(file: QueriedFile, text: string): PreparedInsert {
  const { connection } = file;
  const schemasOf = schemaFinderOf(file);
  addFunctions(connection, schemasOf);
  const insert = parseEntoSql(text);
  if (insert.kind !== "insert") throw EntoSqlError.at(insert.at, "INSERT should stand");
  const translator = new SelectTranslator(schemasOf);
  const { entoClass, space } = translator.findClass(insert.into);
  // The file itself may be named as "main"; another space is refused before any SQL is made.
  if (space && space.toLowerCase() !== "main")
    throw EntoSqlError.at(insert.into.at, `The attached file "${space}" is for reading alone`);
  checkInsertable(entoClass, insert);
  const scope = new Scope(undefined);
  // One path can fill several columns, as a point does, hence the flat list.
  const assignments = pairValues(insert).flatMap(([path, value]) =>
    assign(findColumns(entoClass, path), translator.translateExpression(value, scope), path),
  );
  // A table without assigned columns still gets its row, with the class id and, behind the first
  // table, the id.
  const parts = entoClass.tables.map((table, index) => {
    const own = assignments.filter(({ column }) => column.table === table);
    const names = [...(index > 0 ? ["Id"] : []), "EntoClassId", ...own.map(({ column }) => column.name)];
    // The first table leaves out its id, so that SQLite chooses it. If that is 7, the second one
    // writes 7 as its own Id, and last_insert_rowid() is still 7 for a third. An insert elsewhere
    // between these statements would break the chain.
    const values = [...(index > 0 ? ["last_insert_rowid()"] : []), String(entoClass.id), ...own.map(({ sql }) => sql)];
    const target = `${quote(table)}(${names.map(quote).join()})`;
    const { text: sql, parameters } = writeSql([`INSERT INTO ${target} VALUES(`, joinSql(values, ","), ")"]);
    return { sql, parameters };
  });
  // This is the order of the tables, which can differ from that of the text. The cutting in `run`
  // relies on it.
  const known = parts.flatMap(({ parameters }) => parameters);
  return {
    parameters: known,
    check: (args) => void bindParameters(known, args),
    run(args) {
      const values = bindParameters(known, args);
      // Each splice takes the values of one table off the front: with 2 and 1 parameters, [a, b,
      // c] gives [a, b] and then [c]. Binding comes before the writing, so parameters that don't
      // fit throw while nothing is written yet.
      const rows = parts.map(({ sql, parameters }) => ({ sql, values: values.splice(0, parameters.length) }));
      return connection.writeTogether(() => {
        let id = 0n;
        for (const { sql, values: own } of rows) id = BigInt(connection.write(sql, ...own).lastInsertRowid);
        return id;
      });
    },
  };
}

function checkInsertable(entoClass: ClassModel, { into }: Insert): void {
  const name = into.names.join(".");
  if (entoClass.isAbstract || entoClass.kind !== "Entity" || !entoClass.classIdColumn)
    throw EntoSqlError.at(into.at, `"${name}" can't have instances inserted`);
  let root = entoClass;
  // Follows only the first base, and stops where that is no entity class, so mixins don't count as
  // roots.
  while (root.bases[0]?.kind === "Entity") root = root.bases[0];
  if (root.schema.name === "FundoCore")
    throw new CorvaneError(VarnixStatus.BadRequest, `Instances of "${name}" are inserted by their own operation`);
}

function pairValues({ properties, values, at }: Insert): [Path, Expression][] {
  if (properties.length !== values.length)
    throw EntoSqlError.at(at, `There are ${properties.length} properties, but ${values.length} values`);
  // The counts are equal here, so each property has its value.
  return properties.map((property, index) => [property, values[index]]);
}

/**
 * Resolves a path regardless of case. Names lead through nested members first; one name may then
 * remain to choose a single column by its part, so ".X" behind a point leaves only its x column.
 * Without such a name all columns of the property are returned, and never an empty list.
 */
function findColumns(entoClass: ClassModel, { names, at }: Path): readonly ColumnModel[] {
  const [name, ...members] = names.map((part) => part.toLowerCase());
  let property: PropertyModel | undefined = entoClass.properties.get(name);
  while (property?.members && members.length > 0) {
    const member = members.shift();
    // An unknown member leaves `undefined`, which ends the loop and becomes the error below for
    // want of columns.
    property = property.members.find((next) => next.name.toLowerCase() === member);
  }
  let columns = property?.columns ?? [];
  // The part is called differently in the column model than in EntoSql.
  const part = members.shift()?.replace("relentoclassid", "relclassid");
  if (part !== undefined) columns = columns.filter((column) => column.part.toLowerCase() === part);
  if (columns.length === 0 || members.length > 0) throw EntoSqlError.at(at, `Unknown property "${names.join(".")}"`);
  return columns;
}

function assign(columns: readonly ColumnModel[], value: Value, { names, at }: Path): Assignment[] {
  const [first] = columns;
  // Where the first column is an id, only that one is written; a class id column beside it must be
  // set by its own path.
  if (first.part === "id" || columns.length === 1) {
    const type = { ...computedType, shape: first.storage };
    return [{ column: first, sql: adaptValue(value, type).columns[0] }];
  }
  const { parameter } = value;
  // Only a parameter can fill a whole point, since its one value is taken apart when it is bound.
  // Each column repeats the key and says which coordinate it expects. Other expressions have to be
  // set part by part.
  if (!parameter || columns.some(({ part }) => part !== "x" && part !== "y" && part !== "z"))
    throw EntoSqlError.at(at, `"${names.join(".")}" has several parts: set each of them`);
  return columns.map((column) => ({ column, sql: { key: parameter.key, expects: column.part as "x" | "y" | "z" } }));
}
