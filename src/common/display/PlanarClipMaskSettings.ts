import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** What cuts holes into a map or a reality model, seen from above. The numbers are stored in display styles. */
export const PlanarClipMaskMode = {
  None: 0,
  /** All models whose priority is higher. */
  Priority: 1,
  Models: 2,
  IncludeSubCategories: 3,
  IncludeElements: 4,
  /** All elements but these. */
  ExcludeElements: 5,
} as const;
export type PlanarClipMaskMode = (typeof PlanarClipMaskMode)[keyof typeof PlanarClipMaskMode];

/** Usual priorities: each kind of model cuts holes into those before it. */
export const PlanarClipMaskPriority = {
  BackgroundMap: 0,
  /** Reality models of the whole earth, such as its buildings. */
  GlobalRealityModel: 1024,
  RealityModel: 2048,
  DesignModel: 3072,
} as const;

/** The JSON form of `PlanarClipMaskSettings`. */
export interface PlanarClipMaskProps {
  readonly mode?: PlanarClipMaskMode;
  readonly priority?: number;
  readonly transparency?: number;
  readonly invert?: boolean;
  readonly modelIds?: CompressedId64Set;
  readonly subCategoryIds?: CompressedId64Set;
  readonly elementIds?: CompressedId64Set;
}

/** What a mask is made of: models, and of those perhaps only some sub-categories or elements. */
export interface CreatePlanarClipMaskArgs {
  readonly modelIds?: Iterable<Id64String>;
  readonly subCategoryIds?: Iterable<Id64String>;
  readonly elementIds?: Iterable<Id64String>;
  /** All elements but those of `elementIds`. */
  readonly exclude?: boolean;
  /** Without ids: models of a higher priority. */
  readonly priority?: number;
  readonly transparency?: number;
  readonly invert?: boolean;
}

/** Holes in a map or a reality model where something else is, so that it can be seen. Immutable. */
export class PlanarClipMaskSettings {
  readonly mode: PlanarClipMaskMode;
  /** `undefined` for the usual one of what is masked. */
  readonly priority?: number;
  /** How much of what is cut out can still be seen, from 0 to 1; nothing when `undefined`. */
  readonly transparency?: number;
  /** Shows only what would be cut out. */
  readonly invert: boolean;
  /** `undefined` for all models that the view shows. */
  readonly modelIds?: ReadonlySet<Id64String>;
  readonly subCategoryIds?: ReadonlySet<Id64String>;
  readonly elementIds?: ReadonlySet<Id64String>;

  /** Masks nothing. */
  static readonly defaults: PlanarClipMaskSettings = new PlanarClipMaskSettings({});

  private constructor(json: PlanarClipMaskProps) {
    const { None } = PlanarClipMaskMode;
    this.mode = Object.values(PlanarClipMaskMode).find((mode) => mode === json.mode) ?? None;
    if (typeof json.priority === "number") this.priority = json.priority;
    if (typeof json.transparency === "number") this.transparency = Math.min(Math.max(json.transparency, 0), 1);
    this.invert = json.invert === true;
    if (isIdSet(json.modelIds)) this.modelIds = CompressedId64Set.decompressSet(json.modelIds);
    if (isIdSet(json.subCategoryIds)) this.subCategoryIds = CompressedId64Set.decompressSet(json.subCategoryIds);
    if (isIdSet(json.elementIds)) this.elementIds = CompressedId64Set.decompressSet(json.elementIds);
  }

  static fromJSON(json?: PlanarClipMaskProps): PlanarClipMaskSettings {
    return json ? new PlanarClipMaskSettings(json) : PlanarClipMaskSettings.defaults;
  }

  /** Elements count before sub-categories, and these before models. */
  static create(args: CreatePlanarClipMaskArgs): PlanarClipMaskSettings {
    const { modelIds, subCategoryIds, elementIds, priority, transparency, invert } = args;
    const { ExcludeElements, IncludeElements, IncludeSubCategories, Models, Priority } = PlanarClipMaskMode;
    let mode: PlanarClipMaskMode = Priority;
    if (elementIds) mode = args.exclude ? ExcludeElements : IncludeElements;
    else if (subCategoryIds) mode = IncludeSubCategories;
    else if (modelIds) mode = Models;
    return new PlanarClipMaskSettings({
      mode,
      ...(priority !== undefined && { priority }),
      ...(transparency !== undefined && { transparency }),
      ...(invert !== undefined && { invert }),
      ...(modelIds && { modelIds: CompressedId64Set.sortAndCompress(modelIds) }),
      ...(subCategoryIds && { subCategoryIds: CompressedId64Set.sortAndCompress(subCategoryIds) }),
      ...(elementIds && { elementIds: CompressedId64Set.sortAndCompress(elementIds) }),
    });
  }

  /** Whether it masks anything. */
  get isValid(): boolean {
    return this.mode !== PlanarClipMaskMode.None;
  }

  clone(changes?: PlanarClipMaskProps): PlanarClipMaskSettings {
    return changes ? new PlanarClipMaskSettings({ ...this.toJSON(), ...changes }) : this;
  }

  equals(other: PlanarClipMaskSettings): boolean {
    return this === other || JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  toJSON(): PlanarClipMaskProps {
    const { sortAndCompress } = CompressedId64Set;
    return {
      mode: this.mode,
      ...(this.priority !== undefined && { priority: this.priority }),
      ...(this.transparency !== undefined && { transparency: this.transparency }),
      ...(this.invert && { invert: true }),
      ...(this.modelIds && { modelIds: sortAndCompress(this.modelIds) }),
      ...(this.subCategoryIds && { subCategoryIds: sortAndCompress(this.subCategoryIds) }),
      ...(this.elementIds && { elementIds: sortAndCompress(this.elementIds) }),
    };
  }
}

/** An empty set is as good as none. */
function isIdSet(value: unknown): value is CompressedId64Set {
  return typeof value === "string" && value !== "";
}
