import { useEffect, useState } from "react";
import type { CoordinateDto } from "#clients/site/siteRecords.ts";
import { useLocationSnapshotBlob } from "#features/provisioning/queries/useQueries.ts";

/** A picture of the map around some places. There is none while it loads, and where the service has none. */
export function PlacePicture({ coordinates }: { readonly coordinates: readonly CoordinateDto[] | undefined }) {
  const { data: picture } = useLocationSnapshotBlob(coordinates);
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    if (!picture) return;
    const made = URL.createObjectURL(picture);
    setUrl(made);
    return () => {
      setUrl(undefined);
      URL.revokeObjectURL(made);
    };
  }, [picture]);
  return url && <img className="zpv-place-picture" src={url} alt="" />;
}
