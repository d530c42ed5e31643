import {
  CloudOff,
  CloudRain,
  Image,
  MapPin,
  MapPinPlus,
  Map as MapSheet,
  Navigation,
  Pentagon,
  Spline,
} from "lucide-react";
import type { LayerProvider } from "#features/provisioning/sitemap/model/LayerProvider.ts";
import { createLineIcon, type IconComponent } from "#ui/kit/icons/createIcon.tsx";

export const SvgOffline = createLineIcon(CloudOff);
export const SvgTypedCorner = createLineIcon(MapPinPlus);
export const SvgMyLocation = createLineIcon(Navigation);
export const SvgBoundary = createLineIcon(Pentagon);

/** The signs of layers that aren't areas. */
const layerIcons: Readonly<Partial<Record<LayerProvider["type"], IconComponent>>> = {
  symbol: createLineIcon(MapPin),
  thumbnail: createLineIcon(Image),
  gis: createLineIcon(Spline),
  sheet: createLineIcon(MapSheet),
  tile: createLineIcon(MapSheet),
  weather: createLineIcon(CloudRain),
};

export interface LayerLabelIconProps {
  readonly type: LayerProvider["type"];
  readonly color?: string;
}

/** Marks a layer without an icon of its own: areas as they look on the map, others by what they have. */
export function LayerLabelIcon({ type, color = "var(--dxu-accent)" }: LayerLabelIconProps) {
  const LayerIcon = layerIcons[type];
  if (LayerIcon) return <LayerIcon className="mapls-layer-icon" />;
  return (
    <svg viewBox="0 0 16 16" className="mapls-layer-icon" aria-hidden="true">
      <rect x="2" y="2" width="12" height="12" rx="2" fill={color} fillOpacity=".15" stroke={color} strokeWidth="1.5" />
    </svg>
  );
}
