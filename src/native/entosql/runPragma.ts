import { EntoSqlError } from "#native/entosql/syntax/EntoSqlError.ts";
import type { Pragma } from "#native/entosql/syntax/SyntaxTree.ts";
import type { SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { parseFragmentArgs, type SchemaSelection } from "#schema/view/SchemaSelection.ts";
import { checkIntegrity } from "./checkIntegrity.ts";
import type { QueriedFile } from "./QueriedFile.ts";
import type { SelectedColumn } from "./SelectTranslator.ts";
import { computedType, type Shape } from "./Value.ts";

export interface PragmaResult {
  readonly columns: readonly SelectedColumn[];
  readonly rows: () => Iterator<SqliteRow>;
}

/** The pragmas that a query may ask for; none of them changes anything. */
export function runPragma({ name, args, at }: Pragma, file: QueriedFile): PragmaResult {
  switch (name.toLowerCase()) {
    case "schema_view":
      // Arguments are not looked at here: this form asks for the whole view.
      return schemaView(file, { wanted: "all", known: [] }, at);
    case "schema_view_fragment":
      return schemaView(file, parseFragmentArgs(args), at);
    case "integrity_check":
      return {
        columns: [column("check", "string"), column("result", "boolean"), column("elapsed_sec", "double")],
        rows: () => checkIntegrity(file),
      };
    default:
      throw EntoSqlError.at(at, `The pragma "${name}" is not for queries`);
  }
}

function schemaView(file: QueriedFile, selection: SchemaSelection, at: number): PragmaResult {
  return {
    columns: [column("data", "binary"), column("schemaToken", "string")],
    *rows() {
      if (!file.readSchemaView) throw EntoSqlError.at(at, "This file has no view of its schemas");
      const { data, schemaToken } = file.readSchemaView(selection);
      yield [data, schemaToken];
    },
  };
}

function column(name: string, shape: Shape): SelectedColumn {
  return { name, isAliased: false, value: { type: { ...computedType, shape }, columns: [name] } };
}
