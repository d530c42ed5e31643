/*
 * Turns the action ids from `useWidgetActions` into controls and shows them beside the tabs or in
 * one menu. The app's `modifyActions` may change the list before it is drawn. The controls are the
 * same in both places: `WidgetMenuContext` tells them whether to render as buttons or as menu
 * items.
 */
import { type ReactNode, useEffect, useState } from "react";
import { SvgMoreVertical } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { SendBack } from "#ui/layout/floating/SendBack.tsx";
import { useLayout, usePanelSide } from "#ui/layout/LayoutContext.ts";
import { HorizontalAlignButton } from "#ui/layout/panels/horizontalAlignment.tsx";
import { usePreviewFeatures } from "#ui/layout/previewFeatures.ts";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import {
  AddWidgetButton,
  CloseWidgetButton,
  Dock,
  FloatButton,
  MaximizeToggle,
  MoveToButton,
  PinToggle,
  PopoutToggle,
} from "./actions.tsx";
import { useWidgetActions, type WidgetActionId } from "./useWidgetActions.ts";
import { WidgetMenuContext } from "./WidgetAction.tsx";

/**
 * The `Record` type makes the compiler ask for a component for each `WidgetActionId`, so a new id
 * needs an entry here.
 */
const controls: Readonly<Record<WidgetActionId, () => ReactNode>> = {
  addWidget: AddWidgetButton,
  closeWidget: CloseWidgetButton,
  popout: PopoutToggle,
  float: FloatButton,
  moveTo: MoveToButton,
  maximize: MaximizeToggle,
  sendBack: SendBack,
  dock: Dock,
  horizontalAlign: HorizontalAlignButton,
  pin: PinToggle,
};

export interface KnownWidgetAction {
  readonly id: string;
  readonly action: ReactNode;
}

export interface WidgetActionsProps {
  /** Changes the list of actions: their order, or which there are. */
  readonly modifyActions?: (actions: readonly KnownWidgetAction[]) => readonly KnownWidgetAction[];
}

/** What can be done with a widget, as buttons beside its tabs or in one menu. */
export function WidgetActions({ modifyActions = (actions) => actions }: WidgetActionsProps) {
  const ids = useWidgetActions();
  const { widgetActionDropdown } = usePreviewFeatures();
  const known = ids.map((id) => {
    // Rendered as a component and not called, so that each control has hooks of its own while the
    // list of ids may change.
    const Control = controls[id];
    return { id, action: <Control /> };
  });
  const actions = modifyActions(known).map(({ id, action }) => <ActionSlot key={id}>{action}</ActionSlot>);
  // Avoids an empty box. A control that renders null by itself still counts here.
  if (actions.length === 0) return null;
  // Counts the ids from before `modifyActions`. With a threshold of 3, three ids stay buttons and
  // four make a menu; without the feature the limit is infinite.
  const isDropdown = ids.length > (widgetActionDropdown?.threshold ?? Number.POSITIVE_INFINITY);
  return <div className="nz-actions">{isDropdown ? <MoreButton>{actions}</MoreButton> : actions}</div>;
}

/**
 * Carries the key for an action that may be any node, and adds no element to the page.
 */
const ActionSlot = ({ children }: { readonly children: ReactNode }) => children;

/** Holds the actions in a menu, which closes with the panel. */
function MoreButton({ children }: { readonly children: ReactNode }) {
  const { translate } = useTranslation();
  const side = usePanelSide();
  // Outside a panel the side is undefined, so this stays false and the menu closes only by its own
  // means.
  const isCollapsed = useLayout(({ panels }) => side !== undefined && panels[side].collapsed);
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    if (isCollapsed) setOpen(false);
  }, [isCollapsed]);
  return (
    <DropdownMenu
      visible={isOpen}
      onVisibleChange={setOpen}
      placement="bottom-end"
      menuItems={<WidgetMenuContext value={true}>{children}</WidgetMenuContext>}
    >
      <IconButton styleType="borderless" size="small" label={translate("widget.actions.moreActions")}>
        <SvgMoreVertical />
      </IconButton>
    </DropdownMenu>
  );
}
