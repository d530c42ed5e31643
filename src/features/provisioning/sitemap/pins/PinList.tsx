import { useEffect, useState } from "react";
import { useMapSelector, useSiteMap } from "#features/provisioning/sitemap/SiteMapContext.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import type { DrawnPin } from "./PinController.ts";
import "./PinList.css";

/** More would only be in the way of somebody who goes through them by keyboard: zooming in shows the others. */
const maxListed = 100;

/**
 * The pins in sight as a list of buttons, for the keyboard and screen readers. They lie on the drawn pins, which nobody sees
 * but by the frame around the one with the focus.
 */
export function PinList() {
  const { map, pins } = useSiteMap();
  const { translate } = useSiteMapTranslation();
  const [drawn, setDrawn] = useState<readonly DrawnPin[]>([]);
  const layers = useMapSelector((state) => state.layers);
  useEffect(() => {
    const update = () => setDrawn(pins.listDrawn().slice(0, maxListed));
    map.control.on("idle", update);
    return () => {
      map.control.off("idle", update);
    };
  }, [map, pins]);
  const getLabel = ({ pin, count }: DrawnPin) => {
    if (!pin) return translate("pins.bubble", { count });
    const layer = layers.find(({ id }) => id === pin.layerId)?.name ?? "";
    return translate("pins.pin", { layer, title: pin.record.title });
  };
  return (
    <ul className="mapls-pin-list" aria-label={translate("pins.list")}>
      {drawn.map((item) => {
        const { x, y } = map.control.project([...item.place]);
        return (
          <li key={item.key} style={{ translate: `${x}px ${y}px` }}>
            <button
              type="button"
              data-bubble={!item.pin || undefined}
              aria-label={getLabel(item)}
              onClick={() => pins.open(item)}
            />
          </li>
        );
      })}
    </ul>
  );
}
