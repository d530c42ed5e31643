import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { repairRecords } from "./repairRecords.ts";

/** How the parts of a reality model look that are inside of a classifier. The numbers are stored in models. */
export const SpatialClassifierInsideDisplay = {
  /** Not drawn. */
  Off: 0,
  On: 1,
  Dimmed: 2,
  Hilite: 3,
  /** In the colour of the element that they are inside of. */
  ElementColor: 4,
} as const;
export type SpatialClassifierInsideDisplay =
  (typeof SpatialClassifierInsideDisplay)[keyof typeof SpatialClassifierInsideDisplay];

/** How the other parts look. The numbers are stored in models. */
export const SpatialClassifierOutsideDisplay = {
  /** Not drawn. */
  Off: 0,
  On: 1,
  Dimmed: 2,
} as const;
export type SpatialClassifierOutsideDisplay =
  (typeof SpatialClassifierOutsideDisplay)[keyof typeof SpatialClassifierOutsideDisplay];

/** The value if it is one, else `ElementColor`. */
export function insideDisplay(value: unknown): SpatialClassifierInsideDisplay {
  const known = Object.values(SpatialClassifierInsideDisplay).find((display) => display === value);
  return known ?? SpatialClassifierInsideDisplay.ElementColor;
}

/** The value if it is one, else `Dimmed`. */
export function outsideDisplay(value: unknown): SpatialClassifierOutsideDisplay {
  const known = Object.values(SpatialClassifierOutsideDisplay).find((display) => display === value);
  return known ?? SpatialClassifierOutsideDisplay.Dimmed;
}

export interface SpatialClassifierFlagsProps {
  readonly inside?: number;
  readonly outside?: number;
  readonly isVolumeClassifier?: boolean;
}

/** The JSON form of a `SpatialClassifier`, and whether it is in use. */
export interface SpatialClassifierProps {
  readonly modelId: Id64String;
  readonly expand?: number;
  readonly name?: string;
  readonly flags?: SpatialClassifierFlagsProps;
  isActive?: boolean;
}

/** A model whose elements tell the parts of a reality model apart. Immutable. */
export class SpatialClassifier {
  readonly modelId: Id64String;
  /** How far around the elements they count, in metres. */
  readonly expand: number;
  readonly name: string;
  readonly inside: SpatialClassifierInsideDisplay;
  readonly outside: SpatialClassifierOutsideDisplay;
  /** Its closed bodies count, rather than what lies above and below its elements. */
  readonly isVolumeClassifier: boolean;

  constructor(modelId: Id64String, name: string, flags: SpatialClassifierFlagsProps = {}, expand: number = 0) {
    this.modelId = modelId;
    this.name = name;
    this.expand = expand;
    this.inside = insideDisplay(flags.inside);
    this.outside = outsideDisplay(flags.outside);
    this.isVolumeClassifier = flags.isVolumeClassifier === true;
  }

  static fromJSON(json: SpatialClassifierProps): SpatialClassifier {
    return new SpatialClassifier(Id64.fromJSON(json.modelId), json.name ?? "", json.flags ?? {}, json.expand);
  }

  clone(changes: Partial<SpatialClassifierProps>): SpatialClassifier {
    const json = this.toJSON();
    return SpatialClassifier.fromJSON({ ...json, ...changes, flags: { ...json.flags, ...changes.flags } });
  }

  equals(other: SpatialClassifier): boolean {
    return (
      this === other ||
      (this.modelId === other.modelId &&
        this.expand === other.expand &&
        this.name === other.name &&
        this.inside === other.inside &&
        this.outside === other.outside &&
        this.isVolumeClassifier === other.isVolumeClassifier)
    );
  }

  /** Whether the JSON is that of an equal classifier. */
  equalsProps(json: SpatialClassifierProps): boolean {
    return this.equals(SpatialClassifier.fromJSON(json));
  }

  toJSON(): SpatialClassifierProps {
    return {
      modelId: this.modelId,
      expand: this.expand,
      name: this.name,
      flags: {
        inside: this.inside,
        outside: this.outside,
        ...(this.isVolumeClassifier && { isVolumeClassifier: true }),
      },
    };
  }
}

