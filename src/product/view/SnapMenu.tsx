/*
 * Draws one menu item for each snap mode in its table and marks those that are chosen. The choice
 * itself lives in the PageFerrix: a click toggles it there, its event tells React, and the menu is
 * drawn again from the new array. Nothing is copied into the state of this component, so changes
 * made elsewhere show here as well.
 */
import { useCallback, useSyncExternalStore } from "react";
import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { text } from "#product/texts.ts";
import { SvgLocation } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import type { PageFerrix } from "./PageFerrix.ts";

/**
 * The order here is that of the menu, and each name completes a text key: "midpoint" gives
 * "view.snap.midpoint".
 */
const modes = [
  ["keypoint", SnapMode.NearestKeypoint],
  ["midpoint", SnapMode.MidPoint],
  ["center", SnapMode.Center],
  ["intersection", SnapMode.Intersection],
  ["perpendicular", SnapMode.PerpendicularPoint],
  ["tangent", SnapMode.TangentPoint],
  ["bisector", SnapMode.Bisector],
  ["origin", SnapMode.Origin],
  ["nearest", SnapMode.Nearest],
] as const;

/** Chooses the kinds of points that tools snap to. Beside each stands the mark that it has in the view. */
export function SnapMenu({ ferrix }: { readonly ferrix: PageFerrix }) {
  // Kept stable for the same ferrix; a new function at every render would make React unsubscribe
  // and subscribe again.
  const subscribe = useCallback((onChange: () => void) => ferrix.onSnapModesChanged.addListener(onChange), [ferrix]);
  const chosen = useSyncExternalStore(subscribe, () => ferrix.snapModes);
  return (
    <DropdownMenu
      placement="right-start"
      closeOnItemClick={false}
      aria-label={text("view.snap.label")}
      menuItems={modes.map(([name, mode]) => (
        <MenuItem
          key={name}
          isSelected={chosen.includes(mode)}
          endIcon={<img src={SnapDetail.getSnapSpriteUrl(mode)} alt="" />}
          onClick={() => ferrix.toggleSnapMode(mode)}
        >
          {text(`view.snap.${name}`)}
        </MenuItem>
      ))}
    >
      <IconButton
        styleType="borderless"
        labelProps={{ placement: "right" }}
        label={text("view.snap.label")}
        className="more"
      >
        <SvgLocation />
      </IconButton>
    </DropdownMenu>
  );
}
