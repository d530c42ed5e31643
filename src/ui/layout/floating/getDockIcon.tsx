/*
 * Turns the side of a panel into the icon for docking there, so "left" gives SvgDockLeft as a
 * ready element.
 */
import type { ReactNode } from "react";
import { SvgDockBottom, SvgDockLeft, SvgDockRight, SvgDockTop } from "#ui/kit/icons/icons.tsx";
import type { PanelSide } from "#ui/stage/nineZone/NineZoneState.ts";

const icons = { left: SvgDockLeft, right: SvgDockRight, top: SvgDockTop, bottom: SvgDockBottom } as const;

export function getDockIcon(side: PanelSide): ReactNode {
  const DockIcon = icons[side];
  return <DockIcon />;
}
