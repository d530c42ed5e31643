import type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
import { UiError } from "#ui/kit/foundation/UiError.ts";

/** An action that doesn't fit the layout. */
export class LayoutError extends UiError {
  constructor(message: string, getMetaData?: LoggingMetaData) {
    super("UiFramework.Layout", message, getMetaData);
  }
}
