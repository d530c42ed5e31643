import { TypeConverter } from "./TypeConverter.ts";

const converters = new Map<string, TypeConverter>();
const fallback = new TypeConverter();

/** For the converters themselves, which lean on each other. All others go through `TypeConverterManager`. */
export function findConverter(typeName: string): TypeConverter {
  return converters.get(typeName) ?? fallback;
}

export function addConverter(typeName: string, converter: TypeConverter): void {
  converters.set(typeName, converter);
}
