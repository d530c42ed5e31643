import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { ElementInsertOptions } from "#native/VarnixNative.ts";

/** Says which codes the elements of a project may have. */
export interface CodeService {
  /** Throws when a new element may not have its code. */
  verifyCode(arg: {
    readonly varnix: VarnixDb;
    readonly props: ElementProps;
    readonly options: ElementInsertOptions;
  }): void;
  close(): void;
}
