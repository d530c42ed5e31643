/** Identifies a sub-layer within its layer. */
export type SubLayerId = string | number;

/** The JSON form of `MapSubLayerSettings`. */
export interface MapSubLayerProps {
  readonly name?: string;
  readonly title?: string;
  readonly visible?: boolean;
  readonly id?: SubLayerId;
  readonly parent?: SubLayerId;
  readonly children?: readonly SubLayerId[];
}

/** A layer within a map service's layer, or a group of them. Immutable. */
export class MapSubLayerSettings {
  readonly name: string;
  /** For people. */
  readonly title?: string;
  readonly visible: boolean;
  readonly id?: SubLayerId;
  readonly parent?: SubLayerId;
  readonly children?: readonly SubLayerId[];

  private constructor(json: MapSubLayerProps) {
    this.name = json.name ?? "";
    if (json.title !== undefined) this.title = json.title;
    this.visible = json.visible !== false;
    if (json.id !== undefined) this.id = json.id;
    if (json.parent !== undefined) this.parent = json.parent;
    if (json.children) this.children = [...json.children];
  }

  /** `undefined` without a name, a title and an id. */
  static fromJSON(json?: MapSubLayerProps): MapSubLayerSettings | undefined {
    const isKnown = typeof json === "object" && json !== null && (json.name || json.title || json.id !== undefined);
    return isKnown ? new MapSubLayerSettings(json) : undefined;
  }

  /** Only a layer with a name can be asked for; others are groups. */
  get isNamed(): boolean {
    return this.name !== "";
  }

  get isLeaf(): boolean {
    return !this.children || this.children.length === 0;
  }

  /** The id if there is one, else the name. */
  get idString(): string {
    return this.id === undefined ? this.name : String(this.id);
  }

  clone(changes: MapSubLayerProps): MapSubLayerSettings {
    return new MapSubLayerSettings({ ...this.toJSON(), ...changes });
  }

  /** Whether both are drawn the same. */
  displayMatches(other: MapSubLayerSettings): boolean {
    return this.name === other.name && this.visible === other.visible && this.id === other.id;
  }

  toJSON(): MapSubLayerProps {
    return {
      ...(this.name !== "" && { name: this.name }),
      ...(this.title !== undefined && { title: this.title }),
      visible: this.visible,
      ...(this.id !== undefined && { id: this.id }),
      ...(this.parent !== undefined && { parent: this.parent }),
      ...(this.children && { children: [...this.children] }),
    };
  }
}
