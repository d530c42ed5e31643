import type { CoordinateDto } from "#clients/site/siteRecords.ts";

/** A photo on the map, at the place where it was taken. Plain records with the same members are as good. */
export class ThumbnailPinData {
  readonly id: string;
  readonly location: CoordinateDto;
  readonly title: string;
  /** The address of the small picture, which the map shows. */
  readonly thumbnailUrl: string | URL;
  /** The address of the full picture, which the photo's card shows. */
  readonly imageUrl: string | URL;

  constructor(id: string, location: CoordinateDto, title: string, thumbnailUrl: string | URL, imageUrl: string | URL) {
    this.id = id;
    this.location = location;
    this.title = title;
    this.thumbnailUrl = thumbnailUrl;
    this.imageUrl = imageUrl;
  }
}
