/*
 * Draws arrays and structs according to their container: an empty text in a property pane, a
 * button that opens a dialog in a table, and a short summary anywhere else. The abstract class
 * makes this choice, while its subclasses decide which records they take and supply the texts. The
 * dialog lists the nested records and passes on the renderers given to the constructor, so nested
 * values are drawn by the same set.
 */
import { type ReactNode, useState } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isArrayValue, isStructValue } from "#frontend/property/PropertyValue.ts";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { getNestedRecords, PropertyRows } from "#ui/property/grid/rows/PropertyRows.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";
import {
  PropertyContainerType,
  type PropertyValueRenderer,
  type PropertyValueRendererContext,
  type ValueRenderers,
} from "./PropertyValueRenderer.ts";
import { withContextStyle } from "./withContextStyle.tsx";

abstract class NonPrimitivePropertyValueRenderer implements PropertyValueRenderer {
  /**
   * Not used for the value itself, only handed to the rows of the dialog.
   */
  private readonly renderers: ValueRenderers;

  /** @param renderers draw what is in the value */
  constructor(renderers: ValueRenderers) {
    this.renderers = renderers;
  }

  abstract canRender(record: PropertyRecord): boolean;
  /** Returns a short text for the value where there is no room for it. */
  protected abstract getSummary(record: PropertyRecord): string;
  /**
   * Called only for tables, as nothing else opens a dialog.
   */
  protected abstract getDialogTitle(record: PropertyRecord): string;

  render(record: PropertyRecord, context: PropertyValueRendererContext = {}): ReactNode {
    // There what is in the value has rows of its own.
    if (context.containerType === PropertyContainerType.PropertyPane) return "";
    // This also covers a context without a container type, and no context at all.
    if (context.containerType !== PropertyContainerType.Table)
      return withContextStyle(this.getSummary(record), context);
    return withContextStyle(
      <TableNonPrimitiveValueRenderer
        record={record}
        renderers={this.renderers}
        buttonLabel={this.getButtonLabel(record)}
        dialogTitle={this.getDialogTitle(record)}
        orientation={context.orientation}
        onDialogOpen={context.onDialogOpen}
      />,
      context,
    );
  }

  /**
   * Apart from the summary, so that a subclass can word the button differently; arrays do so when
   * they are empty.
   */
  protected getButtonLabel(record: PropertyRecord): string {
    return this.getSummary(record);
  }
}

/** Shows arrays as "Point[3]". */
export class ArrayPropertyValueRenderer extends NonPrimitivePropertyValueRenderer {
  override canRender({ value }: PropertyRecord): boolean {
    return isArrayValue(value);
  }

  protected override getSummary({ value }: PropertyRecord): string {
    if (!isArrayValue(value)) return "";
    // The `||` turns a length of 0 into nothing: three items of type "Point" give "Point[3]", none
    // give "Point[]".
    return `${value.itemsTypeName}[${value.items.length || ""}]`;
  }

  protected override getButtonLabel(record: PropertyRecord): string {
    // An empty array loses its type name on the button: "[]" in a table, where a tree shows
    // "Point[]".
    return isArrayValue(record.value) && record.value.items.length === 0 ? "[]" : this.getSummary(record);
  }

  protected override getDialogTitle({ value }: PropertyRecord): string {
    return isArrayValue(value) ? UiComponents.getText("property.arrayOfType", { type: value.itemsTypeName }) : "";
  }
}

/** Shows structs as "{Address}". */
export class StructPropertyValueRenderer extends NonPrimitivePropertyValueRenderer {
  override canRender({ value }: PropertyRecord): boolean {
    return isStructValue(value);
  }

  protected override getSummary({ property }: PropertyRecord): string {
    return `{${property.typename}}`;
  }

  protected override getDialogTitle({ property }: PropertyRecord): string {
    return UiComponents.getText("property.structOfType", { type: property.typename });
  }
}

interface TableNonPrimitiveValueRendererProps {
  readonly record: PropertyRecord;
  readonly renderers: ValueRenderers;
  readonly buttonLabel: string;
  readonly dialogTitle: string;
  /**
   * Horizontal when absent.
   */
  readonly orientation?: Orientation;
  readonly onDialogOpen?: () => void;
}

/** A button in a table's cell that opens a dialog with all that is in the value. */
function TableNonPrimitiveValueRenderer({
  record,
  renderers,
  buttonLabel,
  dialogTitle,
  orientation = Orientation.Horizontal,
  onDialogOpen,
}: TableNonPrimitiveValueRendererProps) {
  // Each cell has its own state and starts closed. The state goes when the cell is unmounted, and
  // an open dialog with it.
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Anchor
        onClick={() => {
          // This only schedules a render, so `onDialogOpen` runs before the dialog is drawn open.
          // It runs on each click of the button, not when the dialog closes.
          setOpen(true);
          onDialogOpen?.();
        }}
      >
        {buttonLabel}
      </Anchor>
      <StandardDialog opened={isOpen} title={dialogTitle} onClose={() => setOpen(false)} width="25rem">
        <PropertyRows properties={getNestedRecords(record)} orientation={orientation} valueRenderers={renderers} />
      </StandardDialog>
    </>
  );
}
