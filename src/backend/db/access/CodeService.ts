import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { FontType } from "#common/text/FontMap.ts";
import type { ElementInsertOptions } from "#native/VarnixNative.ts";

/** Gives out numbers that no two copies of a model may use for different things. */
export interface InternalCodes {
  readonly writeLocker: {
    /** The id that a font has in all copies. */
    reserveFontId(font: { readonly fontName: string; readonly fontType: FontType }): Promise<number>;
  };
}

/** Says which codes the elements of a project may have. */
export interface CodeService {
  readonly internalCodes?: InternalCodes;
  /** Throws when a new element may not have its code. */
  verifyCode(arg: {
    readonly varnix: VarnixDb;
    readonly props: ElementProps;
    readonly options: ElementInsertOptions;
  }): void;
  close(): void;
}
