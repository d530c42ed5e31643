import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type {
  FormatDefinition,
  FormatsChangedArgs,
  SyncFormatsProvider,
  UnitSystemKey,
} from "#quantity/format/FormatsProvider.ts";
import type { QuantityFormatter } from "./QuantityFormatter.ts";
import { findTypeOfKindOfQuantity } from "./QuantityTypeDefinition.ts";

/** Gives the formats of the formatter's types for the kinds of quantity that tools use. */
export class QuantityTypeFormatsProvider implements SyncFormatsProvider, IDisposable {
  readonly onFormatsChanged = new QoEvent<(args: FormatsChangedArgs) => void>();
  private readonly formatter: QuantityFormatter;
  private readonly removeListener: () => void;

  constructor(formatter: QuantityFormatter) {
    this.formatter = formatter;
    this.removeListener = formatter.onActiveFormattingUnitSystemChanged.addListener(() =>
      this.onFormatsChanged.raiseEvent({ formatsChanged: "all" }),
    );
  }

  dispose(): void {
    this.removeListener();
  }

  async getFormat(name: string, system?: UnitSystemKey): Promise<FormatDefinition | undefined> {
    return this.getFormatSync(name, system);
  }

  getFormatSync(name: string, system?: UnitSystemKey): FormatDefinition | undefined {
    const type = findTypeOfKindOfQuantity(name);
    return type && this.formatter.getFormatPropsByQuantityType(type, system);
  }
}
