import type { CompositeValue, RawValue } from "#frontend/property/PropertyValue.ts";
import { compareStrings } from "./compareStrings.ts";
import { findConverter } from "./converters.ts";
import { type PendingText, TypeConverter } from "./TypeConverter.ts";

/** Several values that are shown as one text. */
export class CompositeTypeConverter extends TypeConverter {
  override convertToString(value?: RawValue): PendingText {
    return isComposite(value) ? this.createDisplayValue(value) : "";
  }

  private async createDisplayValue({ parts, separator }: CompositeValue): Promise<string> {
    const texts: string[] = [];
    for (const { typeName, rawValue } of parts) texts.push(await findConverter(typeName).convertToString(rawValue));
    return texts.join(separator);
  }

  override sortCompare(first: RawValue | undefined, second: RawValue | undefined, ignoreCase?: boolean): number {
    if (!isComposite(first) || !isComposite(second)) return Number(isComposite(first)) - Number(isComposite(second));
    const separatorOrder = compareStrings(first.separator, second.separator, ignoreCase);
    for (let index = 0; index < Math.min(first.parts.length, second.parts.length); index++) {
      const [a, b] = [first.parts[index], second.parts[index]];
      const order =
        a.typeName === b.typeName
          ? findConverter(a.typeName).sortCompare(a.rawValue, b.rawValue, ignoreCase)
          : compareStrings(a.displayValue, b.displayValue, ignoreCase);
      if (order !== 0) return order;
      if (index === 0 && separatorOrder !== 0) return separatorOrder;
    }
    return first.parts.length - second.parts.length;
  }
}

function isComposite(value: RawValue | undefined): value is CompositeValue {
  return typeof value === "object" && value !== null && "parts" in value;
}
