/*
 * Draws a property value that is an instance key as text, and as a link where something can take
 * the selection. The manager knows the renderer by its name once
 * `initializePropertyValueRenderers` has run. `render` hands the record to a component, because
 * hooks need one. There the text comes from converting the record and the click handler from the
 * contexts around it; whether there is a handler decides between link and plain text.
 */
import { useMemo } from "react";
import { Key } from "#features/presentation/keys/Key.ts";
import { usePresentationTranslation } from "#features/presentation/presentationTexts.ts";
import {
  useOptionalUnifiedSelectionContext,
  useUnifiedSelectionContext,
} from "#features/presentation/selection/UnifiedSelectionContext.tsx";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { splitLongWords } from "#ui/kit/foundation/splitLongWords.tsx";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import { convertRecordToString } from "#ui/property/convert/convertRecordToString.ts";
import { useAsyncValue } from "#ui/property/convert/useAsyncValue.ts";
import type { PropertyValueRenderer, PropertyValueRendererContext } from "#ui/property/render/PropertyValueRenderer.ts";
import { PropertyValueRendererManager } from "#ui/property/render/PropertyValueRendererManager.ts";
import { withContextStyle } from "#ui/property/render/withContextStyle.tsx";

/** The fields of properties that lead to an instance ask for this renderer. */
export const InstanceKeyValueRendererName = "InstanceKey";

/** Draws the name of an instance as a link that selects it. */
export class InstanceKeyValueRenderer implements PropertyValueRenderer {
  canRender({ value }: PropertyRecord): boolean {
    // A value that is `undefined` is accepted too. It has no key to select, so it is drawn without
    // a link.
    return isPrimitiveValue(value) && (value.value === undefined || Key.isInstanceKey(value.value));
  }

  render(record: PropertyRecord, context?: PropertyValueRendererContext) {
    return <InstanceKeyValue record={record} context={context} />;
  }
}

/** Returns what takes the renderers out again. */
export async function initializePropertyValueRenderers(): Promise<() => void> {
  const { defaultManager } = PropertyValueRendererManager;
  defaultManager.registerRenderer(InstanceKeyValueRendererName, new InstanceKeyValueRenderer());
  return () => defaultManager.unregisterRenderer(InstanceKeyValueRendererName);
}

interface InstanceKeyValueProps {
  readonly record: PropertyRecord;
  readonly context: PropertyValueRendererContext | undefined;
}

function InstanceKeyValue({ record, context }: InstanceKeyValueProps) {
  const { translate } = usePresentationTranslation();
  // The conversion is kept while the record is the same object, so that a new render doesn't start
  // it again.
  const text = useAsyncValue(useMemo(() => convertRecordToString(record), [record]));
  const select = useSelect(record);
  const highlight = context?.textHighlighter ?? splitLongWords;
  // Until the text is known, the default value of the context is shown, without highlighting.
  const content = text === undefined ? context?.defaultValue : highlight(text);
  if (!select) return withContextStyle(content, context, text);
  return (
    <Anchor title={translate("instance-key-value-renderer.select-instance")} onClick={select}>
      {content}
    </Anchor>
  );
}

/** What selects the instance; `undefined` where there is none, or no selection that could take it. */
function useSelect({ value, varnixKey }: PropertyRecord): (() => void) | undefined {
  // Both hooks run before the first return, because React needs the same hooks in the same order
  // on every render.
  const selection = useUnifiedSelectionContext();
  const { storage } = useOptionalUnifiedSelectionContext();
  const key = isPrimitiveValue(value) ? value.value : undefined;
  if (!Key.isInstanceKey(key)) return undefined;
  // A selection from this context goes before the storage and needs no `varnixKey` of the record.
  if (selection) return () => selection.replaceSelection([key]);
  // The storage keeps selections by `varnixKey`, so a record without one gets no link.
  if (!storage || !varnixKey) return undefined;
  return () => storage.replaceSelection({ varnixKey, source: "InstanceKeyValueRenderer", selectables: [key] });
}
