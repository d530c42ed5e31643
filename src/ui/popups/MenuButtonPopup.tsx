import type { ReactNode } from "react";
import { SvgMore } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { PlacedPopup, type PlacedPopupProps } from "./PlacedPopup.tsx";

/** A small button that opens a menu of these items. */
export function MenuButton({ content }: { readonly content: ReactNode }) {
  const { translate } = useTranslation();
  return (
    <DropdownMenu menuItems={content}>
      <IconButton size="small" label={translate("toolbar.more")}>
        <SvgMore />
      </IconButton>
    </DropdownMenu>
  );
}

export interface MenuButtonPopupProps extends Pick<PlacedPopupProps, "el" | "pt" | "offset"> {
  readonly content: ReactNode;
}

/** A menu button at a place of the page, until whoever has put it there takes it away. */
export function MenuButtonPopup({ content, ...place }: MenuButtonPopupProps) {
  return (
    <PlacedPopup {...place}>
      <MenuButton content={content} />
    </PlacedPopup>
  );
}
