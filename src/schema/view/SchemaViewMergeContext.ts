import { mergeFragmentBlob } from "./mergeFragmentBlob.ts";
import { SchemaViewBuilder } from "./SchemaViewBuilder.ts";

/**
 * What has to be known of the fragments that went into a view for the next one to refer to them. Ids are those of the
 * model's schema tables.
 */
export class SchemaViewMergeContext {
  readonly builder = new SchemaViewBuilder();
  readonly schemaEntoIdToIdx = new Map<number, number>();
  readonly enumRowIdToIdx = new Map<number, number>();
  readonly koqRowIdToIdx = new Map<number, number>();
  readonly catRowIdToIdx = new Map<number, number>();
  readonly classRowIdToIdx = new Map<number, number>();

  /** Adds the schemas of a blob. When it throws, some of them may be there already. */
  mergeBlob(blob: Uint8Array): void {
    mergeFragmentBlob(this, blob);
  }
}
