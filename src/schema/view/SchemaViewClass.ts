import type { EntoClassModifier, StrengthDirection, StrengthType } from "#schema/EntoObjects.ts";
import type { SchemaView } from "./SchemaView.ts";
import type { ClassRecord, ClassType, RelConstraintRecord } from "./SchemaViewData.ts";
import type { SchemaViewProperty } from "./SchemaViewProperty.ts";
import { SchemaViewItem } from "./SchemaViewSchema.ts";

/** A class of any kind. */
export class SchemaViewClass extends SchemaViewItem {
  protected get record(): ClassRecord {
    return this.view.data.classes[this.idx];
  }

  get type(): ClassType {
    return this.record.type;
  }

  get modifier(): EntoClassModifier {
    return this.record.modifier;
  }

  get baseClass(): SchemaViewClass | undefined {
    return this.view.findClassAt(this.record.baseClassIdx);
  }

  /** The mixins that the class itself applies, in the order in which it names them. */
  get mixins(): SchemaViewClass[] {
    return this.view.getMixinIdxs(this.record).map((idx) => this.view.createClass(idx));
  }

  isRelationship(): this is SchemaViewRelationshipClass {
    return false;
  }

  /** Whether people shouldn't see the class: as it says itself, or else as its base class does. Mixins don't count. */
  get isEffectivelyHidden(): boolean {
    const { classes } = this.view.data;
    let record: ClassRecord | undefined = this.record;
    while (record !== undefined && record.isHidden === undefined) record = classes[record.baseClassIdx];
    return record?.isHidden ?? false;
  }

  /** Whether this is the class, or has it among its base classes and mixins. The class may be of another view. */
  is(classOrName: SchemaViewClass | string): boolean {
    const { view, idx } = this;
    const isOwn = typeof classOrName !== "string" && classOrName.view === view;
    const target = isOwn
      ? classOrName.idx
      : view.resolveClassIdx(typeof classOrName === "string" ? classOrName : classOrName.fullName);
    return target !== -1 && (target === idx || view.getTransitiveBases(idx).has(target));
  }

  /** The property of that name in any case, own or inherited. */
  getProperty(name: string): SchemaViewProperty | undefined {
    const { view, idx } = this;
    const { lowerStrings, propDefs } = view.data;
    const lowerName = name.toLowerCase();
    const found = view
      .resolveAllProperties(idx)
      .find(({ ref }) => lowerStrings[propDefs[ref.defIdx].nameStringIdx] === lowerName);
    return found && view.createProperty(found.ref, found.classIdx);
  }

  /** All properties, own and inherited ones. */
  getProperties(): SchemaViewProperty[] {
    const { view, idx } = this;
    return view.resolveAllProperties(idx).map(({ ref, classIdx }) => view.createProperty(ref, classIdx));
  }

  /** What the class declares itself, in order. */
  getOwnProperties(): SchemaViewProperty[] {
    const { view, idx } = this;
    return view.getOwnPropertyRefs(this.record).map((ref) => view.createProperty(ref, idx));
  }
}

export class SchemaViewRelationshipClass extends SchemaViewClass {
  override isRelationship(): this is SchemaViewRelationshipClass {
    return true;
  }

  get strength(): StrengthType {
    return this.record.strength;
  }

  get strengthDirection(): StrengthDirection {
    return this.record.strengthDirection;
  }

  get source(): SchemaViewRelConstraint | undefined {
    return this.createConstraint(this.record.sourceConstraintIdx);
  }

  get target(): SchemaViewRelConstraint | undefined {
    return this.createConstraint(this.record.targetConstraintIdx);
  }

  private createConstraint(idx: number): SchemaViewRelConstraint | undefined {
    return idx === -1 ? undefined : new SchemaViewRelConstraint(this.view, idx);
  }
}

/** What may stand at one end of a relationship. */
export class SchemaViewRelConstraint {
  readonly view: SchemaView;
  readonly idx: number;

  constructor(view: SchemaView, idx: number) {
    this.view = view;
    this.idx = idx;
  }

  private get record(): RelConstraintRecord {
    return this.view.data.relConstraints[this.idx];
  }

  get abstractConstraint(): SchemaViewClass | undefined {
    return this.view.findClassAt(this.record.abstractConstraintIdx);
  }

  /** Whether classes that derive from the constraint classes will do too. */
  get polymorphic(): boolean {
    return this.record.polymorphic;
  }

  get multiplicityLower(): number {
    return this.record.multiplicityLower;
  }

  /** 0 means unbounded. */
  get multiplicityUpper(): number {
    return this.record.multiplicityUpper;
  }

  get roleLabel(): string {
    return this.view.data.strings[this.record.roleLabelStringIdx];
  }

  get constraintClasses(): SchemaViewClass[] {
    const { classRefStart, classRefCount } = this.record;
    return this.view.data.constraintClassRefs
      .slice(classRefStart, classRefStart + classRefCount)
      .map((idx) => this.view.findClassAt(idx))
      .filter((entoClass) => entoClass !== undefined);
  }
}
