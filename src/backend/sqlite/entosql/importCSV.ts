/*
 * Turns the records of a CSV text into inserts through one prepared statement. The mapping is
 * checked before the file is read, and what each parameter of the statement expects decides how
 * the text of a field is converted. Records are parsed one by one inside a single write, so a
 * fault in a late record is thrown out of that write after earlier inserts have run.
 */
import { readFileSync } from "node:fs";
import type { QueryParam } from "#common/query/QueryBinder.ts";
import { QueryParamType } from "#common/query/QueryParamType.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { utf8ToString } from "#core/bytes/utf8ToString.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { prepareInsert } from "#native/entosql/prepareInsert.ts";
import type { QueriedFile } from "#native/entosql/QueriedFile.ts";
import { quote } from "#native/sqlite/quote.ts";
import { readCSV } from "./readCSV.ts";
import { type CSVColumnMapping, validateCSVMapping } from "./validateCSVMapping.ts";

export interface CSVImport {
  /** A text file in UTF-8, with commas between the values. */
  readonly path: string;
  /** The class of the new instances, as "Schema.Class". */
  readonly className: string;
  readonly mapping: readonly CSVColumnMapping[];
  /** Whether the first record has the names of the columns. */
  readonly hasHeader?: boolean;
}

/** Makes one instance of each record, or none when one of them has a fault. Returns how many. */
export function importCSV(file: QueriedFile, { path, className, mapping, hasHeader = false }: CSVImport): number {
  validateCSVMapping(mapping);
  const text = utf8ToString(readFileSync(path));
  if (text === undefined) throw new VarnixError(DbResult.QO_SQLITE_ERROR, `${path} is no text in UTF-8`);
  const names = mapping.map(({ propertyName }) => quotePath(propertyName));
  const insert = prepareInsert(
    file,
    `INSERT INTO ${quotePath(className)}(${names.join()}) VALUES(${names.map(() => "?").join()})`,
  );
  // Parameter keys are positions counted from 1, so the first mapping entry looks for key "1".
  // Without exactly one match the storage stays `undefined`, and the first field that isn't empty
  // throws in `toParameter`.
  const columns = mapping.map(({ columnIndex, propertyName }, index) => {
    const uses = insert.parameters.filter(({ key }) => key === String(index + 1));
    return { columnIndex, propertyName, storage: uses.length === 1 ? uses[0].expects : undefined };
  });
  return file.connection.writeTogether(() => {
    let count = 0;
    let isHeader = hasHeader;
    for (const { fields, line } of readCSV(text)) {
      if (isHeader) {
        isHeader = false;
        continue;
      }
      try {
        const values = columns.map(({ columnIndex, propertyName, storage }, index) => {
          const field = fields[columnIndex];
          // A short record is a fault, while an empty field becomes null: "a,b" with `columnIndex`
          // 2 reports column 3.
          if (field === undefined) throw new Error(`there is no column ${columnIndex + 1} for ${propertyName}`);
          return [index + 1, toParameter(field, storage, propertyName)];
        });
        insert.run(Object.fromEntries(values));
      } catch (error) {
        // For a record with line breaks in quotes, this is the line on which it begins.
        const message = `Line ${line} of ${path}: ${CorvaneError.getErrorMessage(error)}`;
        throw new VarnixError(DbResult.QO_SQLITE_ERROR, message, { path, line });
      }
      count++;
    }
    return count;
  });
}

/**
 * Each part is quoted by itself, so the dots still separate the names.
 */
const quotePath = (path: string): string => path.split(".").map(quote).join(".");

/** An empty field sets nothing. */
function toParameter(field: string, storage: string | undefined, propertyName: string): QueryParam {
  if (field === "") return { type: QueryParamType.Null, value: null };
  const text = field.trim();
  switch (storage) {
    case "string":
      // Strings keep their outer spaces; the other kinds are trimmed, so " 7 " is the integer 7.
      return { type: QueryParamType.String, value: field };
    case "id":
    case "guid":
    case "dateTime":
      return { type: QueryParamType.String, value: text };
    case "integer":
      // Larger whole numbers would be rounded by `Number`, so 9007199254740993 is refused.
      if (/^[-+]?\d+$/.test(text) && Number.isSafeInteger(Number(text)))
        return { type: QueryParamType.Long, value: Number(text) };
      break;
    case "double":
      // The pattern keeps out texts that `Number` would accept, such as "0x10"; "1e999" fits it
      // but is infinite, and so refused.
      if (/^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i.test(text) && Number.isFinite(Number(text)))
        return { type: QueryParamType.Double, value: Number(text) };
      break;
    case "boolean":
      if (/^(true|false|1|0)$/i.test(text)) return { type: QueryParamType.Boolean, value: /^(true|1)$/i.test(text) };
      break;
    default:
      throw new Error(`${propertyName} can't be set from a text; known: texts, numbers, dates, ids, yes or no`);
  }
  throw new Error(`"${field}" is no ${storage} for ${propertyName}`);
}
