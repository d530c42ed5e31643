/*
 * Offers a menu of standard views behind a button that shows a cube with the chosen side shaded. A
 * choice updates the button's icon and emits an event with the side's id; no viewport is touched
 * here, so turning the view is up to those who listen. The icons are made once, when the module
 * loads, so their component types stay the same between renders.
 */
import { useState } from "react";
import { StandardViewId } from "#frontend/view/StandardView.ts";
import { createIcon } from "#ui/kit/icons/createIcon.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { ViewportComponentEvents } from "#ui/view/ViewportComponentEvents.ts";

/** Draws a cube with one region shaded. */
function createCubeIcon(region: string) {
  // The region shares its corners with the outline, whose inner edges meet at 8,8. The top, for
  // instance, is the rhombus through 8,1, 14,4.5, 8,8 and 2,4.5.
  return createIcon(
    <>
      <path d={region} opacity={0.33} />
      <path d="M8 1l6 3.5v7L8 15l-6-3.5v-7ZM2 4.5 8 8l6-3.5M8 8v7" fill="none" strokeWidth={1} strokeLinejoin="round" />
    </>,
  );
}

/** The sides from which the view can look, with their names in the framework's texts. */
const sides = [
  { name: "top", id: StandardViewId.Top, SideIcon: createCubeIcon("M8 1l6 3.5L8 8 2 4.5Z") },
  { name: "bottom", id: StandardViewId.Bottom, SideIcon: createCubeIcon("M8 8l6 3.5L8 15l-6-3.5Z") },
  { name: "front", id: StandardViewId.Front, SideIcon: createCubeIcon("M2 4.5 8 8v7l-6-3.5Z") },
  { name: "right", id: StandardViewId.Right, SideIcon: createCubeIcon("M14 4.5 8 8v7l6-3.5Z") },
  { name: "back", id: StandardViewId.Back, SideIcon: createCubeIcon("M8 1l6 3.5v7L8 8Z") },
  { name: "left", id: StandardViewId.Left, SideIcon: createCubeIcon("M8 1 2 4.5v7L8 8Z") },
  { name: "iso", id: StandardViewId.RightIso, SideIcon: createCubeIcon("M8 1l6 3.5L8 8Z") },
] as const;

/** Turns the selected view to a side of the model. */
export function StandardRotationNavigationAid() {
  const { translate } = useTranslation();
  // Holds the last choice from this menu and starts with the top. It isn't read from the view, so
  // turning the view by other means leaves the icon as it was.
  const [chosen, setChosen] = useState<(typeof sides)[number]>(sides[0]);
  return (
    <DropdownMenu
      placement="bottom-end"
      aria-label={translate("tools.standardViews")}
      menuItems={sides.map((side) => (
        <MenuItem
          key={side.name}
          startIcon={<side.SideIcon />}
          onClick={() => {
            setChosen(side);
            ViewportComponentEvents.onStandardRotationChangeEvent.emit({ standardRotation: side.id });
          }}
        >
          {translate(`sides.${side.name}`)}
        </MenuItem>
      ))}
    >
      <IconButton label={translate("tools.standardViews")}>
        <chosen.SideIcon />
      </IconButton>
    </DropdownMenu>
  );
}
