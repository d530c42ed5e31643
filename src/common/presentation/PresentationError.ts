import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { memberName } from "#core/errors/memberName.ts";
import { PresentationStatus } from "./PresentationStatus.ts";

/** A presentation request or component has failed; see `PresentationStatus`. */
export class PresentationError extends CorvaneError {
  protected override _initName(): string {
    return memberName(PresentationStatus, this.errorNumber) ?? `Unknown Error (${this.errorNumber})`;
  }

  /** Makes an error of the rules engine one of this kind. Others stay as they are. */
  static from(error: unknown): unknown {
    const isOfEngine = Object.values(PresentationStatus).some((status) => CorvaneError.isError(error, status));
    if (!isOfEngine || !CorvaneError.isError(error)) return error;
    return new PresentationError(error.errorNumber, error.message);
  }
}
