import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { SchemaClass } from "./Schema.ts";

/** Schema classes by the names of their schemas, in any case. */
export class SchemaMap implements Iterable<SchemaClass> {
  private readonly schemas = new Map<string, SchemaClass>();

  get(schemaName: string): SchemaClass | undefined {
    return this.schemas.get(schemaName.toLowerCase());
  }

  /** Replaces what is there under the name. */
  set(schemaName: string, schema: SchemaClass): void {
    this.schemas.set(schemaName.toLowerCase(), schema);
  }

  delete(schemaName: string): boolean {
    return this.schemas.delete(schemaName.toLowerCase());
  }

  /** Throws when there is a schema of that name. */
  registerSchema(schema: SchemaClass): void {
    const { schemaName } = schema;
    if (this.get(schemaName))
      throw new VarnixError(VarnixStatus.DuplicateName, `Schema "${schemaName}" is already registered`);
    this.set(schemaName, schema);
  }

  [Symbol.iterator](): Iterator<SchemaClass> {
    return this.schemas.values();
  }
}

/** The schemas that this process has behaviour for, in whatever file they are. */
export const Schemas = new SchemaMap();
