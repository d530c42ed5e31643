import type { PhotoRecord } from "#clients/site/siteRecords.ts";
import { Picture } from "#features/provisioning/sitemap/controls/Picture.tsx";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { SvgClose } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";

export interface ThumbnailPopupContentProps {
  readonly photo: PhotoRecord;
  readonly onClose: () => void;
}

/** A photo with its title. */
export function ThumbnailPopupContent({ photo, onClose }: ThumbnailPopupContentProps) {
  const { translate } = useSiteMapTranslation();
  return (
    <>
      <header>
        <h2>{photo.title}</h2>
        <span className="gap" />
        <IconButton styleType="borderless" label={translate("common.close")} onClick={onClose}>
          <SvgClose />
        </IconButton>
      </header>
      <Picture imageId={photo.imageId} className="mapls-photo" alt={photo.title} />
    </>
  );
}
