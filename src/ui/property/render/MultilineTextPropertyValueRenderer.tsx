/*
 * Draws a text with a button that expands or shrinks it. Whether it is expanded is up to the
 * caller: the button only calls `onExpansionToggled`, and the look changes when a later context
 * brings another `isExpanded`. After such a change the new height of the box is measured and
 * reported through `onHeightChanged`.
 */
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { StandardEditorNames } from "#frontend/property/PropertyDescription.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { convertRecordToString } from "#ui/property/convert/convertRecordToString.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import { useRenderedStringValue } from "./PrimitivePropertyValueRenderer.tsx";
import type { PropertyValueRenderer, PropertyValueRendererContext } from "./PropertyValueRenderer.ts";
import { withContextStyle } from "./withContextStyle.tsx";
import "./MultilineTextPropertyValueRenderer.css";

/** In characters: these take many lines, also without ends of lines. */
const longText = 1000;

/** Shows texts of several lines on one, until people want to see all of them. */
export class MultilineTextPropertyValueRenderer implements PropertyValueRenderer {
  canRender({ value, property }: PropertyRecord, context?: PropertyValueRendererContext): boolean {
    // It needs somebody who keeps it open.
    if (!isPrimitiveValue(value) || !context?.onExpansionToggled) return false;
    // The raw value stands in for an absent display text; null and undefined count as an empty
    // text.
    const text = value.displayValue ?? String(value.value ?? "");
    // The line break needs something visible on both sides: "a\nb" matches, "a\n" doesn't. By
    // length alone, 1000 characters aren't enough, but 1001 are.
    return (
      property.editor?.name === StandardEditorNames.MultiLine || text.length > longText || /\S\s*\n\s*\S/.test(text)
    );
  }

  render(record: PropertyRecord, context?: PropertyValueRendererContext): ReactNode {
    return <MultilineTextPropertyValueRendererImpl record={record} context={context} />;
  }
}

export interface MultilineTextPropertyValueRendererImplProps {
  readonly record: PropertyRecord;
  readonly context?: PropertyValueRendererContext;
}

export function MultilineTextPropertyValueRendererImpl({
  record,
  context = {},
}: MultilineTextPropertyValueRendererImplProps) {
  const { stringValue, element } = useRenderedStringValue(record, convertRecordToString, context);
  const { isExpanded = false, onExpansionToggled, onHeightChanged } = context;
  const { translate } = UiComponents.useTranslation();
  const box = useRef<HTMLDivElement>(null);
  // Starts as false, so a text that is expanded from the beginning reports its height, and one
  // that begins collapsed doesn't.
  const wasExpanded = useRef(false);
  useLayoutEffect(() => {
    // While the text is pending there is no box to measure, so the change isn't noted yet and is
    // reported once the text arrives. The comparison keeps a new text or callback from causing a
    // report.
    if (stringValue === undefined || wasExpanded.current === isExpanded) return;
    wasExpanded.current = isExpanded;
    if (box.current) onHeightChanged?.(box.current.offsetHeight);
  }, [stringValue, isExpanded, onHeightChanged]);
  if (stringValue === undefined) return withContextStyle(element, context);
  const toggle = (
    <button
      type="button"
      className="expand-toggle"
      aria-expanded={isExpanded}
      onClick={(event) => {
        // Keeps the click from also reaching the handlers of elements around the button.
        event.stopPropagation();
        onExpansionToggled?.();
      }}
    >
      {translate(isExpanded ? "property.showLess" : "property.showMore")}
    </button>
  );
  return (
    <div ref={box} className={isExpanded ? "expanded" : "multiline"} style={context.style}>
      {isExpanded && toggle}
      <span className="content">{element}</span>
      {!isExpanded && toggle}
    </div>
  );
}
