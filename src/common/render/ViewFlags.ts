/** How surfaces and their edges are drawn. The numbers are stored in display styles. */
export const RenderMode = {
  /** Lines only. */
  Wireframe: 0,
  /** Surfaces in the colour of the background, with their edges. */
  HiddenLine: 1,
  /** Surfaces in their own colours without light, with their edges. */
  SolidFill: 2,
  /** Lit surfaces. */
  SmoothShade: 3,
} as const;
export type RenderMode = (typeof RenderMode)[keyof typeof RenderMode];

/** The switches of a view and their defaults. */
const defaultFlags = {
  /** Geometry of the class `Construction`. */
  constructions: false,
  /** Geometry of the class `Dimension`. */
  dimensions: true,
  /** Geometry of the class `Pattern`. */
  patterns: true,
  /** Lines have their weights; otherwise all are one pixel wide. */
  weights: true,
  /** Lines have their styles; otherwise all are solid. */
  styles: true,
  transparency: true,
  /** Closed regions are filled in wireframe views. */
  fill: true,
  grid: false,
  /** The axes of the auxiliary coordinate system. */
  acsTriad: false,
  textures: true,
  materials: true,
  lighting: true,
  visibleEdges: false,
  /** Edges that lie behind surfaces; only together with `visibleEdges`. */
  hiddenEdges: false,
  shadows: false,
  /** The view's clip is applied. */
  clipVolume: true,
  /** Surfaces have one colour, that of the display style. */
  monochrome: false,
  backgroundMap: false,
  ambientOcclusion: false,
  thematicDisplay: false,
  /** Surfaces show the edges of their triangles. */
  wiremesh: false,
  /** Surfaces are discarded where lines at the same depth are drawn, at the price of speed. */
  forceSurfaceDiscard: false,
  /** White geometry is drawn black on a white background. */
  whiteOnWhiteReversal: true,
};

/** The names of the flags that are on or off. */
export type ViewFlagName = keyof typeof defaultFlags;
export type ViewFlagsProperties = { readonly renderMode: RenderMode } & Readonly<Record<ViewFlagName, boolean>>;

/** Flags to be changed. Those without a value stay as they are. */
export type ViewFlagOverrides = {
  readonly [name in keyof ViewFlagsProperties]?: ViewFlagsProperties[name] | undefined;
};

/** The JSON form: members that start with "no" say the opposite of their flag. */
export interface ViewFlagProps {
  readonly renderMode?: number;
  readonly noConstruct?: boolean;
  readonly noDim?: boolean;
  readonly noPattern?: boolean;
  readonly noWeight?: boolean;
  readonly noStyle?: boolean;
  readonly noTransp?: boolean;
  readonly noFill?: boolean;
  readonly grid?: boolean;
  readonly acs?: boolean;
  readonly noTexture?: boolean;
  readonly noMaterial?: boolean;
  readonly noCameraLights?: boolean;
  readonly noSourceLights?: boolean;
  readonly noSolarLight?: boolean;
  readonly visEdges?: boolean;
  readonly hidEdges?: boolean;
  readonly shadows?: boolean;
  readonly clipVol?: boolean;
  readonly monochrome?: boolean;
  readonly backgroundMap?: boolean;
  readonly ambientOcclusion?: boolean;
  readonly thematicDisplay?: boolean;
  readonly wiremesh?: boolean;
  readonly forceSurfaceDiscard?: boolean;
  readonly noWhiteOnWhiteReversal?: boolean;
}

type FlagKey = Exclude<keyof ViewFlagProps, "renderMode">;

/** The key of each flag, in the order of the JSON form. Lighting has three, from times when lights had switches each. */
const flagsByKey: readonly (readonly [FlagKey, ViewFlagName])[] = [
  ["noConstruct", "constructions"],
  ["noDim", "dimensions"],
  ["noPattern", "patterns"],
  ["noWeight", "weights"],
  ["noStyle", "styles"],
  ["noTransp", "transparency"],
  ["noFill", "fill"],
  ["grid", "grid"],
  ["acs", "acsTriad"],
  ["noTexture", "textures"],
  ["noMaterial", "materials"],
  ["noCameraLights", "lighting"],
  ["noSourceLights", "lighting"],
  ["noSolarLight", "lighting"],
  ["visEdges", "visibleEdges"],
  ["hidEdges", "hiddenEdges"],
  ["shadows", "shadows"],
  ["clipVol", "clipVolume"],
  ["monochrome", "monochrome"],
  ["backgroundMap", "backgroundMap"],
  ["ambientOcclusion", "ambientOcclusion"],
  ["thematicDisplay", "thematicDisplay"],
  ["wiremesh", "wiremesh"],
  ["forceSurfaceDiscard", "forceSurfaceDiscard"],
  ["noWhiteOnWhiteReversal", "whiteOnWhiteReversal"],
];

const isNegated = (key: FlagKey): boolean => key.startsWith("no");

const defaults: ViewFlagsProperties = { renderMode: RenderMode.SmoothShade, ...defaultFlags };

