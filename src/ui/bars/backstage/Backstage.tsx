/*
 * Draws a dialog that holds an optional header and a menu of the given entries. It keeps no state
 * of its own: whether it is open, and what happens on closing, comes from the owner through the
 * dialog's props.
 */
import type { ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Dialog, type DialogProps } from "#ui/kit/overlay/Dialog.tsx";
import { Menu } from "#ui/kit/overlay/Menu.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import "./Backstage.css";

export interface BackstageProps extends Omit<DialogProps, "children"> {
  /** Whether what lies below is veiled. */
  readonly showOverlay?: boolean;
  /** Stands above the entries. */
  readonly header?: ReactNode;
  readonly children?: ReactNode;
}

/** A menu in the corner of the window, over all screens. */
export function Backstage({ showOverlay = false, header, className, children, ...dialog }: BackstageProps) {
  const { translate } = useTranslation();
  // The caller's props are spread first, so the placement, the closing by a click outside and the
  // focus trap can't be overridden.
  return (
    <Dialog
      {...dialog}
      className={joinClasses("uifw-backstage", className)}
      placement="top-left"
      closeOnExternalClick
      preventDocumentScroll
      trapFocus
    >
      <Dialog.Backdrop className={showOverlay ? undefined : "uifw-backstage-clear"} />
      <Dialog.Main aria-label={translate("backstage.label")}>
        {header}
        <Menu aria-label={translate("backstage.label")}>{children}</Menu>
      </Dialog.Main>
    </Dialog>
  );
}
