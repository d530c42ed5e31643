import { useEffect, useState } from "react";
import { useSiteMap } from "#features/provisioning/sitemap/SiteMapContext.ts";
import { toPictureAddress } from "#features/provisioning/sitemap/store/SiteArchive.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";

export interface PictureProps {
  /** An id of the map service, an address, or the text of an SVG. */
  readonly imageId: string;
  readonly className?: string;
  /** Empty for a picture that only decorates. */
  readonly alt?: string;
}

/** A picture on the map or beside it. Without a network it is the one that was last loaded. */
export function Picture({ imageId, className, alt = "" }: PictureProps) {
  const { archive } = useSiteMap();
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    let made: string | undefined;
    let isWanted = true;
    archive.getPicture(imageId).then(
      (picture) => {
        if (!isWanted) return;
        made = URL.createObjectURL(picture);
        setAddress(made);
      },
      // Servers that keep scripts from reading their pictures still let them be shown. Else the place stays empty.
      () => isWanted && setAddress(toPictureAddress(imageId)),
    );
    return () => {
      isWanted = false;
      if (made) URL.revokeObjectURL(made);
    };
  }, [archive, imageId]);
  return address ? (
    <img src={address} className={className} alt={alt} />
  ) : (
    <span className={joinClasses(className, "mapls-picture-empty")} />
  );
}
