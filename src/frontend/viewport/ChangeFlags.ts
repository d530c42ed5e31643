/** What about a viewport's view has changed since its last frame. The values are bits. */
export const ChangeFlag = {
  None: 0,
  AlwaysDrawn: 1,
  NeverDrawn: 2,
  ViewedCategories: 4,
  ViewedModels: 8,
  DisplayStyle: 16,
  FeatureOverrideProvider: 32,
  ViewedCategoriesPerModel: 64,
  ViewState: 128,
  All: 255,
  /** Everything that decides how features look. */
  Overrides: 1 | 2 | 4 | 16 | 32 | 64,
  /** What a viewport has to work out before its first frame. */
  Initial: 4 | 16,
} as const;

/** Says what has changed. */
export class ChangeFlags {
  protected flags: number;

  constructor(mask: number = ChangeFlag.Initial) {
    this.flags = mask;
  }

  get value(): number {
    return this.flags;
  }

  get alwaysDrawn(): boolean {
    return this.isSet(ChangeFlag.AlwaysDrawn);
  }

  get neverDrawn(): boolean {
    return this.isSet(ChangeFlag.NeverDrawn);
  }

  get viewedCategories(): boolean {
    return this.isSet(ChangeFlag.ViewedCategories);
  }

  get viewedModels(): boolean {
    return this.isSet(ChangeFlag.ViewedModels);
  }

  get displayStyle(): boolean {
    return this.isSet(ChangeFlag.DisplayStyle);
  }

  get featureOverrideProvider(): boolean {
    return this.isSet(ChangeFlag.FeatureOverrideProvider);
  }

  get viewedCategoriesPerModel(): boolean {
    return this.isSet(ChangeFlag.ViewedCategoriesPerModel);
  }

  get viewState(): boolean {
    return this.isSet(ChangeFlag.ViewState);
  }

  get hasChanges(): boolean {
    return this.flags !== ChangeFlag.None;
  }

  /** Whether features may look otherwise than before. */
  get areFeatureOverridesDirty(): boolean {
    return this.isSet(ChangeFlag.Overrides);
  }

  isSet(mask: number): boolean {
    return (this.flags & mask) !== 0;
  }
}

/** The flags that a viewport sets while things change, and clears with each frame. */
export class MutableChangeFlags extends ChangeFlags {
  set(mask: number): void {
    this.flags |= mask;
  }

  clear(mask: number = ChangeFlag.All): void {
    this.flags &= ~mask;
  }

  setAlwaysDrawn(): void {
    this.set(ChangeFlag.AlwaysDrawn);
  }

  setNeverDrawn(): void {
    this.set(ChangeFlag.NeverDrawn);
  }

  setViewedCategories(): void {
    this.set(ChangeFlag.ViewedCategories);
  }

  setViewedModels(): void {
    this.set(ChangeFlag.ViewedModels);
  }

  setDisplayStyle(): void {
    this.set(ChangeFlag.DisplayStyle);
  }

  setFeatureOverrideProvider(): void {
    this.set(ChangeFlag.FeatureOverrideProvider);
  }

  setViewedCategoriesPerModel(): void {
    this.set(ChangeFlag.ViewedCategoriesPerModel);
  }

  setViewState(): void {
    this.set(ChangeFlag.ViewState);
  }
}
