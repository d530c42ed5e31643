import { CloudOff, MapPinPlus, Navigation, Pentagon } from "lucide-react";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";

export const SvgOffline = createLineIcon(CloudOff);
export const SvgTypedCorner = createLineIcon(MapPinPlus);
export const SvgMyLocation = createLineIcon(Navigation);
export const SvgBoundary = createLineIcon(Pentagon);

/** Marks a layer without an icon by its colour. */
export function LayerLabelIcon({ color = "var(--dxu-accent)" }: { readonly color?: string }) {
  return (
    <svg viewBox="0 0 16 16" className="mapls-svg mapls-layer-icon" aria-hidden="true">
      <circle cx="8" cy="8" r="7.5" fill="none" stroke="var(--dxu-edge)" />
      <circle cx="8" cy="8" r="5" fill={color} />
    </svg>
  );
}
