import { Schema } from "#backend/db/classes/Schema.ts";

/** The classes that all models are made of. */
export class FundoCoreSchema extends Schema {
  static override readonly schemaName = "FundoCore";
}

/** Plain classes for what has no domain of its own. */
export class GenericSchema extends Schema {
  static override readonly schemaName = "Generic";
}
