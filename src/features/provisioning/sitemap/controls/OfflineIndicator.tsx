import { useMapSelector } from "#features/provisioning/sitemap/SiteMapContext.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { SvgOffline } from "./icons.tsx";

/** Says what a map without a network shows, and whether a boundary waits to be saved. */
export function OfflineIndicator({ isOnline }: { readonly isOnline: boolean }) {
  const { translate } = useSiteMapTranslation();
  const { isUnsaved, error } = useMapSelector(({ boundary }) => boundary);
  // What waits is on its way then, unless it was refused.
  if (isOnline && !(isUnsaved && error !== undefined)) return null;
  const text = isOnline
    ? translate("boundary.notSaved", { reason: error ?? "" })
    : `${translate("warnings.noInternetConnection")} ${isUnsaved ? translate("boundary.waiting") : ""}`;
  return (
    <p role="status" className="mapls-float mapls-offline-indicator">
      <SvgOffline />
      <span className="mapls-offline-indicator-text">{text}</span>
    </p>
  );
}
