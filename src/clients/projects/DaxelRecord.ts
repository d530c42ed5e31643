/** A project, or an organisation, as the registry sends it. */
export interface DaxelRecord {
  readonly id: string;
  readonly displayName: string;
  readonly number?: string | null;
  /** "Project" or "Account", for example. */
  readonly subClass?: string | null;
  /** The organisation that a project belongs to. */
  readonly parentId?: string | null;
  /** The address of its picture. */
  readonly image?: string | null;
  readonly imageName?: string | null;
  /** The name of the place where it is. */
  readonly geographicLocation?: string | null;
  /** In degrees, as `longitude`. */
  readonly latitude?: number | null;
  readonly longitude?: number | null;
  /** Only some registries give this number. */
  readonly modelCount?: number;
}

/** A project as all screens know it. */
export interface Daxel {
  readonly daxelId: string;
  readonly name: string;
  readonly number?: string;
  readonly subClass?: string;
  readonly parentId?: string;
  readonly image?: string;
  readonly imageName?: string;
  readonly geographicLocation?: string;
  /** In degrees. */
  readonly location?: { readonly latitude: number; readonly longitude: number };
}

export function toDaxel({ id, displayName, geographicLocation, ...record }: DaxelRecord): Daxel {
  const { number, subClass, parentId, image, imageName, latitude, longitude } = record;
  const hasLocation = typeof latitude === "number" && typeof longitude === "number";
  return {
    daxelId: id,
    name: displayName,
    number: number ?? undefined,
    subClass: subClass ?? undefined,
    parentId: parentId ?? undefined,
    image: image ?? undefined,
    imageName: imageName ?? undefined,
    geographicLocation: geographicLocation || undefined,
    location: hasLocation ? { latitude, longitude } : undefined,
  };
}
