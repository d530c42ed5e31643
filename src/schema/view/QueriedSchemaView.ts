import type { EntoSqlReader } from "#common/query/EntoSqlReader.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { createFragmentPragma } from "./SchemaSelection.ts";
import type { SchemaViewBlob } from "./SchemaViewBlob.ts";
import type { SchemaViewDataProvider } from "./SchemaViewManager.ts";

/** Gets the view of a model's schemas through queries: the same way in every process. */
export class QueriedSchemaView implements SchemaViewDataProvider {
  private readonly createQueryReader: (query: string) => EntoSqlReader;

  constructor(createQueryReader: (query: string) => EntoSqlReader) {
    this.createQueryReader = createQueryReader;
  }

  async fetchSchemaBlob(pragma: string): Promise<SchemaViewBlob> {
    const reader = this.createQueryReader(pragma);
    const fail = (fault: string) => new VarnixError(VarnixStatus.BadRequest, `${pragma} returned ${fault}`);
    // `current` is read only after a step that found a row; further rows are ignored.
    if (!(await reader.step())) throw fail("no rows");
    const { data, schemaToken } = reader.current;
    if (data === undefined || data === null) throw fail("null data column");
    if (typeof schemaToken !== "string") throw fail("an invalid schemaToken column");
    return { data: data as Uint8Array, schemaToken };
  }

  async fetchSchemaToken(): Promise<string> {
    const { schemaToken } = await this.fetchSchemaBlob(createFragmentPragma({ wanted: [], known: [] }));
    return schemaToken;
  }
}
