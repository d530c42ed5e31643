/*
 * Asks the browser for the position while the button is pressed and shows it with a marker.
 * Turning tracking on starts an effect that asks once and then watches; turning it off, a failed
 * first request or unmounting runs its cleanup.
 */
import { Marker } from "maplibre-gl";
import { useEffect, useRef, useState } from "react";
import { useSiteMap } from "#features/provisioning/sitemap/SiteMapContext.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { SvgMyLocation } from "./icons.tsx";
import "./MyLocationControl.css";

/** How near the map goes to the person. */
const zoom = 16;
/** The browser has 20 seconds to find the place. */
const options: PositionOptions = { enableHighAccuracy: true, timeout: 20_000 };

/** Shows where the person is, and follows until people move the map themselves. */
export function MyLocationControl() {
  const { control } = useSiteMap().map;
  const { translate } = useSiteMapTranslation();
  const [isTracking, setTracking] = useState(false);
  const [isUnknown, setUnknown] = useState(false);
  // A ref, because the position callbacks must see a change at once and nothing drawn depends on
  // it.
  const isFollowing = useRef(false);
  useEffect(() => {
    if (!isTracking) return;
    const element = document.createElement("div");
    element.className = "mapls-user-location";
    const marker = new Marker({ element });
    let watch: number | undefined;
    // The first request can't be cancelled, so answers that come after the cleanup are dropped by
    // this flag.
    let isEnded = false;
    isFollowing.current = true;
    const show = ({ coords: { longitude, latitude } }: GeolocationPosition) => {
      if (isEnded) return;
      setUnknown(false);
      marker.setLngLat([longitude, latitude]).addTo(control);
      // Zooms in but never out: from 12 the map goes to 16, at 18 it stays.
      if (isFollowing.current)
        control.easeTo({ center: [longitude, latitude], zoom: Math.max(control.getZoom(), zoom) });
    };
    const fail = () => {
      if (isEnded) return;
      setUnknown(true);
      setTracking(false);
    };
    // The first question asks for the permission.
    navigator.geolocation.getCurrentPosition(
      (position) => {
        show(position);
        // Starts only after a first success. Later errors are ignored, so the marker keeps its
        // last place.
        if (!isEnded) watch = navigator.geolocation.watchPosition(show, () => {}, options);
      },
      fail,
      options,
    );
    const stopFollowing = () => {
      // The marker still moves after a drag; only the map stays put. Tracking anew follows again.
      isFollowing.current = false;
    };
    control.on("dragstart", stopFollowing);
    return () => {
      isEnded = true;
      control.off("dragstart", stopFollowing);
      if (watch !== undefined) navigator.geolocation.clearWatch(watch);
      marker.remove();
    };
  }, [isTracking, control]);
  return (
    <div className="mapls-float mapls-mylocation">
      {isUnknown && <p role="alert">{translate("common.locationUnknown")}</p>}
      <IconButton
        styleType="borderless"
        aria-pressed={isTracking}
        label={translate("common.navigateToMyLocation")}
        onClick={() => {
          setUnknown(false);
          setTracking(!isTracking);
        }}
      >
        <SvgMyLocation />
      </IconButton>
    </div>
  );
}
