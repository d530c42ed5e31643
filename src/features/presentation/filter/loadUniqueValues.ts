import type { ClassInfo } from "#common/presentation/DescriptorProps.ts";
import { quoteExpressionText } from "#common/presentation/quoteExpressionText.ts";
import { collect } from "#features/presentation/access/collect.ts";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import type { PropertiesField } from "#features/presentation/content/fields.ts";
import { createFilterClassExpression } from "#features/presentation/filter/definition/writeFilterExpression.ts";
import { KeySet, type Keys } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { UniqueValue } from "./uniqueValues.ts";

/** More values than this are no longer a choice: people then ask for a part of the text. */
export const maxUniqueValues = 5000;

export interface UniqueValuesSource {
  readonly varnix: VarnixConnection;
  readonly descriptor: Descriptor;
  /** What the descriptor was made for. */
  readonly descriptorInputKeys?: Keys | undefined;
  /** Only values of their instances are wanted. */
  readonly selectedClasses?: readonly ClassInfo[] | undefined;
  /** Only values that contain this are wanted, in any case. For fields with texts or instances. */
  readonly text?: string | undefined;
}

/** Returns the values that a field has. */
export async function loadUniqueValues(
  field: PropertiesField,
  { varnix, descriptor, descriptorInputKeys = [], selectedClasses = [], text }: UniqueValuesSource,
): Promise<UniqueValue[]> {
  if (!descriptor.ruleset) return [];
  const expression = createFilterClassExpression(selectedClasses.map(({ name }) => name));
  const { items } = await Presentation.presentation.getDistinctValuesIterator({
    varnix,
    rulesetOrId: descriptor.ruleset,
    keys: new KeySet(descriptorInputKeys),
    fieldDescriptor: field.getFieldDescriptor(),
    descriptor: {
      ...(selectedClasses.length > 0 && { instanceFilter: { expression, selectClassName: "" } }),
      ...(text && { fieldsFilterExpression: `[${field.name}] ~ ${quoteExpressionText(text)}` }),
    },
    paging: { size: maxUniqueValues },
  });
  return collect(items);
}
