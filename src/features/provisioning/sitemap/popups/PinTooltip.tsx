import { useMapSelector } from "#features/provisioning/sitemap/SiteMapContext.ts";
import "#ui/kit/overlay/Tooltip.css";
import "./PinTooltip.css";

/** Pixels from the pointer. */
const distance = 20;

/** Names the pin under the pointer. People who use no pointer have the list of pins. */
export function PinTooltip() {
  const tooltip = useMapSelector((state) => state.tooltip);
  if (!tooltip) return null;
  const { title, pixel } = tooltip;
  return (
    <span
      className="dxu-tooltip mapls-tooltip"
      aria-hidden="true"
      style={{ left: pixel.x + distance, top: pixel.y + distance }}
    >
      {title}
    </span>
  );
}
