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
  /** Only some registries tell it. */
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
}

export function toDaxel({ id, displayName, number, subClass, parentId, image, imageName }: DaxelRecord): Daxel {
  return {
    daxelId: id,
    name: displayName,
    number: number ?? undefined,
    subClass: subClass ?? undefined,
    parentId: parentId ?? undefined,
    image: image ?? undefined,
    imageName: imageName ?? undefined,
  };
}
