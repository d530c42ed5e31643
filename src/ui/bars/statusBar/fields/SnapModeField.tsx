/*
 * The field that shows and changes which snap modes are on. The modes are bits of one number kept
 * outside these components; the field and its menu each read it through the same hook, and a click
 * in the menu writes it back with one bit flipped.
 */
import type { ReactNode } from "react";
import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { StatusBarField } from "#ui/bars/statusBar/StatusBarField.tsx";
import { setTrivecSnapMode, useTrivecSnapMode } from "#ui/bars/tools/snapModes.ts";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { SvgSnap } from "./fieldIcons.tsx";

/**
 * The order here is that of the menu, and decides which chosen mode the field names first. Each
 * mode has to be a bit of its own, as they are tested with & and flipped with ^.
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
export function SnapModeField() {
  const { translate } = useTranslation();
  const chosen = useTrivecSnapMode();
  const names = modes.filter(([, mode]) => chosen & mode).map(([name]) => translate(`snapMode.${name}`));
  // With key points and centers chosen, the field shows the name of the first and "+1", and its
  // title lists both. With nothing chosen, the default fills in, for the title too, since joining
  // no names gives an empty text.
  const [first = translate("snapMode.none"), ...others] = names;
  return (
    <DropdownMenu
      placement="top-start"
      closeOnItemClick={false}
      aria-label={translate("snapMode.label")}
      menuItems={<SnapModeItems />}
    >
      <StatusBarField title={`${translate("snapMode.label")}: ${names.join(", ") || first}`} onClick={() => {}}>
        <SvgSnap />
        {others.length > 0 ? `${first} +${others.length}` : first}
      </StatusBarField>
    </DropdownMenu>
  );
}

function SnapModeItems(): ReactNode {
  const { translate } = useTranslation();
  // Read here as well, because the menu stays open after a click and its marks have to follow.
  const chosen = useTrivecSnapMode();
  // Flips one bit and keeps the others: 0b101 ^ 0b001 gives 0b100, and the same click again gives
  // 0b101. Turning off the last mode leaves 0.
  return modes.map(([name, mode]) => (
    <MenuItem
      key={name}
      isSelected={(chosen & mode) !== 0}
      endIcon={<img src={SnapDetail.getSnapSpriteUrl(mode)} alt="" />}
      onClick={() => setTrivecSnapMode(chosen ^ mode)}
    >
      {translate(`snapMode.${name}`)}
    </MenuItem>
  ));
}
