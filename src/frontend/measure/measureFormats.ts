import { AppServices } from "#frontend/AppServices.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import type { FormatterSpec } from "#quantity/format/FormatterSpec.ts";

const fallbacks = new Map<string, QuantityType>([
  ["DefaultToolsUnits.LENGTH", QuantityType.LengthEngineering],
  ["DefaultToolsUnits.ANGLE", QuantityType.Angle],
  ["DefaultToolsUnits.AREA", QuantityType.Area],
  ["DefaultToolsUnits.VOLUME", QuantityType.Volume],
  ["DefaultToolsUnits.LENGTH_COORDINATE", QuantityType.Coordinate],
]);

/** Returns the format of a kind of quantity where nobody has given it one. */
export function getFormatterSpecByQuantityType(kindOfQuantityName: string): FormatterSpec | undefined {
  const type = fallbacks.get(kindOfQuantityName);
  return type && AppServices.quantityFormatter.findFormatterSpecByQuantityType(type);
}

/** Returns the format that people have chosen for a kind of quantity. Ask again when formats have changed. */
export async function getFormatterSpecByKoQAndPersistenceUnit(
  kindOfQuantityName: string,
  persistenceUnitName: string,
): Promise<FormatterSpec | undefined> {
  const { formatsProvider, quantityFormatter } = AppServices;
  const formatProps = await formatsProvider.getFormat(kindOfQuantityName, quantityFormatter.activeUnitSystem);
  if (!formatProps) return getFormatterSpecByQuantityType(kindOfQuantityName);
  return quantityFormatter.createFormatterSpec({ persistenceUnitName, formatProps, formatName: kindOfQuantityName });
}

/**
 * Returns a function that writes values of a kind of quantity as people want them at the time; `undefined` as long as
 * there is no format.
 */
export function createMeasureFormatter(
  kindOfQuantityName: string,
  persistenceUnitName: string,
): (value: number) => string | undefined {
  const { quantityFormatter } = AppServices;
  const handle = quantityFormatter.getFormatSpecHandle(kindOfQuantityName, persistenceUnitName);
  return (value) => {
    const spec = handle.formatterSpec ?? getFormatterSpecByQuantityType(kindOfQuantityName);
    return spec && quantityFormatter.formatQuantity(value, spec);
  };
}
