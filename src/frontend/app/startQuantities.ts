import { QoEvent } from "#core/events/QoEvent.ts";
import { FormatsProviderManager } from "#frontend/quantity/FormatsProviderManager.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { QuantityTypeFormatsProvider } from "#frontend/quantity/QuantityTypeFormatsProvider.ts";
import type { FormatsProvider, UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { Separators } from "#quantity/format/Separators.ts";

export interface RunningQuantities {
  readonly quantityFormatter: QuantityFormatter;
  readonly formatsProvider: FormatsProviderManager;
}

/** Starts what writes and reads quantities. Call `quantityFormatter.onInitialized` once the app runs. */
export function startQuantities(unitSystem?: UnitSystemKey, localSeparators?: Separators): RunningQuantities {
  // Each of the two needs the other: the manager begins without formats.
  const formatsProvider = new FormatsProviderManager(noFormats);
  const quantityFormatter = new QuantityFormatter(unitSystem, formatsProvider, localSeparators);
  formatsProvider.formatsProvider = new QuantityTypeFormatsProvider(quantityFormatter);
  return { quantityFormatter, formatsProvider };
}

const noFormats: FormatsProvider = { onFormatsChanged: new QoEvent(), getFormat: async () => undefined };