/** What a view draws and how. Immutable: every change gives another object. */
export class ViewFlags implements ViewFlagsProperties {
  readonly renderMode: RenderMode;
  readonly constructions: boolean;
  readonly dimensions: boolean;
  readonly patterns: boolean;
  readonly weights: boolean;
  readonly styles: boolean;
  readonly transparency: boolean;
  readonly fill: boolean;
  readonly grid: boolean;
  readonly acsTriad: boolean;
  readonly textures: boolean;
  readonly materials: boolean;
  readonly lighting: boolean;
  readonly visibleEdges: boolean;
  readonly hiddenEdges: boolean;
  readonly shadows: boolean;
  readonly clipVolume: boolean;
  readonly monochrome: boolean;
  readonly backgroundMap: boolean;
  readonly ambientOcclusion: boolean;
  readonly thematicDisplay: boolean;
  readonly wiremesh: boolean;
  readonly forceSurfaceDiscard: boolean;
  readonly whiteOnWhiteReversal: boolean;

  /** The flags that a view has unless it says otherwise. */
  static readonly defaults: ViewFlags = new ViewFlags();

  /** Flags without a value have their defaults. */
  constructor(flags: ViewFlagOverrides = {}) {
    this.renderMode = flags.renderMode ?? defaults.renderMode;
    this.constructions = flags.constructions ?? defaults.constructions;
    this.dimensions = flags.dimensions ?? defaults.dimensions;
    this.patterns = flags.patterns ?? defaults.patterns;
    this.weights = flags.weights ?? defaults.weights;
    this.styles = flags.styles ?? defaults.styles;
    this.transparency = flags.transparency ?? defaults.transparency;
    this.fill = flags.fill ?? defaults.fill;
    this.grid = flags.grid ?? defaults.grid;
    this.acsTriad = flags.acsTriad ?? defaults.acsTriad;
    this.textures = flags.textures ?? defaults.textures;
    this.materials = flags.materials ?? defaults.materials;
    this.lighting = flags.lighting ?? defaults.lighting;
    this.visibleEdges = flags.visibleEdges ?? defaults.visibleEdges;
    this.hiddenEdges = flags.hiddenEdges ?? defaults.hiddenEdges;
    this.shadows = flags.shadows ?? defaults.shadows;
    this.clipVolume = flags.clipVolume ?? defaults.clipVolume;
    this.monochrome = flags.monochrome ?? defaults.monochrome;
    this.backgroundMap = flags.backgroundMap ?? defaults.backgroundMap;
    this.ambientOcclusion = flags.ambientOcclusion ?? defaults.ambientOcclusion;
    this.thematicDisplay = flags.thematicDisplay ?? defaults.thematicDisplay;
    this.wiremesh = flags.wiremesh ?? defaults.wiremesh;
    this.forceSurfaceDiscard = flags.forceSurfaceDiscard ?? defaults.forceSurfaceDiscard;
    this.whiteOnWhiteReversal = flags.whiteOnWhiteReversal ?? defaults.whiteOnWhiteReversal;
  }

  /** Members that are missing or of the wrong type have their defaults. Lighting is off when all kinds of light are. */
  static fromJSON(json?: ViewFlagProps): ViewFlags {
    if (!json) return ViewFlags.defaults;
    const flags: { -readonly [name in ViewFlagName]?: boolean } = {};
    for (const [key, name] of flagsByKey) {
      const value = json[key];
      if (name === "lighting") flags.lighting = flags.lighting === true || value !== true;
      else if (typeof value === "boolean") flags[name] = value !== isNegated(key);
    }
    return new ViewFlags({ ...flags, renderMode: Object.values(RenderMode).find((mode) => mode === json.renderMode) });
  }

  /** Whether the edges of surfaces are drawn. */
  get showsEdges(): boolean {
    return this.visibleEdges || this.renderMode !== RenderMode.SmoothShade;
  }

  /** The JSON form without the flags that have their defaults. */
  toJSON(): ViewFlagProps {
    const json: Record<string, boolean | number> = {};
    if (this.renderMode !== defaults.renderMode) json.renderMode = this.renderMode;
    for (const [key, name] of flagsByKey) if (this[name] !== defaults[name]) json[key] = this[name] !== isNegated(key);
    return json;
  }

  /** The JSON form with all members. */
  toFullyDefinedJSON(): Required<ViewFlagProps> {
    const flags = Object.fromEntries(flagsByKey.map(([key, name]) => [key, this[name] !== isNegated(key)]));
    return { renderMode: this.renderMode, ...flags } as Required<ViewFlagProps>;
  }

  /** A copy with other values. A member that is `undefined` gets its default. */
  copy(changes: ViewFlagOverrides): ViewFlags {
    return new ViewFlags({ ...this, ...changes });
  }

  /** Like `copy`, but a member that is `undefined` changes nothing. Returns this object when all values are the same. */
  override(overrides: ViewFlagOverrides): ViewFlags {
    const changes = Object.entries(overrides).filter(
      ([name, value]) => value !== undefined && value !== this[name as keyof ViewFlagsProperties],
    );
    return changes.length === 0 ? this : this.copy(Object.fromEntries(changes));
  }

  with(flag: ViewFlagName, value: boolean): ViewFlags {
    return this[flag] === value ? this : this.copy({ [flag]: value });
  }

  /** Adjusts the flags for edges and transparency to what the render mode can show. */
  normalize(): ViewFlags {
    switch (this.renderMode) {
      case RenderMode.Wireframe:
        return this.override({ visibleEdges: false, hiddenEdges: false });
      case RenderMode.SmoothShade:
        return this.visibleEdges ? this : this.override({ hiddenEdges: false });
      default:
        return this.override({ visibleEdges: true, transparency: false });
    }
  }

  equals(other: ViewFlagsProperties): boolean {
    return (
      this === other ||
      (this.renderMode === other.renderMode && flagsByKey.every(([, name]) => this[name] === other[name]))
    );
  }
}
