/*
 * Reads a text as itself and inherits the rest.
 */
import { TypeConverter } from "./TypeConverter.ts";

export class StringTypeConverter extends TypeConverter {
  override convertFromString(text: string): string {
    return text;
  }
}
