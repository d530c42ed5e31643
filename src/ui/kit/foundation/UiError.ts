import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";

/** An error of a package of the user interface. */
export class UiError extends CorvaneError {
  /** The log category of what threw it. */
  readonly category: string;

  constructor(category: string, message: string, getMetaData?: LoggingMetaData) {
    super(CorvaneStatus.ERROR, message, getMetaData);
    this.category = category;
  }
}
