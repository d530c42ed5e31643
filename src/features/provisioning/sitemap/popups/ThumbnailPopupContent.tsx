/*
 * Shows one photo with its title, a close button and the actions that its layer offers. The
 * options come from the layer's provider by way of the card, and each callback receives the photo
 * that is shown.
 */
import { Picture } from "#features/provisioning/sitemap/controls/Picture.tsx";
import type { PhotoPopupOptions } from "#features/provisioning/sitemap/model/LayerProvider.ts";
import type { ThumbnailPinData } from "#features/provisioning/sitemap/model/ThumbnailPinData.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { SvgClose } from "#ui/kit/icons/icons.tsx";
import { Button, IconButton } from "#ui/kit/input/Button.tsx";

/**
 * The options are props of their own, so the card can spread them as they are. The labels of the
 * buttons also serve as React keys and must differ from each other.
 */
export interface ThumbnailPopupContentProps extends PhotoPopupOptions {
  readonly photo: ThumbnailPinData;
  readonly onClose: () => void;
}

/** A photo with its title, and what people can do with it. */
export function ThumbnailPopupContent({ photo, buttons = [], onImageClick, onClose }: ThumbnailPopupContentProps) {
  const { translate } = useSiteMapTranslation();
  // Made once, since it stands either inside a button or alone, depending on `onImageClick`.
  const picture = <Picture imageId={String(photo.imageUrl)} className="mapls-photo" alt={photo.title} />;
  return (
    <>
      <header>
        <h2>{photo.title}</h2>
        <span className="gap" />
        <IconButton styleType="borderless" label={translate("common.close")} onClick={onClose}>
          <SvgClose />
        </IconButton>
      </header>
      {onImageClick ? (
        <button type="button" className="mapls-photo-button" onClick={() => onImageClick(photo)}>
          {picture}
        </button>
      ) : (
        picture
      )}
      {buttons.length > 0 && (
        <div className="mapls-photo-buttons">
          {buttons.map(({ label, onClick }) => (
            <Button key={label} size="small" onClick={() => onClick(photo)}>
              {label}
            </Button>
          ))}
        </div>
      )}
    </>
  );
}
