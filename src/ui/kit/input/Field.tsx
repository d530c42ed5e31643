/*
 * Renders a div and, once its children are in the DOM, looks among them for a control and a label
 * to record their order and the control's kind as data attributes on the div.
 */
import { type ComponentPropsWithRef, useLayoutEffect, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";

/** A control and its label. It carries which of them comes first, and of what kind the control is. */
export function Field({ className, ref, ...attributes }: ComponentPropsWithRef<"div">) {
  const element = useRef<HTMLDivElement>(null);
  // Without a dependency list this runs after each render of the component, before the browser
  // paints, because other children may have come in.
  useLayoutEffect(() => {
    const field = element.current;
    const control = field?.querySelector<HTMLElement>("input, select, textarea, [role='combobox'], [role='slider']");
    if (!field || !control) return;
    const label = field.querySelector("label");
    // True when the control precedes the label. A label wrapped around its control counts as
    // "before", since contained nodes follow their container.
    const isAfter = label && (label.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_PRECEDING) !== 0;
    const isCheckable = control.matches("[type='checkbox'], [type='radio']");
    setAttribute(field, "data-_gm-label-placement", label ? (isAfter ? "after" : "before") : undefined);
    setAttribute(field, "data-_gm-control-type", isCheckable ? "checkable" : "textlike");
  });
  return <div {...attributes} ref={useRefs(element, ref)} className={joinClasses("✨Field", className)} />;
}

function setAttribute(element: HTMLElement, name: string, value: string | undefined): void {
  if (value === undefined) element.removeAttribute(name);
  else element.setAttribute(name, value);
}
