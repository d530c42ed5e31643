/** A small picture of a view. */
export interface ThumbnailProps {
  readonly format: "jpeg" | "png";
  /** In pixels. */
  readonly width: number;
  readonly height: number;
  /** The encoded picture. */
  readonly image: Uint8Array;
}
