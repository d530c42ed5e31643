/*
 * Turns primitive values into texts and draws these with their links. The renderer classes decide
 * which records they take and which links handler applies, and share one `render`. The component
 * it creates draws a text that is there at once, and hands one that has to be awaited to a second
 * component. Both ways end in `drawText`, so links and highlighting come out the same.
 */
import { type ReactNode, useMemo } from "react";
import { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import type { LinkElementsInfo, PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { convertRecordToString } from "#ui/property/convert/convertRecordToString.ts";
import type { PendingText } from "#ui/property/convert/TypeConverter.ts";
import { useAsyncValue } from "#ui/property/convert/useAsyncValue.ts";
import type { PropertyValueRenderer, PropertyValueRendererContext } from "./PropertyValueRenderer.ts";
import { DEFAULT_LINKS_HANDLER, renderText, URI_PROPERTY_LINK_HANDLER } from "./renderText.tsx";
import { withContextStyle } from "./withContextStyle.tsx";

/** Shows primitive values as texts. */
export class PrimitivePropertyValueRenderer implements PropertyValueRenderer {
  /**
   * Left undefined here, which makes `drawText` fall back to the default handler. A subclass
   * replaces the field, and `render` reads it when it is called.
   */
  protected readonly linksHandler: LinkElementsInfo | undefined;

  canRender({ value }: PropertyRecord): boolean {
    return isPrimitiveValue(value);
  }

  render(record: PropertyRecord, context?: PropertyValueRendererContext): ReactNode {
    return (
      <PrimitivePropertyValueRendererImpl
        record={record}
        context={context}
        stringValueCalculator={convertRecordToString}
        linksHandler={this.linksHandler}
      />
    );
  }
}

/**
 * Narrows only the choice of records, by their type name; the drawing is inherited.
 */
export class DoublePropertyValueRenderer extends PrimitivePropertyValueRenderer {
  override canRender(record: PropertyRecord): boolean {
    return super.canRender(record) && record.property.typename === StandardTypeNames.Double;
  }
}

export class NavigationPropertyValueRenderer extends PrimitivePropertyValueRenderer {
  override canRender(record: PropertyRecord): boolean {
    return super.canRender(record) && record.property.typename === StandardTypeNames.Navigation;
  }
}

/**
 * A record must have one of these type names exactly for its texts to be searched for links within
 * them.
 */
const textTypes: readonly string[] = [StandardTypeNames.URL, StandardTypeNames.String, StandardTypeNames.Text];

/** Shows texts, with the links that are in them. */
export class UrlPropertyValueRenderer extends PrimitivePropertyValueRenderer {
  protected override readonly linksHandler = URI_PROPERTY_LINK_HANDLER;

  override canRender(record: PropertyRecord): boolean {
    return super.canRender(record) && textTypes.includes(record.property.typename);
  }
}

export interface PrimitivePropertyValueRendererImplProps {
  readonly record: PropertyRecord;
  readonly context?: PropertyValueRendererContext;
  /** Writes the value. Another function writes it again. */
  readonly stringValueCalculator: (record: PropertyRecord) => PendingText;
  /** For records without links of their own. */
  readonly linksHandler?: LinkElementsInfo;
}

export function PrimitivePropertyValueRendererImpl(props: PrimitivePropertyValueRendererImplProps) {
  const { record, stringValueCalculator, context, linksHandler } = props;
  // The text is kept for as long as the record and the function are the same objects. A record
  // that is changed in place therefore keeps its old text, and a function created anew on each
  // render would defeat this.
  const text = useMemo(() => stringValueCalculator(record), [record, stringValueCalculator]);
  // Hardly any text has to be waited for: the others do without all that this takes.
  if (typeof text === "string") return withContextStyle(drawText(text, record, context, linksHandler), context, text);
  // A component of its own, because hooks mustn't be called conditionally. It calls the calculator
  // once more instead of taking over the pending result.
  return <PendingValue {...props} />;
}

function PendingValue({
  record,
  stringValueCalculator,
  context,
  linksHandler,
}: PrimitivePropertyValueRendererImplProps) {
  const { stringValue, element } = useRenderedStringValue(record, stringValueCalculator, context, linksHandler);
  return withContextStyle(element, context, stringValue);
}

/** Returns a record's text as soon as it is known, and how it is shown. */
export function useRenderedStringValue(
  record: PropertyRecord,
  stringValueCalculator: (record: PropertyRecord) => PendingText,
  context?: PropertyValueRendererContext,
  linksHandler?: LinkElementsInfo,
): { readonly stringValue: string | undefined; readonly element: ReactNode } {
  // Without the memo, each render would hand a new pending result to `useAsyncValue`.
  const stringValue = useAsyncValue(useMemo(() => stringValueCalculator(record), [record, stringValueCalculator]));
  // Only undefined means that the text is pending. An empty string is a finished text and doesn't
  // bring back the default value.
  const element =
    stringValue === undefined ? context?.defaultValue : drawText(stringValue, record, context, linksHandler);
  return { stringValue, element };
}

function drawText(
  text: string,
  { links }: PropertyRecord,
  context: PropertyValueRendererContext | undefined,
  linksHandler: LinkElementsInfo = DEFAULT_LINKS_HANDLER,
): ReactNode {
  // A record's own links win over the handler of the renderer.
  return renderText(text, links ?? linksHandler, context?.textHighlighter);
}
