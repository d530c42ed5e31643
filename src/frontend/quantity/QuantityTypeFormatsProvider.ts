/*
 * Answers requests for the format of a kind of quantity by finding the built-in type that has it
 * and asking the formatter for that type's format. In the other direction, it turns the
 * formatter's change events into `onFormatsChanged`, naming kinds of quantity instead of types. It
 * keeps no formats itself.
 */
import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type {
  FormatDefinition,
  FormatsChangedArgs,
  SyncFormatsProvider,
  UnitSystemKey,
} from "#quantity/format/FormatsProvider.ts";
import type { QuantityFormatter } from "./QuantityFormatter.ts";
import { findKindsOfQuantityType, findTypeOfKindOfQuantity } from "./QuantityTypeDefinition.ts";

/** Gives the formats of the formatter's types for the kinds of quantity that tools use. */
export class QuantityTypeFormatsProvider implements SyncFormatsProvider, IDisposable {
  readonly onFormatsChanged = new QoEvent<(args: FormatsChangedArgs) => void>();
  private readonly formatter: QuantityFormatter;
  private readonly removeListeners: readonly (() => void)[];

  constructor(formatter: QuantityFormatter) {
    this.formatter = formatter;
    this.removeListeners = [
      formatter.onActiveFormattingUnitSystemChanged.addListener(() =>
        this.onFormatsChanged.raiseEvent({ formatsChanged: "all" }),
      ),
      formatter.onQuantityFormatsChanged.addListener(({ quantityType }) => {
        // One event can name several types, joined by "|".
        // "QuantityTypeEnumValue-1|QuantityTypeEnumValue-5" gives only "DefaultToolsUnits.LENGTH":
        // type 5 shares its kind with type 2, which comes first in the table and so stands for it.
        const formatsChanged = quantityType.split("|").flatMap(findKindsOfQuantityType);
        if (formatsChanged.length > 0) this.onFormatsChanged.raiseEvent({ formatsChanged });
      }),
    ];
  }

  dispose(): void {
    for (const remove of this.removeListeners) remove();
  }

  async getFormat(name: string, system?: UnitSystemKey): Promise<FormatDefinition | undefined> {
    return this.getFormatSync(name, system);
  }

  getFormatSync(name: string, system?: UnitSystemKey): FormatDefinition | undefined {
    const type = findTypeOfKindOfQuantity(name);
    // Type numbers start at 1, so only an unknown kind stops here, with `undefined`.
    return type && this.formatter.getFormatPropsByQuantityType(type, system);
  }
}
