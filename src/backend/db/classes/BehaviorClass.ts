import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { EntityProps } from "#common/element/EntityProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { InstanceBehavior, InstanceRow } from "#native/VarnixNative.ts";
import type { EntityReferenceSet } from "./EntityReferences.ts";
import type { SchemaClass } from "./Schema.ts";

/** An instance of a model file as an object. */
export interface EntityObject {
  readonly id: Id64String;
  readonly varnix: VarnixDb;
  toJSON(): EntityProps;
  collectReferenceIds(referenceIds: EntityReferenceSet): void;
}

/** A behaviour class, as far as it takes to ask for its instances. */
export interface EntityConstructor<T extends EntityObject> {
  readonly prototype: T;
}

/** The class that gives the instances of an Ento class their behaviour, as the database calls it. */
export interface BehaviorClass extends InstanceBehavior {
  new (props: EntityProps, varnix: VarnixDb): EntityObject;
  readonly className: string;
  /** The schema that the class is registered with. */
  schema: SchemaClass;
  serialize(props: EntityProps, varnix: VarnixDb): InstanceRow;
  deserialize(arg: { readonly row: InstanceRow; readonly varnix: VarnixDb }): EntityProps;
  onBeforeOutputsHandledArg?(arg: DependencyArg): void;
  onAllInputsHandledArg?(arg: DependencyArg): void;
}

/** A `BehaviorClass` as a domain declares it: its constructor takes the records of its own kind only. */
export interface DomainClass {
  new (props: never, varnix: VarnixDb): EntityObject;
  readonly className: string;
  schema: SchemaClass;
}

/** An element that has changed and drives others, or that is driven by what has changed. */
export interface DependencyArg {
  readonly elId: Id64String;
  readonly varnix: VarnixDb;
  /** Takes what has to change with it, until the call is over. */
  readonly indirectEditTxn: EditTxn;
}
