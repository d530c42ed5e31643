import type { KeyboardEvent } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useEventHandlers } from "#ui/kit/foundation/useEventHandlers.ts";
import { Badge } from "#ui/kit/icons/Badge.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { IconButton, type IconButtonProps } from "#ui/kit/input/Button.tsx";
import type { ToolbarItem } from "#ui/stage/items/ToolbarItem.ts";
import { useConditionalProp } from "#ui/stage/sync/useConditionalValue.ts";
import { useToolbar } from "./ToolbarContext.ts";

export interface ItemProps extends Omit<IconButtonProps, "label" | "labelProps" | "disabled"> {
  readonly item: ToolbarItem;
  /** Whether a line divides it from the next item. */
  readonly renderSeparator?: boolean;
  /** Whether the button opens something: a corner tells so, and the arrow key that points there opens it, too. */
  readonly opensPanel?: boolean;
}

/** The button of an item, with its label, icon and state as they are now. */
export function Item({ item, renderSeparator, opensPanel, className, onKeyDown, children, ...button }: ItemProps) {
  const { expandsTo, isPopoverOpen } = useToolbar();
  const label = useConditionalProp(item.label) ?? item.id;
  const icon = useConditionalProp(item.icon) ?? "icon-placeholder";
  const isHidden = useConditionalProp(item.isHidden);
  const isDisabled = useConditionalProp(item.isDisabled);
  const condition = useConditionalProp(item.isActiveCondition);
  const isActive = condition ?? item.isActive ?? false;
  const openByArrow = (event: KeyboardEvent<HTMLButtonElement>) => {
    if (!opensPanel || event.key.toLowerCase() !== `arrow${expandsTo}`) return;
    event.preventDefault();
    event.currentTarget.click();
  };
  const hearKey = useEventHandlers(onKeyDown, openByArrow);
  return (
    <>
      {!isHidden && (
        <IconButton
          // What opens something is no switch.
          {...(opensPanel ? { isActive } : { "aria-pressed": isActive || condition })}
          {...button}
          styleType="borderless"
          label={label}
          // Behind an open menu, names would only be in the way.
          labelProps={{ placement: expandsTo, style: isPopoverOpen ? { visibility: "hidden" } : undefined }}
          disabled={isDisabled}
          data-item-id={item.id}
          className={joinClasses(opensPanel && "uifw-toolbar-expands", className)}
          onKeyDown={hearKey}
        >
          {item.iconNode ?? <SpecIcon iconSpec={icon} />}
          <Badge type={item.badgeKind ?? item.badge} />
          {children}
        </IconButton>
      )}
      {renderSeparator && <hr className="uifw-toolbar-separator" />}
    </>
  );
}
