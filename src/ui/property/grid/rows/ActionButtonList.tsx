import { memo, type ReactNode } from "react";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";

export interface ActionButtonRendererProps {
  readonly property: PropertyRecord;
  readonly isPropertyHovered?: boolean;
}

/** Returns a button for a property, or nothing. */
export type ActionButtonRenderer = (props: ActionButtonRendererProps) => ReactNode;

export interface ActionButtonListProps extends ActionButtonRendererProps {
  readonly orientation: Orientation;
  readonly actionButtonRenderers: readonly ActionButtonRenderer[];
}

/** The buttons at the end of a row. */
export const ActionButtonList = memo(function ActionButtonList({
  orientation,
  actionButtonRenderers,
  ...buttonProps
}: ActionButtonListProps) {
  const direction = orientation === Orientation.Horizontal ? "horizontal" : "vertical";
  return (
    <div className={`components-property-action-button-list--${direction}`}>
      {actionButtonRenderers.map((renderer, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the buttons have an order and no names
        <ActionButtonContainer key={index} {...buttonProps} renderer={renderer} />
      ))}
    </div>
  );
});

/** A component of its own: renderers may use hooks. */
function ActionButtonContainer({
  renderer,
  ...buttonProps
}: ActionButtonRendererProps & { readonly renderer: ActionButtonRenderer }) {
  return renderer(buttonProps);
}
