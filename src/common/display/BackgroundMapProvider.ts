/** What a background map shows. The numbers are stored in display styles. */
export const BackgroundMapType = {
  Street: 1,
  /** Pictures from the air. */
  Aerial: 2,
  /** Pictures from the air with names and roads. */
  Hybrid: 3,
} as const;
export type BackgroundMapType = (typeof BackgroundMapType)[keyof typeof BackgroundMapType];

/** The JSON form of a `BackgroundMapProvider`. */
export interface BackgroundMapProviderProps {
  readonly name?: string | undefined;
  readonly type?: BackgroundMapType | undefined;
}

/** Who serves a background map, and which of his maps. Immutable. */
export class BackgroundMapProvider {
  readonly name: string;
  readonly type: BackgroundMapType;

  static readonly defaultName: string = "BingProvider";

  constructor(props: BackgroundMapProviderProps = {}) {
    this.name = props.name || BackgroundMapProvider.defaultName;
    this.type = Object.values(BackgroundMapType).find((type) => type === props.type) ?? BackgroundMapType.Hybrid;
  }

  static fromJSON(props?: BackgroundMapProviderProps): BackgroundMapProvider {
    return new BackgroundMapProvider(props);
  }

  /** A copy with other values. Members that are `undefined` stay as they are. */
  clone(changes: BackgroundMapProviderProps): BackgroundMapProvider {
    return new BackgroundMapProvider({ name: changes.name ?? this.name, type: changes.type ?? this.type });
  }

  equals(other: BackgroundMapProvider): boolean {
    return this.name === other.name && this.type === other.type;
  }

  toJSON(): BackgroundMapProviderProps {
    return { name: this.name, type: this.type };
  }
}
