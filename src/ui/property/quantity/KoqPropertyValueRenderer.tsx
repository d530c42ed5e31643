/*
 * Draws floating-point properties that have a kind of quantity as text with their unit. The
 * renderer class picks the records and hands them to a component, which gives the shared primitive
 * renderer a function that writes the text. That function is asynchronous with a connection, since
 * the format has to be fetched first; without one, the plain conversion is used.
 */
import { useCallback } from "react";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { convertRecordToString } from "#ui/property/convert/convertRecordToString.ts";
import { MERGED_VALUE } from "#ui/property/convert/mergedValue.ts";
import { PrimitivePropertyValueRendererImpl } from "#ui/property/render/PrimitivePropertyValueRenderer.tsx";
import type { PropertyValueRenderer, PropertyValueRendererContext } from "#ui/property/render/PropertyValueRenderer.ts";
import { getFormatterParserSpec } from "./getFormatterParserSpec.ts";
import { useFormattingChangeVersion } from "./useFormattingChangeVersion.ts";
import { useVarnixConnection } from "./VarnixConnectionContext.ts";

const realTypes: readonly string[] = [StandardTypeNames.Double, StandardTypeNames.Float];

/** Shows measured numbers in the unit and format that people have chosen, and again when they choose others. */
export class KoqPropertyValueRenderer implements PropertyValueRenderer {
  /**
   * An empty name of a kind counts as none. Integers are turned down even when they have a kind.
   */
  canRender({ value, property }: PropertyRecord): boolean {
    return isPrimitiveValue(value) && realTypes.includes(property.typename) && Boolean(property.kindOfQuantityName);
  }

  render(record: PropertyRecord, context?: PropertyValueRendererContext) {
    return <KoqRenderer record={record} context={context} />;
  }
}

interface KoqRendererProps {
  readonly record: PropertyRecord;
  readonly context?: PropertyValueRendererContext;
}

function KoqRenderer({ record, context }: KoqRendererProps) {
  const varnix = useVarnixConnection();
  // The callback below never reads this number. It is there to give the callback a new identity
  // whenever the formatting changes.
  const version = useFormattingChangeVersion(record.property.kindOfQuantityName);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another function has the text written again
  const calculate = useCallback(
    (shown: PropertyRecord) => (varnix ? formatKoqValue(shown, varnix) : convertRecordToString(shown)),
    [varnix, version],
  );
  return <PrimitivePropertyValueRendererImpl record={record} context={context} stringValueCalculator={calculate} />;
}

/** Writes a measured number. One without a format is written as it is. */
export async function formatKoqValue(record: PropertyRecord, varnix: VarnixConnection): Promise<string> {
  const { value, property, isMerged } = record;
  // Callers can come here without `canRender`, so its conditions on the value and the kind are
  // checked again. As the function is async, they get a rejected promise.
  if (!isPrimitiveValue(value)) throw new Error("PropertyRecord value is not primitive");
  if (!property.kindOfQuantityName) throw new Error("Kind of quantity name is undefined");
  const specs = await getFormatterParserSpec({ varnix, type: property.kindOfQuantityName });
  if (!specs) return convertRecordToString(record);
  // Differing values have no single number to write, so just the marker and the first unit's label
  // are shown. This comes before the check for a number because a merged record needn't hold one.
  if (isMerged) return `${MERGED_VALUE} ${specs.formatterSpec.unitConversions[0]?.label ?? ""}`;
  // A primitive value can also be a text or absent, which the quantity formatter has no use for.
  if (typeof value.value !== "number") return convertRecordToString(record);
  return AppServices.quantityFormatter.formatQuantity(value.value, specs.formatterSpec);
}
