/*
 * Gives two view tools icons that change with the active view. `defineToolIcons` pairs each tool
 * class with a function that picks an icon component, and registers a wrapper element instead of a
 * fixed icon. The wrapper hands that function to `useConditionalValue` together with the sync
 * events of the view.
 */
import type { ReactNode } from "react";
import { ViewToggleCameraTool } from "#frontend/tools/navigate/immediateViewTools.ts";
import { RotateViewTool } from "#frontend/tools/navigate/viewTools.ts";
import { createIcon, type IconComponent } from "#ui/kit/icons/createIcon.tsx";
import { SvgCameraAnimation, SvgCameraAnimationDisabled, SvgGyroscope, SvgRotateLeft } from "#ui/kit/icons/icons.tsx";
import { useConditionalValue } from "#ui/stage/sync/useConditionalValue.ts";
import { ToolUtilities } from "#ui/stage/toolSettings/ToolUtilities.ts";
import { is2dViewActive, isCameraOn, viewSyncEventIds } from "./viewConditions.ts";

/** A dashed square with a bar across it. */
export const SvgClearSelection = createIcon(
  <>
    <path d="M1 1h3v1.2H2.2V4H1ZM6 1h4v1.2H6ZM12 1h3v3h-1.2V2.2H12ZM1 6h1.2v4H1ZM13.8 6H15v4h-1.2ZM1 12h1.2v1.8H4V15H1ZM6 13.8h4V15H6ZM13.8 12H15v3h-3v-1.2h1.8Z" />
    <path d="m3.4 11.8 8.4-8.4.9.9-8.4 8.4Z" />
  </>,
);

function FollowingIcon({ choose }: { readonly choose: () => IconComponent }): ReactNode {
  // The value is a component, not an element. Its name has a capital because JSX takes lower-case
  // names for HTML tags.
  const Shown = useConditionalValue(choose, viewSyncEventIds);
  return <Shown />;
}

/** Gives tools icons that follow the view. */
export function defineToolIcons(): void {
  // With no active view both conditions are false, which picks `SvgGyroscope` and
  // `SvgCameraAnimationDisabled`.
  const icons = [
    [RotateViewTool, () => (is2dViewActive() ? SvgRotateLeft : SvgGyroscope)],
    [ViewToggleCameraTool, () => (isCameraOn() ? SvgCameraAnimation : SvgCameraAnimationDisabled)],
  ] as const;
  // A tool that already has an icon keeps it.
  for (const [toolClass, choose] of icons)
    if (!ToolUtilities.isWithIcon(toolClass)) ToolUtilities.defineIcon(toolClass, <FollowingIcon choose={choose} />);
}
