/** A schema whose classes have behaviour in the backend. Each is a class of its own, which is never instantiated. */
export abstract class Schema {
  /** The name of the schema in model files. */
  static readonly schemaName: string = "";
  /** For a schema that expects behaviour which this process doesn't have. */
  static readonly missingRequiredBehavior: boolean = false;

  protected constructor() {}
}

export type SchemaClass = typeof Schema;
