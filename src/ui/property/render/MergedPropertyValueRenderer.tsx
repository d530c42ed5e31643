/*
 * Draws records marked as merged. A text that begins with the marker for differing values is shown
 * as it stands; otherwise the marker and a translated word take its place.
 */
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { MERGED_VALUE } from "#ui/property/convert/mergedValue.ts";
import { UiComponents } from "#ui/property/UiComponents.ts";
import type { PropertyValueRenderer, PropertyValueRendererContext } from "./PropertyValueRenderer.ts";
import { withContextStyle } from "./withContextStyle.tsx";

/** Says of a record that represents several objects that their values differ. */
export class MergedPropertyValueRenderer implements PropertyValueRenderer {
  canRender({ isMerged, value }: PropertyRecord): boolean {
    // Merged arrays and structs are refused here, so the manager goes on to its other renderers.
    return isMerged === true && isPrimitiveValue(value);
  }

  render({ value }: PropertyRecord, context?: PropertyValueRendererContext) {
    // Without a display text this is undefined, and the component below is drawn.
    const text = isPrimitiveValue(value) ? value.displayValue : undefined;
    return withContextStyle(text?.startsWith(MERGED_VALUE) ? text : <MergedValue />, context);
  }
}

function MergedValue() {
  const { translate } = UiComponents.useTranslation();
  return (
    <span className="components-merged-value" title={translate("property.differsHint")}>
      {MERGED_VALUE} <i>{translate("property.differs")}</i>
    </span>
  );
}
