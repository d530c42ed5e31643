import type { CSSProperties, ReactNode } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";

/** What a value is shown in. */
export const PropertyContainerType = { PropertyPane: 0, Table: 1, Tree: 2 } as const;
export type PropertyContainerType = (typeof PropertyContainerType)[keyof typeof PropertyContainerType];

/** Where and how a value is shown. */
export interface PropertyValueRendererContext {
  readonly containerType?: PropertyContainerType;
  /** The orientation of the rows of a dialog that the value opens. */
  readonly orientation?: Orientation;
  readonly style?: CSSProperties;
  /** Marks what people search for in a text. */
  readonly textHighlighter?: (text: string) => ReactNode;
  /** Shown until the text is there. */
  readonly defaultValue?: ReactNode;
  /** Called when the value opens a dialog. */
  readonly onDialogOpen?: () => void;
  /** Whether all lines of a long text are shown. */
  readonly isExpanded?: boolean;
  readonly onExpansionToggled?: () => void;
  /** Called with the height of a long text in pixels after it has changed. */
  readonly onHeightChanged?: (height: number) => void;
}

/** Draws the values of some records. */
export interface PropertyValueRenderer {
  canRender(record: PropertyRecord, context?: PropertyValueRendererContext): boolean;
  render(record: PropertyRecord, context?: PropertyValueRendererContext): ReactNode;
}

/** Draws the value of any record. */
export interface ValueRenderers {
  render(record: PropertyRecord, context?: PropertyValueRendererContext): ReactNode;
}
