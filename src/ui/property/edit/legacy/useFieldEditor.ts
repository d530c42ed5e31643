import { useEffect, useImperativeHandle, useRef } from "react";
import type { PropertyValue } from "#frontend/property/PropertyValue.ts";
import type { PropertyEditorProps } from "./PropertyEditor.ts";

/**
 * Connects a field, or what is around one, with the editor that shows it: gives access to value and focus, and focuses
 * it at first.
 */
export function useFieldEditor<Element extends HTMLElement = HTMLInputElement>(
  { ref, setFocus }: Pick<PropertyEditorProps, "ref" | "setFocus">,
  getPropertyValue: () => PropertyValue | undefined,
  getFault?: () => string | undefined,
) {
  const field = useRef<Element>(null);
  useImperativeHandle(ref, () => ({
    getPropertyValue: async () => getPropertyValue(),
    getFault,
    get htmlElement() {
      return field.current;
    },
    get hasFocus() {
      return field.current?.contains(field.current.ownerDocument.activeElement) ?? false;
    },
  }));
  useEffect(() => {
    const element = field.current;
    if (!setFocus || !element) return;
    const input = element.matches("input") ? element : element.querySelector("input");
    input?.focus();
    if (input && "select" in input && typeof input.select === "function") input.select();
  }, [setFocus]);
  return field;
}
