import { VarnixError } from "#common/VarnixError.ts";
import type { DaxelErrorId } from "#core/errors/DaxelError.ts";
import { DaxelError } from "#core/errors/DaxelError.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";

/** An operation failed in the backend. It has the number, name, message and identity of the error there. */
export class BackendError extends VarnixError {
  /** Not `private`: consoles print all properties of an error. */
  readonly #name: string;
  readonly daxelErrorId?: DaxelErrorId;

  /** The metadata is all that the backend told about the error. */
  constructor(errorNumber: number, name: string, message?: string, metaData?: LoggingMetaData) {
    super(errorNumber, message, metaData);
    this.#name = name;
    if (DaxelError.isError(metaData)) this.daxelErrorId = metaData.daxelErrorId;
  }

  override get name(): string {
    return this.#name;
  }
}