/** The JSON that has the classifiers of a reality model. */
export interface SpatialClassifiersContainer {
  classifiers?: SpatialClassifierProps[];
}

/**
 * The classifiers of a reality model, of which one may be in use. Changes go into the model's JSON at once; nobody else may
 * change its classifiers.
 */
export class SpatialClassifiers implements Iterable<SpatialClassifier> {
  private readonly container: SpatialClassifiersContainer;
  /** In the order of the JSON. */
  private readonly classifiers: SpatialClassifier[] = [];
  private inUse: SpatialClassifier | undefined;

  constructor(container: SpatialClassifiersContainer) {
    this.container = container;
    for (const json of repairRecords(container, "classifiers")) {
      const classifier = SpatialClassifier.fromJSON(json);
      this.classifiers.push(classifier);
      if (!json.isActive) continue;
      if (this.inUse) json.isActive = false;
      else this.inUse = classifier;
    }
  }

  get size(): number {
    return this.classifiers.length;
  }

  get active(): SpatialClassifier | undefined {
    return this.inUse;
  }

  /** Takes an equivalent classifier into use, or none. Returns the one in use afterwards. */
  setActive(classifier: SpatialClassifier | undefined): SpatialClassifier | undefined {
    const { classifiers: props } = this.container;
    const index = classifier ? this.findIndex(classifier) : -1;
    if (!props || (classifier && index < 0)) return this.active;
    if (classifier && this.classifiers[index] === this.active) return this.active;
    this.inUse = this.classifiers[index];
    props.forEach((json, i) => {
      json.isActive = i === index;
    });
    return this.active;
  }

  findEquivalent(classifier: SpatialClassifier): SpatialClassifier | undefined {
    return this.classifiers.find((each) => each.equals(classifier));
  }

  has(classifier: SpatialClassifier): boolean {
    return this.findEquivalent(classifier) !== undefined;
  }

  /** Returns the equivalent classifier that was there already, or the one that was added. */
  add(classifier: SpatialClassifier): SpatialClassifier {
    const existing = this.findEquivalent(classifier);
    if (existing) return existing;
    this.container.classifiers ??= [];
    this.container.classifiers.push(classifier.toJSON());
    this.classifiers.push(classifier);
    return classifier;
  }

  /** Returns whether there was an equivalent of `toReplace`. The replacement is in use when that was. */
  replace(toReplace: SpatialClassifier, replacement: SpatialClassifier): boolean {
    const { classifiers: props } = this.container;
    const index = this.findIndex(toReplace);
    if (!props || index < 0) return false;
    const wasActive = this.classifiers[index] === this.active;
    this.classifiers[index] = replacement;
    props[index] = { ...replacement.toJSON(), ...(wasActive && { isActive: true }) };
    if (wasActive) this.inUse = replacement;
    return true;
  }

  /** Returns the equivalent classifier that was removed, if there was one. */
  delete(classifier: SpatialClassifier): SpatialClassifier | undefined {
    const { classifiers: props } = this.container;
    const index = this.findIndex(classifier);
    if (!props || index < 0) return undefined;
    const [removed] = this.classifiers.splice(index, 1);
    props.splice(index, 1);
    if (props.length === 0) delete this.container.classifiers;
    if (removed === this.active) this.inUse = undefined;
    return removed;
  }

  clear(): void {
    this.classifiers.length = 0;
    this.inUse = undefined;
    delete this.container.classifiers;
  }

  [Symbol.iterator](): Iterator<SpatialClassifier> {
    return this.classifiers[Symbol.iterator]();
  }

  /** The place of the equivalent classifier, if the JSON has it there too; -1 otherwise. */
  private findIndex(classifier: SpatialClassifier): number {
    const index = this.classifiers.findIndex((each) => each.equals(classifier));
    const json = this.container.classifiers?.[index];
    return json && classifier.equalsProps(json) ? index : -1;
  }
}
