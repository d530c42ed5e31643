import { useEffect, useState } from "react";
import { DefaultContentDisplayTypes } from "#common/presentation/DescriptorProps.ts";
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import type { Field } from "#features/presentation/content/fields.ts";
import { sortFields } from "#features/presentation/content/sortFields.ts";
import type { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import type { RowsSource } from "./createRowsLoader.ts";

export interface TableColumnDefinition {
  /** The name of the field. The cells of the column have it as their key. */
  readonly name: string;
  readonly field: Field;
  /** What the column comes from. */
  readonly descriptor: Descriptor;
}

export interface LoadedColumns {
  /** `undefined` until the first ones are there. */
  readonly columns?: readonly TableColumnDefinition[];
  /** What the columns belong to: for a moment after a change, the keys before it. */
  readonly keys?: KeySet;
}

const noColumns: readonly TableColumnDefinition[] = [];

/** Returns the columns for some keys. Those for the keys before stay until the new ones are there. */
export function useColumns({ varnix, ruleset, keys }: Omit<RowsSource, "options">): LoadedColumns {
  const [state, setState] = useState<LoadedColumns & { readonly failure?: { readonly error: unknown } }>({});
  useEffect(() => {
    if (keys.isEmpty) return setState({ columns: noColumns, keys });
    let isWanted = true;
    loadColumns({ varnix, ruleset, keys }).then(
      (columns) => isWanted && setState({ columns, keys }),
      (error: unknown) => isWanted && setState({ failure: { error } }),
    );
    return () => {
      isWanted = false;
    };
  }, [varnix, ruleset, keys]);
  // The nearest error boundary shows it.
  if (state.failure) throw state.failure.error;
  return state;
}

/** Related instances have no columns. */
export async function loadColumns({
  varnix,
  ruleset,
  keys,
}: Omit<RowsSource, "options">): Promise<readonly TableColumnDefinition[]> {
  const descriptor = await Presentation.presentation.getContentDescriptor({
    varnix,
    rulesetOrId: ruleset,
    keys,
    displayType: DefaultContentDisplayTypes.Grid,
  });
  if (!descriptor) return noColumns;
  const fields = descriptor.fields.filter((field) => !field.isNestedContentField());
  return sortFields(fields).map((field) => ({ name: field.name, field, descriptor }));
}
